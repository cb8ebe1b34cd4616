// What the library does when it is loaded and unloaded, and the slots in which every thread keeps the
// session it works for.

#pragma once

#include "foundation/export.h"
#include "platform/types.h"

struct obThis;   // the session record

KZ_API obThis* rt_get_current_this();                 // null on a thread without a session
KZ_API int32_t rt_is_running_exe();
KZ_API int32_t rt_add_task(obThis* session);
KZ_API int32_t rt_move_thread(obThis* session);       // also clears the task information
KZ_API int32_t rt_clear_thread();
KZ_API int32_t rt_free_task();
KZ_API void* rt_get_current_task_info(int32_t index); // 0 to 3; slot 0 holds the interpreter's recovery point
KZ_API int32_t rt_set_current_task_info(int32_t index, void* value);
KZ_API int32_t rt_get_free_task_slot();
KZ_API void WEP(int32_t unused);

HMODULE libraryModule();   // this library, as the system knows it

// The steps that other subsystems add to loading and unloading, in the order of their numbers. A step
// that fails ends loading's chain where its subsystem says so; the library stays loaded.
enum class AttachStep { window, ole, controls, transport, settings };
struct AttachHandler {
    int32_t (*attach)(HMODULE module);   // 0 for failure
    void (*detach)();                    // may be null
};
void registerAttachStep(AttachStep step, AttachHandler handler);
