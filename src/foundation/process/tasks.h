// What each thread keeps: the session that it works for, and four places for the session's layers.

#pragma once

#include "foundation/export.h"

#include <cstdint>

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

namespace process {

// How a session's mode is read. The object manager, which knows the record, sets it.
inline int32_t (*readSessionMode)(obThis* session) = nullptr;

// The library's start and end. False when the system has no thread-local slots left.
bool allocateTaskSlots();
void freeTaskSlots();

}   // namespace process
