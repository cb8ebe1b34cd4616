// From the initial values of variables to constants, before a group is stored (array_declarations.cpp).

#pragma once

#include "objmgr/classes/array_records.h"

struct OB_GROUP;

namespace array_constants {

// Both give 1, or 0 when the pool is full; the cell then keeps what it has.
int32_t toConstant(obThis* session, OB_GROUP* group, OB_DATA_NODE* cell);   // with an array
int32_t toConstant(obThis* session, OB_DATA_NODE* cell);                    // with a plain value

}   // namespace array_constants
