// Conditions: booleans, comparisons and jumps.

#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

// The jumps return from inside the switch. The other operations leave 0 or 1 in rax and share the
// `keep` at the end, which makes that the value of cell `i.a`. False means that the operation is
// none of these, and that no code was written for it.
bool Writer::writeLogic() {
    const Instruction& i = *at_;
    const auto other = static_cast<uint32_t>(i.c);
    auto isTrue = [&](uint32_t index, Register to) {   // 0 or 1
        code_.loadShort(to, cell(index));
        code_.test(to, to);
        code_.set(not_equal, to);
    };
    switch (operation_) {
    case do_jump: code_.jump(target()); return true;
    case do_ifTrue:
    case do_notTrue:
        needValue(i.a);
        // The value may still be in rax, which spares reading the cell. In both branches it is
        // compared with the one number that leads to the jump, 1 for `do_ifTrue` and 0 for
        // `do_notTrue`, so a value of 2 would jump for neither.
        if (taken_.index == i.a) {
            code_.widenShort(rax, rax, false);
            code_.calculate(compare, rax, operation_ == do_ifTrue);
        } else {
            code_.compareShort(cell(i.a), operation_ == do_ifTrue);
        }
        code_.jumpIf(equal, target());
        return true;
    case do_isNull:
        code_.load(rax, headOf(i.b));
        // The masked bit is itself the result. No `set` follows, so this relies on `cell_null`
        // being the lowest bit.
        code_.calculate(bit_and, rax, cell_null);
        break;
    case do_isValid:
        needValue(i.b);
        code_.load(rcx, headOf(i.b));
        // The style is masked in a copy, because the next check needs the whole head in rcx.
        code_.move(rdx, rcx);
        code_.calculate(bit_and, rdx, cell_style | cell_array);
        code_.jumpIf(rdx, not_equal, styleFlags(ptr_style), otherwise());
        // The scope is in the top two bits, so one unsigned comparison of the whole head is
        // enough, whatever the lower bits are.
        code_.jumpIf(rcx, below, int32_t{scope_system} << 30, otherwise());
        load(i.b);
        code_.test(rax, rax);
        code_.set(not_equal, rax);
        break;
    case do_logicalNot:
        needValue(i.b);
        code_.compareShort(cell(i.b), 0);
        code_.set(equal, rax);
        break;
    case do_logicalAnd:
    case do_logicalOr:
        needValue(i.b);
        needValue(other);
        // Both have to be 0 or 1 before the bitwise operation: 2 and 1 are both true, but 2 & 1 is
        // 0.
        isTrue(i.b, rax);
        isTrue(other, rcx);
        code_.calculate(operation_ == do_logicalAnd ? bit_and : bit_or, rax, rcx);
        break;
    default: return false;
    }
    keep(i.a, boolean_head);
    return true;
}

// ---- comparisons

namespace {

Condition conditionOf(Relation relation) {
    switch (relation) {
    case Relation::EQ: return equal;
    case Relation::NE: return not_equal;
    case Relation::LT: return less;
    case Relation::LE: return not_greater;
    case Relation::GT: return greater;
    case Relation::GE: return not_less;
    }
    return equal;
}

// The same relation with the operands exchanged.
Condition turned(Condition relation) {
    switch (relation) {
    case less: return greater;
    case greater: return less;
    case not_less: return not_greater;
    case not_greater: return not_less;
    default: return relation;
    }
}

}   // namespace

// With a boolean result `i.a` is where it goes, and the operands are `i.b` and `i.c`. A jump
// compares `i.a` with `i.b`, or with the constant in `i.c`. So `right` is the index of a cell only
// when `hasConstant` is false.
Writer::Comparison Writer::comparison(Operation operation, const Instruction& i) {
    const ComparisonKind& kind = comparisonOf(operation);
    const bool gives = kind.way == gives_boolean;
    return {.of = kind.type,
            .relation = conditionOf(kind.relation),
            .left = gives ? i.b : i.a,
            .right = gives || kind.hasConstant ? static_cast<uint32_t>(i.c) : i.b,
            .hasConstant = kind.hasConstant,
            .gives = gives,
            .isNegated = kind.way == jumps_unless};
}

bool Writer::writeComparison() {
    Comparison compared = comparison(operation_, *at_);
    // When the right operand is already in rax, exchanging the two saves a load. A constant is
    // excluded, since its `right` is no index.
    if (compared.of == Compared::Long && !compared.hasConstant && held_ == static_cast<int32_t>(compared.right)) {
        std::swap(compared.left, compared.right);
        compared.relation = turned(compared.relation);
    }
    needValue(compared.left);
    if (!compared.hasConstant) needValue(compared.right);
    Condition condition = compared.relation;
    switch (compared.of) {
    case Compared::Long:
    case Compared::Int: compareWhole(compared); break;
    case Compared::Decimal: compareDecimals(compared.left, compared.right, compared.hasConstant); break;
    case Compared::Text: compareTexts(compared.left, compared.right, compared.hasConstant, compared.isOrder()); break;
    case Compared::Number:
        compareDoubles(compared);
        if (!compared.isOrder()) {
            decideByEquality(compared);
            return true;
        }
        // Comparing doubles sets the flags as for unsigned numbers, so the signed conditions don't
        // fit. The greater operand came first, which leaves only "above" and "not below", and both
        // fail when an operand is NaN.
        condition = condition == less || condition == greater ? above : not_below;
    }
    if (compared.gives) {
        code_.set(condition, rax);
        keep(at_->a, boolean_head);
    } else {
        // The final condition is inverted, not the relation: "unless a < b" has to jump for NaN,
        // while "if a >= b" must not.
        code_.jumpIf(compared.isNegated ? opposite(condition) : condition, target());
    }
    return true;
}

void Writer::compareWhole(const Comparison& compared) {
    const auto constant = static_cast<int32_t>(compared.right);
    if (compared.of == Compared::Long) {
        const Home* home = openWord(compared.left);
        if (!home) load(compared.left);
        const Register left = home ? home->place : rax;
        if (compared.hasConstant)
            code_.calculate(compare, left, constant);
        else
            calculateWord(compare, left, compared.right);
        return;
    }
    loadInt(rax, compared.left);
    if (compared.hasConstant) {
        // Only the low 16 bits of the constant count, with their sign: 65535 is compared as -1.
        code_.calculate(compare, rax, static_cast<int16_t>(constant));
        return;
    }
    loadInt(rcx, compared.right);
    code_.calculate(compare, rax, rcx);
}

// The greater one comes first, so that nothing holds for what is no number.
void Writer::compareDoubles(const Comparison& compared) {
    const bool isTurned = compared.relation == less || compared.relation == not_greater;
    // For doubles `right` is the address of the constant, not its value.
    if (compared.hasConstant) code_.constant(rdx, compared.right);
    if (compared.hasConstant && !isTurned) {
        code_.compareNumbers(numberOf(compared.left), Memory{rdx});
        return;
    }
    // For x < 2.5 the constant goes to xmm0 and x is the second operand, so x = 1 gives "above".
    Vector first = xmm0;
    if (compared.hasConstant)
        code_.load(first, {rdx});
    else
        first = numberOf(isTurned ? compared.right : compared.left);
    const uint32_t second = isTurned ? compared.left : compared.right;
    if (vectorOf(second))
        code_.compareNumbers(first, vectorOf(second));
    else
        code_.compareNumbers(first, dataOf(second));
}

// Two that are no numbers are not equal.
void Writer::decideByEquality(const Comparison& compared) {
    const Label isUnordered = code_.label(), done = code_.label();
    if (compared.gives) {
        // NaN sets the zero flag too and would pass for equal, so parity has to be tested first.
        code_.jumpIf(parity, isUnordered);
        code_.set(compared.relation, rax);
        code_.jump(done);
        code_.bind(isUnordered);
        code_.constant(rax, compared.relation == not_equal);
        code_.bind(done);
        return keep(at_->a, boolean_head);
    }
    // True for "if equal" and for "unless not equal".
    const bool jumpsWhenEqual = (compared.relation == equal) != compared.isNegated;
    // NaN counts as unequal: it skips a jump that wants equality and takes one that wants
    // inequality.
    code_.jumpIf(parity, jumpsWhenEqual ? done : target());
    code_.jumpIf(jumpsWhenEqual ? equal : not_equal, target());
    code_.bind(done);
}

// Adds to the variable of a counting loop, and goes on with the next round while it is not beyond the end.
bool Writer::writeCount() {
    const Instruction& i = *at_;
    // With a constant the step is 1 and `i.c` is the end. Otherwise `i.c` is the step and cell
    // `i.b` has the end.
    const bool hasConstant = operation_ == do_countLEK;
    needValue(i.a);
    if (!hasConstant) needValue(i.b);
    load(i.a);
    // The addition changes rax, which then no longer matches the cell it was loaded from.
    held_ = -1;
    code_.calculate(add, rax, hasConstant ? 1 : i.c);
    // This comes before `keep`, so on overflow the sum is not stored as the variable's value.
    code_.jumpIf(overflow, otherwise());
    keep(i.a, long_head);
    if (hasConstant)
        code_.calculate(compare, rax, i.c);
    else
        calculateWord(compare, rax, i.b);
    // The end itself is included: with an end of 10 and a step of 1, the round for 10 still runs,
    // and the loop is left with 11 in the variable.
    code_.jumpIf(not_greater, target());
    return true;
}
