// Debugging a session: breakpoints, steps, and variables that are watched.
//
// A debugger attaches to a session with two functions of its own. From then on routines that are called run in their plain form,
// which stops at each line that it was told of. A stop calls the debugger's first function on the session's thread, and the script
// waits until it answers. Meanwhile the debugger may ask for all that inspection.h offers, set and clear breakpoints, and look at
// the callers. A routine that was running when the debugger came doesn't stop before its next call.
//
//     int32_t stopped(RT_DEBUG_LOCATION* location, void*) {
//         uint32_t count;
//         OB_VAR_INFO* variables = ob_get_local_var_info(location->session, &count);
//         …
//         return answer_step_over;
//     }
//     const RT_DEBUG_CALLBACKS callbacks = {stopped, nullptr};
//     rt_start_debug(session, &callbacks, nullptr);
//     rt_breakpoint(session, 1, type, row, 14, 0, nullptr, 0);

#pragma once

#include "velmorandine/inspection.h"

// ---- stops

// A breakpoint, or the place of a stop. It belongs to the session, and its text to itself.
struct RT_DEBUG_LOCATION {
    ob_group_class_id type;   // `no_class`: in any group
    ob_vtable_id row;         // the routine
    uint32_t line;        // 0 when the outermost routine has ended: there is nothing to look at, and no session here
    char* condition;      // an expression; null for none
    uint32_t hitTarget;   // stops at every n-th hit; 0 at every one
    uint32_t hits;
    RT_WATCHPOINT* owner;   // whose value has changed; null for other stops
    int32_t serial;
    obThis* session;
};

inline constexpr int32_t serial_of_step = 0x7FFFFFFF;   // a stop that is no breakpoint's

enum RT_STEP_MODE : int32_t { step_none = 0, step_into = 1, step_over = 2, step_out = 3, step_to_line = 4 };

// What a debugger answers to a stop. Others leave the step as it is.
enum RT_DEBUG_ANSWER : int32_t {
    answer_go_on = 1,   // to the next breakpoint or change
    answer_stop = 2,    // the script ends
    answer_step_into = 3,
    answer_step_over = 4,
    answer_step_out = 5,
    answer_to_line = 6,   // that `rt_set_target_line` was given
};

struct RT_DEBUG_CALLBACKS {
    int32_t (*stopped)(RT_DEBUG_LOCATION* location, void* argument);   // an RT_DEBUG_ANSWER
    // The routine of a watched variable ends: the debugger deletes the watchpoint, now or later. Or the object is gone, whose field
    // was watched: then it is deleted after this call.
    void (*watchEnds)(RT_WATCHPOINT* watch, void* argument);   // may be null
};

// ---- attaching

KZ_API int32_t rt_start_debug(obThis* session, const RT_DEBUG_CALLBACKS* callbacks, void* argument);   // 1
// Frees all breakpoints and watchpoints and ends the script that runs. 0 when no debugger was attached.
KZ_API int32_t rt_stop_debug(obThis* session);

// ---- breakpoints. A line without a statement means the statement before it

KZ_API int32_t rt_is_line_executable(obThis* session, ob_group_class_id type, ob_vtable_id row, uint32_t line);
// Set it, or clear the first one that is there. A serial of 0 takes the next number of the process. 1, or 0 without a debugger or
// a routine, and when there is none to clear.
KZ_API int32_t rt_breakpoint(obThis* session, int32_t set, ob_group_class_id type, ob_vtable_id row, uint32_t line,
                             uint32_t hitTarget, const char* condition, int32_t serial);
KZ_API void rt_set_target_line(obThis* session, uint32_t line);   // for `answer_to_line`

// ---- watched variables: a change stops at the next line

struct RT_WATCHPOINT {
    OB_DATA_NODE snapshot;   // with data of its own
    OB_DATA_NODE* cell;      // null once its routine has ended
    int32_t isField;
    Near<ob_obinst> instance;   // is held; null for a variable, or when a script has destroyed the object
    int32_t level;              // of calls, when it was set; 0 for one that outlives its routine
    int32_t id;
    uint32_t item;               // of the array in the cell, from 1; 0 for the cell itself
    const OB_DATA_NODE* frame;   // in which the variable lives; null for one that is in none
};

// What becomes of a watchpoint when the routine ends that runs now.
enum RT_WATCH_KIND : int32_t {
    watch_in_scope = 0,     // the debugger is told
    watch_everywhere = 1,   // it stays, unless the variable was the routine's; so do 2 and 3
};
// An id of 0 takes the next number of the process. `remoteExtra` is for a session whose scripts run in a server. Null without a
// debugger, and for a constant or an indirect field. A watched field keeps its object, until a script destroys that.
KZ_API RT_WATCHPOINT* rt_create_watchpoint(obThis* session, OB_VAR_INFO* variable, int32_t kind, int32_t remoteExtra,
                                           int32_t id);
KZ_API void rt_delete_watchpoint(obThis* session, RT_WATCHPOINT* watch);   // nothing when it isn't in the list
KZ_API RT_WATCHPOINT* rt_find_watchpoint_for_watchid(obThis* session, int32_t id);

// ---- the callers of the routine that has stopped. What is asked of variables is then answered for the caller, until the debugger
// answers the stop

KZ_API int32_t ob_dbg_pop_call_stack_ntimes(obThis* session, int32_t count);    // towards the oldest; 0 beyond it
KZ_API int32_t ob_dbg_push_call_stack_ntimes(obThis* session, int32_t count);   // and back
KZ_API RT_DEBUG_LOCATION* ob_get_current_stack_location(obThis* session);   // the caller's; null when no routine runs
KZ_API void rt_free_debug_location(obThis* session, RT_DEBUG_LOCATION* location);

// ---- expressions, worked out in the routine that has stopped or in the caller that the debugger looks at

// The value is the caller's, and `rtDataFree` (modules.h) frees its data. 0 when the expression is wrong or fails: the messages tell
// why. This needs the compiler, `rodod80.dll`, beside the run time.
KZ_API int64_t ob_cm_evaluate_expression(obThis* session, const char* expression, OB_DATA_NODE* result);

// A message of the compiler. Its texts are the compiler's until the messages are discarded; line 0 means the whole.
struct CM_ERROR {
    const char* file;
    int32_t line;
    int32_t column;
    const char* message;
    const char* missing;   // the name of a type, function or object that no file has, when that is the fault; else null
};
// Those since they were last discarded, from index 0 on: 1, or 0 after the last one.
KZ_API int32_t ob_get_compiler_message(obThis* session, uint32_t index, CM_ERROR* out);
KZ_API void ob_free_compiler_messages(obThis* session);

// ---- scripts in an application server: the module "kzscr80.dll" also gets the breakpoints and watchpoints

KZ_API void rt_set_remote_debug(obThis* session, int32_t isRemote);

// ---- ending a script, on the thread that runs it

// Doesn't return, but for -1 when the thread has no session and -2 when no script runs.
KZ_API int32_t rt_external_halt();

// ---- the developer trace of the thread's session; nothing without one

KZ_API void rt_dbg_outfile(const char* name);   // "stdout", "stderr" or a file
KZ_API void rt_dbg_set(int32_t channel);
KZ_API void rt_dbg_del(int32_t channel);
KZ_API void rt_dbg_on();
KZ_API void rt_dbg_off();
