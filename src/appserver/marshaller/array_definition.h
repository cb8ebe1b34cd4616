// Bounds of array arguments and fields, as calls of components carry them in a cell.

#pragma once

#include "objmgr/classes/array_records.h"
#include "platform/com.h"

// A copy of what a class declares, for the caller (`KzHeap_free`).
HRESULT obcorv_build_arraydef(obThis* session, OB_ARRAY_DEF** out, const OB_ARRAY_DEF* declared);
