// Numbers that variables get, and variables that change in place, while a routine is translated (translator.h). What is
// stored in fields and items is told in places.cpp.

#include "engine/translator/translator.h"

namespace translation {

// Stores a value that lies in the cell's word, in so many bits.
void Translator::assign(uint32_t mask) {
    if (storeField(do_setField, mask) || storeItem(mask)) return;
    if (!storesToCell() || !isPlace(top(2))) return handler();
    const uint16_t local = top(2).a;
    const OB_DATA_NODE& variable = routine_.initial[local];
    const OB_STORAGE_STYLE style = variable.style();
    if (variable.isArray() || (style != short_style && style != long_style && style != float_style)) return handler();
    const uint32_t head = headOf(static_cast<uint16_t>(variable.flags & ~cell_null), variable.type);
    Value value = pop();
    pop();
    const size_t index = stack_.size() + 1;
    changing(local);
    if (value.kind == constant && value.form == cell) {
        emit(do_cell, local, 0, static_cast<int32_t>(static_cast<uint32_t>(value.value) & mask),
             static_cast<int32_t>(head));
        return;
    }
    if (value.form != cell) throw Unknown();
    // A result of the same type is made in the variable. The flag that tells produced values says nothing there.
    const uint32_t go = isLast(value) && value.kind == in_place ? out_[value.made].go : uint32_t{do_jump};
    const bool canFail = go == do_remainderLong || go == do_quotientLong;
    const bool isWhole = (familyOf(go) == Family::whole || familyOf(go) == Family::division) && !canFail;
    const Operand given = kindOf(go).a;
    constexpr uint32_t produced = cell_produced;
    const bool isConverted =
        (go == do_convertWord || go == do_moveWord) && (head | produced) == static_cast<uint32_t>(out_[value.made].d);
    const bool isOfType = isWhole && (head | produced) == (given == Operand::toLong    ? long_head
                                                           : given == Operand::toUlong ? ulong_head
                                                                                       : int_head);
    const bool isReal = go == do_numberToReal && (head | produced) == real_head && !(hasTries_ && out_[value.made].c);
    if (isConverted || isOfType || isReal) {
        out_[value.made].a = local;
        return;
    }
    if (value.kind != in_local) bringTo(value, entry(index), entry(index));
    const uint16_t from = value.kind == in_local ? value.a : entry(index);
    emit(do_moveWord, local, from, static_cast<int32_t>(mask), static_cast<int32_t>(head));
}

void Translator::assignNumber() {
    if (storeField(do_setFieldNumber, 0, number) || changeItem(do_setThroughNumber, 0, number)) return;
    if (!storesToCell() || !isPlace(top(2)) || top().form != number) return handler();
    const uint16_t local = top(2).a;
    const OB_DATA_NODE& variable = routine_.initial[local];
    if (variable.type != type_double || variable.isArray()) return handler();
    const uint32_t head = headOf(static_cast<uint16_t>(variable.flags & ~cell_null), variable.type);
    Value value = pop();
    pop();
    const size_t index = stack_.size() + 1;
    changing(local);
    bringTo(value, local, entry(index), head);
}

// ---- changes: `x += …` and its kin, and `x++`

void Translator::change(int withRegister, int withConstant, Value value, bool isInt) {
    const uint16_t local = top().a;
    const OB_DATA_NODE& variable = routine_.initial[local];
    const uint32_t head = headOf(static_cast<uint16_t>((variable.flags | cell_produced) & ~cell_null), variable.type);
    if (head != (isInt ? int_head : long_head)) throw Unknown();
    pop();
    changing(local);
    if (value.kind == constant && withConstant) {
        emit(withConstant, local, local, value.value);
    } else {
        const size_t index = stack_.size() + 1;
        if (value.kind != in_local) bringTo(value, entry(index), entry(index));
        emit(withRegister, local, local, value.kind == in_local ? value.a : entry(index));
    }
}

void Translator::changeNumber(Change how) {
    if (storeField(do_changeFieldNumber, static_cast<uint32_t>(how), number) ||
        changeItem(do_changeThroughNumber, how, number))
        return;
    if (!storesToCell() || !isPlace(top(2)) || top().form != number) return handler();
    const uint16_t local = top(2).a;
    if (routine_.initial[local].type != type_double || routine_.initial[local].isArray()) return handler();
    const uint16_t from = read(stack_.size() - 1);
    pop(), pop();
    changing(local);
    emit(how == by_adding        ? do_addToNumber
         : how == by_subtracting ? do_takeFromNumber
                                 : do_multiplyIntoNumber,
         local, from);
}

// Calculates with the variable whose address lies on top. What doesn't fit its type is cut off.
void Translator::changeWhole(int operation, Value value) {
    const uint16_t local = pop().a, result = entry(stack_.size()), by = entry(stack_.size() + 1);
    changing(local);
    if (value.kind == constant) {
        const bool multiplies = operation == do_multiplyLong;
        const auto word = static_cast<uint32_t>(value.value);
        emit(multiplies ? do_multiplyLongK : do_addLongK, result, local,
             static_cast<int32_t>(operation == do_subtractLong ? 0 - word : word));
    } else {
        if (value.kind != in_local) bringTo(value, by, by);
        emit(operation, result, local, value.kind == in_local ? value.a : by);
    }
    const OB_DATA_NODE& variable = routine_.initial[local];
    emit(do_moveWord, local, result, variable.style() == short_style ? 0xFFFF : -1,
         static_cast<int32_t>(headOf(static_cast<uint16_t>(variable.flags & ~cell_null), variable.type)));
}

bool Translator::changeReal(int operation) {
    if (!storesToCell() || !isPlace(top(2)) || !isOf(top(2).a, real_head) || top().form != cell) return false;
    const uint16_t local = top(2).a;
    widenReal(stack_.size() - 1);
    top(2) = {.kind = in_local, .a = local};
    widenReal(stack_.size() - 2);
    calculateNumber(operation);
    const uint16_t from = read(stack_.size() - 1);
    pop();
    changing(local);
    emit(do_numberToReal, local, from, beyond_largest);   // which it gets all the same
    return true;
}

// ---- whole numbers that an opcode changes, wherever they lie

void Translator::countLong(int32_t by) {
    if (storeField(do_changeFieldK, static_cast<uint32_t>(by))) return;
    if (storesThrough(1)) {
        emit(do_changeThroughK, entry(stack_.size() - 1), 0, by, static_cast<int32_t>(nearAddress(words_)));
        pop();
        return;
    }
    if (!storesToCell() || !isPlace(top())) return handler();
    if (isOf(top().a, ulong_head)) return changeWhole(do_addLong, {.kind = constant, .value = by});
    if (!isOf(top().a, long_head)) return handler();
    change(0, do_addLongK, {.kind = constant, .value = by}, false);
}

void Translator::countInt(int32_t by) {
    const int32_t how = by > 0 ? adds_int : takes_int;
    const bool isField = words_[1] == opcode::target_own_packet && top().kind == field;
    if (isField || (storesToCell() ? top().isItem : top().isArgument)) {
        push({.kind = constant, .value = 1, .head = int_head});
        if (!storeField(do_changeField, static_cast<uint32_t>(how))) changeItem(how);
        return;
    }
    if (!storesToCell() || !isPlace(top())) return handler();
    if (isOf(top().a, uint_head)) return changeWhole(do_addLong, {.kind = constant, .value = by});
    if (!isOf(top().a, int_head)) return handler();
    change(0, do_addIntK, {.kind = constant, .value = by}, true);
}

void Translator::changeLong() {
    const bool adds = *words_ == SM_ADDASSIGN_LONG || *words_ == SM_ADDASSIGN_ULONG;
    const bool multiplies = *words_ == SM_MULTASSIGN_LONG || *words_ == SM_MULTASSIGN_ULONG;
    const int32_t how = adds ? adds_long : takes_long;
    if (!multiplies && (storeField(do_changeField, static_cast<uint32_t>(how)) || changeItem(how))) return;
    if (!storesToCell() || !isPlace(top(2)) || top().form != cell) return handler();
    const int operation = multiplies ? do_multiplyLong : adds ? do_addLong : do_subtractLong;
    if (isOf(top(2).a, ulong_head)) return changeWhole(operation, pop());
    if (!isOf(top(2).a, long_head)) return handler();
    Value value = pop();
    if (adds) return change(do_addLong, do_addLongK, value, false);
    if (multiplies) return change(do_multiplyLong, do_multiplyLongK, value, false);
    if (value.kind != constant) return change(do_subtractLong, 0, value, false);
    value.value = static_cast<int32_t>(0u - static_cast<uint32_t>(value.value));
    change(0, do_addLongK, value, false);
}

void Translator::changeInt(bool adds) {
    const int32_t how = adds ? adds_int : takes_int;
    if (storeField(do_changeField, static_cast<uint32_t>(how)) || changeItem(how)) return;
    if (!storesToCell() || !isPlace(top(2)) || top().form != cell) return handler();
    if (isOf(top(2).a, uint_head)) return changeWhole(adds ? do_addLong : do_subtractLong, pop());
    if (!isOf(top(2).a, int_head)) return handler();
    change(adds ? do_addInt : do_subtractInt, 0, pop(), true);
}

}   // namespace translation
