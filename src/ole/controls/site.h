// What an embedded object's place tells and asks the window that it lies in.
//
// The window layer makes a site for each place, the presentation engine for the objects within its rows. Since it crosses the border of
// a module, its slots never move.
//
// After its own parameters every operation has `unanswered`, which the caller sets to 1 before: 0 is an answer, also of a site that
// knows nothing of the matter and returns E_NOTIMPL. Only for `FrameAccelerator` the result counts as well.

#pragma once

#include "ole/controls/records.h"
#include "velmorandine/embedding.h"

struct LOGFONTA;

// For `NotifyParent`. The window's parent gets WM_COMMAND with 30 more, which fires the event of that name.
enum ControlNotice : int32_t {
    notice_drag_enter = 2,
    notice_drag_within = 3,
    notice_drag_leave = 4,
    notice_drag_drop = 5,
    notice_data_change = 6,
    notice_view_change = 7,
    notice_save = 8,
    notice_rename = 9,
    notice_close = 10,
    notice_save_object = 11,
};

class IROIControlSite : public IUnknown {
public:
    static constexpr GUID id = {0x4E1B7C21, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x01, 0x20}};

    virtual HRESULT Invalidate(int32_t* unanswered) = 0;   // 3: the whole place is painted anew
    virtual HRESULT InPlaceDeactivated(int32_t* unanswered) = 0;
    // 5 to 12 do the same. The answer is that of the event: negative for "no".
    virtual HRESULT NotifyParent(int32_t notice, int32_t* answer) = 0;
    virtual HRESULT NotifyDrag(int32_t notice, int32_t* answer) = 0;
    virtual HRESULT NotifyDataChange(int32_t notice, int32_t* answer) = 0;
    virtual HRESULT NotifyViewChange(int32_t notice, int32_t* answer) = 0;
    virtual HRESULT NotifyRename(int32_t notice, int32_t* answer) = 0;
    virtual HRESULT NotifySave(int32_t notice, int32_t* answer) = 0;
    virtual HRESULT NotifyClose(int32_t notice, int32_t* answer) = 0;
    virtual HRESULT NotifySaveObject(int32_t notice, int32_t* answer) = 0;
    // 13: the control's own drag icon as the pointer; `isShown` is 0 when it has none.
    virtual HRESULT DragCursorMove(int32_t* isShown) = 0;
    virtual HRESULT DragCursorCopy(int32_t* isShown) = 0;
    virtual HRESULT DragCursorLink(int32_t* isShown) = 0;
    virtual HRESULT DragCursorDone(int32_t* unanswered) = 0;
    virtual HRESULT UIActivated(int32_t* unanswered) = 0;     // 17: the window's toolbars hide
    virtual HRESULT UIDeactivated(int32_t* unanswered) = 0;   // and come back
    virtual HRESULT OnKillFocus(int32_t* unanswered) = 0;
    // 20: S_OK and 0 in `unanswered` when the frame has used the key.
    virtual HRESULT FrameAccelerator(const MSG* message, uint32_t command, int32_t* unanswered) = 0;
    virtual HRESULT InPlaceActivated(int32_t* unanswered) = 0;
    virtual HRESULT DiscardUndo(int32_t* unanswered) = 0;
    virtual HRESULT DeactivateUndo(int32_t* unanswered) = 0;
    virtual HRESULT InPlaceDeactivating(int32_t* unanswered) = 0;
    virtual HRESULT ScrollRequest(int32_t* unanswered) = 0;   // 25
    virtual HRESULT OnSetFocus(int32_t* unanswered) = 0;
    virtual HRESULT ObjectReplaced(int32_t* unanswered) = 0;
    virtual HRESULT NaturalSize(const RECT* rectangle, int32_t* unanswered) = 0;
    virtual HRESULT PositionChanged(const RECT* rectangle, int32_t* unanswered) = 0;   // in the document window
    virtual HRESULT ObjectCleared(int32_t* unanswered) = 0;                            // 30
    virtual HRESULT SetFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) = 0;
    virtual HRESULT SetWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) = 0;
    virtual HRESULT HelpMode(uint32_t enter, int32_t* unanswered) = 0;
    virtual HRESULT StatusText(const char16_t* text, int32_t* unanswered) = 0;
    virtual HRESULT ModelessEnabled(uint32_t enable, int32_t* unanswered) = 0;   // 35
    virtual HRESULT FrameRectangle(RECT* out, int32_t* unanswered) = 0;
    virtual HRESULT WindowRectangle(RECT* out, int32_t* unanswered) = 0;
    virtual HRESULT GetDoc(HWND* out, int32_t* unanswered) = 0;
    virtual HRESULT Window(HWND* out, int32_t* unanswered) = 0;
    virtual HRESULT FrameWindow(HWND* out, int32_t* unanswered) = 0;   // 40
    virtual HRESULT IsMDI(int32_t* out, int32_t* unanswered) = 0;
    virtual HRESULT InPlaceAccelerators(HACCEL* table, uint32_t* count, int32_t* unanswered) = 0;
    virtual HRESULT Rectangle(RECT* out, int32_t* unanswered) = 0;   // of the place, in the document window
    virtual HRESULT ScrolledRectangle(RECT* out, int32_t* unanswered) = 0;
    virtual HRESULT ClippingRectangle(RECT* out, int32_t* unanswered) = 0;                 // 45
    virtual HRESULT CheckWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) = 0;   // asked for a frame's border
    virtual HRESULT CheckFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) = 0;    // asked for a document's
    virtual HRESULT MenuGroupCount(int32_t* out, int32_t* unanswered) = 0;
    virtual HRESULT MenuGroups(ROIMENUGROUP* out, int32_t* unanswered) = 0;   // as many as the one above tells
    virtual HRESULT NotUserMode(int32_t* out, int32_t* unanswered) = 0;       // 50
    virtual HRESULT UIDead(int32_t* out, int32_t* unanswered) = 0;            // the same
    virtual HRESULT UserMode(int32_t* out, int32_t* unanswered) = 0;
    virtual HRESULT IsDesignMode(int32_t* out, int32_t* unanswered) = 0;
    virtual HRESULT ForeColor(uint32_t* out, int32_t* unanswered) = 0;   // as scripts write colours
    virtual HRESULT BackColor(uint32_t* out, int32_t* unanswered) = 0;   // 55
    virtual HRESULT Font(const LOGFONTA** out, int32_t* unanswered) = 0;
    virtual HRESULT TextAlignment(int32_t* out, int32_t* unanswered) = 0;   // 0 left, 1 centre, 2 right
    // Whether a control lies directly in the document window instead of in a window of its own.
    virtual HRESULT UseDocumentWindow(int32_t* out, int32_t* unanswered) = 0;
    virtual void deleteThis(int32_t flags) = 0;   // 59: with bit 0 also its memory
};
