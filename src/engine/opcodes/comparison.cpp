// Opcodes that compare two values of one type, and the logical operators.
//
// The right operand is on top, and a boolean replaces the left one. It is null when an operand is, but for "or", which
// is null only when both are. Comparisons of texts, blobs and times free their operands when the code says so.

#include <functional>

#include "engine/opcodes/handlers.h"
#include "objmgr/values/moments.h"
#include "objmgr/values/operators.h"

using namespace interpreter;

namespace {

// Values that have an order of their own are compared by that: it is below 0, 0 or above.
template <class Relation>
bool holds(int64_t order) {
    return Relation()(order, 0);
}

using Equal = std::equal_to<>;
using NotEqual = std::not_equal_to<>;
using Greater = std::greater<>;
using Less = std::less<>;
using GreaterOrEqual = std::greater_equal<>;
using LessOrEqual = std::less_equal<>;

template <class Type, class Relation>
int32_t number(obThis* session) {
    auto [left, right, null] = popOperands(session);
    expression::setBool(left, Relation()(Type::of(left), Type::of(right)), null);
    return 1;
}

template <class Relation>
int32_t decimal(obThis* session) {
    auto [left, right, null] = popOperands(session);
    bool result = !null && holds<Relation>(CompareDecimal(&left.decimal, &right.decimal));
    expression::setBool(left, result, null);
    return 1;
}

// Values whose data lies at an address. The order is asked for only when neither is null.
template <class Relation>
int32_t data(obThis* session, const uint16_t* instruction,
             int64_t (*order)(obThis*, OB_DATA_NODE* left, OB_DATA_NODE* right)) {
    auto [left, right, null] = popOperands(session);
    bool result = !null && holds<Relation>(order(session, &left.value, &right.value));
    if (instruction[1]) ot_free_val_ptr(session, &right.value);
    if (instruction[2]) ot_free_val_ptr(session, &left.value);
    expression::setBool(left, result, null);
    return 1;
}

int64_t orderOfTexts(obThis* session, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    return ot_ansi_strcmp(session, textOf(session, left), textOf(session, right));
}

int64_t orderOfBlobs(obThis* session, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    static OB_BLOB none{};
    auto* a = static_cast<OB_BLOB*>(ot_get_valptr(session, left));
    auto* b = static_cast<OB_BLOB*>(ot_get_valptr(session, right));
    if (!a) a = &none;
    if (!b) b = &none;
    return a->length != b->length || memcmp(a->bytes(), b->bytes(), a->length) != 0;
}

template <int64_t (*order)(const SH_TIME&, const SH_TIME&)>
int64_t orderOf(obThis* session, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    static const SH_TIME none{};
    auto* a = static_cast<const SH_TIME*>(ot_get_valptr(session, left));
    auto* b = static_cast<const SH_TIME*>(ot_get_valptr(session, right));
    return order(a ? *a : none, b ? *b : none);
}

template <class Relation>
int32_t text(obThis* session, const uint16_t* instruction) {
    return data<Relation>(session, instruction, orderOfTexts);
}
template <class Relation>
int32_t blob(obThis* session, const uint16_t* instruction) {
    return data<Relation>(session, instruction, orderOfBlobs);
}
template <class Relation>
int32_t date(obThis* session, const uint16_t* instruction) {
    return data<Relation>(session, instruction, orderOf<moments::orderOfDates>);
}
template <class Relation>
int32_t time(obThis* session, const uint16_t* instruction) {
    return data<Relation>(session, instruction, orderOf<moments::orderOfTimes>);
}
template <class Relation>
int32_t datetime(obThis* session, const uint16_t* instruction) {
    return data<Relation>(session, instruction, orderOf<moments::orderOfDatetimes>);
}

// Characters are ordered like texts of one character.
template <class Relation>
int32_t character(obThis* session) {
    auto [left, right, null] = popOperands(session);
    const char a[2] = {static_cast<char>(left.value.character)}, b[2] = {static_cast<char>(right.value.character)};
    expression::setBool(left, holds<Relation>(ot_ansi_strcmp(session, a, b)), null);
    return 1;
}

// Objects are the same one; structures are equal when their fields are. A null result has the value 1 either way.
int32_t object(obThis* session, bool wanted) {
    EXPR_STACK_NODE& right = expression::pop(session);
    EXPR_STACK_NODE& left = expression::top(session);
    int32_t null = eitherNull(left, right);
    bool equal = left.value.value == right.value.value;
    if (!null && (left.value.flags | right.value.flags) & cell_autoinstantiate)
        equal = ot_is_struct_eq(session, &left.value, &right.value, &null);
    expression::setBool(left, null || equal == wanted, null);
    return 1;
}

int32_t array(obThis* session, bool wanted) {
    const EXPR_STACK_NODE& right = expression::pop(session);
    EXPR_STACK_NODE& left = expression::top(session);
    int32_t null = 0;
    bool equal = ot_is_array_eq(session, left.value.array, right.value.array, &null);
    expression::setBool(left, equal == wanted, null);
    return 1;
}

}   // namespace

OPERATION(equalInt, number<Int, Equal>(session));
OPERATION(equalUint, number<Uint, Equal>(session));
OPERATION(equalLong, number<Long, Equal>(session));
OPERATION(equalUlong, number<Ulong, Equal>(session));
OPERATION(equalDec, decimal<Equal>(session));
OPERATION(equalFloat, number<Float, Equal>(session));
OPERATION(equalDouble, number<Double, Equal>(session));
OPERATION(equalString, text<Equal>(session, instruction));
OPERATION(equalBlob, blob<Equal>(session, instruction));
OPERATION(equalDate, date<Equal>(session, instruction));
OPERATION(equalTime, time<Equal>(session, instruction));
OPERATION(equalDatetime, datetime<Equal>(session, instruction));
OPERATION(equalObject, object(session, true));
OPERATION(equalArray, array(session, true));

OPERATION(notEqualInt, number<Int, NotEqual>(session));
OPERATION(notEqualUint, number<Uint, NotEqual>(session));
OPERATION(notEqualLong, number<Long, NotEqual>(session));
OPERATION(notEqualUlong, number<Ulong, NotEqual>(session));
OPERATION(notEqualDec, decimal<NotEqual>(session));
OPERATION(notEqualFloat, number<Float, NotEqual>(session));
OPERATION(notEqualDouble, number<Double, NotEqual>(session));
OPERATION(notEqualString, text<NotEqual>(session, instruction));
OPERATION(notEqualBlob, blob<NotEqual>(session, instruction));
OPERATION(notEqualDate, date<NotEqual>(session, instruction));
OPERATION(notEqualTime, time<NotEqual>(session, instruction));
OPERATION(notEqualDatetime, datetime<NotEqual>(session, instruction));
OPERATION(notEqualObject, object(session, false));
OPERATION(notEqualArray, array(session, false));

OPERATION(greaterInt, number<Int, Greater>(session));
OPERATION(greaterUint, number<Uint, Greater>(session));
OPERATION(greaterLong, number<Long, Greater>(session));
OPERATION(greaterUlong, number<Ulong, Greater>(session));
OPERATION(greaterDec, decimal<Greater>(session));
OPERATION(greaterFloat, number<Float, Greater>(session));
OPERATION(greaterDouble, number<Double, Greater>(session));
OPERATION(greaterString, text<Greater>(session, instruction));
OPERATION(greaterDate, date<Greater>(session, instruction));
OPERATION(greaterTime, time<Greater>(session, instruction));
OPERATION(greaterDatetime, datetime<Greater>(session, instruction));
OPERATION(greaterChar, character<Greater>(session));

OPERATION(lessInt, number<Int, Less>(session));
OPERATION(lessUint, number<Uint, Less>(session));
OPERATION(lessLong, number<Long, Less>(session));
OPERATION(lessUlong, number<Ulong, Less>(session));
OPERATION(lessDec, decimal<Less>(session));
OPERATION(lessFloat, number<Float, Less>(session));
OPERATION(lessDouble, number<Double, Less>(session));
OPERATION(lessString, text<Less>(session, instruction));
OPERATION(lessDate, date<Less>(session, instruction));
OPERATION(lessTime, time<Less>(session, instruction));
OPERATION(lessDatetime, datetime<Less>(session, instruction));
OPERATION(lessChar, character<Less>(session));

OPERATION(greaterOrEqualInt, number<Int, GreaterOrEqual>(session));
OPERATION(greaterOrEqualUint, number<Uint, GreaterOrEqual>(session));
OPERATION(greaterOrEqualLong, number<Long, GreaterOrEqual>(session));
OPERATION(greaterOrEqualUlong, number<Ulong, GreaterOrEqual>(session));
OPERATION(greaterOrEqualDec, decimal<GreaterOrEqual>(session));
OPERATION(greaterOrEqualFloat, number<Float, GreaterOrEqual>(session));
OPERATION(greaterOrEqualDouble, number<Double, GreaterOrEqual>(session));
OPERATION(greaterOrEqualString, text<GreaterOrEqual>(session, instruction));
OPERATION(greaterOrEqualDate, date<GreaterOrEqual>(session, instruction));
OPERATION(greaterOrEqualTime, time<GreaterOrEqual>(session, instruction));
OPERATION(greaterOrEqualDatetime, datetime<GreaterOrEqual>(session, instruction));
OPERATION(greaterOrEqualChar, character<GreaterOrEqual>(session));

OPERATION(lessOrEqualInt, number<Int, LessOrEqual>(session));
OPERATION(lessOrEqualUint, number<Uint, LessOrEqual>(session));
OPERATION(lessOrEqualLong, number<Long, LessOrEqual>(session));
OPERATION(lessOrEqualUlong, number<Ulong, LessOrEqual>(session));
OPERATION(lessOrEqualDec, decimal<LessOrEqual>(session));
OPERATION(lessOrEqualFloat, number<Float, LessOrEqual>(session));
OPERATION(lessOrEqualDouble, number<Double, LessOrEqual>(session));
OPERATION(lessOrEqualString, text<LessOrEqual>(session, instruction));
OPERATION(lessOrEqualDate, date<LessOrEqual>(session, instruction));
OPERATION(lessOrEqualTime, time<LessOrEqual>(session, instruction));
OPERATION(lessOrEqualDatetime, datetime<LessOrEqual>(session, instruction));
OPERATION(lessOrEqualChar, character<LessOrEqual>(session));

HANDLER(logicalAnd) {
    auto [left, right, null] = popOperands(session);
    bool result = left.value.unsignedInteger && right.value.unsignedInteger;
    expression::setBool(left, result, null);
    return 1;
}

HANDLER(logicalOr) {
    const EXPR_STACK_NODE& right = expression::pop(session);
    EXPR_STACK_NODE& left = expression::top(session);
    auto isTrue = [](const OB_DATA_NODE& cell) { return !cell.isNull() && cell.unsignedInteger; };
    expression::setBool(left, isTrue(left.value) || isTrue(right.value), left.value.isNull() && right.value.isNull());
    return 1;
}

HANDLER(logicalNot) {
    EXPR_STACK_NODE& entry = expression::top(session);
    expression::setBool(entry, !entry.value.unsignedInteger, entry.value.isNull());
    return 1;
}
