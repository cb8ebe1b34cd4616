// Opcodes of arithmetic: add, subtract, multiply, divide, power and the minus sign, for each number type.
//
// The right operand is on top. The result replaces the left one, and is null when an operand is. Whole numbers wrap.
// Division by zero, and a result that equals the largest finite number, are errors; a result beyond it is infinite.

#include <cmath>

#include "engine/opcodes/handlers.h"
#include "objmgr/values/conversion.h"

using namespace interpreter;

namespace {

template <class Type, class Operation>
int32_t whole(obThis* session, Operation operation) {
    auto [left, right, null] = popOperands(session);
    // In 32 bits without a sign nothing overflows; the type's own width is cut from it.
    auto result = operation(static_cast<uint32_t>(Type::of(left)), static_cast<uint32_t>(Type::of(right)));
    Type::put(left, static_cast<typename Type::Value>(result), null);
    return 1;
}

template <class Type>
int32_t add(obThis* session) {
    return whole<Type>(session, [](uint32_t a, uint32_t b) { return a + b; });
}
template <class Type>
int32_t subtract(obThis* session) {
    return whole<Type>(session, [](uint32_t a, uint32_t b) { return a - b; });
}
template <class Type>
int32_t multiply(obThis* session) {
    return whole<Type>(session, [](uint32_t a, uint32_t b) { return a * b; });
}

template <class Type>
int32_t divideWhole(obThis* session) {
    auto [left, right, null] = popOperands(session);
    int64_t divisor = Type::of(right);
    int64_t result = divisor ? Type::of(left) / divisor : 0;   // 64 bits also hold the lowest number divided by -1
    Type::put(left, static_cast<typename Type::Value>(result), null);
    return divisor || null ? 1 : rt_error(session, error_division_by_zero);
}

// The operands keep their old value when a decimal operation fails; the result is null then.
int32_t decimal(obThis* session, SH_DEC* (*operation)(SH_DEC*, const SH_DEC*, const SH_DEC*)) {
    auto [left, right, null] = popOperands(session);
    SH_DEC result = zeroDecimal();
    if (!null) null = !operation(&result, &left.decimal, &right.decimal);
    Decimal::put(left, result, null);
    return 1;
}

template <class Operation>
int32_t real(obThis* session, bool checked, Operation operation) {
    auto [left, right, null] = popOperands(session);
    float result = null ? 0 : operation(Float::of(left), Float::of(right));
    Float::put(left, result, null);
    return checked && !null && result == largest_real ? rt_error(session, error_overflow) : 1;
}

// What all operations on doubles end with.
int32_t putDouble(obThis* session, EXPR_STACK_NODE& left, double result, bool null) {
    bool overflows = result == largest_double;
    Double::put(left, overflows && null ? 0 : result, null);
    return overflows && !null ? rt_error(session, error_overflow) : 1;
}

// In extended precision, and rounded once more.
template <class Operation>
int32_t doubles(obThis* session, Operation operation) {
    auto [left, right, null] = popOperands(session);
    auto result = operation(static_cast<long double>(left.number), static_cast<long double>(right.number));
    return putDouble(session, left, static_cast<double>(result), null);
}

template <class Type>
int32_t powerWhole(obThis* session) {
    auto [left, right, null] = popOperands(session);
    double result = null ? 0 : std::round(std::pow(Type::of(left), Type::of(right)));
    Type::put(left, conversion::fromFloating<typename Type::Value>(result), null);
    return 1;
}

template <class Type>
int32_t negate(obThis* session) {
    auto& word = expression::top(session).value;
    if constexpr (sizeof(typename Type::Value) == 2)
        word.unsignedInteger = static_cast<uint16_t>(-word.unsignedInteger);
    else
        word.value = -word.value;
    return 1;
}

}   // namespace

OPERATION(addInt, add<Int>(session));
OPERATION(addUint, add<Uint>(session));
OPERATION(addLong, add<Long>(session));
OPERATION(addUlong, add<Ulong>(session));
OPERATION(addDec, decimal(session, AddDecimal));
OPERATION(addFloat, real(session, false, [](float a, float b) { return a + b; }));
OPERATION(addDouble, doubles(session, [](long double a, long double b) { return a + b; }));

OPERATION(subtractInt, subtract<Int>(session));
OPERATION(subtractUint, subtract<Uint>(session));
OPERATION(subtractLong, subtract<Long>(session));
OPERATION(subtractUlong, subtract<Ulong>(session));
OPERATION(subtractDec, decimal(session, SubtractDecimal));
OPERATION(subtractFloat, real(session, false, [](float a, float b) { return a - b; }));
OPERATION(subtractDouble, doubles(session, [](long double a, long double b) { return a - b; }));

OPERATION(multiplyInt, multiply<Int>(session));
OPERATION(multiplyUint, multiply<Uint>(session));
OPERATION(multiplyLong, multiply<Long>(session));
OPERATION(multiplyUlong, multiply<Ulong>(session));
OPERATION(multiplyDec, decimal(session, MultiplyDecimal));
OPERATION(multiplyFloat, real(session, true, [](float a, float b) { return a * b; }));
OPERATION(multiplyDouble, doubles(session, [](long double a, long double b) { return a * b; }));

OPERATION(divideInt, divideWhole<Int>(session));
OPERATION(divideUint, divideWhole<Uint>(session));
OPERATION(divideLong, divideWhole<Long>(session));
OPERATION(divideUlong, divideWhole<Ulong>(session));

HANDLER(divideDec) {
    EXPR_STACK_NODE& right = expression::top(session);
    EXPR_STACK_NODE& left = expression::entry(session, 2);
    SH_DEC zero = zeroDecimal();
    if (eitherNull(left, right) || CompareDecimal(&right.decimal, &zero) != 0) return decimal(session, DivideDecimal);
    --session->expr_top;
    Decimal::put(left, zero, false);
    return rt_error(session, error_division_by_zero);
}

HANDLER(divideFloat) {
    EXPR_STACK_NODE& right = expression::top(session);
    EXPR_STACK_NODE& left = expression::entry(session, 2);
    if (eitherNull(left, right) || Float::of(right) != 0)
        return real(session, true, [](float a, float b) { return a / b; });
    --session->expr_top;
    Float::put(left, 0, false);
    return rt_error(session, error_division_by_zero);
}

HANDLER(divideDouble) {
    EXPR_STACK_NODE& right = expression::top(session);
    EXPR_STACK_NODE& left = expression::entry(session, 2);
    if (right.number != 0) return doubles(session, [](long double a, long double b) { return a / b; });
    --session->expr_top;
    Double::put(left, 0, eitherNull(left, right));
    return rt_error(session, error_division_by_zero);
}

OPERATION(powerInt, powerWhole<Int>(session));
OPERATION(powerUint, powerWhole<Uint>(session));
OPERATION(powerLong, powerWhole<Long>(session));
OPERATION(powerUlong, powerWhole<Ulong>(session));

HANDLER(powerDec) {
    EXPR_STACK_NODE& right = expression::top(session);
    EXPR_STACK_NODE& left = expression::entry(session, 2);
    if (!eitherNull(left, right)) {
        double base = 0, exponent = 0;
        ConvDecToDouble(&base, &left.decimal);
        ConvDecToDouble(&exponent, &right.decimal);
        if (base < 0 && !conversion::isWhole(exponent)) {
            --session->expr_top;
            Decimal::put(left, zeroDecimal(), false);
            return rt_error(session, error_negative_power);
        }
    }
    return decimal(session, PowerDecimal);
}

HANDLER(powerFloat) {
    auto [left, right, null] = popOperands(session);
    bool impossible = !null && Float::of(left) < 0 && !conversion::isWhole(Float::of(right));
    double result = null || impossible ? 0 : std::pow(static_cast<double>(Float::of(left)), Float::of(right));
    Float::put(left, static_cast<float>(result), null);
    if (impossible) return rt_error(session, error_negative_power);
    return result >= largest_real ? rt_error(session, error_overflow) : 1;
}

HANDLER(powerDouble) {
    auto [left, right, null] = popOperands(session);
    if (!(left.number < 0) || conversion::isWhole(right.number))
        return putDouble(session, left, conversion::power(left.number, right.number), null);
    Double::put(left, 0, null);
    return null ? 1 : rt_error(session, error_negative_power);
}

OPERATION(negateInt, negate<Int>(session));
OPERATION(negateUint, negate<Uint>(session));
OPERATION(negateLong, negate<Long>(session));
OPERATION(negateUlong, negate<Ulong>(session));
HANDLER(negateDec) {
    EXPR_STACK_NODE& entry = expression::top(session);
    SH_DEC result = zeroDecimal();
    if (!entry.value.isNull()) ChangeSignDecimal(&result, &entry.decimal);
    entry.decimal = result;
    return 1;
}
HANDLER(negateFloat) {
    expression::top(session).value.real = -expression::top(session).value.real;
    return 1;
}
HANDLER(negateDouble) {
    expression::top(session).number = -expression::top(session).number;
    return 1;
}
