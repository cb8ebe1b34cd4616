// Machine code for a class of structures: how one is made and ended.
//
// A program that calculates with structures makes and ends one in every other step. The usual case of each is a few dozen
// instructions, once it is known what the fields hold. So such a class gets functions of its own when its objects have come
// and gone for a while. A structure that is a part of another one is done within the same function.
//
// They work on objects that wait for the next of their class (objmgr/instances/spare_objects.cpp), which also does what they
// leave undone: all of it when nothing of the kind is there or somebody watches, and single fields, such as a long text.

#pragma once

#include <cstdint>

#include "platform/near.h"

struct InterpreterState;
struct obThis;
struct OB_OBJECT_LOCAL;
struct OB_RUNTIME_CLASS;

namespace machine {

inline uint32_t warmth =
    100;   // how often something runs before it gets machine code; tests change it. 0 for no machine code

// Addresses, 0 without code. All objects are of the class; the result is null for what the caller has to do. `rest` is for
// structures that are data alone.
struct StructureCode {
    uint32_t generation;   // of all patterns (field_values.h): afterwards a class that it knows may have changed
    uint32_t parts;        // tells the patterns of the structures that are parts of it
    uint32_t make;         // one that has waited gets the values of a new one
    uint32_t rest;         // one that nobody has any more waits
    uint32_t address, size;
    Near<StructureCode> older;   // for parts as they were before, which a thread may still be running

    using Make = OB_OBJECT_LOCAL* (*)(InterpreterState* state);
    using Rest = uint32_t (*)(InterpreterState* state, OB_OBJECT_LOCAL* object);
};

// Writes it when there is none for the class as it is now. Null for a class that has too many fields, or whose objects don't
// wait for each other, and where there is no machine code.
const StructureCode* structureCodeOf(obThis* session, const OB_RUNTIME_CLASS* type);
void dropStructureCode(StructureCode* code);   // with all older ones

}   // namespace machine
