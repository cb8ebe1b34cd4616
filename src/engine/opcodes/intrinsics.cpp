// Opcodes of the functions that are compiled without a call: mathematics, texts, tests.
//
// A function works on the top entry and leaves its result there; those of two arguments take the right one off. Doubles
// and decimals are changed where they lie. Texts give new texts, and the operand is freed when the code says so.

#include <cmath>

#include "engine/loop/instructions.h"
#include "engine/opcodes/handlers.h"
#include "engine/run_control.h"
#include "foundation/formats/locale_settings.h"
#include "foundation/process/oscall.h"
#include "objmgr/values/texts.h"

using namespace interpreter;

namespace {

template <class Function>
int32_t ofDouble(obThis* session, Function function) {
    double& value = expression::top(session).number;
    value = function(value);
    return 1;
}

// Functions that aren't defined for all numbers: the value stays when they are not, and when it is null.
template <class Allowed, class Function>
int32_t ofSome(obThis* session, Allowed allowed, Function function) {
    EXPR_STACK_NODE& entry = expression::top(session);
    if (entry.value.isNull()) return 1;
    if (!allowed(entry.number)) return rt_error(session, error_negative_value);
    entry.number = function(entry.number);
    return 1;
}

// ---- of a text. Null gives the null result

// Frees the operand when the code says so, and gives the entry its new value.
void finish(obThis* session, const uint16_t* instruction, EXPR_STACK_NODE& entry, uint32_t word, uint16_t flags,
            uint16_t type) {
    const bool null = entry.value.isNull();
    if (instruction[1]) ot_free_val_ptr(session, &entry.value);
    expression::set(entry, word, flags, type, null);
}

template <class Test>
int32_t test(obThis* session, const uint16_t* instruction, Test test) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const bool result = !entry.value.isNull() && test(textOf(session, &entry.value));
    finish(session, instruction, entry, result, short_flags, type_boolean);
    return 1;
}

bool parses(const char* text, int32_t kind) {
    SH_TIME parsed;
    return shdtParse(&parsed, text, kind) == 0;
}

template <class Change>
int32_t text(obThis* session, const uint16_t* instruction, Change change) {
    EXPR_STACK_NODE& entry = expression::top(session);
    char* result = entry.value.isNull() ? nullptr : change(textOf(session, &entry.value));
    finish(session, instruction, entry, nearAddress(result), pointer_flags, type_string);
    return 1;
}

char* withoutBlanksAtTheEnd(char* text) {
    size_t length = text ? strlen(text) : 0;
    while (length && text[length - 1] == ' ') --length;
    if (text) text[length] = '\0';
    return text;
}

// ---- of two numbers

template <class Type, class Function>
int32_t ofTwo(obThis* session, Function function) {
    auto [left, right, null] = popOperands(session);
    if (null)
        left.value.setNull(true);
    else
        Type::put(left, function(Type::of(left), Type::of(right)), false);
    return 1;
}

// Those whose result stays where the left operand lies, with its flags.
template <class Function>
int32_t ofTwoDoubles(obThis* session, Function function) {
    auto [left, right, null] = popOperands(session);
    if (null)
        left.value.setNull(true);
    else
        left.number = function(left.number, right.number);
    return 1;
}

int32_t ofTwoDecimals(obThis* session, SH_DEC* (*function)(SH_DEC*, const SH_DEC*, const SH_DEC*)) {
    auto [left, right, null] = popOperands(session);
    if (null || !function(&left.decimal, &left.decimal, &right.decimal)) left.value.setNull(true);
    return 1;
}

// Whether a remainder is asked for by zero. The operands of such a call are done with.
template <class IsZero>
bool dividesByZero(obThis* session, IsZero isZero) {
    const EXPR_STACK_NODE& right = expression::top(session);
    if (eitherNull(expression::entry(session, 2), right) || !isZero(right)) return false;
    --session->expr_top;
    return true;
}

}   // namespace

HANDLER(integerPart) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const double value = std::floor(entry.number);
    const bool fits = value >= -32768 && value <= 32767;
    expression::setInt(entry, fits ? static_cast<int16_t>(value) : 0, entry.value.isNull());
    return 1;
}

HANDLER(absoluteLong) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const uint32_t word = entry.value.value;
    expression::setLong(entry, static_cast<int32_t>(entry.value.longValue < 0 ? 0 - word : word), entry.value.isNull());
    return 1;
}

OPERATION(absoluteDouble, ofDouble(session, [](double value) { return std::fabs(value); }));
HANDLER(absoluteDec) {
    SH_DEC& value = expression::top(session).decimal;
    AbsoluteDecimal(&value, &value);
    return 1;
}
OPERATION(ceilingDouble, ofDouble(session, [](double value) { return std::ceil(value); }));

// The C library lies too far away for machine code to call its functions directly.
NumberFunction interpreter::functionOfNumber(uint16_t opcode) {
    switch (opcode) {
    case SM_COS: return [](double value) { return std::cos(value); };
    case SM_SIN: return [](double value) { return std::sin(value); };
    case SM_TAN: return [](double value) { return std::tan(value); };
    case SM_EXP: return [](double value) { return std::exp(value); };
    case SM_PI: return [](double value) { return value * 3.141592653589793; };
    default: return nullptr;
    }
}

OPERATION(cosine, ofDouble(session, functionOfNumber(SM_COS)));
OPERATION(sine, ofDouble(session, functionOfNumber(SM_SIN)));
OPERATION(tangent, ofDouble(session, functionOfNumber(SM_TAN)));
OPERATION(exponential, ofDouble(session, functionOfNumber(SM_EXP)));
OPERATION(timesPi, ofDouble(session, functionOfNumber(SM_PI)));
OPERATION(naturalLogarithm,
          ofSome(
              session, [](double value) { return value > 0; }, [](double value) { return std::log(value); }));
OPERATION(decimalLogarithm, ofSome(
                                session, [](double value) { return value >= 0; },
                                [](double value) { return value == 0 ? 0 : std::log10(value); }));
OPERATION(squareRoot,
          ofSome(
              session, [](double value) { return value >= 0; }, [](double value) { return std::sqrt(value); }));

HANDLER(factorial) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const int16_t number = entry.value.integer;
    const bool null = entry.value.isNull() || number > 170;   // beyond it no double holds the result
    long double result = 1;
    for (int16_t factor = 2; !null && factor <= number; ++factor) result *= factor;
    expression::setDouble(entry, null ? 0 : static_cast<double>(result), null);
    entry.value.setStyle(ptr_style);
    return 1;
}

HANDLER(randomLong) {
    OB_DATA_NODE& cell = expression::top(session).value;
    cell.longValue = ot_rand(session, cell.longValue);
    return 1;
}

HANDLER(randomDouble) {
    internalError("RAND_DOUBLE should not be generated", "sfintfun", 1205);
    return 1;
}

HANDLER(highWord) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const bool null = entry.value.isNull();
    expression::setInt(entry, null ? int16_t{-1} : static_cast<int16_t>(entry.value.value >> 16), null);
    return 1;
}

HANDLER(lowWord) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const bool null = entry.value.isNull();
    expression::setInt(entry, null ? int16_t{-1} : entry.value.integer, null);
    return 1;
}

HANDLER(isNull) {
    EXPR_STACK_NODE& entry = expression::top(session);
    expression::setBool(entry, entry.value.isNull(), false);
    return 1;
}

HANDLER(isValid) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const OB_DATA_NODE& cell = entry.value;
    const bool result = !cell.isNull() && cell.holdsObject() && cell.value;
    expression::setBool(entry, result, cell.isNull());
    return 1;
}

// ---- texts and blobs

HANDLER(characterCode) {
    EXPR_STACK_NODE& entry = expression::top(session);
    const uint16_t code = entry.value.isNull() ? 0xFFFF : static_cast<uint8_t>(*textOf(session, &entry.value));
    finish(session, instruction, entry, code, short_flags, type_integer);
    return 1;
}

HANDLER(lengthOfString) {
    EXPR_STACK_NODE& entry = expression::top(session);
    auto* characters = static_cast<const char*>(entry.value.isNull() ? nullptr : ot_get_valptr(session, &entry.value));
    const uint32_t length = characters ? texts::length(characters) : UINT32_MAX;
    finish(session, instruction, entry, length, long_flags, type_long);
    return 1;
}

HANDLER(lengthOfBlob) {
    EXPR_STACK_NODE& entry = expression::top(session);
    auto* blob = static_cast<const OB_BLOB*>(entry.value.isNull() ? nullptr : ot_get_valptr(session, &entry.value));
    finish(session, instruction, entry, blob ? blob->length : UINT32_MAX, long_flags, type_long);
    return 1;
}

HANDLER(blobFromString) {
    EXPR_STACK_NODE& entry = expression::top(session);
    OB_BLOB* blob = nullptr;
    if (!entry.value.isNull()) {
        const char* characters = textOf(session, &entry.value);
        const auto length = static_cast<uint32_t>(strlen(characters));
        blob = ob_alloc_blob(session, length);
        if (!blob) return 0;
        memcpy(blob->bytes(), characters, length);
    }
    finish(session, instruction, entry, nearAddress(blob), pointer_flags, type_blob);
    return 1;
}

OPERATION(isDate, test(session, instruction, [](const char* text) { return parses(text, parse_date); }));
OPERATION(isTime, test(session, instruction, [](const char* text) { return parses(text, parse_time); }));
OPERATION(isNumber, test(session, instruction, [](const char* text) { return *text && shIsValidReal(text); }));

OPERATION(trimLeft, text(session, instruction,
                         [session](const char* text) { return ob_dup_string(session, text + strspn(text, " ")); }));
OPERATION(trimRight, text(session, instruction,
                          [session](const char* text) { return withoutBlanksAtTheEnd(ob_dup_string(session, text)); }));
OPERATION(trimBoth, text(session, instruction, [session](const char* text) {
              return withoutBlanksAtTheEnd(ob_dup_string(session, text + strspn(text, " ")));
          }));
OPERATION(lowerCase, text(session, instruction, [session](const char* text) {
              return ot_ansi_lower(session, ob_dup_string(session, text));
          }));
OPERATION(upperCase, text(session, instruction, [session](const char* text) {
              return ot_ansi_upper(session, ob_dup_string(session, text));
          }));

// ---- two numbers

HANDLER(remainderLong) {
    if (dividesByZero(session, [](const EXPR_STACK_NODE& right) { return right.value.longValue == 0; }))
        return rt_error(session, error_division_by_zero);
    return ofTwo<Long>(session, [](int64_t a, int64_t b) { return static_cast<int32_t>(a % b); });
}

HANDLER(remainderUlong) {
    if (dividesByZero(session, [](const EXPR_STACK_NODE& right) { return right.value.value == 0; }))
        return rt_error(session, error_division_by_zero);
    return ofTwo<Ulong>(session, [](uint32_t a, uint32_t b) { return a % b; });
}

HANDLER(remainderDouble) {
    if (dividesByZero(session, [](const EXPR_STACK_NODE& right) { return right.number == 0; }))
        return rt_error(session, error_division_by_zero);
    return ofTwoDoubles(session, [](double a, double b) { return std::fmod(a, b); });
}

HANDLER(remainderDec) {
    const SH_DEC zero = zeroDecimal();
    if (dividesByZero(session, [&](const EXPR_STACK_NODE& right) { return !CompareDecimal(&right.decimal, &zero); })) {
        expression::top(session).decimal = zero;
        return rt_error(session, error_division_by_zero);
    }
    return ofTwoDecimals(session, ModuloDecimal);
}

OPERATION(minimumLong, ofTwo<Long>(session, [](int32_t a, int32_t b) { return a < b ? a : b; }));
OPERATION(minimumUlong, ofTwo<Ulong>(session, [](uint32_t a, uint32_t b) { return a < b ? a : b; }));
OPERATION(minimumDouble, ofTwoDoubles(session, [](double a, double b) { return a < b ? a : b; }));
OPERATION(minimumDec, ofTwoDecimals(session, MinimumDecimal));
OPERATION(maximumLong, ofTwo<Long>(session, [](int32_t a, int32_t b) { return a > b ? a : b; }));
OPERATION(maximumUlong, ofTwo<Ulong>(session, [](uint32_t a, uint32_t b) { return a > b ? a : b; }));
OPERATION(maximumDouble, ofTwoDoubles(session, [](double a, double b) { return a > b ? a : b; }));
OPERATION(maximumDec, ofTwoDecimals(session, MaximumDecimal));
