// What programs beside the scripting language ask of running controls, by their windows: of Rowscapes, and of any what it is. Rich text has
// functions of its own (window/rich_text_access.h).
//
// Rows and columns count from 1. Who acts answers 1, or -1 for a failure; who tells a number 0. Texts are cut to the buffer, which is zero
// behind them; the answer is the length of the whole text.

#pragma once

#include "foundation/export.h"
#include "platform/types.h"
#include "velmorandine/dates.h"

struct obThis;
struct ob_obinst;

KZ_API int32_t FNX_IsVelObject(HWND window);
KZ_API int32_t FNX_ObjectClassName(HWND window, char* buffer, int32_t size);
KZ_API int32_t FNX_ObjectIUnknown(HWND window, uint32_t* pointer);   // of a control of another program

KZ_API int32_t FNX_RowscapeDescribe(HWND window, const char* request, char* buffer, int32_t size);
KZ_API int32_t FNX_RowscapeGetBandAtPointer(HWND window, char* buffer, int32_t size);
KZ_API int32_t FNX_RowscapeGetObjectAtPointer(HWND window, char* buffer, int32_t size);
KZ_API int32_t FNX_RowscapeGetChild(HWND window, const char* name);   // its number
KZ_API int32_t FNX_RowscapeGetCurrentRow(HWND window);
KZ_API int32_t FNX_RowscapeGetCurrentColumn(HWND window);
KZ_API int32_t FNX_RowscapeGetRowCount(HWND window);
KZ_API int32_t FNX_RowscapeSetCurrentRow(HWND window, int32_t row);
KZ_API int32_t FNX_RowscapeSetCurrentColumn(HWND window, int32_t column);
KZ_API int32_t FNX_RowscapeSelectRow(HWND window, int32_t row, int32_t isSelected);

// An item of the right type, which isn't null.
KZ_API int32_t FNX_RowscapeGetItemString(HWND window, int32_t row, int32_t column, char* buffer, int32_t size);
KZ_API int32_t FNX_RowscapeGetItemNumber(HWND window, int32_t row, int32_t column, double* out);
KZ_API int32_t FNX_RowscapeGetItemDateTime(HWND window, int32_t row, int32_t column, SH_TIME* out);

KZ_API int32_t FNX_RowscapeSaveAs(HWND window, int32_t type, const char* file, int32_t withHeadings);
KZ_API int32_t FNX_RowscapeSetAllEvents(HWND window);   // all are told, also those without a script

// ---- of a script's object

KZ_API HWND GR_GetHandle(obThis* session, ob_obinst* instance);   // 0 when it isn't open
KZ_API int32_t GR_IsRowscape(obThis* session, ob_obinst* instance);
