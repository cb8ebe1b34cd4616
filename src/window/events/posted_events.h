// Events that scripts fire themselves, and messages that wait their turn behind the session's requests.

#pragma once

#include "objmgr/session/session.h"
#include "platform/message.h"

struct FN_TRIGGER;
struct RT_POSTED_ROUTINE;

// Messages to the window layer's windows, with the address of a record. They count only when this layer has posted them.
inline constexpr uint32_t message_trigger = 0x805, message_posted_routine = 0x808;

KZ_API int32_t fnHandleTriggerEventMsg(FN_TRIGGER* trigger);
KZ_API int32_t FN_PostedRoutine(obThis* session, ob_obinst* instance, void* routine);   // 1 when it was posted

inline namespace application {   // within the library

int32_t FN_TriggerRun(FN_TRIGGER* trigger);   // and frees it
void FN_MessageSetParms(obThis* session, int32_t word, int32_t value);
int32_t FN_PostMessageQueued(HWND window, uint32_t message, uintptr_t word, intptr_t value);   // 0 on failure

}   // namespace application
