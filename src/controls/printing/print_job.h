// Print jobs: text, lines, shapes and pictures on the current printer.
//
// A job is a number, which scripts hold. Positions and sizes are thousandths of an inch from the upper left corner of what can be
// printed. Text goes on where the last one ended. A wrong number, also that of a job which is over, gives -1.

#pragma once

#include "foundation/memory/storage.h"
#include "toolkit/printer.h"
#include "toolkit/window.h"

struct obThis;

KZ_API int32_t PRP_StartPrint(HWND owner, const char* document, obThis* session);   // 0 when it can't begin
KZ_API int32_t PRP_EndPrint(int32_t job);   // -1 when the document couldn't be made
KZ_API int32_t PRP_CancelPrint(int32_t job);
// Those that the session's scripts have begun within more than that many calls.
void cancelPrintJobs(const obThis* session, int32_t calls);
KZ_API int32_t PRP_NewPage(int32_t job);
KZ_API HDC PRP_GetDC(int32_t job);
// Commands of the printer, unchanged; a placeholder above 0 names the byte that stands for zeros. At most 32,764 bytes.
KZ_API int32_t PRP_SendToPrinter(int32_t job, const char* text, int32_t placeholder);
KZ_API int32_t PRP_AbortProc(HDC context, int32_t error);   // lets the person's input through

// ---- text

KZ_API int32_t PRP_PrintString(int32_t job, const char* text);   // with tabs, line feeds and the like
// From `left` on, when that is further right; an end below 0 ends the line.
KZ_API int32_t PRP_PrintText(int32_t job, int32_t left, const char* text, int32_t end);
// The place behind the text. Font -1 is the current one, 0 the printer's.
KZ_API int32_t PRP_DrawText(int32_t job, const char* text, int32_t x, int32_t y, int32_t font);
KZ_API int32_t PRP_GetStringWidth(int32_t job, const char* text);
KZ_API int32_t PRP_GetStringHeight(int32_t job);
KZ_API int32_t PRP_PrintX(int32_t job);
KZ_API int32_t PRP_PrintY(int32_t job);
KZ_API int32_t PRP_Tab(int32_t job, int32_t x);   // how far the text is beyond it already
KZ_API int32_t PRP_SetDefaultTab(int32_t job, int32_t width);
KZ_API int32_t PRP_SetLineSpace(int32_t job, int32_t tenths);   // of the characters' height

// Fonts 1 to 8. A height below 0 is in points. Null, 0 or an empty name keep what the font has.
KZ_API int32_t PRP_DefineFont(int32_t job, int32_t font, const char* face, int32_t height, int32_t weight,
                              int32_t pitch, int32_t family, int32_t italic, int32_t underline);
KZ_API int32_t PRP_SetFont(int32_t job, int32_t font);   // the height of its characters

enum PRP_VALUE : int32_t { page_width, page_height, line_spacing, current_font };
KZ_API int32_t PRP_GetValue(int32_t job, int32_t value);
KZ_API int32_t PRP_ConvertKZU(int32_t job, int32_t units, int32_t direction);   // 1 across, 2 down

// ---- shapes: filled with the context's brush, with a pen of that width

struct PRP_RECT {
    int32_t x, y, width, height;
};
KZ_API int32_t PRP_DrawLine(int32_t job, POINT from, POINT to, int32_t pen);
KZ_API int32_t PRP_DrawPolyline(int32_t job, const POINT* points, int32_t count, int32_t pen);
KZ_API int32_t PRP_DrawRect(int32_t job, PRP_RECT box, int32_t pen);
KZ_API int32_t PRP_DrawEllipse(int32_t job, PRP_RECT box, int32_t pen);
KZ_API int32_t PRP_DrawRoundRect(int32_t job, PRP_RECT box, int32_t cornerWidth, int32_t cornerHeight, int32_t pen);
// A width or height of 0 is the picture's own.
KZ_API int32_t PRP_DrawBitmap(STG_CONTEXT* context, int32_t job, const char* name, int32_t x, int32_t y, int32_t width,
                              int32_t height);
