// A place for an embedded object, as a window gives it: 100 pixels by 50 at (10, 20), at run time unless `isDesign` says otherwise.
//
// It notes what the control tells, by name.

#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "ole/controls/control.h"
#include "ole/controls/control_functions.h"
#include "ole/controls/quiet_site.h"
#include "platform/counted.h"
#include "platform/near.h"

// Callbacks that report something are kept by name in `told`, and questions get fixed answers. A
// test can steer the run-time state, the window and the answer to events through the public
// fields, and should do so before the control asks.
class Place final : public platform::CountedObject<Place, QuietSite> {
public:
    bool isDesign = false;
    std::vector<std::string> told;
    // In order of arrival, so the last entry is the newest.
    std::vector<int32_t> notices;
    int32_t answer = 0;   // of each event
    HWND window = 0;

    // Looks through everything since the place was made; nothing is removed between steps, so it
    // can't tell when a call came.
    bool wasTold(const std::string& name) const { return std::ranges::find(told, name) != told.end(); }

    HRESULT Invalidate(int32_t* out) override { return tell("Invalidate", out); }
    HRESULT InPlaceDeactivated(int32_t* out) override { return tell("InPlaceDeactivated", out); }
    // Passes the number on unchanged and returns `answer` as the result of the window's event.
    // With -1 there, a drop is refused.
    HRESULT NotifyParent(int32_t notice, int32_t* out) override {
        notices.push_back(notice);
        *out = answer;
        return S_OK;
    }
    HRESULT UIActivated(int32_t* out) override { return tell("UIActivated", out); }
    HRESULT UIDeactivated(int32_t* out) override { return tell("UIDeactivated", out); }
    HRESULT OnKillFocus(int32_t* out) override { return tell("OnKillFocus", out); }
    HRESULT InPlaceActivated(int32_t* out) override { return tell("InPlaceActivated", out); }
    HRESULT OnSetFocus(int32_t* out) override { return tell("OnSetFocus", out); }
    HRESULT ObjectReplaced(int32_t* out) override { return tell("ObjectReplaced", out); }
    HRESULT NaturalSize(const RECT*, int32_t* out) override { return tell("NaturalSize", out); }
    HRESULT PositionChanged(const RECT*, int32_t* out) override { return tell("PositionChanged", out); }
    HRESULT ObjectCleared(int32_t* out) override { return tell("ObjectCleared", out); }
    HRESULT FrameRectangle(RECT* place, int32_t* out) override { return give(place, all, out); }
    HRESULT WindowRectangle(RECT* place, int32_t* out) override { return give(place, all, out); }
    HRESULT GetDoc(HWND* window, int32_t* out) override { return give(window, HWND{0}, out); }
    HRESULT Window(HWND* to, int32_t* out) override { return give(to, window, out); }
    HRESULT FrameWindow(HWND* window, int32_t* out) override { return give(window, HWND{0}, out); }
    HRESULT IsMDI(int32_t* value, int32_t* out) override { return give(value, 0, out); }
    // The only question answered with the object's own rectangle; the frame, window and clipping
    // rectangles all give the larger one.
    HRESULT Rectangle(RECT* place, int32_t* out) override { return give(place, own, out); }
    HRESULT ClippingRectangle(RECT* place, int32_t* out) override { return give(place, all, out); }
    HRESULT MenuGroupCount(int32_t* value, int32_t* out) override { return give(value, 0, out); }
    HRESULT MenuGroups(ROIMENUGROUP*, int32_t* out) override { return ignore(out); }
    // The braces turn the bool into an int32_t. Without them `give` would deduce two different
    // types for Value and not compile.
    HRESULT NotUserMode(int32_t* value, int32_t* out) override { return give(value, int32_t{isDesign}, out); }
    HRESULT UserMode(int32_t* value, int32_t* out) override { return give(value, int32_t{!isDesign}, out); }
    HRESULT ForeColor(uint32_t* value, int32_t* out) override { return give(value, 0x123456u, out); }
    HRESULT BackColor(uint32_t* value, int32_t* out) override { return give(value, 0x654321u, out); }
    HRESULT Font(const LOGFONTA**, int32_t* out) override { return ignore(out); }
    HRESULT TextAlignment(int32_t* value, int32_t* out) override { return give(value, 2, out); }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

private:
    // Right and bottom are edges, not sizes: 10 + 100 and 20 + 50.
    static constexpr RECT own{10, 20, 110, 70}, all{0, 0, 400, 300};
    // Keeps the name and answers 0, which the control takes as success.
    HRESULT tell(const char* name, int32_t* out) {
        told.push_back(name);
        return give(out, 0, out);
    }
    // Both the place and the value must have exactly the same type, which is why callers spell out
    // HWND{0} and unsigned literals.
    template <class Value>
    static HRESULT give(Value* place, Value value, int32_t* out) {
        *place = value;
        *out = 0;
        return S_OK;
    }
};

// A control in such a place. With a cell it belongs to the script's object there.
class PlacedControl {
public:
    // A failure to create the control is reported but doesn't stop the test, since a constructor
    // can't use ASSERT. The object name comes back as the ambient display name, and the
    // application name as the host name of a note.
    explicit PlacedControl(bool isDesign = false, obThis* session = nullptr, Near<ob_obinst>* instance = nullptr) {
        *place.out() = new Place;
        place->isDesign = isDesign;
        ROICONTROLCREATEINFO info = {};
        std::snprintf(info.objectName, sizeof info.objectName, "prices");
        std::snprintf(info.applicationName, sizeof info.applicationName, "Orders");
        info.session = session;
        info.instance = instance;
        info.site = place.get();
        EXPECT_EQ(KZROI_ControlCreate(&info, &control_), 0);
    }
    // Runs before the member `place` is released, so the control can still call its site while it
    // is being destroyed.
    ~PlacedControl() { EXPECT_EQ(KZROI_ControlDestroy(control_), 0); }
    // Declaring this also rules out copying, so no two objects can destroy the same control.
    PlacedControl& operator=(PlacedControl&&) = delete;

    KZROICONTROL* get() const { return control_; }
    KZROICONTROL* operator->() const { return control_; }

    // As a database keeps it: the length, then the bytes.
    std::string image() const {
        // The bytes are copied behind their length before the library frees them.
        // KZROI_ControlSetBinary takes the result as it is.
        ROIBINARY binary;
        EXPECT_EQ(KZROI_ControlGetBinary(control_, &binary), 0);
        std::string image(reinterpret_cast<const char*>(&binary.size), sizeof binary.size);
        image.append(static_cast<const char*>(binary.bytes), binary.size);
        EXPECT_EQ(KZROI_ControlFreeBinary(control_, &binary), 0);
        return image;
    }
    // Draws the control into a bitmap in memory and reads one pixel at (50, 25), so it sees what a
    // person would see and not what the document claims.
    COLORREF color() const {   // in the middle of what it shows
        const HDC context = CreateCompatibleDC(0);
        // A new memory context holds only a bitmap of one pixel. With 32 bits for each pixel the
        // colour comes back unrounded.
        const HBITMAP bitmap = CreateBitmap(100, 50, 1, 32, nullptr);
        const HGDIOBJ before = SelectObject(context, bitmap);
        ROIDRAWINFO info;
        info.context = context;
        info.rectangle = {0, 0, 100, 50};
        EXPECT_EQ(KZROI_ControlShow(control_, &info), 0);
        const COLORREF color = GetPixel(context, 50, 25);
        // A bitmap can't be deleted while it is selected, so the old one goes back first.
        SelectObject(context, before);
        DeleteDC(context);
        DeleteObject(bitmap);
        return color;
    }

    platform::Counted<Place> place;

private:
    KZROICONTROL* control_ = nullptr;
};
