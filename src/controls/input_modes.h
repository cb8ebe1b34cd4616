// The ways of an input method, by which people write Japanese, Korean and other scripts, as numbers that scripts use.
// Where a window has no input method, nothing changes and the mode is 3.

#pragma once

#include "foundation/export.h"
#include "toolkit/input_method.h"

KZ_API int32_t SetIMEModeToIMM(HWND window, int32_t mode);   // 0 to 11
KZ_API int32_t GetIMEModeFromIMM(HWND window);
// How the last written word is read; returns its length in bytes. There is no NUL after it.
KZ_API int32_t GetComposionString(HWND window, char* buffer, int32_t size);
KZ_API void SetIMECompFont(HWND window, const LOGFONTA* font);
