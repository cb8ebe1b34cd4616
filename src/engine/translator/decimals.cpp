// Decimals while a routine is translated (translator.h).
//
// A result is rounded where it is made, whether its variable has few places or the script calls for it, and is made in
// its variable at once. So `total = Round(price * rate, 2)` is one instruction.

#include "engine/loop/decimal_instructions.h"
#include "engine/translator/translator.h"

namespace translation {

using decimals::is_cut, decimals::on_call, decimals::roundedTo, decimals::rounding_bits;

namespace {

// The instruction for a sum or a difference that replaces its left operand.
uint32_t inPlace(uint32_t operation) {
    switch (operation) {
    case do_addDecimal: return do_addToDecimal;
    case do_addDecimalK: return do_addToDecimalK;
    case do_subtractDecimal: return do_takeFromDecimal;
    case do_subtractDecimalK: return do_takeFromDecimalK;
    default: return operation;
    }
}

}   // namespace

// The instruction that has just made a value, when it can make it elsewhere and round it.
Instruction* Translator::makerOf(const Value& value) {
    if (value.kind != in_place || !isLast(value)) return nullptr;
    Instruction& made = out_[static_cast<size_t>(value.made)];
    const bool isCalculated = familyOf(made.go) == Family::decimal && kindOf(made.go).a == Operand::toDecimal &&
                              made.go != do_moveDecimal && made.go != do_constantDecimal;
    return isCalculated ? &made : nullptr;
}

// The variable that the value below the top stands for. `no_register` when it is none with a decimal.
uint16_t Translator::decimalVariable() {
    if (!storesToCell() || stack_.size() < 2 || !isPlace(top(2)) || top().form != decimal) return no_register;
    const OB_DATA_NODE& variable = routine_.initial[top(2).a];
    return variable.type == type_decimal && !variable.isArray() ? top(2).a : no_register;
}
// What an instruction needs to know of it.
uint32_t Translator::headOfDecimal(uint16_t local) const {
    const OB_DATA_NODE& variable = routine_.initial[local];
    return headOf(static_cast<uint16_t>(variable.flags & ~cell_null), type_decimal) | roundedTo(variable.places());
}

void Translator::calculateDecimal(int operation) {
    if (top().form != decimal || top(2).form != decimal) return handler();
    if (operation == do_divideDecimal) needObjects();
    const bool commutes = operation == do_multiplyDecimal || operation == do_addDecimal;
    const bool isTurned = commutes && top(2).kind == constant && top().kind != constant;
    const bool isConstant = isTurned || top().kind == constant;
    const uint16_t left = read(stack_.size() - 2 + isTurned);
    const int32_t right = isConstant ? top(1 + isTurned).value : read(stack_.size() - 1);
    pop(), pop();
    result(isConstant ? withConstant(operation) : operation, left, right, decimal_head, decimal);
}

// Because the script calls for it.
void Translator::roundDecimal(uint32_t places, bool isCut) {
    const uint32_t rounding = on_call | (isCut ? is_cut : 0) | roundedTo(places);
    Instruction* made = makerOf(top());
    if (made && !(static_cast<uint32_t>(made->d) & rounding_bits)) {
        made->d = static_cast<int32_t>(static_cast<uint32_t>(made->d) | rounding);
        return;
    }
    const uint16_t from = read(stack_.size() - 1);
    pop();
    result(do_roundDecimal, from, 0, static_cast<int32_t>(decimal_head | rounding), decimal);
}

bool Translator::assignDecimal() {
    if (storeField(do_setFieldDecimal, 0, decimal) || changeItem(do_setThroughDecimal, 0, decimal)) return true;
    const uint16_t local = decimalVariable();
    if (local == no_register) return false;
    const uint32_t head = headOfDecimal(local), wanted = head & rounding_bits;
    Value value = pop();
    pop();
    const uint16_t free = entry(stack_.size() + 1);
    changing(local);
    if (Instruction* made = makerOf(value)) {
        const uint32_t present = static_cast<uint32_t>(made->d) & rounding_bits;
        if (!wanted || !present || wanted == (present & ~(on_call | is_cut))) {
            made->a = local;
            made->d = static_cast<int32_t>(head | present);
            if (made->b == local) made->go = inPlace(made->go);
            return true;
        }
    }
    if (value.kind == constant && !wanted) {
        emit(do_constantDecimal, local, 0, value.value, static_cast<int32_t>(head));
        return true;
    }
    if (value.kind != in_local) bringTo(value, free, free);
    emit(wanted ? do_roundDecimal : do_moveDecimal, local, value.kind == in_local ? value.a : free, 0,
         static_cast<int32_t>(head));
    return true;
}

// Adds to a variable, subtracts or multiplies.
bool Translator::changeDecimal(Change how) {
    if (storeField(do_changeFieldDecimal, static_cast<uint32_t>(how), decimal) ||
        changeItem(do_changeThroughDecimal, how, decimal))
        return true;
    const uint16_t local = decimalVariable();
    if (local == no_register) return false;
    const bool isConstant = top().kind == constant;
    const int32_t by = isConstant ? top().value : read(stack_.size() - 1);
    pop(), pop();
    changing(local);
    const Operation operation = how == by_adding        ? do_addToDecimal
                                : how == by_subtracting ? do_takeFromDecimal
                                                        : do_multiplyDecimal;
    emit(isConstant ? withConstant(operation) : operation, local, local, by,
         static_cast<int32_t>(headOfDecimal(local)));
    return true;
}

}   // namespace translation
