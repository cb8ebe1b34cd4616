// Routines whose calls or lines are recorded in a trace file.
//
// A profile must show what an application does without one. So routines stay translated while somebody records them, but with
// instructions of their own: these write the records, and call built-in functions in a way that does. There are three forms,
// each with a RoutineCode and a translation, and those for records are made when a trace first needs them. Scripts call
// each other within the loop when both have the same form.
//
// A routine ends in the form in which it began. While that is another one than the session wants now, its calls leave the
// loop, and who is called begins in the right form (lookWhoWatches in interpreter.h).
//
// The records are those of the plain form, in the same order. There a call writes its own (engine/calls/call_trace.h), and
// the loop a line that differs from the last one: also the caller's, when a routine that was called has had others.

#pragma once

#include "engine/loop/frames.h"
#include "objmgr/upper_layers.h"

namespace recording {

// The form that routines which are called now should have.
inline frames::Recording wantedBy(const obThis* session) {
    if (!upper_layers::isWatchingObjects(session)) [[likely]]
        return frames::records_nothing;
    return upper_layers::isTraced(session, trace_line) ? frames::records_lines : frames::records_calls;
}

// The same routine in that form. Null without memory.
frames::RoutineCode* inForm(frames::RoutineCode* code, frames::Recording form);
// Of all forms of the routine whose usual one this is.
void forget(frames::RoutineCode& usual);

// A frame that the loop has made for such a routine: the call begins.
void begin(obThis* session, OB_DATA_NODE* registers);
// What is recorded at its end, which may come after the frame has gone. It is taken once.
struct End {
    uint32_t type = 0, row = 0, instance = 0;
    bool isOpen = false;   // else there is nothing to record
};
End takeEnd(OB_DATA_NODE* registers);
void write(obThis* session, const End& end, OB_TRACE_PHASE phase = trace_end);

// A built-in function is called, or has ended.
void function(obThis* session, uint16_t row, OB_TRACE_PHASE phase);

// Instructions (instructions.def). They give what a Function does.
int32_t routine(obThis* session, OB_DATA_NODE* registers, const interpreter::Instruction* instruction);
int32_t line(obThis* session, OB_DATA_NODE* registers, const interpreter::Instruction* instruction);
int32_t leave(obThis* session, OB_DATA_NODE* registers, const interpreter::Instruction* instruction);

}   // namespace recording
