// Values of the type any. Mostly they are whole numbers, and what an opcode has to do is then written here. For all others
// the code goes on to the opcode's handler.

#include <algorithm>
#include <optional>

#include "engine/loop/opcodes.h"
#include "engine/loop/registers.h"
#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

constexpr auto long_kind = static_cast<int32_t>(long_head >> 32), int_kind = static_cast<int32_t>(int_head >> 32);

std::optional<Condition> conditionOf(uint16_t opcode) {
    switch (opcode) {
    case SM_EQ_ANY: return equal;
    case SM_NE_ANY: return not_equal;
    case SM_LT_ANY: return less;
    case SM_LE_ANY: return not_greater;
    case SM_GT_ANY: return greater;
    case SM_GE_ANY: return not_less;
    default: return {};
    }
}

}   // namespace

// The cell's flags and type in rcx.
void Writer::loadAny(Register to, uint32_t index) {
    code_.load(to, cell(index), true);
    code_.move(rcx, to, true);
    code_.shift(shift_right, rcx, 32, true);
}

// The whole number in a cell, with 32 bits.
void Writer::loadWholeAny(Register to, uint32_t index, Label other) {
    const Label isLong = code_.label();
    loadAny(to, index);
    code_.calculate(compare, rcx, long_kind);
    code_.jumpIf(equal, isLong);
    code_.calculate(compare, rcx, int_kind);
    code_.jumpIf(not_equal, other);
    code_.widenShort(to, to, true);
    code_.bind(isLong);
    code_.move(to, to);
}

void Writer::storeAny(uint32_t index, uint64_t head) {   // what is in eax
    code_.constant64(rcx, head);
    code_.calculate(bit_or, rax, rcx, true);
    code_.store(cell(index), rax, true);
}

// False for an opcode that is none of these. Whatever isn't done leads to `other`.
bool Writer::writeAny(Label other) {
    const auto* words = nearPointer<const uint16_t>(static_cast<uint32_t>(at_->c));
    const uint32_t top = at_->a - frames::cells_of_entry, below = top - frames::cells_of_entry;
    if (const std::optional<Condition> condition = conditionOf(*words)) {
        loadWholeAny(rax, below, other);
        loadWholeAny(rdx, top, other);
        code_.calculate(compare, rax, rdx);
        code_.set(*condition, rax);
        storeAny(below, boolean_head);
        return true;
    }
    switch (*words) {
    case SM_PUSH_LOCAL_VAR_ANY: {
        const uint16_t local = routine_.registers[words[1]];
        if (local == frames::no_register || routine_.initial[local].isReference()) return false;
        loadAny(rax, local);
        code_.calculate(compare, rcx, long_kind);
        code_.jumpIf(not_equal, other);
        code_.store(cell(at_->a), rax, true);
        code_.store(tagOf(at_->a), static_cast<int32_t>(simple_tag));
        return true;
    }
    case SM_ADD_ANY:
    case SM_SUB_ANY:
    case SM_MULT_ANY:
        loadWholeAny(rax, below, other);
        loadWholeAny(rdx, top, other);
        if (*words == SM_MULT_ANY)
            code_.multiply(rax, rdx);
        else
            code_.calculate(*words == SM_ADD_ANY ? add : subtract, rax, rdx);
        storeAny(below, long_head);
        return true;
    case SM_CNV_ANY_TO_LONG:
        if (words[1] != 1) return false;
        loadWholeAny(rax, top, other);
        storeAny(top, long_head);
        return true;
    case SM_CNV_ANY_TO_DOUBLE:
        if (words[1] != 1) return false;
        loadWholeAny(rax, top, other);
        code_.toNumber(xmm0, rax);
        code_.store(dataOf(top), xmm0);
        code_.address(rax, dataOf(top));
        storeAny(top, number_head);
        return true;
    case SM_ASSIGN_ANY: {
        // The variable has nothing of its own, and gets nothing.
        constexpr int32_t kind = cell_style | cell_array | cell_passing;
        if (words[1] || words[2] != type_any) return false;
        loadAny(rax, top);
        code_.calculate(compare, rcx, long_kind);
        code_.jumpIf(not_equal, other);
        code_.load(rdx, cell(below));
        code_.test(rdx, rdx);
        code_.jumpIf(equal, other);
        code_.load(rcx, {rdx, 4});
        code_.calculate(bit_and, rcx, kind);
        code_.calculate(compare, rcx, styleFlags(long_style));
        code_.jumpIf(not_equal, other);
        code_.store({rdx}, rax, true);
        return true;
    }
    default: return false;
    }
}
