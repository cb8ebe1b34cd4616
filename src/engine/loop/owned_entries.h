// Which entries of the expression stack own their data, as the code of a routine alone tells. After an exception these are freed
// (abandoned_entries.h), so the strict rules refuse code of which it would be told wrongly (opcodes/verifier.h).

#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "engine/opcodes/effects.h"

namespace interpreter {

namespace owned_entries {

// Those after which the entry that they work on, mostly the top one, has data of its own. After all others it shows data of others.
struct Run {
    uint16_t first, last;
};
inline constexpr Run owners[] = {
    {SM_CNV_CHAR_TO_STRING, SM_CNV_CHARARRAY_TO_STRING},
    {SM_PUSH_RESULT, SM_FREE_FREE},
    {SM_COPY_CONST_DOUBLE, SM_POP_N_TIMES},
    {SM_CNV_ANY_TO_STRING, SM_CNV_ANY_TO_DATETIME},
    {SM_PUSH_LOCAL_VAR_ANY, SM_NEGATE_ANY},
    {SM_DOT_ANY, SM_INDEX_ERR_CHK_ANY},
    {SM_BLOB, SM_BLOB},
    {SM_LEFTTRIM, SM_LEFTTRIM},
    {SM_LOWER, SM_LOWER},
    {SM_RIGHTTRIM, SM_RIGHTTRIM},
    {SM_TRIM, SM_UPPER},
    {SM_TRANSFORM_BOUNDED_TO_BOUNDED, SM_TRANSFORM_UNBOUNDED_TO_UNBOUNDED},
    {SM_BUILD_UNBOUNDED_ARRAYLIST, SM_BUILD_BOUNDED_ARRAYLIST},
    {SM_TRANSFORM_ANY_TO_UNBOUNDED, SM_TRANSFORM_ANY_TO_BOUNDED},
    {SM_COPY_LVALUE_ANY, SM_COPY_LVALUE_ANY},
};
inline constexpr auto givesData = [] {
    std::array<bool, opcode_count> all{};
    for (const Run& run : owners)
        for (uint32_t opcode = run.first; opcode <= run.last; ++opcode) all[opcode] = true;
    return all;
}();

// The depth of that entry.
inline int32_t depthOfEntry(const uint16_t* words) {
    const bool isNamed = static_cast<opcode::Operand>(*opcode::operands[*words]) == opcode::Operand::depth;
    return isNamed ? words[1] & ~opcode::item_for_any : 1;
}

// How many entries a call finds on top, with its object: they are the call's own. None for what is no call.
inline std::optional<int32_t> operandsOfCall(const uint16_t* words) {
    const opcode::Effect& effect = opcode::effects[*words];
    if (effect.way != opcode::Way::call) return std::nullopt;
    return static_cast<int32_t>(opcode::countEntries(words)) - (effect.taken[0] == 'c');   // without a function's class
}

inline bool endsStatement(uint16_t opcode) {
    return opcode == SM_RETURN || opcode == SM_RETURN_SUB || opcode == SM_THROW_EXCEPTION || opcode::isSql(opcode);
}
inline bool jumps(uint16_t opcode) {
    return (opcode >= SM_JUMPTRUE && opcode <= SM_JUMP) || opcode == SM_PUSH_TRY || opcode == SM_GOSUB;
}

// What a call has left to its caller.
inline bool releases(uint16_t opcode) {
    return opcode == SM_FREE_NODE_N || opcode == SM_FREE_REF_PAK_N;
}

// Assignments push nothing. One to a hidden variable may stand in the middle of an expression.
inline bool stores(uint16_t opcode) {
    return (opcode >= SM_ASSIGN_ARRAY && opcode <= SM_ASSIGN_ENUM) || opcode == SM_ASSIGN_ANY ||
           (opcode >= SM_ADDASSIGN_INT && opcode <= SM_MULTASSIGN_DOUBLE);
}

// Copies that translated code makes only when somebody takes them.
inline bool mayWait(uint16_t opcode) {
    switch (opcode) {
    case SM_COPY_CONST_STRING:
    case SM_COPY_CONST_DATE:
    case SM_COPY_CONST_TIME:
    case SM_COPY_CONST_DATETIME:
    case SM_COPY_LVALUE_STRING:
    case SM_COPY_LVALUE_DATE:
    case SM_COPY_LVALUE_TIME:
    case SM_COPY_LVALUE_DATETIME:
    case SM_PUSH_LOCAL_VAR_ANY:
    case SM_INDEX_ANY:
    case SM_INDEX_ERR_CHK_ANY:
    case SM_TRANSFORM_UNBOUNDED_TO_UNBOUNDED: return true;
    default: return false;
    }
}

// Some of the entries. Those beyond the bits are never among them.
class EntrySet {
public:
    bool has(int32_t index) const { return index >= 0 && index < size && set_ >> index & 1; }
    void put(int32_t index, bool isIn) {
        if (index < 0 || index >= size) return;
        set_ = (set_ & ~(uint64_t{1} << index)) | static_cast<uint64_t>(isIn) << index;
    }
    void cut(int32_t depth) {
        if (depth < size) set_ &= (uint64_t{1} << std::max(depth, 0)) - 1;
    }
    void take(EntrySet& other) { set_ |= std::exchange(other.set_, 0); }
    uint64_t bits() const { return set_; }

private:
    static constexpr int32_t size = 64;
    uint64_t set_ = 0;
};

}   // namespace owned_entries

// The stack as the code makes it.
class OwnersOnStack {
public:
    explicit OwnersOnStack(bool isScattered) : isScattered_(isScattered) {}

    // False for code that jumps in the middle of an expression.
    bool run(const uint16_t* words) {
        const uint16_t opcode = *words;
        const int32_t change = opcode::changeOfDepth(words);
        depth_ = owned_entries::endsStatement(opcode) ? 0 : depth_ + change;
        if (owned_entries::jumps(opcode) && depth_) return false;
        // Translated code has made all copies when a script is called, but not before something else fails there.
        if (callsScript_) owners_.take(waiting_);
        owners_.cut(std::min(depth_, depth_ - change));
        waiting_.cut(std::min(depth_, depth_ - change));
        // Of what the call had, only that is left which the code after it still releases (abandoned_entries.cpp).
        if (isAfterCall_ && owned_entries::releases(opcode)) {
            owners_.cut(untouched_);
            waiting_.cut(untouched_);
            callsScript_ = false;
            return true;
        }
        isAfterCall_ = false;
        if (owned_entries::stores(opcode)) {
            untouched_ = depth_;
            callsScript_ = false;
            return true;
        }

        const int32_t place = depth_ - owned_entries::depthOfEntry(words);
        const bool waits = isScattered_ && owned_entries::mayWait(opcode);
        owners_.put(place, owned_entries::givesData[opcode] && !waits);
        waiting_.put(place, waits);
        if (opcode == SM_DUP_STACKED_LVALUE) owners_.put(depth_ - 2, false);

        const std::optional<int32_t> operands = owned_entries::operandsOfCall(words);
        untouched_ = operands ? depth_ - *operands : std::min(place, depth_ - change);
        isAfterCall_ = operands.has_value();
        callsScript_ = opcode == SM_CREATE || opcode == SM_CREATE_EXT_OBJ ||
                       (operands && !(opcode >= SM_CLASS_CALL && opcode <= SM_CLASS_CALL_ANY));
        return true;
    }

    int32_t depth() const { return depth_; }
    int32_t untouched() const { return untouched_; }   // entries below those with which the last instruction worked
    // Of those that a call has found on top. The depth for what is no call.
    int32_t firstOfCall() const { return isAfterCall_ ? untouched_ : depth_; }
    bool owns(int32_t index) const { return owners_.has(index); }
    uint64_t ownedBelow(int32_t depth) const {
        owned_entries::EntrySet owned = owners_;
        owned.cut(depth);
        return owned.bits();
    }

private:
    bool isScattered_, callsScript_ = false, isAfterCall_ = false;
    int32_t depth_ = 0, untouched_ = 0;
    owned_entries::EntrySet owners_, waiting_;   // with data of their own; with a copy that may not have been made
};

}   // namespace interpreter
