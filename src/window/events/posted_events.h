// Events that scripts fire themselves, and messages that wait their turn behind the session's requests.

#pragma once

#include "objmgr/session/session.h"
#include "toolkit/message.h"

struct FN_TRIGGER;
struct RT_POSTED_ROUTINE;

// Messages that this layer sends and posts to windows of applications. The value of some is a record or a menu: these count only
// when they were posted by `believed_values::postOwn`.
inline constexpr uint32_t message_set_focus = 0x800,   // to the window in the word, when what waits has been done
    message_drag_drop = 0x801, message_drag_enter = 0x802, message_drag_leave = 0x803, message_drag_within = 0x804;
inline constexpr uint32_t message_trigger = 0x805, message_posted_routine = 0x808;
inline constexpr uint32_t message_lay_out_pages = 0x809;   // to a tab control, which then shows the first choice
inline constexpr uintptr_t only_without_selection = 1;     // its word, where that may have been done
inline constexpr uint32_t message_redraw_menu_bar = 0x80A,
                          message_destroy_menu = 0x80B;   // which nobody shows any more

KZ_API int32_t fnHandleTriggerEventMsg(FN_TRIGGER* trigger);
KZ_API int32_t FN_PostedRoutine(obThis* session, ob_obinst* instance, void* routine);   // 1 when it was posted

inline namespace application {   // within the library

int32_t FN_TriggerRun(FN_TRIGGER* trigger);   // and frees it
void FN_MessageSetParms(obThis* session, int32_t word, int32_t value);
int32_t FN_PostMessageQueued(HWND window, uint32_t message, uintptr_t word, intptr_t value);   // 0 on failure

}   // namespace application
