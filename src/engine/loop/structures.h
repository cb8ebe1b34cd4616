// Structures in translated code: when they are copied, and when the copy is left out (copy elision).
//
// A structure belongs to one variable, and whoever else gets it gets a copy. Where nobody could tell the difference, there
// is none:
//
// - A variable that is passed by value is lent (CallSite::lent). The routine that is called makes the copy, unless it only
//   reads that argument. Nobody else can change the caller's variable meanwhile. The argument is then no holder.
// - A field or an item is lent in the same way, to a routine that is quiet: what it does changes no structure elsewhere.
// - A variable that its routine returns gives its structure away.
// - A structure that nobody holds yet, such as a result, is taken over.
//
// Only of structures that are values all through (`class_is_value`): others have destructors, which count copies.
//
// An object that is passed is lent as well, when the routine only reads the argument and somebody holds the object. Should
// that one let go during the call, the frame keeps it, as entries of the stack do (frames::holdsInstance).

#pragma once

#include "engine/loop/instructions.h"
#include "objmgr/instances/local_instance.h"

namespace structures {

// The structure of a cell, when it is a value all through; else null.
inline OB_OBJECT_LOCAL* valueIn(const OB_DATA_NODE& cell) {
    if (!cell.holdsObject() || cell.isNull() || !cell.instance) return nullptr;
    OB_OBJECT* object = baseOf(cell.instance);
    return object->type && object->type->has(class_is_value) ? static_cast<OB_OBJECT_LOCAL*>(object) : nullptr;
}

// Its end is nothing but memory. Others may have the last reference to an object, whose destructor sees the frames.
inline bool isFlat(const OB_OBJECT_LOCAL* structure) {
    return structure->type->has(class_is_data);
}

// A field as the class of its object declares it. `push` is the opcode with its name. Nothing when it can't be told.
struct Field {
    OB_GROUP* group = nullptr;   // of that class
    const OB_DATA_NODE* declared = nullptr;
};
Field fieldOf(obThis* session, const frames::RoutineCode& code, ob_group_class_id object, const uint16_t* push);

// Finds out what the routine only reads, and whether it is quiet (lending.cpp). All but `readArrays`.
frames::Unchanged findUnchanged(obThis* session, const frames::RoutineCode& code);
// Whether what the code begins with after the push of such a structure only reads it.
bool isOnlyRead(obThis* session, const frames::RoutineCode& code, OB_GROUP& group, uint16_t type, const uint16_t* words,
                const uint16_t* end);
// Whether the argument is no holder: 1 after its cell, where a number would have its data.
inline uint32_t& isLent(OB_DATA_NODE& argument) {
    return (&argument)[1].value;
}

// A variable whose class has no scripts gets its structure. False when it has to be made in the usual way.
bool begin(obThis* session, const frames::RoutineCode& code, OB_DATA_NODE& variable);
// Whether the routine needs no copy of a structure. Another variable may be its own, or `isBorrowed` from a field or an item.
inline bool canLend(const frames::RoutineCode& code, uint32_t argument, bool isBorrowed) {
    return code.onlyRead >> argument & 1 && (!isBorrowed || code.isQuiet);
}
// An argument becomes a variable where it lies. False when it has to be stored in the usual way.
bool pass(const frames::RoutineCode& code, uint32_t argument, OB_DATA_NODE& variable, bool isBorrowed);
// The same for any object, and for a structure that needs no copy.
void hold(const frames::RoutineCode& code, uint32_t argument, OB_DATA_NODE& variable);
// The variable gets a value of the same class that nobody holds yet. False for all else.
bool replace(OB_DATA_NODE& variable, const OB_DATA_NODE& value);
// A variable, a field or an item with a flat structure gets another one, or what is in the fields of that when somebody holds
// it. False for all else.
bool assign(OB_DATA_NODE& variable, const OB_DATA_NODE& value);
// The variable ends. False when it is declared otherwise, or holds no such structure: stacks may have what an `any` holds.
bool end(const OB_DATA_NODE& declared, OB_DATA_NODE& variable);

}   // namespace structures

namespace interpreter {

// What the caller has lent to a routine that makes no copies itself.
void copyLent(obThis* session, const CallSite& site, OB_DATA_NODE* arguments);
// `a` gets a copy of the structure in `b`, or, when that is needed no more, the structure itself.
void copyStructure(OB_DATA_NODE* registers, const Instruction* instruction);
void takeStructure(OB_DATA_NODE* registers, const Instruction* instruction);
// The variable `a`, or with `c` the place whose address is there, gets that of the entry `b`. 0 when it is of another class.
int32_t assignStructure(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);

}   // namespace interpreter
