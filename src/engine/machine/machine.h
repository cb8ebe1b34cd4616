// Machine code for routines that run often: a just-in-time compiler.
//
// A routine begins as instructions that the loop runs (engine/loop/instructions.h). Once it has been entered, or a loop
// in it has gone round, `warmth` times, the simple ones among them are written as machine code. It works on the same
// registers and frames, so the two can take over from each other before any instruction.
//
// Machine code knows only the usual case of each instruction, its fast path. When something else turns up, such as a
// null, an overflow, an error or a routine without machine code, it has changed nothing yet, and falls back to the
// loop. So what an instruction means is told in the loop alone. For decimals and texts it calls the functions that the
// loop uses too.
//
//   machine.cpp          the way between the loop and machine code; which routines get it
//   writer.cpp           the way through a routine: jumps, and where the loop may come in
//   homes.cpp            arrays and whole numbers of variables that stay in registers of the processor
//   write_numbers.cpp    whole numbers and doubles
//   write_conditions.cpp comparisons and jumps
//   usual_decimals.cpp   decimals as they usually are
//   write_decimals.cpp   all others
//   write_texts.cpp      texts and built-in functions
//   write_handlers.cpp   opcodes that run by their handlers, and the functions that machine code calls
//   write_any.cpp        values of any type
//   write_places.cpp     fields of objects, shared variables, arguments by reference
//   write_items.cpp      items of arrays
//   write_objects.cpp    what variables and fields hold
//   write_structures.cpp structures, and new objects
//   structure_code.cpp   what a class of structures has for itself
//   write_calls.cpp      calls between scripts, and their returns
//   shared_code.cpp      what all routines call
//   code_memory.cpp      where machine code lies
//   assembler.h          the processor's instructions
//
// Without support for a processor or without memory that can run, everything is left to the loop.

#pragma once

#include "engine/loop/instruction_kinds.h"
#include "objmgr/instances/structure_code.h"   // `warmth`

namespace machine {

using namespace interpreter;

// Where machine code has left off. `place` has the address of the instruction, and above it that of the code in the loop
// that does it.
struct Left {
    uint64_t place;
    OB_DATA_NODE* registers;
};
extern Left (*enter)(OB_DATA_NODE* registers, InterpreterState* state, uint32_t code);
extern uint32_t leave;   // where machine code goes to return to the loop, with `place` in rax

// What a routine's translation knows of its machine code.
struct Entries {
    uint32_t code, size;
    uint32_t places[];   // by instruction: where the loop may come in, or 0
};

// What calls between routines take of the processor's stack, however deep they go.
inline constexpr uint32_t most_stack = 512 << 10;

// By operation, for tests: 1 when a routine with machine code has it, 2 when it got some itself. Null for all others.
inline uint8_t* covered = nullptr;

// Marks the places in a new translation where rounds are counted.
void prepare(const Translation& translation, Instruction* instructions);
// The loop has come to such a place. Gives the address of the code that does the instruction there.
uint32_t count(obThis* session, frames::RoutineCode& routine, const Instruction* instruction);

// An exception of C++ can't pass through machine code. It is kept meanwhile, and the loop throws it again.
void throwAgain();   // when there is one

}   // namespace machine
