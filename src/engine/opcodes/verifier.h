// Checks the code of a routine before its first run, so that running it never has to: what a damaged file says must not
// make the system read or free what isn't there.
//
// The code is run once on a stack that has, in place of values, what is known of them: the type, where the value lies and
// whether it may be freed. Four headers have the rules:
//
//   effects.h               what each opcode takes and leaves, as `opcodes.def` tells
//   known_values.h          where a value fits
//   code_ways.h             where the code may go on
//   loop/owned_entries.h    what is freed of the stack when an error ends the routine
//
// Under the usual rules a value whose type the code alone doesn't tell passes for anything. For a field of a class that isn't loaded yet, the
// check notes what the code does with it, and the first access compares that with the field (engine/opcodes/fields.cpp).

#pragma once

#include <vector>

#include "objmgr/classes/class_records.h"

struct obThis;

namespace opcode {

// What code does with a field of a class that wasn't loaded when the code was checked.
struct FieldUse {
    uint32_t word;                   // of the instruction that gives the field, in the code
    char kind;                       // a letter of opcodes.def
    bool isItem;                     // it does that with an item of the field
    ob_class_hndl type = no_class;   // of an object or an item of an enumeration, when one is wanted
    uint16_t group = no_group;       // in which that type is valid
};

// The strict ones are for sessions that run scripts of strangers (`isStrict`): what isn't known is refused, and classes are loaded to know them.
enum Rules : bool { usual, strict };

// False for a routine that must not run. Adds to the uses of fields, when they are wanted, in the order of the code.
bool isSound(obThis* session, OB_GROUP& group, const ob_class_entry& entry, const ob_routine& routine, Rules rules,
             std::vector<FieldUse>* uses = nullptr);
// Whether a field may be used like that.
bool allows(obThis* session, const OB_DATA_NODE& field, const FieldUse& use);

}   // namespace opcode
