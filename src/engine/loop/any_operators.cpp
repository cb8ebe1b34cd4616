// Opcodes of the operators on values whose types are known only when the code runs.
//
// What an operator does is told in engine/values/operators.h. Compiled code gives it operands with data of their own,
// which are freed here as far as the operator hasn't. After an error the code finds a null.

#include "engine/loop/handlers.h"
#include "engine/values/operators.h"

using namespace interpreter;

namespace {

// A double or decimal also has to lie in its entry. A null one has no other place, since nobody frees what a null cell
// has.
void takeData(obThis* session, EXPR_STACK_NODE& entry) {
    OB_DATA_NODE& cell = entry.value;
    if (cell.isArray() || !cell.value || (cell.type != type_double && cell.type != type_decimal)) return;
    memmove(entry.bytes, cell.data, cell.type == type_double ? sizeof(double) : sizeof(SH_DEC));
    if (!cell.isNull()) return;
    cell.setNull(false);
    ot_free_val_ptr(session, &cell);
    cell.setNull(true);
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

int32_t ofOne(obThis* session, int32_t (*operation)(obThis*, OB_DATA_NODE*, OB_DATA_NODE*)) {
    EXPR_STACK_NODE& entry = expression::pop(session);
    OB_DATA_NODE result = null_any;
    return operation(session, &result, &entry.value) == 1 ? finish(session, entry, result) : 0;
}

}   // namespace

OPERATION(addAny, ofTwo(session, ot_add_any));
OPERATION(subtractAny, ofTwo(session, ot_sub_any));
OPERATION(multiplyAny, ofTwo(session, ot_mul_any));
OPERATION(divideAny, ofTwo(session, ot_div_any));
OPERATION(powerAny, ofTwo(session, ot_pow_any));
OPERATION(remainderAny, ofTwo(session, ot_mod_any));
OPERATION(minimumAny, ofTwo(session, ot_min_any));
OPERATION(maximumAny, ofTwo(session, ot_max_any));
OPERATION(negateAny, ofOne(session, ot_neg_any));
OPERATION(absoluteAny, ofOne(session, ot_abs_any));
OPERATION(ceilingAny, ofOne(session, ot_ceiling_any));

OPERATION(equalAny, ofTwo(session, ot_eq_any));
OPERATION(notEqualAny, ofTwo(session, ot_ne_any));
OPERATION(greaterAny, ofTwo(session, ot_gt_any));
OPERATION(lessAny, ofTwo(session, ot_lt_any));
OPERATION(greaterOrEqualAny, ofTwo(session, ot_ge_any));
OPERATION(lessOrEqualAny, ofTwo(session, ot_le_any));

OPERATION(logicalAndAny, ofTwo(session, ot_and_any));
OPERATION(logicalOrAny, ofTwo(session, ot_or_any));
OPERATION(logicalNotAny, ofOne(session, ot_not_any));
