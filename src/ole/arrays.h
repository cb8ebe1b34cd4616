// Arrays of scripts as arrays of automation, and back. In both the first subscript varies fastest, so the items follow each other in
// the same order. An array that goes out begins with the subscript 0, whatever bounds it has in the script; one that comes in keeps
// its bounds.
//
// Results are 0 or a code (status.h).

#pragma once

#include "objmgr/values/cell.h"
#include "velmorandine/automation.h"

namespace ole {

uint32_t itemCount(const SAFEARRAY* array);
int32_t arrayToVariant(obThis* session, OB_DATA_NODE* cell, VARIANT* out, bool wrapObjects);   // *out is overwritten
int32_t variantToArray(obThis* session, const VARIANT& value, OB_DATA_NODE* cell);             // a new array
// Into the array of a variable, whose items keep their type. An unbounded one gets as many items; in others the rest is empty.
int32_t variantIntoArray(obThis* session, const VARIANT& value, OB_DATA_NODE* variable);

}   // namespace ole
