// What the library does when it is loaded and unloaded, and the slots in which every thread keeps the
// session it works for.
//
// A subsystem that has something to do at these times says so with an object at file level:
//
//     const AttachStep windows(AttachOrder::window, FN_ProcessAttach, FN_ProcessDetach);

#pragma once

#include "foundation/export.h"
#include "platform/types.h"

struct obThis;   // the session record

KZ_API obThis* rt_get_current_this();   // null on a thread without a session
KZ_API int32_t rt_is_running_exe();
KZ_API int32_t rt_add_task(obThis* session);
KZ_API int32_t rt_move_thread(obThis* session);   // also clears the task information
KZ_API int32_t rt_clear_thread();
KZ_API int32_t rt_free_task();
KZ_API void* rt_get_current_task_info(int32_t index);   // 0 to 3; slot 0 holds the interpreter's recovery point
KZ_API int32_t rt_set_current_task_info(int32_t index, void* value);
KZ_API int32_t rt_get_free_task_slot();
KZ_API void WEP(int32_t unused);

// How a session's mode is read. The object manager, which knows the record, sets it.
inline int32_t (*readSessionMode)(obThis* session) = nullptr;

// Runs by itself when the library is loaded and unloaded. Answers 1, whatever the steps report.
inline constexpr uint32_t DLL_PROCESS_DETACH = 0, DLL_PROCESS_ATTACH = 1;
KZ_API int32_t DllMain(HMODULE module, uint32_t reason, void* reserved);

namespace process {

HMODULE libraryModule();   // this library, as the system knows it

// The window and OLE layers end the chain when they fail; without the controls there is no transport.
// Unloading goes the other way round and leaves out nothing.
enum class AttachOrder { window, ole, controls, transport, settings };

class AttachStep {
public:
    AttachStep(AttachOrder order, int32_t (*attach)(HMODULE module), void (*detach)() = nullptr);
};

// Floating-point operations raise no signal: their thread only notes that a result was out of range. Forgets the note,
// and tells whether there was one; `errno` is then ERANGE.
bool takeRangeError();

}   // namespace process
