// Operators on values whose types are known only when the code runs (operators.h).
//
// An operation is written once, as a template, and done in the type that the operands have in common: whole numbers wrap
// in their width, decimals go to their own functions. Both operands are read whole before anything is written, since the
// result may take the place of one of them.

#include "objmgr/values/operators.h"

#include <cfloat>
#include <cmath>

#include "foundation/process/oscall.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/errors.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"

namespace {

using namespace values;

int32_t mismatch(obThis* session, const OB_DATA_NODE* left, const OB_DATA_NODE* right) {
    return _rt_formatted_error(session, error_any_types_differ, types::nameOfValue(session, *left),
                               types::nameOfValue(session, *right));
}

int32_t wrongType(obThis* session, const OB_DATA_NODE* cell) {
    return _rt_formatted_error(session, error_any_type, types::nameOfValue(session, *cell));
}

// ---- operands and results

// The operands of one operation. With one operand, both are the same.
struct Operation {
    obThis* session;
    OB_DATA_NODE* result;
    OB_DATA_NODE* left;
    OB_DATA_NODE* right;
    uint16_t type;              // in which it is done
    bool mayOverflow = false;   // a double, which then raises an error

    bool null() const { return left->isNull() || right->isNull(); }

    template <class Number>
    Number read(const OB_DATA_NODE* cell) const {
        if constexpr (std::is_same_v<Number, float>) return ot_get_float_value(session, cell);
        if constexpr (std::is_same_v<Number, double>) return ot_get_double_value(session, cell);
        if constexpr (std::is_unsigned_v<Number>) return static_cast<Number>(ot_get_ulong_value(session, cell));
        if constexpr (std::is_signed_v<Number>) return static_cast<Number>(ot_get_long_value(session, cell));
    }

    int32_t finish(uint32_t word, uint32_t flags, uint16_t resultType, bool isNull) const {
        result->set(word, flags | (isNull ? cell_null : 0), resultType);
        return 1;
    }
    int32_t give(int16_t value) const {
        return finish(static_cast<uint16_t>(value), short_flags, type_integer, null());
    }
    int32_t give(uint16_t value) const { return finish(value, short_flags, type_unsignedinteger, null()); }
    int32_t give(int32_t value) const { return finish(static_cast<uint32_t>(value), long_flags, type_long, null()); }
    int32_t give(uint32_t value) const { return finish(value, long_flags, type_unsignedlong, null()); }
    int32_t give(float value) const {
        return finish(__builtin_bit_cast(uint32_t, value), float_flags, type_real, null());
    }
    int32_t give(double value) const {
        const bool overflows = mayOverflow && (value == DBL_MAX || std::isnan(value));
        if (overflows && !null()) return rt_error(session, error_overflow);
        return giveData(newData(session, overflows ? 0 : value), type_double);
    }
    int32_t give(const SH_DEC& value, bool known) const {
        SH_DEC zero;
        return giveData(newData(session, known ? value : *ZeroDecimal(&zero)), type_decimal, !known);
    }
    int32_t giveData(void* data, uint16_t resultType, bool isNull = false) const {
        return finish(nearAddress(data), pointer_flags, resultType, isNull || !data || null());
    }
    int32_t giveNull(uint16_t resultType) const {
        switch (resultType) {
        case type_double: return giveData(newData(session, 0.0), type_double, true);
        case type_decimal: return give(SH_DEC{}, false);
        case type_real: return finish(0, float_flags, type_real, true);
        case type_long:
        case type_unsignedlong: return finish(0, long_flags, resultType, true);
        default: return finish(0, short_flags, resultType, true);
        }
    }
};

using DecimalOperation = SH_DEC*(SH_DEC*, const SH_DEC*, const SH_DEC*);

int32_t compute(const Operation& operation, DecimalOperation* decimal) {
    SH_DEC a, b, value;
    bool known = conversion::readDecimal(operation.session, *operation.left, &a) &&
                 conversion::readDecimal(operation.session, *operation.right, &b) && decimal(&value, &a, &b);
    return operation.give(value, known);
}

// Does it in the operation's type. `plain` takes two numbers of any C++ type. Whole ones are given as unsigned to
// operations that wrap, so that they may.
template <class Plain>
int32_t compute(const Operation& operation, Plain plain, DecimalOperation* decimal) {
    auto in = [&]<class Number>(Number) {
        return operation.give(static_cast<Number>(
            plain(operation.read<Number>(operation.left), operation.read<Number>(operation.right))));
    };
    switch (operation.type) {
    case type_integer: return in(int16_t());
    case type_long: return in(int32_t());
    case type_unsignedinteger: return in(uint16_t());
    case type_unsignedlong: return in(uint32_t());
    case type_real: return in(float());
    case type_double: return in(double());
    default: return compute(operation, decimal);
    }
}

// Whole numbers in 64 bits: what is kept of the result are the low ones.
template <class Number>
auto wide(Number value) {
    if constexpr (std::is_integral_v<Number>)
        return static_cast<int64_t>(value);
    else
        return value;
}

// ---- what the operands must be

struct Checked {
    Operation operation;
    bool fits;
    int32_t error;   // what raising it gave, when they don't fit
};

Checked begin(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    const Operation operation{session, result, left, right, ot_math_type_convert(left->type, right->type)};
    if (left->isArray() || right->isArray()) return {operation, false, rt_error(session, error_any_is_array)};
    if (types::isNumeric(left->type) && types::isNumeric(right->type)) return {operation, true, 1};
    if (isNoValue(*left) || isNoValue(*right)) {
        for (OB_DATA_NODE* operand : {left, right})
            if (!types::isNumeric(operand->type)) freeOperand(session, operand);
        *result = isNoValue(*left) ? *left : *right;
        return {operation, false, 1};
    }
    return {operation, false, mismatch(session, left, right)};
}

Checked begin(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* operand) {
    const Operation operation{session, result, operand, operand, operand->type};
    if (operand->isArray()) return {operation, false, rt_error(session, error_any_is_array)};
    if (types::isNumeric(operand->type)) return {operation, true, 1};
    return {operation, false, wrongType(session, operand)};
}

// As a product or power in double precision. Only a positive one is an error, and so is what is no number.
bool isTooLarge(double real) {
    return !(real < FLT_MAX);
}

// ---- texts and blobs

// The operands are used up.
int32_t giveJoined(const Operation& operation, void* data) {
    const bool isNull = operation.null() || !data;
    for (OB_DATA_NODE* operand : {operation.left, operation.right}) {
        freeOperand(operation.session, operand);
        if (operation.type == type_string) operand->setNull(true);
    }
    return operation.finish(nearAddress(data), pointer_flags, operation.type, isNull);
}

int32_t joinTexts(const Operation& operation) {
    if (operation.null()) return giveJoined(operation, nullptr);
    obThis* session = operation.session;
    auto *a = static_cast<char*>(ot_get_valptr(session, operation.left)),
         *b = static_cast<char*>(ot_get_valptr(session, operation.right));
    char* text = ot_string_cat(session, a ? a : "", b);
    return text ? giveJoined(operation, text) : rt_error(session, error_string_too_long);
}

int32_t joinBlobs(const Operation& operation) {
    if (operation.null()) return giveJoined(operation, nullptr);
    obThis* session = operation.session;
    auto *a = static_cast<OB_BLOB*>(ot_get_valptr(session, operation.left)),
         *b = static_cast<OB_BLOB*>(ot_get_valptr(session, operation.right));
    OB_BLOB* blob = a && b ? ot_binary_cat(session, a, b) : nullptr;
    return blob ? giveJoined(operation, blob) : rt_error(session, error_no_memory);
}

template <class Plain>
int32_t combine(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right, Plain plain) {
    Operation operation{session, result, left, right, type_boolean};
    bool value = plain(left->unsignedInteger != 0, right->unsignedInteger != 0);
    return operation.finish(value, short_flags, type_boolean, operation.null());
}

bool isBoolean(const OB_DATA_NODE* cell) {
    return cell->type == type_boolean;
}

}   // namespace

void values::freeOperand(obThis* session, OB_DATA_NODE* cell) {
    if (cell->type < simple_type_count && types::table[cell->type].dataSize && !cell->isArray() && !cell->isReference())
        ot_free_val_ptr(session, cell);
}

// ---- arithmetic

int32_t ot_add_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    if (left->type == right->type && !left->isArray() && !right->isArray()) {
        if (left->type == type_string) return joinTexts({session, result, left, right, type_string});
        if (left->type == type_blob) return joinBlobs({session, result, left, right, type_blob});
    }
    auto [operation, fits, error] = begin(session, result, left, right);
    operation.mayOverflow = true;
    return fits ? compute(
                      operation, [](auto a, auto b) { return wide(a) + wide(b); }, AddDecimal)
                : error;
}

int32_t ot_sub_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    auto [operation, fits, error] = begin(session, result, left, right);
    operation.mayOverflow = true;
    return fits ? compute(
                      operation, [](auto a, auto b) { return wide(a) - wide(b); }, SubtractDecimal)
                : error;
}

int32_t ot_mul_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    auto [operation, fits, error] = begin(session, result, left, right);
    if (!fits) return error;
    operation.mayOverflow = true;
    if (operation.type == type_real) {
        if (operation.null()) return operation.giveNull(type_real);
        const double product = double{ot_get_float_value(session, left)} * ot_get_float_value(session, right);
        if (isTooLarge(product)) return rt_error(session, error_overflow);
    }
    return compute(
        operation,
        [](auto a, auto b) {
            if constexpr (std::is_integral_v<decltype(a)>)
                return static_cast<uint64_t>(wide(a)) * static_cast<uint64_t>(wide(b));
            else
                return a * b;
        },
        MultiplyDecimal);
}

int32_t ot_div_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    auto [operation, fits, error] = begin(session, result, left, right);
    if (!fits) return error;
    operation.mayOverflow = true;
    if (operation.type != type_real && operation.type != type_decimal) operation.type = type_double;
    if (operation.null()) return operation.giveNull(operation.type);
    if (ot_get_double_value(session, right) == 0) return rt_error(session, error_division_by_zero);
    if (operation.type == type_decimal) return compute(operation, DivideDecimal);
    if (operation.type == type_double)
        return operation.give(ot_get_double_value(session, left) / ot_get_double_value(session, right));
    const float quotient = ot_get_float_value(session, left) / ot_get_float_value(session, right);
    return quotient == FLT_MAX ? rt_error(session, error_overflow) : operation.give(quotient);
}

int32_t ot_pow_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    auto [operation, fits, error] = begin(session, result, left, right);
    if (!fits) return error;
    operation.mayOverflow = true;
    if (operation.null()) return operation.giveNull(operation.type);
    const bool whole = operation.type == type_long || operation.type == type_unsignedlong;
    if (!whole && ot_get_double_value(session, left) < 0 && !conversion::isWhole(ot_get_double_value(session, right)))
        return rt_error(session, error_negative_power);
    auto power = [&]<class Number>(Number) {
        const double base = operation.read<Number>(left), exponent = operation.read<Number>(right);
        return conversion::power(base, exponent);
    };
    switch (operation.type) {
    case type_long: return operation.give(conversion::fromFloating<int32_t>(power(int32_t())));
    case type_unsignedlong: return operation.give(conversion::fromFloating<uint32_t>(power(uint32_t())));
    case type_real: {
        const double real = power(float());
        return isTooLarge(real) ? rt_error(session, error_overflow) : operation.give(static_cast<float>(real));
    }
    case type_double: return operation.give(power(double()));
    default: return compute(operation, PowerDecimal);
    }
}

int32_t ot_mod_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    auto [operation, fits, error] = begin(session, result, left, right);
    if (!fits) return error;
    if (operation.null()) return operation.giveNull(operation.type);
    if (operation.type != type_decimal && ot_get_double_value(session, right) == 0) {
        operation.giveNull(operation.type);
        return rt_error(session, error_division_by_zero);
    }
    return compute(
        operation,
        [](auto a, auto b) {
            if constexpr (std::is_integral_v<decltype(a)>)
                return wide(a) % wide(b);
            else
                return std::fmod(a, b);
        },
        ModuloDecimal);
}

int32_t ot_min_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    auto [operation, fits, error] = begin(session, result, left, right);
    if (!fits) return error;
    if (operation.null()) return operation.giveNull(operation.type);
    return compute(
        operation, [](auto a, auto b) { return a < b ? a : b; }, MinimumDecimal);
}

int32_t ot_max_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    auto [operation, fits, error] = begin(session, result, left, right);
    if (!fits) return error;
    if (operation.null()) return operation.giveNull(operation.type);
    return compute(
        operation, [](auto a, auto b) { return a > b ? a : b; }, MaximumDecimal);
}

int32_t ot_neg_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* operand) {
    auto [operation, fits, error] = begin(session, result, operand);
    if (!fits) return error;
    return compute(
        operation, [](auto a, auto) { return -wide(a); },
        [](SH_DEC* out, const SH_DEC* a, const SH_DEC*) { return ChangeSignDecimal(out, a); });
}

int32_t ot_abs_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* operand) {
    auto [operation, fits, error] = begin(session, result, operand);
    if (!fits) return error;
    return compute(
        operation, [](auto a, auto) { return std::abs(wide(a)); },
        [](SH_DEC* out, const SH_DEC* a, const SH_DEC*) { return AbsoluteDecimal(out, a); });
}

int32_t ot_ceiling_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* operand) {
    auto [operation, fits, error] = begin(session, result, operand);
    if (!fits) return error;
    return compute(
        operation,
        [](auto a, auto) {
            if constexpr (std::is_integral_v<decltype(a)>)
                return a;
            else
                return std::ceil(a);
        },
        [](SH_DEC* out, const SH_DEC* a, const SH_DEC*) {
            double value;
            ConvDecToDouble(&value, a);
            value = std::ceil(value);
            return conversion::toDecimal(out, value);
        });
}

// ---- booleans

int32_t ot_and_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    if (left->isArray() || right->isArray()) return rt_error(session, error_any_is_array);
    if (!isBoolean(left) || !isBoolean(right)) return mismatch(session, left, right);
    return combine(session, result, left, right, [](bool a, bool b) { return a && b; });
}

int32_t ot_or_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* left, OB_DATA_NODE* right) {
    if (left->isArray() || right->isArray()) return rt_error(session, error_any_is_array);
    if (!isBoolean(left) || !isBoolean(right)) return wrongType(session, isBoolean(left) ? right : left);
    return combine(session, result, left, right, [](bool a, bool b) { return a || b; });
}

int32_t ot_not_any(obThis* session, OB_DATA_NODE* result, OB_DATA_NODE* operand) {
    if (operand->isArray()) return rt_error(session, error_any_is_array);
    if (!isBoolean(operand)) return wrongType(session, operand);
    return combine(session, result, operand, operand, [](bool a, bool) { return !a; });
}

// ---- in place

namespace {

int32_t change(obThis* session, OB_DATA_NODE* cell, int32_t by) {
    if (cell->isNull()) return 1;
    if (cell->isArray()) return rt_error(session, error_any_is_array);
    switch (cell->type) {
    case type_integer:
    case type_unsignedinteger: cell->unsignedInteger = static_cast<uint16_t>(cell->unsignedInteger + by); return 1;
    case type_long:
    case type_unsignedlong: cell->value += static_cast<uint32_t>(by); return 1;
    case type_real: cell->real = cell->real + static_cast<float>(by); return 1;
    case type_double: {
        double value = ot_get_double_value(session, cell) + by;
        if (value == DBL_MAX || std::isnan(value)) return rt_error(session, error_overflow);
        cell->data = newData(session, value);
        break;
    }
    case type_decimal: {
        SH_DEC value, step;
        bool known = conversion::readDecimal(session, *cell, &value) && ConvLongToDecimal(&step, by) &&
                     AddDecimal(&value, &value, &step);
        cell->data = newData(session, value);
        cell->setNull(!known);
        break;
    }
    default: return wrongType(session, cell);
    }
    cell->setStyle(ptr_style);
    if (!cell->value) cell->setNull(true);
    return 1;
}

}   // namespace

int32_t ot_incr_any(obThis* session, OB_DATA_NODE* cell) {
    return change(session, cell, 1);
}

int32_t ot_decr_any(obThis* session, OB_DATA_NODE* cell) {
    return change(session, cell, -1);
}

int32_t ot_duplicate_any(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isNull() || cell->isReference()) return 1;
    if (cell->isArray()) {
        if (cell->array) cell->array = ot_dup_array(session, cell->array);
        return 1;
    }
    switch (cell->type) {
    case type_string:
    case type_blob:
    case type_date:
    case type_time:
    case type_datetime: ot_dup_value_data(session, cell); return 1;
    case type_basictype: internalError("Invalid type in ot_duplicate_any", "otany", 4207); return 1;
    default: return 1;
    }
}

// ---- whether a value may be used as some type

namespace {

int32_t answer(obThis* session, const OB_DATA_NODE* cell, bool fits, OB_GROUP* group, uint16_t type) {
    if (fits) return 1;
    return _rt_formatted_error(session, error_any_conversion, types::nameOfValue(session, *cell),
                               ot_get_class_name(session, group, type));
}

}   // namespace

int32_t ot_check_any_exact_type(obThis* session, OB_DATA_NODE* cell, uint16_t type) {
    if (cell->isArray()) return rt_error(session, error_any_is_array);
    return answer(session, cell, cell->type == type, session->current_group, type);
}

int32_t ot_check_any_string_type(obThis* session, OB_DATA_NODE* cell, uint16_t type) {
    if (cell->isArray()) return rt_error(session, error_any_is_array);
    return answer(session, cell, cell->type == type_string || cell->type == type_character, session->current_group,
                  type);
}

int32_t ot_check_any_math_type(obThis* session, OB_DATA_NODE* cell, uint16_t type) {
    if (cell->isArray()) return rt_error(session, error_any_is_array);
    return answer(session, cell, types::isNumeric(cell->type), session->current_group, type);
}

int32_t ot_check_any_enum_type(obThis* session, OB_DATA_NODE* cell, OB_GROUP* group, uint16_t type) {
    if (cell->isArray()) return rt_error(session, error_any_is_array);
    bool fits = cell->isClassType() && cell->style() != ptr_style &&
                ot_is_same_type(session, session->current_group, cell->type, group, type);
    return answer(session, cell, fits, group, type);
}

int32_t ot_check_any_object_type(obThis* session, OB_DATA_NODE* cell, OB_GROUP* group, uint16_t type) {
    if (cell->isArray()) {
        // Such an array may be turned into an object of its own.
        bool converts = cell->array && ot_array_num_dimensions(session, cell->array) == 1 &&
                        obIsClassAutoinstantiate(session, {group ? group->id : no_group, type});
        return converts ? 1 : rt_error(session, error_any_is_array);
    }
    bool fits = cell->isClassType() && cell->style() == ptr_style;
    if (fits && !cell->isNull() && cell->instance) {
        OB_GROUP* actualGroup = nullptr;
        ob_class_hndl actual = ob_get_obinst_class_and_group(session, cell->instance, &actualGroup);
        fits = ob_find_type_ancestor(session, group, type, actualGroup, actual) > 0;
    }
    return answer(session, cell, fits, group, type);
}
