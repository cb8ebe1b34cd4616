// A message of a window becomes an event of its object, and what the script answers becomes the message's result.
//
//     window procedure -> token of the message (message_events.h) -> event of the class -> arguments by the token's pattern ->
//     the script -> its answer, or the control's own procedure

#pragma once

#include "objmgr/session/session.h"
#include "toolkit/controls.h"
#include "toolkit/message.h"
#include "window/events/event_tokens.h"

// Notifications, beside those of the controls, that a control's procedure sends to its parent by WM_COMMAND.
inline constexpr uint16_t button_focused = 16, button_left = 17, bar_focused = 19, bar_left = 20,
                          drop_down_modified = 19, rich_text_modified = 7, edit_modified = 1548,
                          drag_drop_code =
                              90;   // of lists, trees, tabs and progress bars; enter, leave and within follow

inline constexpr int32_t event_ran = 0, event_missing = 1, event_not_fired = 2;   // other values: the run's failure

inline namespace application {   // within the library

// `answer` gets what the script returns, 0 when none ran.
int32_t FN_WndEvent(HWND window, uintptr_t word, intptr_t value, uint32_t token);
int32_t FN_InstEvent(obThis* session, ob_obinst* instance, uintptr_t word, intptr_t value, uint32_t token,
                     int32_t* answer = nullptr);
// Whether anything would run.
bool FN_InstHasScript(obThis* session, ob_obinst* instance, uint32_t token);
int32_t FN_InstEventById(obThis* session, ob_obinst* instance, uint32_t event);
void FN_EventBroadcast(HWND window, uint32_t token);   // to all that lies in it; not to a window itself
int32_t FN_EventDispatch(obThis* session, ob_obinst* instance, uintptr_t word, intptr_t value, uint32_t token,
                         uint32_t event, int32_t* answer = nullptr);

// The event, and unless the script has dealt with the message the old procedure.
intptr_t FN_WndDefault(WNDPROC old, HWND window, uint32_t message, uintptr_t word, intptr_t value, uint32_t token);
intptr_t FN_WndDefaultEvent(HWND window, uint32_t message, uintptr_t word, intptr_t value, uint32_t token,
                            int32_t* handled);
intptr_t FN_CallOldProc(WNDPROC procedure, HWND window, uint32_t message, uintptr_t word, intptr_t value);

intptr_t FN_CtlNotify(HWND window, uint32_t message, uintptr_t word,
                      HWND control);   // WM_COMMAND, WM_HSCROLL, WM_VSCROLL
intptr_t FN_CtlNotifyWm(HWND window, uint32_t message, uintptr_t word, NMHDR* header);
intptr_t FN_WndMenuEvent(HWND window, uint32_t message, uintptr_t word, intptr_t value);
intptr_t FN_DataStoreNotify(HWND window, uint32_t message, uintptr_t word, HWND control, void* context);

}   // namespace application
