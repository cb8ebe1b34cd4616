// Lists of constants in translated code: `long values[] = {1000, 900, 500}`.
//
// When a routine assigns such a list to a variable of its own and then only reads it, the array is the same in each call.
// It is made once, in the memory of what the interpreter knows of the routine, and the variable begins with it. Translated
// code leaves the assignment out. The plain form makes an array for each call, as for any other list.
//
// Sessions share these arrays. Nothing in them ever changes, and freeing one does nothing (arrays::isLasting).

#pragma once

#include <algorithm>

#include "engine/loop/frames.h"

namespace constant_lists {

struct List {
    uint16_t variable;        // by its index in the routine's names
    const uint16_t* values;   // the opcodes that push them
    const uint16_t* build;    // and the one behind these, which makes the array
};

// Those of a routine that nothing is known of yet.
class Lists {
public:
    Lists(const OB_GROUP& group, const ob_routine& routine, uint32_t argumentCount);

    uint32_t size() const;   // of the memory that they need
    // Gives the variable its list, and the address behind that. Null for a variable without one.
    char* write(uint32_t variable, char* memory, OB_DATA_NODE* cell) const;

private:
    bool isConstant(const List& list) const;
    bool isOnlyRead(const List& list) const;
    const void* data(const uint16_t* push) const;   // of a constant that doesn't lie in a cell's word, else null

    const OB_GROUP& group_;
    const ob_routine& routine_;
    const uint16_t* end_;
    static constexpr uint32_t most = 8;
    List lists_[most];
    uint32_t count_ = 0;
};

// Whether a variable begins with its list.
inline bool hasList(const frames::RoutineCode& code, const frames::Owner& owner) {
    const OB_DATA_NODE& cell = code.initial[owner.place];
    return owner.beginning == frames::begins_copied && cell.isArray() && !(cell.flags & cell_passing);
}
inline bool hasList(const frames::RoutineCode& code, uint32_t variable) {
    return std::any_of(code.owners, code.owners + code.ownerCount,
                       [&](const frames::Owner& owner) { return owner.index == variable && hasList(code, owner); });
}

}   // namespace constant_lists
