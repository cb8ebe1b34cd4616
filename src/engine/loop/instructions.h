// The instructions into which the loop translates a routine's p-code at its first call (translator.cpp).
//
// An instruction has three addresses and works on the registers of the frame (frames.h), so most pushes of the p-code
// need none at all. `go` is the address of the machine code that does the work (run_instructions.cpp): the library lies
// below 4 GB. `a` is where the result goes, `b` an operand, `c` and `d` a third register, a constant, an address, or in
// `d` the way of a jump in bytes.
//
// Everything behind a routine's instructions belongs to them: what their calls know of the routine that is called, and
// constants. Sessions share all of it, so what changes later is written in one piece.

#pragma once

#include "engine/loop/frames.h"

namespace interpreter {

struct Instruction {
    uint32_t go;
    uint16_t a, b;
    int32_t c, d;
};
static_assert(sizeof(Instruction) == 16);

// Relations in the order of RELATIONS. An instruction has six kinds, one after the other.
#define RELATIONS(X, form) X(form, EQ, ==) X(form, NE, !=) X(form, LT, <) X(form, LE, <=) X(form, GT, >) X(form, GE, >=)
#define RELATION_NAMES(X, form) X(form##EQ) X(form##NE) X(form##LT) X(form##LE) X(form##GT) X(form##GE)

// `not…` jumps when the relation doesn't hold or an operand is null, `if…` when it holds, and `set…` gives a boolean.
// K: the right operand is a constant. Long, Int and Number tell the type of the operands.
#define COMPARISONS(X)                                                                                          \
    RELATION_NAMES(X, notLong)                                                                                  \
    RELATION_NAMES(X, notLongK)                                                                                 \
    RELATION_NAMES(X, ifLong) RELATION_NAMES(X, ifLongK) RELATION_NAMES(X, setLong) RELATION_NAMES(X, setLongK) \
        RELATION_NAMES(X, notInt) RELATION_NAMES(X, notIntK) RELATION_NAMES(X, ifInt) RELATION_NAMES(X, ifIntK) \
            RELATION_NAMES(X, setInt) RELATION_NAMES(X, setIntK) RELATION_NAMES(X, notNumber)                   \
                RELATION_NAMES(X, notNumberK) RELATION_NAMES(X, ifNumber) RELATION_NAMES(X, ifNumberK)          \
                    RELATION_NAMES(X, setNumber) RELATION_NAMES(X, setNumberK)

// These only compute: they can't fail, and their result may go to any register.
#define CALCULATIONS(X)                                                                                    \
    X(addLong)                                                                                             \
    X(addLongK)                                                                                            \
    X(subtractLong) X(multiplyLong) X(multiplyLongK) X(remainderLongK) X(addInt) X(addIntK) X(subtractInt) \
        X(multiplyInt)

#define INSTRUCTIONS(X)                                                                                              \
    X(begin)                                                                                                         \
    X(end)                                                                                                           \
    X(cell) X(move) X(moveWord) X(push) X(tag) X(address) X(moveNumber) X(constantNumber) X(moveDecimal)             \
        X(constantDecimal) CALCULATIONS(X) X(remainderLong) X(addNumber) X(addNumberK) X(subtractNumber)             \
            X(subtractNumberK) X(multiplyNumber) X(multiplyNumberK) X(divideNumber) X(divideNumberK) X(addToNumber)  \
                X(takeFromNumber) X(multiplyIntoNumber) X(intToLong) X(longToNumber) X(intToNumber) X(numberToLong)  \
                    X(logicalAnd) X(logicalOr) X(logicalNot) X(jump) X(ifTrue) X(notTrue) COMPARISONS(X) X(countLE)  \
                        X(countLEK) X(handler) X(leap) X(call) X(callMethod) X(release) X(returnCell) X(returnEntry) \
                            X(returnNumber) X(returnDecimal) X(returnNothing)

enum Operation : uint16_t {
#define X(name) do_##name,
    INSTRUCTIONS(X)
#undef X
        operation_count
};

// By operation: the address of its code.
extern uint32_t operations[operation_count];

// What stands before the first instruction of a routine.
struct Translation {
    uint32_t count;
    Near<const uint16_t> offsets;   // by instruction: the program counter behind the opcode that it does
    uint32_t usesResult;            // 1: the routine uses its last entry, and clears it when it begins
    uint32_t unused;
};
static_assert(sizeof(Translation) % sizeof(Instruction) == 0);

// What a call knows of its target. The routine is found at the first call for each class, and again when code was freed
// anywhere.
struct CallSite {
    static constexpr uint32_t ways = 4;
    static uint32_t wayOf(uint32_t type) { return type >> 6 & (ways - 1); }
    uint64_t found[ways] =
        {};   // the run-time class, and above it the routine's code; in one word, since threads share it
    uint32_t generation = 0;
    Near<const uint16_t> words{};      // of the instruction that calls
    uint16_t type = 0, selector = 0;   // of a function of a class
    uint16_t row = 0, count = 0;
    uint32_t shape = 0;   // of the arguments (frames.h)
};

const Translation& translationOf(const Instruction* start);
// Makes the instructions of a routine, unless it has them. False when it has to run in the plain form.
bool translate(obThis* session, frames::RoutineCode* code);
// The program counter behind an instruction, and the instruction where an offset of the p-code begins.
uint32_t offsetBehind(const frames::RoutineCode& code, const Instruction* instruction);
const Instruction* instructionAt(const frames::RoutineCode& code, uint32_t offset);

enum Outcome { failed, completed, uncaught };   // of a routine

// After an instruction of the plain form, or one that left an exception or a halt. False when the routine ends; else
// the program counter stands where it goes on.
bool goesOn(obThis* session, int32_t result, Outcome* outcome);

// Runs the newest frame to the end of its routine, and what it calls. Without a session it fills `operations`.
Outcome runInstructions(obThis* session);

// ---- for the loop: what is rare, or calls into the system

// After an instruction that failed (0), or left an exception or a halt. Where to go on, in the frame that is the newest
// then; null when the loop ends.
const Instruction* recover(obThis* session, const Instruction* instruction, int32_t result, Outcome* outcome);
// Raises an error there, and goes on likewise.
const Instruction* fail(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, int32_t error,
                        Outcome* outcome);
// The routine that a call means, when its arguments lie as it takes them. Null for all else: the call goes through
// `callOutside`.
frames::RoutineCode* findFunction(obThis* session, OB_DATA_NODE* registers, CallSite& site);
frames::RoutineCode* findMethod(obThis* session, OB_DATA_NODE* registers, OB_RUNTIME_CLASS* type, CallSite& site);
int32_t callOutside(obThis* session, OB_DATA_NODE* registers, const Instruction* call, ob_obinst* instance);
// The object of a call that has ended, when nobody holds it any more.
void endUnheld(obThis* session, ob_obinst* instance, OB_DATA_NODE* registers, const Instruction* call);
// Ends a frame within the loop before its routine has. The instruction that called it.
const Instruction* endFrame(obThis* session, OB_DATA_NODE* registers);
// What the routine that was entered from C++ gives.
void giveResult(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);

}   // namespace interpreter
