// Where a document lies in a presentation: what its control asks and tells.

#pragma once

#include "ole/controls/site.h"
#include "platform/counted.h"
#include "presentation.h"

namespace presentation {

class DocumentSite final : public platform::CountedObject<DocumentSite, IROIControlSite> {
public:
    explicit DocumentSite(Presentation& presentation) : presentation_(presentation.weak_from_this()) {}
    void leave() { presentation_.reset(); }   // nothing is answered any more

    HRESULT Invalidate(int32_t* unanswered) override;
    HRESULT InPlaceDeactivated(int32_t* unanswered) override { return none(unanswered); }
    HRESULT NotifyParent(int32_t notice, int32_t* answer) override;
    HRESULT NotifyDrag(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyDataChange(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyViewChange(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyRename(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifySave(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyClose(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifySaveObject(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT DragCursorMove(int32_t* isShown) override { return none(isShown); }
    HRESULT DragCursorCopy(int32_t* isShown) override { return none(isShown); }
    HRESULT DragCursorLink(int32_t* isShown) override { return none(isShown); }
    HRESULT DragCursorDone(int32_t* unanswered) override { return none(unanswered); }
    HRESULT UIActivated(int32_t* unanswered) override;
    HRESULT UIDeactivated(int32_t* unanswered) override;
    HRESULT OnKillFocus(int32_t* unanswered) override { return none(unanswered); }
    HRESULT FrameAccelerator(const MSG*, uint32_t, int32_t* unanswered) override { return none(unanswered); }
    HRESULT InPlaceActivated(int32_t* unanswered) override { return none(unanswered); }
    HRESULT DiscardUndo(int32_t* unanswered) override { return none(unanswered); }
    HRESULT DeactivateUndo(int32_t* unanswered) override { return none(unanswered); }
    HRESULT InPlaceDeactivating(int32_t* unanswered) override { return none(unanswered); }
    HRESULT ScrollRequest(int32_t* unanswered) override { return none(unanswered); }
    HRESULT OnSetFocus(int32_t* unanswered) override { return none(unanswered); }
    HRESULT ObjectReplaced(int32_t* unanswered) override { return none(unanswered); }
    HRESULT NaturalSize(const RECT*, int32_t* unanswered) override { return none(unanswered); }
    HRESULT PositionChanged(const RECT*, int32_t* unanswered) override { return none(unanswered); }   // the field stays
    HRESULT ObjectCleared(int32_t* unanswered) override { return none(unanswered); }
    // Tools have no room beside rows: their commands are in the document's menus, too.
    HRESULT SetFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) override { return refuse(*widths, refused); }
    HRESULT SetWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) override { return refuse(*widths, refused); }
    HRESULT HelpMode(uint32_t, int32_t* unanswered) override { return none(unanswered); }
    HRESULT StatusText(const char16_t*, int32_t* unanswered) override { return none(unanswered); }
    HRESULT ModelessEnabled(uint32_t, int32_t* unanswered) override { return none(unanswered); }
    HRESULT FrameRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT WindowRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT GetDoc(HWND* out, int32_t* unanswered) override;
    HRESULT Window(HWND* out, int32_t* unanswered) override;
    HRESULT FrameWindow(HWND* out, int32_t* unanswered) override;
    HRESULT IsMDI(int32_t* out, int32_t* unanswered) override;
    HRESULT InPlaceAccelerators(HACCEL* table, uint32_t* count, int32_t* unanswered) override;
    HRESULT Rectangle(RECT* out, int32_t* unanswered) override;
    HRESULT ScrolledRectangle(RECT* out, int32_t* unanswered) override { return Rectangle(out, unanswered); }
    HRESULT ClippingRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT CheckWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) override {
        return refuse(*widths, refused);
    }
    HRESULT CheckFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) override { return refuse(*widths, refused); }
    HRESULT MenuGroupCount(int32_t* out, int32_t* unanswered) override;
    HRESULT MenuGroups(ROIMENUGROUP* out, int32_t* unanswered) override;
    HRESULT NotUserMode(int32_t* out, int32_t* unanswered) override { return give(out, 0, unanswered); }
    HRESULT UIDead(int32_t* out, int32_t* unanswered) override { return give(out, 0, unanswered); }
    HRESULT UserMode(int32_t* out, int32_t* unanswered) override { return give(out, 1, unanswered); }
    HRESULT IsDesignMode(int32_t* out, int32_t* unanswered) override { return give(out, 0, unanswered); }
    HRESULT ForeColor(uint32_t*, int32_t*) override { return E_NOTIMPL; }
    HRESULT BackColor(uint32_t*, int32_t*) override { return E_NOTIMPL; }
    HRESULT Font(const LOGFONTA**, int32_t*) override { return E_NOTIMPL; }
    HRESULT TextAlignment(int32_t*, int32_t*) override { return E_NOTIMPL; }
    HRESULT UseDocumentWindow(int32_t* out, int32_t* unanswered) override { return give(out, 0, unanswered); }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

private:
    static HRESULT none(int32_t* out) { return *out = 0, E_NOTIMPL; }
    static HRESULT refuse(const BORDERWIDTHS& widths, int32_t* refused) {
        return *refused = widths != BORDERWIDTHS{}, S_OK;
    }
    template <class Value>
    static HRESULT give(Value* out, Value value, int32_t* unanswered) {
        return *out = value, *unanswered = 0, S_OK;
    }
    // Without a window nothing is answered.
    template <class Work>
    HRESULT with(int32_t* unanswered, Work work);

    std::weak_ptr<Presentation> presentation_;
};

// Notices of a presentation to the window layer, which answers in the record of `rsOleGetControlInfo`.
inline constexpr auto in_place = static_cast<Event>(2342), out_of_place = static_cast<Event>(2343),
                      menu_group_count = static_cast<Event>(2344), menu_groups = static_cast<Event>(2345),
                      frame_info = static_cast<Event>(2352);

// The sheet in which a window lies, or the window that lies in no other; and the latter.
HWND sheetAround(HWND window);
HWND frameAround(HWND window);

}   // namespace presentation
