#pragma once

#include "foundation/export.h"

#include <cstdint>

KZ_API int32_t shRunDefltBrowser(const char* url);   // 0 when a browser has it, else -1
