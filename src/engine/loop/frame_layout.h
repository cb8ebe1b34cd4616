// How variables and entries lie in a frame, for the files that make frames and look at them (frames.h).

#pragma once

#include <algorithm>

#include "engine/loop/frames.h"
#include "engine/loop/instructions.h"
#include "objmgr/values/value_data.h"

namespace frames {

inline constexpr uint32_t spare_entries = 4;   // beyond what the code says that it needs; the last has results of calls
inline constexpr uint32_t least_cells = cells_of_head + spare_entries * cells_of_entry;

// The first entry of the frame's part of the expression stack.
inline EXPR_STACK_NODE* entriesOf(OB_DATA_NODE* registers) {
    return reinterpret_cast<EXPR_STACK_NODE*>(registers + headOf(registers).code->variableCells);
}

// A constant that the code of a routine names. Null when there is none.
const void* constantOf(const OB_GROUP& group, const ob_routine& routine, uint32_t position);

// Whether a variable's data follows its cell.
inline bool liesBeside(const OB_DATA_NODE& cell) {
    return values::holdsRecord(cell);
}

// Whether more is to be done for an argument than to put its cell into the variable.
inline bool needsWork(const OB_DATA_NODE& declared) {
    if (declared.isArray() || declared.isClassType()) return !(declared.style() == short_style);
    if (declared.flags & cell_passing) return true;
    if (declared.type == type_decimal) return declared.places() != all_places;
    return declared.type == type_any || declared.type == type_blob;
}

// Of a frame that the loop made, the caller's entries end where the result goes or the new frame begins.
inline EXPR_STACK_NODE* topOfCaller(OB_DATA_NODE* registers) {
    const Head& head = headOf(registers);
    return reinterpret_cast<EXPR_STACK_NODE*>(head.caller + std::min(head.resume->a, head.resume->b));
}

}   // namespace frames
