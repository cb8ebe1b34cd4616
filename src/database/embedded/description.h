// The description object of dynamic SQL: values of question marks, and of columns, each in an array by its type.
//
// A value of type t lies in the field `first_… + t - 1`, at the same place as its type in the array of types.

#pragma once

#include <vector>

#include "class_fields.h"
#include "database/driver.h"
#include "objmgr/session/session.h"

namespace embedded_sql {

enum DescriptionField : uint32_t {
    in_count = system_classes::DynamicDescription::InCount,
    in_types = system_classes::DynamicDescription::InType,
    out_count = system_classes::DynamicDescription::OutCount,
    out_types = system_classes::DynamicDescription::OutType
};
inline constexpr uint32_t first_in_value = system_classes::DynamicDescription::InInteger,
                          first_out_value = system_classes::DynamicDescription::OutInteger, value_types = 12;

inline constexpr uint16_t parameter_type_class = 0x4044;   // the enumeration of these
enum ParameterType : uint16_t {
    parameter_integer = 1,
    parameter_long = 2,
    parameter_real = 3,
    parameter_double = 4,
    parameter_decimal = 5,
    parameter_string = 6,
    parameter_boolean = 7,
    parameter_unsigned_integer = 8,
    parameter_unsigned_long = 9,
    parameter_date = 10,
    parameter_time = 11,
    parameter_datetime = 12,
};
ParameterType parameterType(DBI_TYPE_CODE type);

void resetArrays(obThis* session, ob_obinst* description, uint32_t first, uint32_t last, uint32_t items);
OB_DATA_NODE* itemOf(obThis* session, ob_obinst* description, uint32_t field, uint32_t item);   // null beyond the last
void setType(obThis* session, ob_obinst* description, uint32_t item, ParameterType type);
std::vector<OB_DATA_NODE> descriptorInputs(obThis* session, ob_obinst* description);
void describeOutputs(obThis* session, ob_obinst* description, SH_LIST* columns);

}   // namespace embedded_sql
