// A site that knows nothing of what it is told and asked. Real ones stand on it, and have only what they know.

#pragma once

#include "ole/controls/site.h"

class QuietSite : public IROIControlSite {
public:
    HRESULT Invalidate(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT InPlaceDeactivated(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT NotifyParent(int32_t, int32_t* answer) override { return ignore(answer); }
    HRESULT NotifyDrag(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyDataChange(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyViewChange(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyRename(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifySave(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifyClose(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT NotifySaveObject(int32_t notice, int32_t* answer) override { return NotifyParent(notice, answer); }
    HRESULT DragCursorMove(int32_t* isShown) override { return ignore(isShown); }
    HRESULT DragCursorCopy(int32_t* isShown) override { return DragCursorMove(isShown); }
    HRESULT DragCursorLink(int32_t* isShown) override { return DragCursorMove(isShown); }
    HRESULT DragCursorDone(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT UIActivated(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT UIDeactivated(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT OnKillFocus(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT FrameAccelerator(const MSG*, uint32_t, int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT InPlaceActivated(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT DiscardUndo(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT DeactivateUndo(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT InPlaceDeactivating(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT ScrollRequest(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT OnSetFocus(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT ObjectReplaced(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT NaturalSize(const RECT*, int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT PositionChanged(const RECT*, int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT ObjectCleared(int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT HelpMode(uint32_t, int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT StatusText(const char16_t*, int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT ModelessEnabled(uint32_t, int32_t* unanswered) override { return ignore(unanswered); }
    HRESULT InPlaceAccelerators(HACCEL* table, uint32_t* count, int32_t* unanswered) override {
        *table = 0;
        *count = 0;
        return ignore(unanswered);
    }
    HRESULT ScrolledRectangle(RECT* out, int32_t* unanswered) override { return Rectangle(out, unanswered); }
    HRESULT UIDead(int32_t* out, int32_t* unanswered) override { return NotUserMode(out, unanswered); }
    HRESULT IsDesignMode(int32_t* out, int32_t* unanswered) override { return NotUserMode(out, unanswered); }
    HRESULT UseDocumentWindow(int32_t* out, int32_t* unanswered) override { return *out = *unanswered = 0, S_OK; }

    // Tools of the object have no room.
    HRESULT SetFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) override { return refuse(*widths, refused); }
    HRESULT SetWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) override { return refuse(*widths, refused); }
    HRESULT CheckWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) override {
        return refuse(*widths, refused);
    }
    HRESULT CheckFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) override { return refuse(*widths, refused); }

protected:
    // An answer of 0 lets the object go on.
    static HRESULT ignore(int32_t* unanswered) { return *unanswered = 0, E_NOTIMPL; }

private:
    static HRESULT refuse(const BORDERWIDTHS& widths, int32_t* refused) {
        return *refused = widths != BORDERWIDTHS{}, S_OK;
    }
};
