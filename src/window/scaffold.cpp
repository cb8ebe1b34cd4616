// Functions of the window layer that are still to be written. Whoever writes one takes its line away; the file goes with the last.

#include "window/active_objects.h"
#include "window/controls/creation.h"
#include "window/controls/procedures.h"
#include "window/controls/updates.h"
#include "window/dde/conversation_messages.h"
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

// ---- active_objects.h
__attribute__((weak)) int32_t FN_RtHandle(obThis*, HWND) {
    return {};
}
__attribute__((weak)) HWND FN_RtActiveWnd(obThis*) {
    return {};
}
__attribute__((weak)) void* FN_RtWndProp(HWND, int32_t) {
    return {};
}
__attribute__((weak)) void FN_RtBroadcast(obThis*, uint32_t, uint32_t, uintptr_t, intptr_t) {}
__attribute__((weak)) FN_CTLDATA* application::FN_ActObjAdd(obThis*, FN_CTLDATA*, HWND) {
    return {};
}
__attribute__((weak)) FN_CTLDATA* application::FN_ActObjFindHwnd(obThis*, HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ActObjHasHwnd(obThis*, HWND) {
    return {};
}
__attribute__((weak)) FN_CTLDATA* application::FN_ActObjCheck(obThis*, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) FN_CTLDATA* application::FN_CtlFromHwnd(HWND) {
    return {};
}
__attribute__((weak)) FN_CTLDATA* application::FN_CtlFromInst(obThis*, ob_obinst*) {
    return {};
}
__attribute__((weak)) obThis* application::FN_RtFromHwnd(HWND) {
    return {};
}
__attribute__((weak)) FN_RUNTIME_DATA* application::FN_RtDataFromHwnd(HWND) {
    return {};
}
__attribute__((weak)) void* application::FN_GetFromHwnd(HWND, int32_t) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ActObjCountWindows(obThis*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ActObjCountOfWindow(obThis*, HWND) {
    return {};
}
__attribute__((weak)) void application::FN_ActObjBroadcast(obThis*, uint32_t, uint32_t, uintptr_t, intptr_t) {}
__attribute__((weak)) FN_CTLDATA* application::FN_ActObjFindGraphPart(obThis*, ob_obinst*, int32_t*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ActObjRemoveWindow(obThis*, HWND) {
    return {};
}
__attribute__((weak)) std::vector<HWND> application::FN_WndList(obThis*, HWND) {
    return {};
}
__attribute__((weak)) std::vector<HWND> application::FN_WndListByType(obThis*, uint32_t) {
    return {};
}
__attribute__((weak)) void application::FN_WndCloseAll(obThis*, int32_t) {}
__attribute__((weak)) void application::FN_WndEnableOthers(obThis*, HWND, int32_t) {}
__attribute__((weak)) void application::FN_WndResponseDisable(HWND) {}
__attribute__((weak)) void application::FN_IdleTouch(HWND) {}
__attribute__((weak)) void application::FN_RichTextLoad() {}
__attribute__((weak)) void application::FN_RichTextFree() {}

// ---- controls/creation.h
__attribute__((weak)) HBRUSH FN_CtlColor(obThis*, FN_CTLDATA*, HDC) {
    return {};
}
__attribute__((weak)) HWND FN_CtlRecreate(obThis*, HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_CtlCreate(obThis*, FN_CTLDATA*, HWND) {
    return {};
}
__attribute__((weak)) FN_CTLDATA* application::FN_CtlCreateAll(obThis*, ob_obinst*, HWND) {
    return {};
}
__attribute__((weak)) void application::FN_CtlPostCreate(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlSubclass(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlUnsubclass(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlResCreate(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlResFree(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlResBrush(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlResCursor(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlResFont(obThis*, FN_CTLDATA*, int32_t) {}
__attribute__((weak)) void application::FN_CtlResIcons(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) HBRUSH application::FN_CtlColorMsg(HWND, HWND, HDC) {
    return {};
}
__attribute__((weak)) HWND application::FN_CtlRecreateDesc(obThis*, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) HWND application::FN_CtlRecreateInPlace(obThis*, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) void application::FN_CtlFree(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_CtlFreeAll(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_MdiSheetsReplaceObj(obThis*, HWND, HWND) {}

// ---- controls/procedures.h
static intptr_t passOn(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const WNDPROC own = control_procedures::previous(window);
    return own ? CallWindowProcA(own, window, message, word, value) : DefWindowProcA(window, message, word, value);
}
static intptr_t takeMessage(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    constexpr uint32_t constructor = 76, open = 433;
    if (message == WM_CREATE) {
        if (!FN_WndCreate(window, reinterpret_cast<const CREATESTRUCTA*>(value))) return 0;
        FN_EventBroadcast(window, constructor);
        FN_WndEvent(window, 0, 0, open);
        return 0;
    }
    if (message == WM_NOTIFY) return FN_CtlNotifyWm(window, message, word, reinterpret_cast<NMHDR*>(value));
    if (message == WM_CLOSE) FN_WndClose(window);
    const intptr_t result = passOn(window, message, word, value);
    if (message == WM_NCDESTROY) FN_WndNcDestroy(window);
    return result;
}
__attribute__((weak)) intptr_t FN_WindowWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory(intptr_t{0}, [&] { return takeMessage(window, message, word, value); });
}
__attribute__((weak)) intptr_t FN_UserCustomWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return passOn(window, message, word, value);
}
__attribute__((weak)) intptr_t FN_WndProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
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

// ---- descriptor.h
__attribute__((weak)) int32_t FN_FieldGetCtl(obThis*, ob_obinst*, uint32_t, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) int32_t FN_FieldGetUO(obThis*, ob_obinst*, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) int32_t FN_FieldGetWN(obThis*, ob_obinst*, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) const char* FN_FieldGetAppString(obThis*, uint32_t) {
    return {};
}
__attribute__((weak)) int32_t application::FN_CtlDescInit(obThis*, ob_obinst*, uint32_t, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_CtlFill(obThis*, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_CtlRefill(obThis*, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) void application::FN_CtlFreeExtra(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) ob_obinst* application::FN_FieldGetObjectOrName(obThis*, ob_obinst*) {
    return {};
}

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

// ---- events/dispatch.h

// ---- events/posted_events.h

// ---- menus/menu_items.h

// ---- pictures/drawing.h

// ---- pictures/resource_cache.h

// ---- tabs/tab_pages.h

// ---- windows/keyboard.h

// ---- windows/opening.h
__attribute__((weak)) int32_t application::FN_WndOpen(obThis*, ob_obinst*, HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_WndOpenSheet(obThis*, ob_obinst*, HWND, int32_t, int32_t) {
    return {};
}
__attribute__((weak)) int32_t application::FN_WndCreate(HWND, const CREATESTRUCTA*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_CtlCreateChildren(obThis*, HWND, FN_CTLDATA*) {
    return {};
}
__attribute__((weak)) HWND application::FN_TabOrderBuild(obThis*, HWND) {
    return {};
}
__attribute__((weak)) void application::FN_WndOpened(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) void application::FN_WndShow(obThis*, HWND) {}
__attribute__((weak)) void application::FN_WndClose(HWND) {}
__attribute__((weak)) int32_t application::FN_WndNcDestroy(HWND) {
    return {};
}
__attribute__((weak)) void application::FN_WndMdiActivate(HWND, HWND, HWND) {}
__attribute__((weak)) void application::FN_WndActivated(HWND) {}
__attribute__((weak)) void application::FN_WndFrameResized(HWND) {}
__attribute__((weak)) void application::FN_WndHScroll(HWND, uintptr_t) {}
__attribute__((weak)) void application::FN_WndVScroll(HWND, uintptr_t) {}
__attribute__((weak)) void application::FN_WndScrollRange(HWND) {}
__attribute__((weak)) int32_t application::FN_WndEraseBkgnd(obThis*, FN_CTLDATA*, HDC) {
    return {};
}
__attribute__((weak)) int32_t application::FN_CtlEraseBkgnd(HWND, HDC) {
    return {};
}
__attribute__((weak)) int32_t application::FN_WndSetCursor(HWND, int32_t) {
    return {};
}
__attribute__((weak)) void application::FN_WndPaintIcon(HWND, HDC) {}
__attribute__((weak)) void application::FN_WndSaveFocus(HWND) {}
__attribute__((weak)) void application::FN_WndRestoreFocus(HWND) {}
__attribute__((weak)) void application::FN_WndSetLastFocus(HWND) {}
__attribute__((weak)) void application::FN_WndFocusFirst(obThis*, HWND) {}
__attribute__((weak)) HWND application::FN_FindFrameWindow(HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_WndSendToDescendants(HWND, uint32_t, uintptr_t, intptr_t) {
    return {};
}
__attribute__((weak)) void application::FN_WndSendToUnownedChildren(HWND, uint32_t, uintptr_t, intptr_t) {}
__attribute__((weak)) HWND application::FN_TooltipWindowGet(HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_MicroHelpCreate(obThis*, FN_CTLDATA*, ob_obinst*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_MicroHelpSet(HWND, const char*) {
    return {};
}
__attribute__((weak)) void application::FN_MicroHelpLayout(obThis*, HWND) {}
__attribute__((weak)) void application::FN_MicroHelpDestroy(obThis*, FN_CTLDATA*) {}
__attribute__((weak)) intptr_t application::FN_HelpWnd(HWND, uint32_t, uintptr_t, intptr_t) {
    return {};
}

// ---- dde/conversation_messages.h
__attribute__((weak)) void application::FN_DdeMessage(HWND, uint32_t, uintptr_t, intptr_t) {}
