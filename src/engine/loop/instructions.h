// The instructions into which the loop translates a routine's p-code at its first call (translator.cpp).
//
// They are those of a register machine, with three addresses: registers are places in the frame (frames.h), so most pushes of
// the p-code need no instruction at all. `go` is the address of the machine code that does the work (run_instructions.cpp):
// the library lies below 4 GB. `a` is where the result goes, `b` an operand, `c` and `d` a third register, a constant, an
// address, or in `d` the way of a jump in bytes.
//
// Everything after a routine's instructions belongs to them: what their calls know of the routine that is called, and
// constants. Sessions share all of it, so what changes later is written in one piece.

#pragma once

#include "engine/loop/frames.h"

namespace machine {
struct Entries;   // engine/machine/machine.h
}

namespace interpreter {

// What an instruction has the address of.
template <class Record>
Record* pointerIn(int32_t operand) {
    return nearPointer<Record>(static_cast<uint32_t>(operand));
}

struct Instruction {
    uint32_t go;
    uint16_t a, b;
    int32_t c, d;

    template <class Record>
    Record& record() const {   // whose address is in `c`
        return *pointerIn<Record>(c);
    }
    const uint16_t* words() const { return pointerIn<const uint16_t>(c); }   // of the opcode whose address is there
    template <class Function>
    Function function() const {   // whose address is in `d`
        return reinterpret_cast<Function>(static_cast<uintptr_t>(static_cast<uint32_t>(d)));
    }
    const Instruction* target() const {   // of a jump
        return reinterpret_cast<const Instruction*>(reinterpret_cast<const char*>(this) + d);
    }
};
static_assert(sizeof(Instruction) == 16);

enum Operation : uint16_t {
#define INSTRUCTION(name, ...) do_##name,
#include "engine/loop/instructions.def"
    operation_count
};

// By operation: the address of its code.
extern uint32_t operations[operation_count];

// What stands before the first instruction of a routine.
struct Translation {
    uint32_t count;
    Near<const uint16_t> offsets;      // by instruction: the program counter after the opcode that it does
    Near<const uint16_t> operations;   // and its Operation, since `go` may lead to machine code
    Near<machine::Entries> machine{};
    uint32_t rounds = 0;   // counted until there is machine code
    uint32_t unused[3] = {};
};
static_assert(sizeof(Translation) % sizeof(Instruction) == 0);

// Sessions on several threads share translated code. What changes there is read no later and written no earlier than it
// stands in the source.
template <class Word>
Word readShared(const Word& place) {
    return __atomic_load_n(&place, __ATOMIC_ACQUIRE);
}
template <class Word>
void writeShared(Word& place, std::type_identity_t<Word> value) {
    __atomic_store_n(&place, value, __ATOMIC_RELEASE);
}

// What an instruction knows that calls a script. The routine is found at the first call for each class, and again when code
// was freed anywhere.
struct CallSite {
    // ---- what it has found, in words that threads share
    static constexpr uint32_t most_classes = 8;
    uint64_t found[most_classes] = {};   // the run-time class, and above it the routine's code; by first call
    uint64_t outside[4] =
        {};   // classes whose routines are not called within the loop, and above them a TextAccess or module function
    uint32_t generation = 0;   // of all code, as of then

    // ---- the opcode
    Near<const uint16_t> words{};      // null for a catch clause
    uint16_t type = 0, selector = 0;   // of a function of a class, or the type of an ancestor
    uint16_t row = 0;                  // not for a call by name, nor for a constructor

    // ---- its arguments, the first one in the lowest bits
    uint16_t count = 0;
    uint16_t lent = 0;       // 1 for a structure that others have (structures.h)
    uint16_t borrowed = 0;   // 1 for a structure or an array that is in no variable of the caller
    uint16_t arrays = 0;     // 1 for an array that nobody changes during the call, unless the routine does
    uint16_t uncopied = 0;   // and 1 when it is passed by value (array_arguments.h)
    uint32_t shape = 0;      // how they lie (frames.h)

    // ---- what comes after it
    bool takesShort = false;   // the result may be a short text that lies in its entry
    uint32_t resume = 0;       // machine code, or 0

    // Asked before `found` is read, since that is written first.
    bool isCurrent() const { return readShared(generation) == codeGeneration.load(std::memory_order_relaxed); }
    void setCurrent(uint32_t since) { writeShared(generation, since); }
    static frames::RoutineCode* codeIn(uint64_t found) {
        return nearPointer<frames::RoutineCode>(static_cast<uint32_t>(found >> 32));
    }
    frames::RoutineCode* codeFor(uint32_t type) const {
        for (const uint64_t& place : found)
            if (const uint64_t known = readShared(place); static_cast<uint32_t>(known) == type) return codeIn(known);
        return nullptr;
    }
    // Of a function of a class that is a module's: the address of its routine, which is remembered apart from scripts, with a mark that
    // no access has. 0 for others.
    static constexpr uint64_t module_mark = uint64_t{0xFFFFFFFF} << 32;
    uint32_t moduleRoutine() const {
        return readShared(outside[1]) == (module_mark | codeGeneration.load(std::memory_order_relaxed))
                   ? static_cast<uint32_t>(readShared(outside[0]))
                   : 0;
    }
    void rememberModule(uint32_t routine, uint32_t since) {
        writeShared(outside[0], routine);
        writeShared(outside[1], module_mark | since);
    }
    // 0 when it is not known.
    uint64_t outsideFor(uint32_t type) const {
        for (const uint64_t& place : outside)
            if (const uint64_t known = readShared(place); static_cast<uint32_t>(known) == type) return known;
        return 0;
    }
};

// A call by name, which depends also on what the arguments are.
struct NamedSite : CallSite {
    static constexpr uint32_t most = 6;   // arguments
    uint64_t kinds[most] = {};
    uint32_t version = 0;   // odd while a session writes what it has found
    // `TriggerEvent` with a name alone: what is called is the event.
    bool firesEvent = false;
    bool postsEvent = false;   // the same for `PostEvent`, which runs no script yet
    // By argument: 1 for a text, a date or a time that is a constant, or that of a variable, a field or an item.
    uint16_t lentTexts = 0;
    uint16_t pooledTexts = 0;   // and 1 for a constant
};

// One dimension of a bounded array with several: its part of the index is the distance from the lower bound by `stride`.
struct Dimension {
    int32_t lower, upper;
    uint32_t stride;
    uint32_t first;   // what the first item counts as: 1 when the next instruction takes a subscript, else 0
};
struct TwoDimensions {
    Dimension one, other;
};

inline constexpr uint16_t no_register = 0xFFFF;   // for the object whose routine runs, and for a constant

// What an access to a field or an item needs when it is no plain one: its opcodes, which then run by their handlers.
struct AccessSite {
    static constexpr uint32_t unknown = UINT32_MAX, tag_of_entry = UINT32_MAX, tag_of_reference = UINT32_MAX - 1;
    uint32_t index = unknown;       // of the field, once an access has gone the long way: ask `knownIndex`
    Near<const uint16_t> place{};   // the opcode that gives the value or the place: `SM_DOT`, `SM_INDEX` and their kin
    Near<const uint16_t> store{};   // the one that stores there, or null
    Near<const uint16_t> subscript{};   // the one that checks the subscript of an item; null after `dimension`
    Near<const uint16_t> argument{};    // the one that pushes the array, when that is an argument by reference
    uint32_t value = 0;                 // a constant that is stored or added
    uint32_t head = 0;                  // flags and type of its cell. Without one, the bits that are stored
    uint32_t tag = tag_of_entry;        // of the array: group and flag of its entry, or where they are
    uint16_t base = 0;                  // a free entry, and all after it
    uint16_t hasConstant = 0;

    // Threads share the site, and all of them find the same index.
    uint32_t knownIndex() const { return __atomic_load_n(&index, __ATOMIC_RELAXED); }
    void learnIndex(uint32_t found) { __atomic_store_n(&index, found, __ATOMIC_RELAXED); }
};

// A class of which an object has to be, or of a descendant.
struct ClassSite {
    // The class of the last one that was, and above it the generation of all code as of then; in one word, since threads share it.
    uint64_t passed = 0;
    uint16_t type = 0;   // in the routine's group
    uint16_t unused[3] = {};
};

// A shared or global variable. Each session has a cell of its own: the one that was asked for last is remembered.
struct VariableSite {
    uint64_t found = 0;   // the session's interpreter state, and above it the cell; in one word, since threads share it
    uint32_t generation = 0;        // as of a CallSite
    uint32_t group = 0;             // in which its type is valid
    Near<const uint16_t> words{};   // of the opcode that pushes it
    uint32_t unused = 0;
};

// What an operand does to a number in a field or an item: to a double or a decimal, and to a whole number. There, odd
// ones are for 32 bits, and negative ones take away.
enum Change : int32_t { by_adding, by_subtracting, by_multiplying };
enum WholeChange : int32_t { adds_long = 1, takes_long = -1, adds_int = 2, takes_int = -2 };

enum RealLimit : int32_t { no_limit, largest_is_too_large, beyond_largest };
enum Rounding : int32_t { rounds_down = 1, rounds_up = 2 };   // as the processor knows them

// A call of a built-in function, or an opcode that does the same.
inline constexpr uint32_t most_placed = 4;
struct SystemSite {
    OB_NATIVE_FUNC function = nullptr;
    Near<const uint16_t> words{};   // of the instruction that calls
    uint16_t count = 0;
    uint16_t readOnly = 0;     // by argument: 1 when it is declared so
    uint16_t references = 0;   // and 1 when it is a reference
    bool onlyReads = false;    // that holds for all
    // It runs no script, and needs nothing but its arguments: they stay where they are.
    bool isAlone = false;
    uint16_t first = 0;              // the register where the entries of its arguments begin
    uint16_t temporary = 0;          // by argument: 1 for one that belongs to the call
    uint16_t pooled = 0;             // and 1 for a text among the constants
    uint16_t numbers = 0;            // and 1 for one that is a number by its declaration, and has nothing to free
    uint16_t at[most_placed] = {};   // registers, or `no_register`
    uint64_t constants[most_placed] = {};
};

const Translation& translationOf(const Instruction* start);
Operation operationOf(const frames::RoutineCode& code, const Instruction* instruction);
// Makes the instructions of a routine, unless it has them. False when it has to run in the plain form.
bool translate(obThis* session, frames::RoutineCode* code);
// The program counter after an instruction, and the instruction where an offset of the p-code begins.
uint32_t offsetBehind(const frames::RoutineCode& code, const Instruction* instruction);
const Instruction* instructionAt(const frames::RoutineCode& code, uint32_t offset);

enum Outcome { failed, completed, uncaught };   // of a routine

// After an instruction of the plain form, or one that left an exception or a halt. False when the routine ends; else
// the program counter stands where it goes on.
bool goesOn(obThis* session, int32_t result, Outcome* outcome);

// Runs the newest frame to the end of its routine, and what it calls. Without a session it fills `operations`.
Outcome runInstructions(obThis* session);

// The item of an array for an argument by reference. The call leaves the entry with the address of the item, and after that
// the address of the array, as they are.
ob_narray* arrayOfItem(obThis* session, OB_DATA_NODE* registers, uint32_t variable);   // null for a missing one
int32_t makeItemPacket(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
// Before a routine runs that might free the array. False without memory.
bool keepItem(obThis* session, OB_DATA_NODE* registers, uint32_t argument);

// ---- for the loop: what is rare, or calls into the system

// After an instruction that failed (0), or left an exception or a halt. Where to go on, in the frame that is the newest
// then; null when the loop ends.
const Instruction* recover(obThis* session, const Instruction* instruction, int32_t result, Outcome* outcome);
// The entry of the expression stack that begins at a register.
inline EXPR_STACK_NODE* entryAt(OB_DATA_NODE* registers, uint32_t index) {
    return reinterpret_cast<EXPR_STACK_NODE*>(registers + index);
}
// Makes the frame the newest for everybody, with the program counter after the instruction.
void standAt(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, EXPR_STACK_NODE* top);
// Raises an error at the instruction. What `rt_error` gives.
int32_t raise(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, int32_t error);
// The same, and goes on as `recover` does.
const Instruction* fail(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, int32_t error,
                        Outcome* outcome);
// The routine that a call means, when its arguments lie as it takes them. Null for all else: the call goes through
// `callOutside`.
frames::RoutineCode* findFunction(obThis* session, OB_DATA_NODE* registers, CallSite& site);
frames::RoutineCode* findMethod(obThis* session, OB_DATA_NODE* registers, OB_RUNTIME_CLASS* type,
                                const Instruction* call);
// For the next calls from here: the routine that a class has, or 0 for one that belongs to none. Null when its arguments lie in
// another way; such a call is remembered as one that leaves the loop.
frames::RoutineCode* remember(CallSite& site, uint32_t type, frames::RoutineCode* code);
// What an ancestor's row stands for, as it is in `found`: above a number other than 0, the code, or 0 for an event
// without a script. 0 for all else.
uint64_t findAncestor(obThis* session, OB_DATA_NODE* registers, CallSite& site);
uint16_t returnTypeOf(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_vtable_id row);   // `type_any`: unknown
// A script with a body, or null.
frames::RoutineCode* scriptOf(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_vtable_id row);
// What a call by name means, with its arguments put into the frame. Null when it goes through `callNamed`.
frames::RoutineCode* enterNamed(obThis* session, OB_DATA_NODE* registers, const Instruction* call,
                                ob_obinst** instance);
// The same for a routine that is remembered and has machine code. Null for all others, with nothing changed.
frames::RoutineCode* enterRemembered(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
int32_t callNamed(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
// Events (fired_events.cpp). In machine code only those that are remembered and have some, too.
bool postEvent(obThis* session, OB_DATA_NODE* registers,
               const Instruction* call);   // false: it goes the way of the opcode
frames::RoutineCode* enterEvent(obThis* session, OB_DATA_NODE* registers, const Instruction* call, bool isMachineCode);
int32_t answerEvent(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);   // a Function
// A method of an outside object (outside_methods.cpp), and whether the class calls such by a list of arguments.
int32_t callMember(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
bool takesMembers(obThis* session, const frames::RoutineCode& caller, OB_RUNTIME_CLASS* type, NamedSite& site);
int32_t callOutside(obThis* session, OB_DATA_NODE* registers, const Instruction* call, ob_obinst* instance);
// From machine code, which doesn't know the object.
int32_t callFunctionOutside(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
int32_t callMethodOutside(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
// A function of a module that takes plain numbers: the near address of the routine, by which `callModule` calls it. 0 for all else.
inline constexpr uint32_t first_address = 1 << 20;   // above every TextAccess
uint32_t moduleFunction(obThis* session, OB_GROUP* group, ob_proto_entry& routine, uint32_t count);
int32_t callModule(obThis* session, OB_DATA_NODE* registers, const Instruction* call, ob_obinst* instance,
                   const ob_proto_entry& routine);
// A new object in its entry, without its constructor. Null when it has to be made by the handler.
ob_obinst* createObject(obThis* session, OB_DATA_NODE* registers, const Instruction* create);
int32_t createByHandler(obThis* session, OB_DATA_NODE* registers, const Instruction* create);
// The constructor has failed. An object that it has given to others stays, unless it is forced to go.
void endCreation(OB_DATA_NODE* registers, const Instruction* create, bool force);
// A variable or field gets another object, or null. The old one, when nobody but a stack may hold it now.
ob_obinst* exchangeObject(OB_DATA_NODE& place, const OB_DATA_NODE& value);
// For `narrow`: 0 after an error.
int32_t checkClass(obThis* session, OB_DATA_NODE* registers, const Instruction* check);
int32_t endReplaced(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, ob_obinst* object);
int32_t assignObject(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
int32_t assignFieldObject(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);   // as accessField
// The object of a call that has ended, when nobody holds it any more.
void endUnheld(obThis* session, ob_obinst* instance, OB_DATA_NODE* registers, const Instruction* call);
// Runs an opcode by its handler, with all hidden that lies below its operands.
int32_t runAlone(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
// Do the access by its handlers (long_way.cpp). 1, or 0 when it fails.
int32_t accessArgument(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
int32_t accessVariable(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
int32_t accessThrough(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
int32_t accessField(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
int32_t accessItem(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
// Up to a place that a store goes to. Null when that needs the long way.
OB_DATA_NODE* extendArray(obThis* session, ob_narray& array, uint32_t index);
int32_t accessBound(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
// Texts (text_instructions.cpp). False for one that would be too long.
inline constexpr int32_t frees_right = 1, frees_left = 2, is_negated = 4, is_joined_again = 8;
bool equalTexts(obThis* session, OB_DATA_NODE* registers, const Instruction& comparison);
bool joinTexts(obThis* session, OB_DATA_NODE* registers, const Instruction& join);
bool appendText(obThis* session, OB_DATA_NODE* registers, const Instruction& append);
bool constantText(obThis* session, OB_DATA_NODE* registers, const Instruction& constant);
bool ownText(obThis* session, OB_DATA_NODE* registers, const Instruction& own);
bool keepText(obThis* session, OB_DATA_NODE* registers, const Instruction& keep);
bool resultText(obThis* session, OB_DATA_NODE* registers, const Instruction& result);
bool passText(obThis* session, OB_DATA_NODE* registers, const Instruction& pass);
bool assignText(obThis* session, OB_DATA_NODE* registers, const Instruction& assignment);
bool copyText(obThis* session, OB_DATA_NODE* registers, const Instruction& copy);
// A short text that lies after its cell gets a block, for all who don't know of such. Any other cell stays as it is.
bool keepInBlock(obThis* session, OB_DATA_NODE& cell);
// The variable takes over what is no longer needed elsewhere.
bool handText(obThis* session, OB_DATA_NODE& variable, const OB_DATA_NODE& value, uint16_t place);

// It gets a copy of what stays where it is. `owner` is a TextOwner.
bool putCopy(obThis* session, OB_DATA_NODE& variable, const OB_DATA_NODE& value, uint16_t place, int32_t owner);
// A text with a block of its own, which a handler may take over.
OB_DATA_NODE textForHandler(obThis* session, const OB_DATA_NODE& text, int32_t owner);
// Texts that are stored outside the frame (text_places.cpp).
bool joinAtField(obThis* session, OB_DATA_NODE* registers, const Instruction& join);
bool joinAtPlace(obThis* session, OB_DATA_NODE* registers, const Instruction& join);
int32_t setFieldText(obThis* session, OB_DATA_NODE* registers, const Instruction* store);   // a WorkEnd
int32_t setThroughText(obThis* session, OB_DATA_NODE* registers, const Instruction* store);

// ---- functions of numbers (intrinsics.cpp)

using NumberFunction = double (*)(double);
NumberFunction functionOfNumber(uint16_t opcode);   // null for an opcode that is none, or not defined for all numbers

// ---- built-in functions (system_calls.cpp, text_functions.cpp)

int32_t callSystem(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
// The built-in function of a row; null when it is no plain one. The site learns how it takes its arguments.
OB_NATIVE_FUNC findSystemFunction(obThis* session, uint16_t row, SystemSite& site);

// What a `function` instruction does. After the first two an exception or a halt may wait.
enum WorkEnd : int32_t { work_failed, work_done, work_quiet };
using Function = int32_t (*)(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
int32_t callAlone(obThis* session, OB_DATA_NODE* registers, const Instruction* call);
// One that does without the call; null when there is none.
Function quickFunction(OB_NATIVE_FUNC function, bool* givesText);
Function quickOpcode(uint16_t opcode, bool* givesText);

// Values of any type (any_instructions.cpp). The first gives an operator or a conversion, or null.
Function quickAny(uint16_t opcode);
inline constexpr uint64_t has_own_tag = UINT64_MAX;   // of an entry that gets a copy of what it has
int32_t ownAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);   // into an entry
// Make it an argument, and the result of a routine in its entry. With `temporary` it is what an entry has already.
int32_t passAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
int32_t resultAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
// To a variable, or to the place whose address is in the entry `a`.
int32_t assignAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);
// Whether an argument needs no more to become a variable of any type. The data of a number moves beside it.
bool staysAny(const OB_DATA_NODE& declared, OB_DATA_NODE& argument);

// Ends a frame within the loop before its routine has. The instruction that called it.
const Instruction* endFrame(obThis* session, OB_DATA_NODE* registers);
const Instruction* endWithoutResult(obThis* session, OB_DATA_NODE* registers, const Instruction* release);
// What the routine that was entered from C++ gives.
void giveResult(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);

}   // namespace interpreter
