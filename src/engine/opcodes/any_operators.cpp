// Opcodes of the operators on values whose types are known only when the code runs.
//
// What an operator does is told in objmgr/values/operators.h. Compiled code gives it operands with data of their own,
// which are freed here as far as the operator hasn't. After an error the code finds a null.

#include <cmath>
#include <functional>

#include "engine/opcodes/handlers.h"
#include "objmgr/values/operators.h"

using namespace interpreter;

namespace {

// A double or a decimal moves into its entry, since nobody frees such a value that is returned or dropped.
void takeData(obThis* session, EXPR_STACK_NODE& entry) {
    OB_DATA_NODE& cell = entry.value;
    if (cell.isArray() || !cell.value || (cell.type != type_double && cell.type != type_decimal)) return;
    memmove(entry.bytes, cell.data, cell.type == type_double ? sizeof(double) : sizeof(SH_DEC));
    const bool isNull = cell.isNull();
    cell.setNull(false);   // or it would keep its data
    ot_free_val_ptr(session, &cell);
    cell = {{nearAddress(&entry.bytes)}, stack_flags, cell.type};
    cell.setNull(isNull);
}

int32_t finish(obThis* session, EXPR_STACK_NODE& entry, const OB_DATA_NODE& result) {
    freeEntryValue(session, entry.value);
    entry.value = result;
    entry.lvalue = 0;
    takeData(session, entry);
    ++session->expr_top;
    return 1;
}

int32_t ofTwo(obThis* session, int32_t (*operation)(obThis*, OB_DATA_NODE*, OB_DATA_NODE*, OB_DATA_NODE*)) {
    EXPR_STACK_NODE& right = expression::pop(session);
    EXPR_STACK_NODE& left = expression::pop(session);
    OB_DATA_NODE result = null_any;
    if (operation(session, &result, &left.value, &right.value) != 1) return 0;
    freeEntryValue(session, right.value);
    return finish(session, left, result);
}

// Whether the entry has a number that a double holds exactly.
bool readNumber(const EXPR_STACK_NODE& entry, double* value) {
    const OB_DATA_NODE& cell = entry.value;
    if (cell.flags & (cell_null | cell_array | cell_passing)) return false;
    if (cell.type == type_double) *value = entry.number;
    if (cell.type == type_integer) *value = cell.integer;
    if (cell.type == type_long) *value = cell.longValue;
    return (cell.type == type_double && cell.data == &entry.bytes) || cell.type == type_integer ||
           cell.type == type_long;
}

// The usual case of an operator with a double: the other one is a double or a whole number. Nothing needs memory then.
template <class Plain>
int32_t ofDoubles(obThis* session, int32_t (*operation)(obThis*, OB_DATA_NODE*, OB_DATA_NODE*, OB_DATA_NODE*)) {
    const EXPR_STACK_NODE& right = expression::entry(session, 1);
    EXPR_STACK_NODE& left = expression::entry(session, 2);
    const bool hasDouble = left.value.type == type_double || right.value.type == type_double;
    double a, b;
    if (!hasDouble || !readNumber(left, &a) || !readNumber(right, &b)) return ofTwo(session, operation);
    const auto result = Plain()(a, b);
    if constexpr (std::is_same_v<decltype(result), const bool>) {
        expression::setBool(left, result, false);
    } else {
        if (!(std::fabs(result) < largest_double)) return ofTwo(session, operation);
        expression::setDouble(left, result, false);
    }
    --session->expr_top;
    return 1;
}

int32_t ofOne(obThis* session, int32_t (*operation)(obThis*, OB_DATA_NODE*, OB_DATA_NODE*)) {
    EXPR_STACK_NODE& entry = expression::pop(session);
    OB_DATA_NODE result = null_any;
    return operation(session, &result, &entry.value) == 1 ? finish(session, entry, result) : 0;
}

}   // namespace

OPERATION(addAny, ofDoubles<std::plus<>>(session, ot_add_any));
OPERATION(subtractAny, ofDoubles<std::minus<>>(session, ot_sub_any));
OPERATION(multiplyAny, ofDoubles<std::multiplies<>>(session, ot_mul_any));
OPERATION(divideAny, ofTwo(session, ot_div_any));
OPERATION(powerAny, ofTwo(session, ot_pow_any));
OPERATION(remainderAny, ofTwo(session, ot_mod_any));
OPERATION(minimumAny, ofTwo(session, ot_min_any));
OPERATION(maximumAny, ofTwo(session, ot_max_any));
OPERATION(negateAny, ofOne(session, ot_neg_any));
OPERATION(absoluteAny, ofOne(session, ot_abs_any));
OPERATION(ceilingAny, ofOne(session, ot_ceiling_any));

OPERATION(equalAny, ofDoubles<std::equal_to<>>(session, ot_eq_any));
OPERATION(notEqualAny, ofDoubles<std::not_equal_to<>>(session, ot_ne_any));
OPERATION(greaterAny, ofDoubles<std::greater<>>(session, ot_gt_any));
OPERATION(lessAny, ofDoubles<std::less<>>(session, ot_lt_any));
OPERATION(greaterOrEqualAny, ofDoubles<std::greater_equal<>>(session, ot_ge_any));
OPERATION(lessOrEqualAny, ofDoubles<std::less_equal<>>(session, ot_le_any));

OPERATION(logicalAndAny, ofTwo(session, ot_and_any));
OPERATION(logicalOrAny, ofTwo(session, ot_or_any));
OPERATION(logicalNotAny, ofOne(session, ot_not_any));
