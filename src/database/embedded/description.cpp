/*
 * Moves values in and out of the description object of dynamic SQL, where a type code from 1 to 12
 * picks the array that holds an item. Scripts store inputs with fnSetDynamicParm, which writes the
 * code and then the value, and descriptorInputs collects them by the same rule when a statement is
 * opened. describeOutputs records the column types and sizes the value arrays, from which the
 * fnGetDynamic functions read. The arrays have to be sized before anything is stored, since itemOf
 * gives null beyond their end and never grows them.
 */
#include "database/embedded/description.h"

#include <algorithm>
#include <cstring>

#include "foundation/dates/datetime.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/values.h"

namespace embedded_sql {

// Groups the driver's types by the array that can hold them: money shares the doubles, and a
// timestamp is kept as text, not as a datetime.
ParameterType parameterType(DBI_TYPE_CODE type) {
    switch (type) {
    case dbi_short:
    case dbi_small: return parameter_integer;
    case dbi_long:
    case dbi_long_cell: return parameter_long;
    case dbi_real: return parameter_real;
    case dbi_double:
    case dbi_money: return parameter_double;
    case dbi_decimal: return parameter_decimal;
    case dbi_bit: return parameter_boolean;
    case dbi_ushort: return parameter_unsigned_integer;
    case dbi_ulong: return parameter_unsigned_long;
    case dbi_date: return parameter_date;
    case dbi_time: return parameter_time;
    case dbi_datetime: return parameter_datetime;
    case dbi_char:
    case dbi_varchar:
    case dbi_string:
    case dbi_timestamp:
    case dbi_blob: break;
    }
    // Reached from the cases that break and by a code that no case names, so the result is always
    // between 1 and 12 and can be used to compute a field.
    return parameter_string;
}

// Sizes each array field from `first` to `last`, both included, for `items` items. Values that
// were stored there before are lost.
void resetArrays(obThis* session, ob_obinst* description, uint32_t first, uint32_t last, uint32_t items) {
    for (uint32_t field = first; field <= last; ++field)
        if (OB_DATA_NODE* cell = ob_get_field_data(session, description, field)) {
            // The cell is copied first because the reset may put another array into it. The old
            // array is freed only when it was really replaced; otherwise the field would keep a
            // freed one.
            const OB_DATA_NODE old = *cell;
            ot_reset_array(session, cell, items);
            if (old.array && old.array.get() != cell->array.get()) ob_narray_free_with_values(session, old.array);
        }
}

// `item` counts from 0. Being unsigned, a number that wrapped below 0 is larger than any count and
// gives null as well.
OB_DATA_NODE* itemOf(obThis* session, ob_obinst* description, uint32_t field, uint32_t item) {
    uint32_t count = 0;
    ob_narray* array = ob_get_array_field(session, description, field, &count);
    return array && item < count ? ot_array_index(session, array, item) : nullptr;
}

// Does nothing when the array of types has no such item, so resetArrays has to size it first.
void setType(obThis* session, ob_obinst* description, uint32_t item, ParameterType type) {
    if (OB_DATA_NODE* cell = itemOf(session, description, out_types, item))
        cell->set(type, short_flags, parameter_type_class);
}

// The values of the question marks, from the arrays that their types choose.
std::vector<OB_DATA_NODE> descriptorInputs(obThis* session, ob_obinst* description) {
    // A negative count is taken as 0; converted to unsigned it would ask for a huge vector.
    std::vector<OB_DATA_NODE> inputs(
        static_cast<uint32_t>(std::max(ob_get_int_field(session, description, in_count), 0)));
    // Code 4, for example, reads the field first_in_value + 3. A code that is missing, 0 or above
    // 12 falls back to 6, the texts. A missing value becomes a null text, so there are still as
    // many inputs as in_count says.
    for (uint32_t i = 0; i < inputs.size(); ++i) {
        const OB_DATA_NODE* type = itemOf(session, description, in_types, i);
        const uint32_t chosen = type ? type->unsignedInteger : 0;
        const uint32_t kind = chosen >= 1 && chosen <= value_types ? chosen : uint32_t{parameter_string};
        const OB_DATA_NODE* value = itemOf(session, description, first_in_value + kind - 1, i);
        if (value)
            inputs[i] = *value;
        else
            inputs[i].set(0, pointer_flags | cell_null, type_string);
    }
    return inputs;
}

// Null columns, as after a failed description, leave empty arrays and a count of 0. With three
// columns the types and all twelve value arrays get three items each, though a column uses only
// the array of its type.
void describeOutputs(obThis* session, ob_obinst* description, SH_LIST* columns) {
    const uint32_t count = columns ? shlist_get_count(columns) : 0;
    resetArrays(session, description, out_types, out_types, count);
    uint32_t item = 0;
    for (auto* column : itemsOf<DBI_COLUMN>(columns))
        setType(session, description, item++, parameterType(column->type));
    ob_set_int_field(session, description, out_count, static_cast<int32_t>(count));
    resetArrays(session, description, first_out_value, first_out_value + value_types - 1, count);
}

}   // namespace embedded_sql

// ---- what scripts call on it

using namespace embedded_sql;

namespace {

// The object that the function is called on, and the item that its first argument names, from 1.
struct Called {
    // Taking the item number here uses up the first argument, so the next one read is the second.
    // Item 1 becomes 0, and 0 wraps to 4294967295, for which itemOf gives null.
    Called(obThis* called, sysfunc::Arguments& arguments)
        : session(called),
          description(sysfunc::calledObject(called)),
          item(static_cast<uint32_t>(arguments.shortNumber()) - 1) {}
    OB_DATA_NODE* in(uint32_t field) const { return description ? itemOf(session, description, field, item) : nullptr; }
    obThis* session;
    ob_obinst* description;
    uint32_t item;
};

// `type` picks the array and `scriptType` the type of the result. A missing object, a null
// argument or a null item gives null, but an item beyond the last gives the starting moment below.
int32_t giveMoment(obThis* session, int32_t count, ParameterType type, uint16_t scriptType) {
    sysfunc::Arguments arguments(session, count);
    const Called called(session, arguments);
    const OB_DATA_NODE* cell = called.in(first_out_value + type - 1);
    SH_TIME moment = {};   // 1900-01-01
    moment.day = 1;
    const bool isNull = !called.description || arguments.anyNull() || (cell && cell->isNull());
    if (cell && !isNull && cell->time) moment = *cell->time;
    if (type == parameter_date) moment.hour = no_time;
    if (type == parameter_time) moment.year = no_date;
    // The result needs a copy of its own, as `moment` ends with this call. A null result carries
    // one too.
    SH_TIME* copy = ob_dup_time(session, &moment);
    if (!copy) throw std::bad_alloc();
    OB_DATA_NODE result = {};
    result.set(static_cast<uint32_t>(reinterpret_cast<uintptr_t>(copy)), pointer_flags | (isNull ? cell_null : 0),
               scriptType);
    ot_set_return_val(session, &result);
    return 1;
}

}   // namespace

SYSTEM_FUNCTION(fnGetDynamicDate) {
    return giveMoment(session, count, parameter_date, type_date);
}
SYSTEM_FUNCTION(fnGetDynamicTime) {
    return giveMoment(session, count, parameter_time, type_time);
}
SYSTEM_FUNCTION(fnGetDynamicDateTime) {
    return giveMoment(session, count, parameter_datetime, type_datetime);
}

// Reads the array that the column's type names if that is numeric: codes 1 to 5 and 7 to 9, so
// booleans count. For texts, dates and times it turns to the doubles, rather than take a pointer
// for a number. An item beyond the last gives 0, not null.
SYSTEM_FUNCTION(fnGetDynamicNumber) {
    sysfunc::Arguments arguments(session, count);
    const Called called(session, arguments);
    const OB_DATA_NODE* type = called.in(out_types);
    const uint32_t chosen = type ? type->unsignedInteger : uint32_t{parameter_double};
    const bool isNumber =
        chosen >= parameter_integer && chosen <= parameter_unsigned_long && chosen != parameter_string;
    const uint32_t field = first_out_value + (isNumber ? chosen : uint32_t{parameter_double}) - 1;
    const OB_DATA_NODE* cell = type ? called.in(field) : nullptr;
    const bool isNull = !called.description || arguments.anyNull() || (cell && cell->isNull());
    const double number = cell && !isNull ? ot_get_double_value(session, cell) : 0;
    ot_set_return_double(session, &number, isNull);
    return 1;
}

// Looks in the array of texts whatever the column's type is, so a number is not converted. An item
// beyond the last gives an empty text, a null one gives null.
SYSTEM_FUNCTION(fnGetDynamicString) {
    sysfunc::Arguments arguments(session, count);
    const Called called(session, arguments);
    OB_DATA_NODE* cell = called.in(first_out_value + parameter_string - 1);
    if (!called.description || arguments.anyNull() || (cell && cell->isNull())) return sysfunc::giveNullText(session);
    return sysfunc::giveText(session, cell ? sysfunc::bytesOf(session, cell) : std::string_view());
}

SYSTEM_FUNCTION(fnSetDynamicParm) {
    // The order has to follow ParameterType, since the place plus 1 becomes the code: a string is
    // found at place 5, gets code 6 and goes to the field first_in_value + 5.
    constexpr uint16_t types[] = {type_integer,      type_long,   type_real,    type_double,
                                  type_decimal,      type_string, type_boolean, type_unsignedinteger,
                                  type_unsignedlong, type_date,   type_time,    type_datetime};
    sysfunc::Arguments arguments(session, count);
    const Called called(session, arguments);
    const bool isNull = !called.description || arguments.anyNull();
    OB_DATA_NODE* value = arguments.cell();
    OB_DATA_NODE* type = isNull ? nullptr : called.in(in_types);
    if (!type || !value || value->isArray()) return sysfunc::giveInteger(session, -1, isNull);
    const auto* found = std::find(std::begin(types), std::end(types), value->type);
    const auto code = static_cast<uint16_t>(found == std::end(types) ? 0 : found - types + 1);
    // Written before the value, and as 0 for a type that is not in the table.
    type->set(code, short_flags, parameter_type_class);
    if (!code) return sysfunc::giveInteger(session, -1);
    OB_DATA_NODE* target = called.in(first_in_value + code - 1u);
    if (!target) return sysfunc::giveInteger(session, -1);
    // Duplicated before the old value is freed, so that the item owns its data and a value taken
    // from this very item survives.
    OB_DATA_NODE copy = *value;
    if (!copy.isNull()) ot_dup_value_data(session, &copy);
    ot_free_val_ptr(session, target);
    target->set(copy.value, copy.flags, copy.type);
    return sysfunc::giveInteger(session, 1);
}
