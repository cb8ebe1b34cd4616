// What dialogs of the library have in common: their place on the screen, a record for each window, the person's own colours,
// and what lists answer.

#pragma once

#include "foundation/memory/storage.h"
#include "toolkit/drawing.h"
#include "toolkit/window.h"

KZ_API void shCenterWindow(HWND window);   // small ones a little above the middle
KZ_API int32_t shIsThereAPrinter();

// A pointer that a window keeps until its end: each message that asks for it also says that it is done.
KZ_API void* shPropSet(HWND window, void* record);
KZ_API void* shPropGet(HWND window);   // null for none
KZ_API void shPropRelease(HWND window, uint32_t message);

// Sixteen colours that the person has mixed. Places count from 0.
KZ_API COLORREF shGetCustomColor(int32_t place);
KZ_API int32_t shSetCustomColor(int32_t place, COLORREF color);
void readCustomColors();   // anew, since others may have changed the settings

KZ_API int32_t shIsStringInDDLB(HWND combo, const char* text, int32_t, int32_t);   // its index, or -1
KZ_API int32_t shIsStringInListBox(HWND list, const char* text, int32_t, int32_t);
KZ_API void shSetListHorzExt(STG_CONTEXT* context, HWND list);   // so that its longest item can be scrolled to
