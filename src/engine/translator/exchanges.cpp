// Two variables or items that change places.
//
// Scripts sort and shuffle with three assignments: `kept = a`, `a = b`, `b = kept`. Each would copy a structure, or tell two
// objects of a new place. So these three begin with an instruction that does them all at once where it can, and is followed by
// a jump behind them. Else it has changed nothing, and they run.

#include <algorithm>

#include "engine/loop/structures.h"
#include "engine/translator/translator.h"
#include "objmgr/instances/local_instance.h"

namespace translation {

// Reads p-code as long as it is what the reader expects.
class Reader {
public:
    Reader(const uint16_t* words, const uint16_t* end) : at_(words), end_(end) {}

    bool take(uint16_t opcode) {
        const bool isThere = at_ < end_ && *at_ == opcode;
        if (isThere) words_ = at_, at_ = opcode::next(at_);
        return isThere;
    }
    // Of what was taken last.
    uint16_t operand() const { return words_[1]; }
    int32_t wideOperand() const { return static_cast<int32_t>(opcode::wideOperand(words_, 1)); }
    const uint16_t* words() const { return words_; }
    const uint16_t* at() const { return at_; }

private:
    const uint16_t *at_, *end_, *words_ = nullptr;
};

// A variable of the routine, or what an argument by reference stands for.
bool Translator::isVariable(uint16_t index, bool isArgument) const {
    return index < routine_.variableCount && routine_.registers[index] != frames::no_register &&
           routine_.initial[routine_.registers[index]].isReference() == isArgument;
}

// A number, with a constant added. Such a subscript can be worked out twice.
bool Translator::readSubscript(Reader& code, ExchangedPlace& place) const {
    const bool isVariable = code.take(SM_PUSH_LOCAL_VAR);
    if (isVariable) {
        if (!this->isVariable(code.operand(), false)) return false;
        place.subscript = routine_.registers[code.operand()];
        const uint16_t type = routine_.initial[place.subscript].type;
        if (code.take(SM_CNV_INT_TO_LONG) ? type != type_integer : type != type_long) return false;
        place.isShort = type == type_integer;
    }
    if (code.take(SM_PUSH_CONST_LONG)) {
        place.more = code.wideOperand();
        if (isVariable && code.take(SM_SUB_LONG))
            place.more = -place.more;
        else if (isVariable && !code.take(SM_ADD_LONG))
            return false;
    } else if (!isVariable) {
        return false;
    }
    return code.take(SM_CALC_UNBOUNDED_ARRAY_BOUND) || code.take(SM_CALC_SIMPLE_ARRAY_BOUND);
}

// What is pushed as a value, or with `isStore` as the place for one.
bool Translator::readPlace(Reader& code, bool isStore, ExchangedPlace& place) const {
    place = {};
    if (code.take(SM_PUSH_THIS)) {
        if (!code.take(SM_PUSH_CONST_REF)) return false;
        const structures::Field found = structures::fieldOf(session_, routine_, routine_.type, code.words());
        const KnownClass* known = found.declared ? findKnownClass(session_, routine_.type) : nullptr;
        if (!known || !found.declared->isArray() || !code.take(SM_DOT)) return false;
        place.kind = ExchangedPlace::field;
        place.at = static_cast<uint16_t>(found.declared - known->type->image);
    } else {
        const bool isArgument = code.take(isStore ? SM_PUSH_LOCAL_ARGREF_LV : SM_PUSH_LOCAL_ARGREF);
        const bool isWhole = isArgument || (isStore && code.take(SM_PUSH_LOCAL_VAR_LV));
        const bool isOther = !isWhole && code.take(SM_PUSH_LOCAL_ARGREF);
        if (!isWhole && !isOther && !code.take(SM_PUSH_LOCAL_VAR)) return false;
        if (!isVariable(code.operand(), isArgument || isOther)) return false;
        place.kind = isArgument || isOther ? ExchangedPlace::argument : ExchangedPlace::variable;
        place.at = routine_.registers[code.operand()];
        if (!routine_.initial[place.at].isArray()) return !isOther || !isStore;
        if (isWhole && isStore) return false;
    }
    place.isItem = true;
    return readSubscript(code, place) &&
           (isStore ? code.take(SM_INDEX_LV) : code.take(SM_INDEX_ERR_CHK) || code.take(SM_INDEX));
}

// Whether the routine uses the variable outside of these opcodes.
bool Translator::isUsedElsewhere(uint16_t variable, const uint16_t* begin, const uint16_t* end) const {
    for (const uint16_t* words = code_; words < code_ + length_; words = opcode::next(words)) {
        const bool isPush = *words == SM_PUSH_LOCAL_VAR || *words == SM_PUSH_LOCAL_VAR_LV ||
                            *words == SM_PUSH_LOCAL_VAR_RP || *words == SM_PUSH_LOCAL_VAR_ANY;
        if (isPush && words[1] == variable && (words < begin || words >= end)) return true;
    }
    return false;
}

// The statement in hand may be the first of the three.
void Translator::exchange() {
    Reader code(words_, code_ + length_);
    auto assigns = [&code] { return code.take(SM_ASSIGN_ANCESTOR) || code.take(SM_ASSIGN_OBINST); };
    ExchangedPlace one, sameOne, other, sameOther;
    if (!stack_.empty() || !code.take(SM_PUSH_LOCAL_VAR_LV) || !isVariable(code.operand(), false)) return;
    const uint16_t variable = code.operand(), kept = routine_.registers[variable];
    const OB_DATA_NODE& declared = routine_.initial[kept];
    const bool isExchange = declared.holdsObject() && !(declared.flags & cell_passing) && readPlace(code, false, one) &&
                            assigns() && readPlace(code, true, sameOne) && readPlace(code, false, other) && assigns() &&
                            readPlace(code, true, sameOther) && code.take(SM_PUSH_LOCAL_VAR) &&
                            code.operand() == variable && assigns() && one == sameOne && other == sameOther;
    const auto end = static_cast<uint32_t>(code.at() - code_);
    if (!isExchange ||
        std::find(isTarget_.begin() + (words_ - code_) + 1, isTarget_.begin() + end, true) != isTarget_.begin() + end)
        return;
    // What the variable keeps matters when it is read later, and an object lives as long as the variable.
    const bool endsSoon = declared.flags & cell_autoinstantiate || (end < length_ && code_[end] == SM_RETURN);
    const bool isNeeded = !endsSoon || isUsedElsewhere(variable, words_, code.at());
    const Exchange record{one, other, isNeeded ? kept : no_register, {}};
    const uint32_t behind = std::exchange(behind_, static_cast<uint32_t>(words_ - code_) * 2);
    emit(do_exchange, entry(0), 0, keepRecord(record));
    emit(do_ifTrue, entry(0), 0, 0, static_cast<int32_t>(end * 2));
    behind_ = behind;
    isTarget_[end] = true;
    reach(end * 2);
}

}   // namespace translation
