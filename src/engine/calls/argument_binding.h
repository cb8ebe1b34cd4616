// Binding the arguments of a call to those that a routine declares.
//
// What the caller passes is a value, a read-only value or a reference packet, and the routine wants one of the same
// three (OB_PASS_MODE). Where a value is wanted, the routine gets one of its own, converted to the declared type. Where
// a variable is wanted, nothing is converted, and anything but a packet for a variable of that type is refused.
//
// Objects in argument cells are not held. The caller sees to it that they live.

#pragma once

#include <span>

#include "engine/calls/calls.h"
#include "objmgr/classes/overloads.h"

namespace calls {

// The class, array and bounds of what a cell holds now. `group` is that in which the cell's own type is valid.
// With `emptyFitsAll`, a variable without an object fits each class.
OB_ACTUAL_ARG describe(obThis* session, const OB_DATA_NODE& cell, uint16_t group, bool emptyFitsAll = false);

struct Formal {
    OB_GROUP* group;   // in which the type is valid
    const OB_PROTO_ARG* argument;
};

// Makes the cell ready for the routine and tells who frees its data. False when it doesn't fit; what it owned is the
// cell's still.
bool bind(obThis* session, OB_DATA_NODE& cell, uint16_t group, const Formal& formal, OB_ARG_OWNED* owner);
// Converts a value in place, and frees the old one if it was replaced and `ownsData`. False when there is no conversion.
bool convert(obThis* session, OB_DATA_NODE& cell, uint16_t group, const Formal& formal, bool ownsData, bool* replaced);

// For a call by row: compiled code copies nothing that the routine only reads, so the data of such an argument stays the
// caller's. Marks these cells as read-only: as the caller knows the routine, by its first declaration, or as the class has it.
void markLent(obThis* session, const OB_RUNTIME_CLASS* type, ob_vtable_id row, std::span<OB_DATA_NODE> arguments);
void markReadOnly(obThis* session, const OB_RUNTIME_CLASS* type, ob_vtable_id row, std::span<OB_DATA_NODE> arguments);

// Frees what an argument owns and clears the cell. References and objects that somebody holds stay.
void release(obThis* session, OB_DATA_NODE& cell);

}   // namespace calls
