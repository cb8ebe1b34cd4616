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

// ---- controls/procedures.h
static intptr_t passOn(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const WNDPROC own = control_procedures::previous(window);
    return own ? CallWindowProcA(own, window, message, word, value) : DefWindowProcA(window, message, word, value);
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
// ---- toolbars/tool_items.h
__attribute__((weak)) uint32_t FN_ToolItemGetExtents(FN_TOOLSET*) {
    return {};
}
__attribute__((weak)) void FN_ToolBarPaintItem(FN_TOOLSET*, FN_TOOLITEM*, HDC, HDC, HDC) {}
__attribute__((weak)) HWND FN_ToolBarTipsControl(FN_TOOLSET*) {
    return {};
}
__attribute__((weak)) HWND FN_ToolBarSetDropDown(FN_TOOLSET*, HWND) {
    return {};
}
__attribute__((weak)) HWND FN_ToolBarGetFrame(FN_TOOLSET*) {
    return {};
}
__attribute__((weak)) int32_t FN_ToolItemGetState(FN_TOOLSET*, HWND, uint16_t) {
    return -1;
}
__attribute__((weak)) int32_t FN_ToolItemSetState(FN_TOOLSET*, HWND, uint16_t, uint16_t) {
    return -1;
}
__attribute__((weak)) int32_t FN_ToolItemGetColor(FN_TOOLSET*, HWND, uint16_t) {
    return -1;
}
__attribute__((weak)) void FN_ToolItemSetColor(FN_TOOLSET*, HWND, uint16_t, uint32_t) {}
__attribute__((weak)) void FN_ToolItemSetItem(FN_TOOLSET*, HWND, uint16_t, uint16_t, const char*) {}
__attribute__((weak)) void FN_ToolItemLoad(FN_TOOLSET*, FN_TOOLITEM*, uint16_t) {}

// ---- toolbars/toolbars.h
__attribute__((weak)) FN_TOOLSET* application::FN_ToolBarInit(STG_CONTEXT*, obThis*, HWND, int32_t) {
    return {};
}
__attribute__((weak)) void application::FN_ToolBarUninit(FN_TOOLSET*) {}
__attribute__((weak)) uint32_t application::FN_ToolBarFlags(const FN_TOOLSET*) {
    return {};
}
__attribute__((weak)) void application::FN_ToolBarSetFlags(FN_TOOLSET*, uint32_t, uint32_t) {}
__attribute__((weak)) void application::FN_ToolBarSize(FN_TOOLSET*, uint32_t) {}
__attribute__((weak)) void application::FN_ToolBarShowText(FN_TOOLSET*, int32_t) {}
__attribute__((weak)) void application::FN_ToolBarShowTips(FN_TOOLSET*, int32_t) {}
__attribute__((weak)) void application::FN_ToolBarActivate(FN_TOOLSET*, int32_t) {}
__attribute__((weak)) FN_TOOLSET* application::FN_ToolBarFromHwnd(HWND) {
    return {};
}
__attribute__((weak)) void application::FN_ToolSetActivate(FN_TOOLSET*, HWND, int32_t) {}
__attribute__((weak)) void application::FN_ToolBarBuildFromMenu(obThis*, HWND, const BuiltMenu*) {}
__attribute__((weak)) void application::FN_ToolItemMenuUpdate(obThis*, MenuItem*, uint32_t) {}
__attribute__((weak)) void application::FN_ToolBarRemoveAll(obThis*, HWND) {}
__attribute__((weak)) void application::FN_ToolBarDropEmptyGroups(obThis*, HWND) {}
__attribute__((weak)) void application::FN_ToolBarDestroyAll(obThis*, HWND) {}
__attribute__((weak)) void application::FN_ToolBarSetTitles(FN_TOOLSET*, const char*, int32_t) {}
__attribute__((weak)) void application::FN_ToolBarWindowNotify(HWND, uint32_t, intptr_t) {}
__attribute__((weak)) int32_t application::FN_ToolBarGetInfo(obThis*, HWND, uint32_t, int32_t*, int32_t*,
                                                             const char**) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ToolBarGetFloatPos(obThis*, HWND, uint32_t, RECT*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ToolBarGetFixedPos(obThis*, HWND, uint32_t, int32_t*, int32_t*) {
    return {};
}
__attribute__((weak)) void application::FN_ToolBarSetFloatPos(FN_TOOLSET*, uint32_t, const RECT*) {}
__attribute__((weak)) int32_t application::FN_WorkSpaceHasToolbar(obThis*, HWND) {
    return {};
}
__attribute__((weak)) int32_t application::FN_WorkSpaceRect(obThis*, HWND, int32_t) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ToolGroupShow(FN_TOOLSET*, uint32_t, int32_t, int32_t) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ToolGroupMove(FN_TOOLSET*, uint32_t, uint32_t) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ToolGroupSetCaption(FN_TOOLSET*, uint32_t, const char*) {
    return {};
}
__attribute__((weak)) int32_t application::FN_ToolGroupSetRow(FN_TOOLSET*, uint32_t, int32_t, int32_t, int32_t) {
    return {};
}

// ---- dde/conversation_messages.h
__attribute__((weak)) void application::FN_DdeMessage(HWND, uint32_t, uintptr_t, intptr_t) {}

// ---- lists/lists.h
