// Opcodes on values of any type, for what these mostly are: whole numbers, and others that lie in their cells.
//
// Such an opcode runs by its handler (write_handlers.cpp). What is written here comes before the call of it, and leads there
// with everything unchanged when it meets something else.

#include "engine/loop/function_calls.h"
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
    code_.jumpIf(rcx, equal, styleFlags(long_style), isWord);
    code_.jumpIf(rcx, not_equal, styleFlags(short_style), other);
    code_.bind(isWord);
}

// The long or the integer of an entry.
void Writer::loadWhole(uint32_t index, Register to, Label other) {
    const Label isLong = code_.label(), done = code_.label();
    code_.load(to, headOf(index));
    code_.calculate(bit_and, to, kind_and_type);
    code_.jumpIf(to, equal, headOfType(long_style, type_long), isLong);
    code_.jumpIf(to, not_equal, headOfType(short_style, type_integer), other);
    code_.loadShort(to, cell(index));
    code_.widenShort(to, to, true);
    code_.jump(done);
    code_.bind(isLong);
    code_.load(to, cell(index));
    code_.bind(done);
}

// False when the opcode has no usual case.
bool Writer::writeAny(Label other) {
    const auto* words = at_->words();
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
        code_.jumpIf(rdx, equal, 0, other);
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
        storeWhole(left, long_head);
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
        storeWhole(left, boolean_head);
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
        storeWhole(entry, *words == SM_CNV_ANY_TO_DOUBLE ? number_head : long_head);
        code_.store(tagOf(entry), static_cast<int32_t>(simple_tag));
        return true;
    }
    default: return false;
    }
}

// ---- what the loop does without a handler (engine/loop/any_instructions.cpp)

// False for a function that has no usual case here.
bool Writer::writeAnyFunction(Label other) {
    const auto& site = at_->record<const SystemSite>();
    const auto function = static_cast<uint32_t>(at_->d);
    const bool copies = function == nearAddress(assignAny) || function == nearAddress(ownAny) ||
                        function == nearAddress(passAny) || function == nearAddress(resultAny);
    if (copies) return writeAnyCopy(site, other);
    if (function == nearAddress(giveTypeName)) return writeTypeName(site, other);
    return site.words && !site.function && quickAny(*site.words) && writeAnyOperator(site, other);
}

bool Writer::writeAnyCopy(const SystemSite& site, Label other) {
    const auto function = static_cast<uint32_t>(at_->d);
    const bool replaces = function == nearAddress(assignAny);
    const AnyPlace place = function == nearAddress(ownAny)                   ? AnyPlace::handled
                           : !replaces                                       ? AnyPlace::entry
                           : at_->b == text_registers::to_variable_with_room ? AnyPlace::variable
                                                                             : AnyPlace::item;
    const uint32_t code = copyAnyCode(place);
    if (!code) return false;
    if (const std::optional<std::string_view> text = shortConstantIn(site.at[0]); text && place == AnyPlace::variable) {
        putTextBehind(site.at[0], *text);
        code_.address(rax, dataOf(site.at[0]));
        storeWhole(site.at[0], text_registers::text_head);
    }
    if (function == nearAddress(resultAny)) needShortTaken(other);
    if (place == AnyPlace::item) {
        code_.load(rdi, cell(at_->a));   // 0 when a finally block goes on after an error
        code_.jumpIf(rdi, equal, 0, other);
    } else {
        code_.address(rdi, cell(at_->a));
    }
    if (site.at[0] == no_register)
        code_.constant(rsi, nearAddress(&site.constants[0]));
    else
        code_.address(rsi, cell(site.at[0]));
    callShared(code);
    code_.jumpIf(rax, equal, 0, other);
    const bool isEntry = function == nearAddress(ownAny) || function == nearAddress(resultAny);
    if (isEntry && site.constants[0] != has_own_tag)
        code_.store(tagOf(at_->a), static_cast<uint16_t>(site.constants[0]));
    return true;
}

// What ClassName gives for a value that is no object.
bool Writer::writeTypeName(const SystemSite& site, Label other) {
    static_assert(sizeof(text_registers::Few) == 1 << 4);
    if (site.at[0] == no_register || site.temporary) return false;
    const bool isEntry = at_->b == text_registers::to_entry;
    if (!isEntry) needTextBehind(at_->a, other);
    code_.load(rcx, headOf(site.at[0]));
    code_.move(rax, rcx);
    code_.shift(shift_right, rcx, 16);
    code_.calculate(bit_and, rax, cell_array | cell_passing | cell_null);
    code_.jumpIf(not_equal, other);
    code_.jumpIf(rcx, not_below, simple_type_count, other);
    code_.shift(shift_left, rcx, 4);
    code_.constant(rdx, nearAddress(namesOfTypes().data()));
    code_.load(rax, {rdx, 0, rcx}, true);
    code_.load(rcx, {rdx, sizeof(uint64_t), rcx}, true);
    code_.jumpIf(rax, equal, 0, other, true);
    code_.store(dataOf(at_->a), rax, true);
    code_.store(dataOf(at_->a + 1u), rcx, true);
    if (!isEntry) return true;
    code_.address(rax, dataOf(at_->a));
    storeWhole(at_->a, text_registers::text_head);
    return true;
}

void Writer::loadLong(const SystemSite& site, uint32_t operand, Register to, Label other) {
    const uint32_t index = site.at[operand];
    if (index == no_register) {
        const uint64_t value = site.constants[operand];
        const bool isLong = value >> 48 == type_long;
        code_.constant(to, isLong ? low(value) : static_cast<uint32_t>(static_cast<int16_t>(value)));
        return;
    }
    code_.load(to, headOf(index));
    code_.calculate(bit_and, to, kind_and_type);
    code_.jumpIf(to, not_equal, headOfType(long_style, type_long), other);
    code_.load(to, cell(index));
}

void Writer::loadAnyNumber(const SystemSite& site, uint32_t operand, Label other) {
    if (site.at[operand] == no_register)
        code_.constant(rdi, nearAddress(&site.constants[operand]));
    else
        code_.address(rdi, cell(site.at[operand]));
    callShared(readNumberCode(site.temporary >> operand & 1));
    code_.jumpIf(rax, equal, 0, other);
}

// Of two numbers, one of which is a double.
void Writer::calculateAnyNumbers(const SystemSite& site, Label other) {
    loadAnyNumber(site, 1, other);
    code_.move(xmm1, xmm0);
    code_.move(rdx, rax);
    loadAnyNumber(site, 0, other);
    if (*site.words >= SM_EQ_ANY && *site.words <= SM_LE_ANY) {
        constexpr Condition relations[] = {equal, not_equal, above, below, not_below, not_above};
        static_assert(SM_NE_ANY == SM_EQ_ANY + 1 && SM_GT_ANY == SM_EQ_ANY + 2 && SM_LT_ANY == SM_EQ_ANY + 3 &&
                      SM_GE_ANY == SM_EQ_ANY + 4 && SM_LE_ANY == SM_EQ_ANY + 5);
        code_.compareNumbers(xmm0, xmm1);
        code_.jumpIf(parity, other);
        code_.set(relations[*site.words - SM_EQ_ANY], rax);
        storeWhole(at_->a, boolean_head);
        return;
    }
    code_.calculate(bit_or, rax, rdx);
    code_.jumpIf(rax, equal, number_is_whole, other);
    code_.calculate(*site.words == SM_ADD_ANY   ? add_numbers
                    : *site.words == SM_SUB_ANY ? subtract_numbers
                                                : multiply_numbers,
                    xmm0, xmm1);
    code_.bitsOf(rax, xmm0);
    code_.shift(shift_left, rax, 1, true);   // without its sign
    code_.constant64(rcx, largest_bits << 1);
    code_.jumpIf(rax, not_below, rcx, other, true);
    code_.store(dataOf(at_->a), xmm0);
    code_.address(rax, dataOf(at_->a));
    storeWhole(at_->a, number_head);
}

bool Writer::writeAnyOperator(const SystemSite& site, Label other) {
    for (uint32_t i = 0; i < site.count; ++i) {
        const auto head = static_cast<uint32_t>(site.constants[i] >> 32);
        const bool isWhole = head == headOfType(long_style, type_long) + cell_produced ||
                             head == headOfType(short_style, type_integer) + cell_produced;
        if (site.at[i] == no_register && !isWhole) return false;
    }
    if (!readNumberCode(false)) return false;
    if (*site.words == SM_CNV_ANY_TO_DOUBLE) {
        loadAnyNumber(site, 0, other);
        code_.store(dataOf(at_->a), xmm0);
        code_.address(rax, dataOf(at_->a));
        storeWhole(at_->a, number_head);
        return true;
    }
    if (*site.words == SM_CNV_ANY_TO_LONG) {
        loadLong(site, 0, rax, other);
        storeWhole(at_->a, long_head);
        return true;
    }
    if (site.count != 2) return false;
    const Label areNumbers = code_.label(), done = code_.label();
    loadLong(site, 0, rax, areNumbers);
    loadLong(site, 1, rcx, areNumbers);
    const bool isRelation = *site.words >= SM_EQ_ANY && *site.words <= SM_LE_ANY;
    if (isRelation) {
        code_.calculate(compare, rax, rcx);
        code_.set(relationOf(*site.words), rax);
    } else if (*site.words == SM_MULT_ANY) {
        code_.multiply(rax, rcx);
    } else {
        code_.calculate(*site.words == SM_ADD_ANY ? add : subtract, rax, rcx);
    }
    storeWhole(at_->a, isRelation ? boolean_head : long_head);
    code_.jump(done);
    code_.bind(areNumbers);
    calculateAnyNumbers(site, other);
    code_.bind(done);
    return true;
}
