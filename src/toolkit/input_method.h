// Input methods, by which people write characters that have no key. No window has one here: the display's own makes the
// characters before they arrive. Callers learn that by a context of 0; a test can give all windows one.

#pragma once

#include "toolkit/font.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

using HIMC = uint32_t;

HIMC ImmGetContext(HWND window);   // 0 for none
int32_t ImmReleaseContext(HWND window, HIMC context);
int32_t ImmGetOpenStatus(HIMC context);
int32_t ImmSetOpenStatus(HIMC context, int32_t open);
int32_t ImmGetConversionStatus(HIMC context, uint32_t* conversion, uint32_t* sentence);
int32_t ImmSetConversionStatus(HIMC context, uint32_t conversion, uint32_t sentence);
inline constexpr uint32_t GCS_RESULTREADSTR = 0x0200;
int32_t ImmGetCompositionStringA(HIMC context, uint32_t kind, void* buffer, uint32_t size);   // bytes, without a NUL
int32_t ImmSetCompositionFontA(HIMC context, const LOGFONTA* font);

inline constexpr uint32_t WM_IME_NOTIFY = 0x0282;

#pragma GCC visibility pop
