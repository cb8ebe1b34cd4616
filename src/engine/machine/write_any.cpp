// Opcodes on values of any type, for what these mostly are: whole numbers, and others that lie in their cells.
//
// Such an opcode runs by its handler (write_handlers.cpp). What is written here comes before the call of it, and leads there
// with everything unchanged when it meets something else.

#include "engine/machine/writer.h"
#include "engine/opcodes/opcodes.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

constexpr int32_t kind = cell_style | cell_array | cell_passing, kind_of_value = kind | cell_null;
constexpr int32_t kind_and_type = static_cast<int32_t>(0xFFFF0000) | kind_of_value;
constexpr int32_t headOfType(OB_STORAGE_STYLE style, uint16_t type) {
    return styleFlags(style) | type << 16;
}

// The relation that an opcode asks for, of numbers with a sign.
Condition relationOf(uint16_t opcode) {
    switch (opcode) {
    case SM_EQ_ANY: return equal;
    case SM_NE_ANY: return not_equal;
    case SM_GT_ANY: return greater;
    case SM_LT_ANY: return less;
    case SM_GE_ANY: return not_less;
    default: return not_greater;
    }
}

}   // namespace

// Goes on when a cell has its value in its word. Its head is in rcx; `mask` tells what counts of that.
void Writer::needWord(int32_t mask, Label other) {
    const Label isWord = code_.label();
    code_.calculate(bit_and, rcx, mask);
    code_.calculate(compare, rcx, styleFlags(long_style));
    code_.jumpIf(equal, isWord);
    code_.calculate(compare, rcx, styleFlags(short_style));
    code_.jumpIf(not_equal, other);
    code_.bind(isWord);
}

// The long or the integer of an entry.
void Writer::loadWhole(uint32_t index, Register to, Label other) {
    const Label isLong = code_.label(), done = code_.label();
    code_.load(to, headOf(index));
    code_.calculate(bit_and, to, kind_and_type);
    code_.calculate(compare, to, headOfType(long_style, type_long));
    code_.jumpIf(equal, isLong);
    code_.calculate(compare, to, headOfType(short_style, type_integer));
    code_.jumpIf(not_equal, other);
    code_.loadShort(to, cell(index));
    code_.widenShort(to, to, true);
    code_.jump(done);
    code_.bind(isLong);
    code_.load(to, cell(index));
    code_.bind(done);
}

// Gives an entry the cell with the value in rax.
void Writer::giveWord(uint32_t index, uint64_t head) {
    code_.constant64(rdx, head);
    code_.calculate(bit_or, rax, rdx, true);
    code_.store(cell(index), rax, true);
}

// False when the opcode has no usual case.
bool Writer::writeAny(Label other) {
    const auto* words = nearPointer<const uint16_t>(static_cast<uint32_t>(at_->c));
    const uint32_t free = at_->a, right = free - frames::cells_of_entry, left = right - frames::cells_of_entry;
    held_ = -1;
    switch (*words) {
    case SM_PUSH_LOCAL_VAR_ANY: {
        if (words[1] >= routine_.variableCount || routine_.registers[words[1]] == frames::no_register) return false;
        const uint32_t variable = routine_.registers[words[1]];
        code_.load(rcx, headOf(variable));
        needWord(kind, other);
        code_.load(rax, cell(variable), true);
        code_.store(cell(free), rax, true);
        code_.store(tagOf(free), routine_.group->id);
        return true;
    }
    case SM_ASSIGN_ANY:
        if (words[1] || words[2] != type_any) return false;
        code_.load(rcx, headOf(right));
        needWord(kind_of_value, other);
        code_.load(rdx, cell(left));   // the address of the place
        code_.test(rdx, rdx);
        code_.jumpIf(equal, other);
        code_.load(rcx, {rdx, 4});
        needWord(kind, other);
        code_.load(rax, cell(right), true);
        code_.store({rdx}, rax, true);
        return true;
    case SM_ADD_ANY:
    case SM_SUB_ANY:
    case SM_MULT_ANY:
        loadWhole(left, rax, other);
        loadWhole(right, rcx, other);
        if (*words == SM_MULT_ANY)
            code_.multiply(rax, rcx);
        else
            code_.calculate(*words == SM_ADD_ANY ? add : subtract, rax, rcx);
        giveWord(left, long_head);
        return true;
    case SM_EQ_ANY:
    case SM_NE_ANY:
    case SM_GT_ANY:
    case SM_LT_ANY:
    case SM_GE_ANY:
    case SM_LE_ANY:
        loadWhole(left, rax, other);
        loadWhole(right, rcx, other);
        code_.calculate(compare, rax, rcx);
        code_.set(relationOf(*words), rax);
        giveWord(left, boolean_head);
        return true;
    case SM_CNV_ANY_TO_LONG:
    case SM_CNV_ANY_TO_DOUBLE: {
        const uint32_t entry = free - words[1] * frames::cells_of_entry;
        loadWhole(entry, rax, other);
        if (*words == SM_CNV_ANY_TO_DOUBLE) {
            code_.toNumber(xmm0, rax);
            code_.store(dataOf(entry), xmm0);
            code_.address(rax, dataOf(entry));
        }
        giveWord(entry, *words == SM_CNV_ANY_TO_DOUBLE ? number_head : long_head);
        code_.store(tagOf(entry), static_cast<int32_t>(simple_tag));
        return true;
    }
    default: return false;
    }
}
