// What each type of automation is for scripts, and each type of scripts for other programs.
//
// Single values, arrays and descriptions of members all read these two tables, so that what one of them knows all of them know. A new
// type doesn't compile until it has a row, and a row says all that there is to say.
//
// Results are 0 or a code (status.h).

#pragma once

#include "objmgr/values/cell.h"
#include "velmorandine/automation.h"

namespace ole {

inline constexpr VARTYPE bytes_type = VT_ARRAY | VT_UI1;

// ---- from others

struct IncomingType {
    uint16_t type;   // of a declaration, and of an array's items; `type_void` when scripts have none
    // A value that doesn't fit the type makes one of a larger type. A decimal is made when the cell has that type before. Null when
    // there are no values of this type.
    int32_t (*take)(obThis* session, const VARIANT& value, OB_DATA_NODE* cell);
};
IncomingType incomingType(VARTYPE type);   // without flags

// ---- from scripts

struct OutgoingType {
    VARTYPE type;         // of a declaration, of array items and of a variable that others write to; VT_NULL for none
    VARTYPE singleType;   // a single value gets this one when it fits
    // The data is null when the value has none, and *out has `type` already. It gets another one where that isn't right for the
    // value: a decimal may have too many digits. With `wrapObjects` objects of scripts go out, too. Null when there are no values of
    // this type.
    int32_t (*give)(obThis* session, const OB_DATA_NODE& cell, const void* data, VARIANT* out, bool wrapObjects);
};
OutgoingType outgoingType(uint16_t type);

char* newText(obThis* session, BSTR text);   // as a variable has it; null without memory

// Days since 30 December 1899. A record of a date may hold some time of day, too, and one of a time some date: they don't count.
double automationDate(const SH_TIME& value, uint16_t type);

}   // namespace ole
