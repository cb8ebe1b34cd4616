// The functions, events and properties of one class: in a list of the caller, or on the pages of "Browse Control".

#pragma once

#include "ole/controls/records.h"

// Adds the lines that the list doesn't have yet. Both answer 0 or a code of status.h.
int32_t KZOLE_FillListFromClass(const char* classId, const ROILISTINFO& list);
int32_t KZOLE_BrowseClassSheet(const char* classId, HWND parent);
