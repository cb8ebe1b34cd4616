// Functions of the window layer that are still to be written. Whoever writes one takes its line away; the file goes with the last.

#include "window/active_objects.h"
#include "window/controls/creation.h"
#include "window/controls/procedures.h"
#include "window/controls/updates.h"
#include "window/descriptor.h"
#include "window/dragging/dragging.h"
#include "window/events/dispatch.h"
#include "window/events/posted_events.h"
#include "window/menus/menu_items.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"
#include "window/tabs/tab_pages.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

// ---- controls/procedures.h
static intptr_t passOn(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const WNDPROC own = control_procedures::previous(window);
    return own ? CallWindowProcA(own, window, message, word, value) : DefWindowProcA(window, message, word, value);
}

__attribute__((weak)) intptr_t FN_UserCustomWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return passOn(window, message, word, value);
}

__attribute__((weak)) intptr_t FN_CheckBoxWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return passOn(window, message, word, value);
}
__attribute__((weak)) intptr_t FN_CommandButtonWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return passOn(window, message, word, value);
}
__attribute__((weak)) intptr_t FN_OleControlWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return passOn(window, message, word, value);
}

// ---- controls/updates.h
__attribute__((weak)) void application::FN_UpdVisible(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdGeometry(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdTabOrder(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdDragIcon(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdBringToTop(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdFont(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdPointer(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdEnabled(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdText(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdTextColor(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdBackColor(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_UpdBorder(obThis*, FN_CTLDATA*, uint32_t, uint32_t, uint32_t) {}
__attribute__((weak)) void application::FN_UpdChecked(obThis*, FN_CTLDATA*, uint32_t, bool) {}
__attribute__((weak)) void application::FN_UpdLimit(obThis*, FN_CTLDATA*, uint32_t) {}
__attribute__((weak)) void application::FN_CtlRestyle(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlSetStyleBits(obThis*, FN_CTLDATA*, uint32_t, uint32_t) {}
__attribute__((weak)) void application::FN_CtlSetExStyleBits(obThis*, FN_CTLDATA*, uint32_t, uint32_t) {}
__attribute__((weak)) void application::FN_UpdReadOnlyField(obThis*, ob_obinst*, uint32_t) {}

// ---- dragging/dragging.h
__attribute__((weak)) ob_obinst* application::FN_DragSource(obThis*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_CtlDragAuto(HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_DragBegin(HWND, uint32_t) {
    return {};
}
__attribute__((weak)) int32_t application::FN_DragEnd(HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_DragFinish(HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_DragMouseMove(HWND, intptr_t) {
    return {};
}
__attribute__((weak)) void application::FN_DragShowFeedback(HWND, int32_t) {}
__attribute__((weak)) void application::FN_DragStopIfLost(HWND) {}
__attribute__((weak)) void application::FN_DragStop(HWND) {}
