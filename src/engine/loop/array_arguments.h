// Arrays as arguments in translated code: when they are copied, and when the copy is left out (copy elision).
//
// An array that is passed by value belongs to the routine that is called, so the caller makes a copy. Of a variable's
// array there is none while nobody can tell: when the routine only reads the argument, and nobody else can change the
// variable during the call. The argument then is like one that may only be read (`cell_readonly`).
//
// The array of a field, or the one that an argument by reference stands for, is passed in the same way to a routine that is
// quiet: what it does changes no such array.
//
// Such an array, of either kind, needs no protection against being freed during the call (ob_narray_keep) when it is that
// of a variable of the caller: nobody replaces it meanwhile.

#pragma once

#include "engine/loop/instructions.h"
#include "engine/loop/structures.h"

namespace array_arguments {

// Whether what begins after the push of an array takes an item of it, its bound or a copy. Its type is one of the group.
bool isOnlyRead(obThis* session, const frames::RoutineCode& code, OB_GROUP& group, const OB_DATA_NODE& array,
                const uint16_t* words, const uint16_t* end);

// By argument: 1 for an array by value that the routine only reads.
uint32_t onlyRead(obThis* session, const frames::RoutineCode& code);

// Whether the routine can do with the array of a variable as it is.
inline bool canBorrow(const frames::RoutineCode& code, uint32_t argument) {
    const OB_DATA_NODE& declared = code.initial[code.registers[argument]];
    const uint16_t passing = declared.flags & cell_passing;
    return declared.isArray() && (passing == cell_readonly || (!passing && code.readArrays >> argument & 1));
}
inline uint16_t borrowedFlags(const OB_DATA_NODE& declared) {
    return static_cast<uint16_t>((declared.flags & ~(cell_null | cell_style)) | cell_readonly | styleFlags(ptr_style));
}
inline bool isBorrowed(OB_DATA_NODE& argument) {
    return argument.isArray() && (argument.flags & cell_passing) == cell_readonly && structures::isLent(argument);
}

// The same for what a call gives.
inline bool canBorrow(const frames::RoutineCode& code, const interpreter::CallSite& site, uint32_t argument,
                      const OB_DATA_NODE& given) {
    return site.arrays >> argument & 1 && canBorrow(code, argument) && given.isArray() && !given.isNull() &&
           given.array && (code.isQuiet || !(site.borrowed >> argument & 1));
}

// An argument becomes a variable where it lies. False, with nothing changed, when it has to be stored in the usual way.
bool borrow(const frames::RoutineCode& code, const interpreter::CallSite& site, uint32_t argument,
            OB_DATA_NODE& variable);
// Makes the copy that the caller has left out, if it has.
void copy(obThis* session, const interpreter::CallSite& site, uint32_t argument, OB_DATA_NODE& cell);

}   // namespace array_arguments
