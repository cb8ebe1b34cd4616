#include "window/embedding/control_site.h"

#include "objmgr/instances/instance_fields.h"
#include "objmgr/upper_layers.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/embedding/ole_controls.h"
#include "window/embedding/session_objects.h"
#include "window/pictures/resource_cache.h"
#include "window/windows/opening.h"

using namespace system_classes;
using platform::clientArea;
using platform::mapped;
using platform::sheetAreaAround;
using platform::sheetAround;
using platform::topLevelAround;
using platform::windowPlace;

namespace {

RECT insideOfFrame(HWND frame) {   // without the line of help
    RECT inside = clientArea(frame);
    if (const WindowState* state = windowStateOf(frame); state && state->helpLine)
        inside.bottom -= state->helpLineHeight;
    return inside;
}

}   // namespace

template <class Work>
HRESULT ControlSite::answer(int32_t* unanswered, Work work) {
    if (!control_ || !IsWindow(window_)) return E_FAIL;
    const platform::Counted<ControlSite> self(this);
    return withinMemory(HRESULT{E_OUTOFMEMORY}, [&] {
        *unanswered = 0;
        work();
        return HRESULT{S_OK};
    });
}

template <class Value>
HRESULT ControlSite::give(Value* out, int32_t* unanswered, Value value) {
    return answer(unanswered, [&] { *out = value; });
}

OleControlState& ControlSite::state() const {
    return stateOf<OleControlState>(*control_);
}

// ---- events, the pointer

HRESULT ControlSite::Invalidate(int32_t* unanswered) {
    return answer(unanswered, [&] { InvalidateRect(window_, nullptr, 1); });
}

HRESULT ControlSite::NotifyParent(int32_t notice, int32_t* answered) {
    constexpr int32_t first_code = 30;
    if (!notice || !control_ || !FN_RtFromHwnd(window_)) return S_OK;
    const intptr_t result = SendMessageA(GetParent(window_), WM_COMMAND,
                                         platform::halves(GetDlgCtrlID(window_), notice + first_code), window_);
    *answered = static_cast<int32_t>(result);
    return *answered < 0 ? E_FAIL : S_OK;
}

// The control's own drag icon as the pointer.
HRESULT ControlSite::DragCursorMove(int32_t* isShown) {
    *isShown = 0;
    if (!control_) return E_FAIL;
    return withinMemory(HRESULT{E_OUTOFMEMORY}, [&] {
        const std::string name = control_->dragIcon == "none!" ? "" : control_->dragIcon;
        const HICON cached = name.empty() ? 0 : FN_ResGetIcon(session_, window_, name.c_str());
        const HICON own = cached ? CopyIcon(cached) : 0;
        if (cached) FN_ResRelease(session_, cached);
        if (!own) return HRESULT{S_OK};
        SetCursor(own);
        partOf<SessionObjects>(session_).changePointer(own);
        *isShown = 1;
        return HRESULT{S_OK};
    });
}

HRESULT ControlSite::DragCursorDone(int32_t* unanswered) {
    return answer(unanswered, [&] { partOf<SessionObjects>(session_).changePointer(0); });
}

// ---- use in place

HRESULT ControlSite::UIActivated(int32_t* unanswered) {
    return answer(unanswered, [&] { FN_OleInPlaceActivated(session_, window_, true); });
}

HRESULT ControlSite::UIDeactivated(int32_t* unanswered) {
    return answer(unanswered, [&] { FN_OleInPlaceActivated(session_, window_, false); });
}

HRESULT ControlSite::OnKillFocus(int32_t* unanswered) {
    return answer(unanswered, [&] { FN_OleFocusLost(session_, window_); });
}

// The control follows the object, as if a script had set its fields. Without a place of its own the object only has another size.
HRESULT ControlSite::PositionChanged(const RECT* rectangle, int32_t* unanswered) {
    return answer(unanswered, [&] {
        ob_obinst* instance = control_->instance;
        if (!instance || !rectangle) return;
        const RECT outer = windowPlace(window_);
        const RECT inner = clientArea(window_);
        const int32_t width = rectangle->width() + outer.width() - inner.width(),
                      height = rectangle->height() + outer.height() - inner.height();
        POINT corner{control_->x, control_->y};
        if (rectangle->left || rectangle->top) {
            corner = {rectangle->left, rectangle->top};
            MapWindowPoints(sheetAround(window_), GetParent(window_), &corner, 1);
        }
        const auto set = [&](uint32_t x, int32_t across, int32_t down) {
            if (!control_ || !control_->instance) return;   // a script has closed the window
            ob_set_int_field(session_, control_->instance, x, FN_ConvertUnits(across, horizontal_pixels_to_units));
            ob_set_int_field(session_, control_->instance, x + 1, FN_ConvertUnits(down, vertical_pixels_to_units));
            FN_FieldUpdate(session_, control_->instance, static_cast<int32_t>(x + 1), 0);
        };
        if (corner.x != control_->x || corner.y != control_->y) set(DraggableObject::X, corner.x, corner.y);
        if (width != outer.width() || height != outer.height()) set(DraggableObject::Width, width, height);
    });
}

HRESULT ControlSite::ObjectCleared(int32_t* unanswered) {
    return answer(unanswered, [&] {
        if (control_->type() == class_ole_document && control_->instance)
            ob_set_obinst_field(session_, control_->instance, OleDocumentControl::Storage, nullptr);
    });
}

// ---- windows and places

HRESULT ControlSite::GetDoc(HWND* out, int32_t* unanswered) {
    return give(out, unanswered, sheetAround(window_));
}
HRESULT ControlSite::Window(HWND* out, int32_t* unanswered) {
    return give(out, unanswered, HWND{window_});
}
HRESULT ControlSite::FrameWindow(HWND* out, int32_t* unanswered) {
    return give(out, unanswered, topLevelAround(window_));
}
HRESULT ControlSite::IsMDI(int32_t* out, int32_t* unanswered) {
    const WindowState* frame = windowStateOf(topLevelAround(window_));
    return give(out, unanswered, int32_t{frame && frame->kind == window_frame});
}

HRESULT ControlSite::FrameRectangle(RECT* out, int32_t* unanswered) {
    const HWND frame = topLevelAround(window_);
    return give(out, unanswered, sheetAreaAround(window_) ? insideOfFrame(frame) : clientArea(sheetAround(window_)));
}
HRESULT ControlSite::WindowRectangle(RECT* out, int32_t* unanswered) {
    return give(out, unanswered, clientArea(sheetAround(window_)));
}
HRESULT ControlSite::Rectangle(RECT* out, int32_t* unanswered) {
    return give(out, unanswered, mapped(clientArea(window_), window_, sheetAround(window_)));
}
HRESULT ControlSite::ClippingRectangle(RECT* out, int32_t* unanswered) {
    return answer(unanswered, [&] {
        const RECT inside = clientArea(sheetAround(window_)), border = state().documentBorder;
        *out = {inside.left + border.left, inside.top + border.top, inside.right - border.right,
                inside.bottom - border.bottom};
    });
}

// ---- tools of the object around the window's content

// Beside the object there is room for them. In a frame the sheets move aside.
bool ControlSite::hasRoom(const BORDERWIDTHS& widths, bool ofFrame) const {
    const HWND area = ofFrame ? sheetAreaAround(window_) : 0, outer = area ? area : sheetAround(window_);
    const RECT inside = clientArea(outer);
    const RECT place = mapped(windowPlace(window_), 0, outer);
    if (area)
        return inside.right - place.right >= widths.left + widths.right &&
               inside.bottom - place.bottom >= widths.top + widths.bottom;
    return place.left - inside.left >= widths.left && place.top - inside.top >= widths.top &&
           inside.right - place.right >= widths.right && inside.bottom - place.bottom >= widths.bottom;
}

HRESULT ControlSite::CheckWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) {
    return answer(refused, [&] { *refused = !hasRoom(*widths, true); });
}
HRESULT ControlSite::CheckFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) {
    return answer(refused, [&] { *refused = !hasRoom(*widths, false); });
}

HRESULT ControlSite::SetFrameBorder(const BORDERWIDTHS* widths, int32_t* refused) {
    const HWND area = sheetAreaAround(window_);
    if (!area) return SetWindowBorder(widths, refused);
    return answer(refused, [&] {
        if ((*refused = !hasRoom(*widths, true))) return;
        const HWND frame = topLevelAround(window_);
        state().frameBorder = *widths;
        FN_WndPlaceSheets(frame);
        if (*widths == BORDERWIDTHS{}) return;
        const RECT place = mapped(windowPlace(area), 0, frame);
        SetWindowPos(area, 0, place.left + widths->left, place.top + widths->top,
                     place.width() - widths->left - widths->right, place.height() - widths->top - widths->bottom,
                     SWP_NOACTIVATE | SWP_NOZORDER);
    });
}
HRESULT ControlSite::SetWindowBorder(const BORDERWIDTHS* widths, int32_t* refused) {
    return answer(refused, [&] {
        if (!(*refused = !hasRoom(*widths, false))) state().documentBorder = *widths;
    });
}

// ---- menus

HRESULT ControlSite::MenuGroupCount(int32_t* out, int32_t* unanswered) {
    return answer(unanswered, [&] { *out = FN_OleMenuGroupCount(session_, window_); });
}
HRESULT ControlSite::MenuGroups(ROIMENUGROUP* out, int32_t* unanswered) {
    return answer(unanswered, [&] { FN_OleMenuGroups(session_, window_, out); });
}

// ---- what the object may take from its surroundings

HRESULT ControlSite::NotUserMode(int32_t* out, int32_t* unanswered) {
    return answer(unanswered, [&] { *out = state().isDesigned; });
}
HRESULT ControlSite::UserMode(int32_t* out, int32_t* unanswered) {
    return answer(unanswered, [&] { *out = !state().isDesigned; });
}
HRESULT ControlSite::ForeColor(uint32_t* out, int32_t* unanswered) {
    return answer(unanswered, [&] { *out = control_->textColor; });
}
HRESULT ControlSite::BackColor(uint32_t* out, int32_t* unanswered) {
    return answer(unanswered, [&] { *out = control_->backColor; });
}
HRESULT ControlSite::Font(const LOGFONTA** out, int32_t* unanswered) {
    return answer(unanswered, [&] { *out = &control_->fontWanted; });
}
HRESULT ControlSite::TextAlignment(int32_t* out, int32_t* unanswered) {
    return answer(unanswered, [&] { *out = dataOf<OleControlData>(*control_).setting; });
}
void FN_OleSiteCreate(FN_CTLDATA& descriptor, obThis* session, IROIControlSite** out) {
    *out = new (std::nothrow) ControlSite(descriptor, session);
}
