#include "window/dragging/dragging.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/dragging/drag_state.h"
#include "window/embedding/ole_controls.h"
#include "window/events/posted_events.h"
#include "window/object_fields.h"
#include "window/pictures/resource_cache.h"

using namespace sysfunc;
using namespace system_classes;

namespace {

// A window hears of it by a message, a control's parent by a notification.
enum Step : uint8_t { step_enter, step_within, step_leave, step_drop };
constexpr uint32_t messages[] = {message_drag_enter, message_drag_within, message_drag_leave, message_drag_drop};
using Codes = std::array<uint16_t, std::size(messages)>;

// What a control of this kind tells its parent; none for shapes.
Codes codesOf(FN_CTLKIND kind) {
    switch (kind) {
    case kind_button: return {19, 21, 20, 18};
    case kind_rowscape: return {2561, 2563, 2562, 2560};
    case kind_drop_down: return {21, 23, 22, 20};
    case kind_edit: return {1550, 1552, 1551, 1549};
    case kind_list: return {17, 19, 18, 16};
    case kind_bar: return {22, 24, 23, 21};
    case kind_user_object: return {26, 28, 27, 25};
    case kind_ole: return {32, 33, 34, 35};
    case kind_tab:
    case kind_rich_text:
    case kind_list_view:
    case kind_tree_view:
    case kind_progress: return {91, 93, 92, 90};
    case kind_shape:
    case kind_other: break;
    }
    return {};
}

void tell(HWND window, Step step) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    if (!control) return;
    if (control->type() == class_window) {
        SendMessageA(window, messages[step], 0, 0);
    } else if (const uint16_t code = codesOf(control->kind())[step]) {
        const uint32_t id = static_cast<uint16_t>(GetDlgCtrlID(window));
        SendMessageA(GetParent(window), WM_COMMAND, id | uint32_t{code} << 16, static_cast<intptr_t>(window));
    }
}

// What lies under the pointer, and belongs to the application.
FN_CTLDATA* controlAt(obThis* session, POINT point) {
    FN_CTLDATA* control = controlAround(platform::windowSeenAt(point));
    return control && control->session == session ? control : nullptr;
}

// A title bar or a border takes nothing.
bool isInside(const FN_CTLDATA& control, POINT point) {
    if (control.type() != class_window || IsIconic(control.window)) return true;
    return platform::clientArea(control.window).contains(platform::mapped(point, 0, control.window));
}

void freePointers(obThis* session, DragState::Pointers& pointers) {
    FN_ResRelease(session, pointers.dragged);
    FN_ResRelease(session, pointers.refused);
    pointers = {};
}

void loadPointers(obThis* session, DragState& drag, const FN_CTLDATA& control) {
    freePointers(session, drag.pointers);
    const HWND window = control.window;
    const bool isNamed = !control.dragIcon.empty() && control.dragIcon != "none!";
    drag.pointers.dragged = isNamed ? FN_ResGetIcon(session, window, control.dragIcon.c_str()) : 0;
    drag.showsFeedback = !drag.pointers.dragged;
    if (drag.showsFeedback) drag.pointers.dragged = FN_ResGetCursor(session, window, "arrow!");
    drag.pointers.refused = FN_ResGetCursor(session, window, "nosymbol!");
}

void end(obThis* session, DragState& drag) {
    const HWND source = std::exchange(drag.source, 0);
    drag.target = 0;
    drag.feedback.end();
    if (GetCapture() == source) ReleaseCapture();   // comes back as a lost capture, when nothing is dragged any more
    freePointers(session, drag.pointers);
}

const FN_CTLDATA* draggedControl(obThis* session) {
    const DragState& drag = partOf<DragState>(session);
    return FN_CtlFromHwnd(drag.source ? drag.source : drag.dropped);
}

DragState* dragOf(HWND window) {   // that runs now; null for none
    obThis* const session = FN_RtFromHwnd(window);
    return session && partOf<DragState>(session).source ? &partOf<DragState>(session) : nullptr;
}

bool canDragItself(const FN_CTLDATA& control) {
    return control.kind() != kind_shape && control.type() != class_window && control.type() != class_sheet_area &&
           control.type() != class_data_store;
}

}   // namespace

inline namespace application {

ob_obinst* FN_DragSource(obThis* session) {
    const FN_CTLDATA* source = draggedControl(session);
    return source ? source->instance.get() : nullptr;
}

int32_t FN_CtlDragAuto(HWND window) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    if (!control) return 0;
    if (partOf<DragState>(control->session).source) return 1;
    return canDragItself(*control) && ob_get_int_field(control->session, control->instance, DraggableObject::DragAuto);
}

int32_t FN_DragBegin(HWND window, uint32_t point) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    if (!control) return -1;
    obThis* session = control->session;
    DragState& drag = partOf<DragState>(session);
    const bool isHeld = GetKeyState(VK_LBUTTON) < 0 || GetKeyState(VK_RBUTTON) < 0;
    if (drag.source && GetCapture() == drag.source) return drag.isHeld |= isHeld, -1;
    if (drag.source) end(session, drag);
    drag.isHeld = isHeld;
    const POINT start = platform::mapped(platform::pointOf(point), window, 0);
    UpdateWindow(window);
    loadPointers(session, drag, *control);
    drag.feedback.begin(*control, start);
    SetCapture(window);
    drag.source = drag.target = window;
    drag.start = start;
    SetCursor(drag.pointers.dragged);
    tell(window, step_enter);
    if (drag.source && drag.showsFeedback) drag.feedback.show(start);
    return 1;
}

int32_t FN_DragEnd(HWND window) {
    DragState* drag = dragOf(window);
    if (!drag) return -1;
    end(FN_RtFromHwnd(window), *drag);
    return 1;
}

// The mouse is free before the script hears of the drop: it may show a message box.
int32_t FN_DragFinish(HWND window) {
    DragState* drag = dragOf(window);
    if (!drag) return -1;
    const HWND source = drag->source, target = drag->target;
    end(FN_RtFromHwnd(window), *drag);
    const platform::Drop drop;   // perhaps on a row that a timer has just moved
    if (!drop.isThere) return MessageBeep(0), 1;
    const HWND outer = std::exchange(drag->dropped, source);
    tell(target, step_drop);
    drag->dropped = outer;
    return 1;
}

// Who let go while a message box asked whether to drag has dropped nothing anywhere. What is half typed becomes a value first, as before a
// click elsewhere: its row may be the one that is dragged. Who hasn't moved has only clicked, perhaps into that text.
int32_t FN_DragRelease(HWND window, intptr_t value) {
    const DragState* drag = dragOf(window);
    if (!drag) return -1;
    const POINT now = platform::mapped(platform::pointOf(value), window, 0);
    const bool hasMoved = std::abs(now.x - drag->start.x) > GetSystemMetrics(SM_CXDRAG) ||
                          std::abs(now.y - drag->start.y) > GetSystemMetrics(SM_CYDRAG);
    if (!drag->isHeld || (hasMoved && !platform::mayLeaveFor(0))) return FN_DragEnd(window);
    // A busy application may hear of the whole way at once, and begin the drag where it has ended.
    const FN_CTLDATA* const below = controlAt(FN_RtFromHwnd(window), now);
    if ((below ? below->window : 0) != drag->target) FN_DragMouseMove(window, value);
    return FN_DragFinish(window);
}

int32_t FN_DragMouseMove(HWND window, intptr_t value) {
    DragState* drag = dragOf(window);
    if (!drag) return 0;
    if (window != drag->source || GetCapture() != window) {
        end(FN_RtFromHwnd(window), *drag);
        return 1;
    }
    const POINT point = platform::mapped(platform::pointOf(value), window, 0);
    const FN_CTLDATA* control = controlAt(FN_RtFromHwnd(window), point);
    const HWND target = control ? control->window : 0;
    const bool isInsideTarget = control && isInside(*control, point);
    SetCursor(isInsideTarget ? drag->pointers.dragged : drag->pointers.refused);
    drag->feedback.hide();
    const HWND before = std::exchange(drag->target, target);
    if (before && before != target) tell(before, step_leave);
    if (drag->source && drag->target == target && target) tell(target, before == target ? step_within : step_enter);
    if (drag->source && drag->showsFeedback && isInsideTarget) drag->feedback.show(point);
    return 1;
}

// It scrolls what is under the pointer, as if no button were held.
int32_t FN_DragWheel(HWND window, uintptr_t word, intptr_t value) {
    constexpr uintptr_t buttons = MK_LBUTTON | MK_RBUTTON;
    DragState* drag = dragOf(window);
    if (!drag || !(word & buttons)) return 0;
    drag->feedback.hide();
    if (drag->target) SendMessageA(drag->target, WM_MOUSEWHEEL, word & ~buttons, value);
    if (drag->source && drag->showsFeedback) drag->feedback.show(platform::pointerPlace());
    return 1;
}

// Escape gives up the drag, wherever the keys are, and not also the window around it. The control's current row or item is the one that is
// dragged, and stays that. Who wants to drop it further down can scroll.
int32_t FN_DragKeyDown(HWND window, uintptr_t key) {
    DragState* drag = dragOf(window);
    if (!drag || GetCapture() != drag->source) return 0;
    if (key == VK_ESCAPE) {
        if (drag->target) tell(drag->target, step_leave);
        FN_DragEnd(window);
        return 1;
    }
    if (drag->source != window) return 0;
    if (key == VK_PRIOR || key == VK_NEXT)
        SendMessageA(window, WM_VSCROLL, key == VK_PRIOR ? SB_PAGEUP : SB_PAGEDOWN, 0);
    return 1;
}

void FN_DragStopIfLost(HWND window) {
    DragState* drag = dragOf(window);
    if (drag && GetCapture() != drag->source) end(FN_RtFromHwnd(window), *drag);
}

void FN_DragStopWithin(obThis* session, HWND window) {
    DragState& drag = partOf<DragState>(session);
    if (drag.source && (drag.source == window || IsChild(window, drag.source))) end(session, drag);
}

void FN_DragIconChanged(obThis* session, HWND window) {
    DragState& drag = partOf<DragState>(session);
    const FN_CTLDATA* control = drag.source == window ? FN_CtlFromHwnd(window) : nullptr;
    if (!control) return;
    drag.feedback.hide();
    loadPointers(session, drag, *control);
    const POINT point = platform::pointerPlace();
    SetCursor(drag.pointers.dragged);
    if (drag.showsFeedback) drag.feedback.show(point);
}

}   // namespace application

SYSTEM_FUNCTION(fnDrag) {
    enum : int32_t { begin = 0, drop = 1, cancel = 2 };
    Arguments arguments(session, count);
    const bool dragsDocument =
        !arguments.hasMore() && systemClassOf(session, calledObject(session)) == class_ole_document;
    if (dragsDocument) return giveInteger(session, FN_OleDoDragDrop(session, calledObject(session)));
    const int32_t mode = arguments.hasMore() ? arguments.item() : begin;
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    const FN_CTLDATA* control = FN_CtlFromInst(session, calledObject(session));
    if (!control || !control->window) return giveInteger(session, -1);
    const HWND window = control->window;
    if (mode == drop) return giveInteger(session, FN_DragFinish(window));
    if (mode == cancel) return giveInteger(session, FN_DragEnd(window));
    if (mode != begin) return giveInteger(session, -1);
    POINT point = platform::pointerPlace();
    const RECT place = platform::windowPlace(window);
    if (IsWindowVisible(window) && !place.contains(point)) {
        point = {std::clamp(point.x, place.left, place.right), std::clamp(point.y, place.top, place.bottom)};
        SetCursorPos(point.x, point.y);
    }
    ScreenToClient(window, &point);
    return giveInteger(session, FN_DragBegin(window, static_cast<uint16_t>(point.x) |
                                                         static_cast<uint32_t>(static_cast<uint16_t>(point.y)) << 16));
}

SYSTEM_FUNCTION(fnDraggedObject) {
    constexpr uint16_t draggable_object = DraggableObject::class_code;
    const FN_CTLDATA* source = draggedControl(session);
    return source ? giveObject(session, source->instance, static_cast<uint16_t>(source->type()))
                  : giveNoObject(session, draggable_object);
}
