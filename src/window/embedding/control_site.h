// The site by which an embedded object's control asks for the window around it (ole/controls/site.h).

#pragma once

#include "ole/controls/quiet_site.h"
#include "platform/counted.h"
#include "window/control_data.h"

class ControlSite final : public platform::CountedObject<ControlSite, QuietSite> {
public:
    // The descriptor isn't entered yet while its control is made.
    ControlSite(FN_CTLDATA& control, obThis* session)
        : control_(&control), window_(control.window), session_(session) {}
    void leave() { control_ = nullptr; }   // the window goes; who still holds the site gets no answers

    HRESULT Invalidate(int32_t* unanswered) override;
    HRESULT NotifyParent(int32_t notice, int32_t* answer) override;
    HRESULT DragCursorMove(int32_t* isShown) override;
    HRESULT DragCursorDone(int32_t* unanswered) override;
    HRESULT UIActivated(int32_t* unanswered) override;
    HRESULT UIDeactivated(int32_t* unanswered) override;
    HRESULT OnKillFocus(int32_t* unanswered) override;
    HRESULT PositionChanged(const RECT* rectangle, int32_t* unanswered) override;
    HRESULT ObjectCleared(int32_t* unanswered) override;
    HRESULT SetFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) override;
    HRESULT SetWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) override;
    HRESULT FrameRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT WindowRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT GetDoc(HWND* out, int32_t* unanswered) override;
    HRESULT Window(HWND* out, int32_t* unanswered) override;
    HRESULT FrameWindow(HWND* out, int32_t* unanswered) override;
    HRESULT IsMDI(int32_t* out, int32_t* unanswered) override;
    HRESULT Rectangle(RECT* out, int32_t* unanswered) override;
    HRESULT ClippingRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT CheckWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) override;
    HRESULT CheckFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) override;
    HRESULT MenuGroupCount(int32_t* out, int32_t* unanswered) override;
    HRESULT MenuGroups(ROIMENUGROUP* out, int32_t* unanswered) override;
    HRESULT NotUserMode(int32_t* out, int32_t* unanswered) override;
    HRESULT UserMode(int32_t* out, int32_t* unanswered) override;
    HRESULT ForeColor(uint32_t* out, int32_t* unanswered) override;
    HRESULT BackColor(uint32_t* out, int32_t* unanswered) override;
    HRESULT Font(const LOGFONTA** out, int32_t* unanswered) override;
    HRESULT TextAlignment(int32_t* out, int32_t* unanswered) override;
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

private:
    // Fails while there is no window, and in place of throwing.
    template <class Work>
    HRESULT answer(int32_t* unanswered, Work work);
    template <class Value>
    HRESULT give(Value* out, int32_t* unanswered, Value value);
    OleControlState& state() const;
    bool hasRoom(const BORDERWIDTHS& widths, bool ofFrame) const;

    FN_CTLDATA* control_;
    const HWND window_;
    obThis* const session_;
};
