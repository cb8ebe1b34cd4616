// Showing values.

#pragma once

#include "objmgr/values/cell.h"

// The text that a person sees for the value: "null", "true", a number by the settings of the region. The buffer holds
// length + 1 bytes. 0 and an empty text for a type that is not shown.
KZ_API int32_t FN_FormatData(obThis* session, OB_DATA_NODE* cell, char* buffer, uint32_t length);
