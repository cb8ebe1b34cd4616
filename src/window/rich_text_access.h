// What programs beside the scripting language ask of a control for rich text, by its window: each is a message or two to it.
//
// Lines and positions count from 1.

#pragma once

#include "foundation/export.h"
#include "platform/types.h"

struct FNX_CHARFORMAT {   // zeros at first, but for its own size
    uint32_t size;
    uint32_t styles;   // 1 bold, 2 italic, 4 underlined, 8 struck out, 16 subscript, 32 superscript
    int32_t height;    // in twentieths of a point
    uint32_t color, back;
    uint8_t charSet, pitchAndFamily;
    char face[32];
} __attribute__((packed));
static_assert(sizeof(FNX_CHARFORMAT) == 54);

KZ_API intptr_t FNX_RteGetCharFormat(HWND window, FNX_CHARFORMAT* out);   // where the caret stands
KZ_API int32_t FNX_RteGetCurrentBand(HWND window);                        // 1 header, 2 footer, 3 body; else -1
KZ_API int32_t FNX_RteSetCurrentBand(HWND window, int32_t band);
KZ_API int32_t FNX_RteLineCount(HWND window);
KZ_API int32_t FNX_RteLineLength(HWND window, int32_t line);
KZ_API int32_t FNX_RteGetLine(HWND window, int32_t line, char* buffer, int32_t size);   // the length of the whole line
KZ_API int32_t FNX_RteGetSelection(HWND window, int32_t* line, int32_t* position, int32_t* lastLine,
                                   int32_t* lastPosition);
// An end of 0 and 0 only moves the caret. Either end may come first. -1 for positions that can't be.
KZ_API int32_t FNX_RteSetSelection(HWND window, int32_t line, int32_t position, int32_t lastLine, int32_t lastPosition);
