/*
 * Makes literal values from source text or stored cells, converts them between types and folds
 * operators on them while compiling. The type code of a literal decides which part of its payload
 * counts: the word for whole numbers, booleans, characters and the bits of a real, or else the
 * number, decimal, text or time. Conversion therefore has to come before folding, since computed
 * reads the payload that its opcode implies and checks no types. A double may carry a decimal
 * beside it, and the functions that convert and negate keep that pair in step.
 */
#include "literals.h"

#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace compiler {

// The word has no sign of its own, so the type supplies it: 0xFFFF is -1 as an integer and 65535
// as an unsigned one. The 64-bit result has room for both 32-bit ranges.
int64_t wholeOf(const Value& literal) {
    switch (literal.type.code) {
    case type_integer: return static_cast<int16_t>(literal.literal.word);
    case type_long: return static_cast<int32_t>(literal.literal.word);
    default: return literal.literal.word;
    }
}

double numberOf(const Value& literal) {
    switch (literal.type.code) {
    case type_double: return literal.literal.number;
    // The word holds the bits of the float, so a plain numeric cast would return the bit pattern
    // as a number.
    case type_real: return __builtin_bit_cast(float, literal.literal.word);
    case type_decimal: {
        double number = 0;
        ConvDecToDouble(&number, &literal.literal.decimal);
        return number;
    }
    default: return static_cast<double>(wholeOf(literal));
    }
}

namespace {

bool isWordNumber(uint16_t type) {
    return type == type_integer || type == type_long || type == type_unsignedinteger || type == type_unsignedlong;
}

// False for a number that no decimal holds.
bool setDecimal(Value& literal) {
    SH_DEC& out = literal.literal.decimal;
    if (isWordNumber(literal.type.code)) {
        int64_t whole = wholeOf(literal);
        // Values above INT32_MAX need the unsigned conversion: 3000000000 would turn into
        // -1294967296 through the signed one.
        if (whole > INT32_MAX)
            ConvUnsLongToDecimal(&out, static_cast<uint32_t>(whole));
        else
            ConvLongToDecimal(&out, static_cast<int32_t>(whole));
    } else if (literal.type.code != type_decimal && !literal.literal.hasDecimal) {
        const double number = numberOf(literal);
        // A number between -1 and 1 can't be too large for a decimal, so a failed conversion still
        // counts as success there.
        return ConvDoubleToDecimal(&out, &number) || std::abs(number) < 1;
    }
    // Also reached when the decimal is already in place, read from the same digits as the double.
    // Converting the double instead could bring in its rounding.
    return true;
}

int64_t cut(double number) {
    // Casting a double outside the range of int64_t is undefined. The bounds lie just inside 2^63,
    // and NaN fails both comparisons, so it gives 0 too.
    return number > -9.2e18 && number < 9.2e18 ? static_cast<int64_t>(number) : 0;
}

// As running code does it: decimals are rounded, others cut.
int64_t wholeFrom(const Value& literal, uint16_t type) {
    if (isWordNumber(literal.type.code)) return wholeOf(literal);
    if (literal.type.code != type_decimal) return cut(numberOf(literal));
    // The first argument only picks the type that the conversion writes; its value is overwritten.
    auto from = [&](auto number, auto conversion) {
        conversion(&number, &literal.literal.decimal);
        return static_cast<int64_t>(number);
    };
    switch (type) {
    case type_integer: return from(int16_t{}, ConvDecToInt);
    case type_unsignedinteger: return from(uint16_t{}, ConvDecToUns);
    case type_long: return from(int32_t{}, ConvDecToLong);
    default: return from(uint32_t{}, ConvDecToUnsLong);
    }
}

}   // namespace

ValuePtr wholeLiteral(Position at, uint16_t type, int64_t value) {
    ValuePtr literal = makeValue(ValueKind::literal, at, simpleType(type));
    literal->literal.word = static_cast<uint32_t>(value);
    // 16-bit types keep the upper half of the word clear: -1 is 0xFFFF as an integer but
    // 0xFFFFFFFF as a long. convertLiteral and negateLiteral keep to the same rule.
    if (type == type_integer || type == type_unsignedinteger) literal->literal.word &= 0xFFFF;
    return literal;
}

// Takes the first type that holds the number: 32767 is an integer, 32768 a long, 2147483648 an
// unsigned long and 4294967296 a decimal. An exponent or too many characters lead to a double.
ValuePtr numberLiteral(Position at, std::string_view digits) {
    std::string text(digits);
    // At most ten digits can't overflow strtoll, and UINT32_MAX has ten.
    if (text.find_first_not_of("0123456789") == std::string::npos && text.size() < 11) {
        int64_t whole = std::strtoll(text.c_str(), nullptr, 10);
        if (whole <= INT16_MAX) return wholeLiteral(at, type_integer, whole);
        if (whole <= INT32_MAX) return wholeLiteral(at, type_long, whole);
        if (whole <= UINT32_MAX) return wholeLiteral(at, type_unsignedlong, whole);
    }
    constexpr size_t most = 19;   // with a point
    const bool hasExponent = text.find_first_of("eE") != std::string::npos;
    ValuePtr literal = makeValue(ValueKind::literal, at, simpleType(type_decimal));
    const bool isDecimal = ConvAsciiToDecimal(&literal->literal.decimal, text.data());
    if (isDecimal && !hasExponent && text.size() <= most) return literal;
    // strtod sets errno on failure but doesn't reset it on success, so an old ERANGE would be
    // taken for its own.
    errno = 0;
    char* end = nullptr;
    double number = std::strtod(text.c_str(), &end);
    // ERANGE stands for both ends of the range. 1e999 is refused, while 1e-999 passes as a value
    // at or near zero.
    if (*end || (errno == ERANGE && number > 1)) return nullptr;
    literal->type = simpleType(type_double);
    literal->literal.number = number;
    // Lets setDecimal return to the digits of the source if the double is converted later.
    literal->literal.hasDecimal = isDecimal;
    literal->literal.isTooLong = !isDecimal && !hasExponent;
    return literal;
}

ValuePtr textLiteral(Position at, std::string text) {
    ValuePtr literal = makeValue(ValueKind::literal, at, simpleType(type_string));
    literal->literal.text = std::move(text);
    return literal;
}

ValuePtr booleanLiteral(Position at, bool value) {
    ValuePtr literal = makeValue(ValueKind::literal, at, simpleType(type_boolean));
    literal->literal.word = value;
    return literal;
}

ValuePtr timeLiteral(Position at, uint16_t type, const std::string& text) {
    constexpr int32_t as_date = 2, as_time = 3;
    ValuePtr literal = makeValue(ValueKind::literal, at, simpleType(type));
    // A nonzero result from shdtParse means that the text could not be read.
    return shdtParse(&literal->literal.time, text.c_str(), type == type_date ? as_date : as_time) ? nullptr
                                                                                                  : std::move(literal);
}

ValuePtr joined(const Value& call) {
    if (call.kind != ValueKind::call || !call.type.isSingle(type_datetime) || call.operands.size() != 2) return nullptr;
    const Value &date = *call.operands[0], &time = *call.operands[1];
    if (!isLiteral(date) || !isLiteral(time) || date.type.code != type_date || time.type.code != type_time)
        return nullptr;
    ValuePtr literal = makeValue(ValueKind::literal, call.at, simpleType(type_datetime));
    const SH_TIME &day = date.literal.time, &moment = time.literal.time;
    // The order is that of the fields in SH_TIME: microseconds first, then the date, then the time
    // of day.
    literal->literal.time = {moment.microseconds, day.year,      day.month,    day.day,
                             moment.hour,         moment.minute, moment.second};
    return literal;
}

bool isLiteral(const Value& value) {
    return value.kind == ValueKind::literal;
}

bool fitsBits(const Value& literal, uint16_t type) {
    const double number = numberOf(literal);
    // Rounds or cuts as wholeFrom does, so 65535.5 does not fit an unsigned integer as a decimal,
    // but does as a double.
    const double whole = literal.type.code == type_decimal ? std::round(number) : std::trunc(number);
    const bool isShort = type == type_integer || type == type_unsignedinteger;
    return whole >= (isShort ? INT16_MIN : INT32_MIN) && whole <= (isShort ? UINT16_MAX : UINT32_MAX);
}

bool convertLiteral(Value& literal, uint16_t type) {
    const uint16_t from = literal.type.code;
    if (from == type) return true;
    if (from == type_string && type == type_character) {
        if (literal.literal.text.size() > 1) return false;
        // Without the cast to uint8_t, a byte above 0x7F could spread its sign through the whole
        // word.
        literal.literal.word = literal.literal.text.empty() ? 0 : static_cast<uint8_t>(literal.literal.text[0]);
    } else if (types::isNumeric(from) && types::isNumeric(type)) {
        Literal& out = literal.literal;
        switch (type) {
        case type_double:
            out.number = numberOf(literal);
            out.doubleFrom = from;
            break;
        case type_real: out.word = __builtin_bit_cast(uint32_t, static_cast<float>(numberOf(literal))); break;
        case type_decimal:
            if (!setDecimal(literal)) return false;   // the running code makes it null
            break;
        default:
            out.word = static_cast<uint32_t>(wholeFrom(literal, type));
            // A long of 70000 becomes 4464 here.
            if (type == type_integer || type == type_unsignedinteger) out.word &= 0xFFFF;
        }
    } else {
        return false;
    }
    // The type changes last, because the conversions above read the payload by the old one.
    literal.type = simpleType(type);
    return true;
}

ValuePtr literalFromCell(Position at, const ValueType& type, const OB_DATA_NODE& cell, const void* data) {
    ValuePtr literal = makeValue(ValueKind::literal, at, type);
    Literal& out = literal->literal;
    switch (type.code) {
    case type_double:
        if (data) std::memcpy(&out.number, data, sizeof out.number);
        break;
    case type_decimal:
        if (data)
            std::memcpy(&out.decimal, data, sizeof out.decimal);
        else
            ZeroDecimal(&out.decimal);
        break;
    case type_string:
        if (data) out.text = static_cast<const char*>(data);
        break;
    case type_date:
    case type_time:
    case type_datetime:
        // Unlike numbers and strings, dates and times have no default here, so without data there
        // is no literal.
        if (!data) return nullptr;
        std::memcpy(&out.time, data, sizeof out.time);
        break;
    default: out.word = cell.value;
    }
    return literal;
}

ValuePtr computed(uint16_t opcode, const Value& left, const Value& right) {
    if (!isLiteral(left) || !isLiteral(right)) return nullptr;
    Position at = left.at;
    // Sums and products of longs are formed in 64 bits, where they can't overflow, and then cut to
    // 32: 2147483647 + 1 gives -2147483648.
    auto whole = [&](int64_t value) { return wholeLiteral(at, type_long, static_cast<int32_t>(value)); };
    auto decimal = [&](SH_DEC* (*operation)(SH_DEC*, const SH_DEC*, const SH_DEC*)) -> ValuePtr {
        ValuePtr result = makeValue(ValueKind::literal, at, simpleType(type_decimal));
        // The operation returns a null pointer when it has no result.
        const bool fits = operation(&result->literal.decimal, &left.literal.decimal, &right.literal.decimal);
        return fits ? std::move(result) : nullptr;   // the running code makes it null
    };
    switch (opcode) {
    case SM_ADD_LONG: return whole(wholeOf(left) + wholeOf(right));
    case SM_SUB_LONG: return whole(wholeOf(left) - wholeOf(right));
    case SM_MULT_LONG: return whole(wholeOf(left) * wholeOf(right));
    case SM_ADD_DEC: return decimal(AddDecimal);
    case SM_SUB_DEC: return decimal(SubtractDecimal);
    case SM_MULT_DEC: return decimal(MultiplyDecimal);
    case SM_CAT_STRING: return textLiteral(at, left.literal.text + right.literal.text);
    default: return nullptr;
    }
}

bool negateLiteral(Value& literal) {
    Literal& value = literal.literal;
    switch (literal.type.code) {
    case type_integer:
    // Negated in 64 bits, as the lowest long has no positive counterpart in 32; it comes out
    // unchanged.
    case type_long: value.word = static_cast<uint32_t>(-wholeOf(literal)); break;
    case type_unsignedlong:   // as in -2147483648
        // Beyond this no long holds the negative: 3000000000 becomes the decimal -3000000000. The
        // second call ends in the decimal case.
        if (value.word > 0x80000000u) {
            convertLiteral(literal, type_decimal);
            return negateLiteral(literal);
        }
        // Unsigned negation wraps, so 0x80000000 stays as it is and reads as -2147483648 once the
        // type is long.
        value.word = -value.word;
        literal.type.code = type_long;
        return true;
    case type_decimal: {
        SH_DEC positive = value.decimal;
        ChangeSignDecimal(&value.decimal, &positive);
        return true;
    }
    case type_double: {
        value.number = -value.number;
        SH_DEC positive = value.decimal;
        // The decimal beside the double must change sign too, or a later conversion to decimal
        // would bring back the positive number.
        if (value.hasDecimal) ChangeSignDecimal(&value.decimal, &positive);
        return true;
    }
    default: return false;
    }
    if (literal.type.code == type_integer) value.word &= 0xFFFF;
    return true;
}

// Tries the reciprocal with 0 to 6 places and takes the first that gives exactly 1 when multiplied
// by the divisor. 8 becomes 0.125 at three places; 3 fails, since 0.333333 times 3 is 0.999999.
bool becomesReciprocal(Value& literal) {
    constexpr int16_t few = 6;
    if (!isLiteral(literal) || literal.type.code != type_decimal) return false;
    const SH_DEC divisor = literal.literal.decimal;
    SH_DEC one, reciprocal, product;
    ConvLongToDecimal(&one, 1);
    if (!DivideDecimal(&reciprocal, &one, &divisor)) return false;
    for (int16_t places = 0; places <= few; ++places) {
        // Each attempt overwrites the literal itself, which is why the divisor was copied and is
        // put back after the loop.
        SH_DEC& rounded = literal.literal.decimal;
        if (RoundDecimal(&rounded, &reciprocal, places) && MultiplyDecimal(&product, &rounded, &divisor) &&
            CompareDecimal(&product, &one) == 0)
            return true;
    }
    literal.literal.decimal = divisor;
    return false;
}

}   // namespace compiler
