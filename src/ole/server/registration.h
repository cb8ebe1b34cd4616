// What an installer enters into the registry for the automation server and for the development environment, or for reports.

#pragma once

#include "platform/types.h"
#include "velmorandine/export.h"

// The folders of the programs and of this library; each may be null, and is then that of the module. -1 when one is missing, else 0.
KZ_API int32_t KZROI_OLEUpdateRegistry(const char* programs, const char* libraries, HMODULE program, HMODULE library,
                                       int32_t isForReports);
