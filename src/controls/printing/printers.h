// The current printer: the one for all new print jobs of the process. On a server each client has one of its own, which begins as the
// server's.
//
// It is the person's usual one until a script or a dialog chooses another. Its text has the device, the driver and the port with
// commas between; scripts get descriptions with tabs instead.

#pragma once

#include "foundation/export.h"
#include "toolkit/printer.h"

inline constexpr int32_t printer_text_size = 300;

// 1 when all three parts are there; they lie in the buffer, which the first form takes to have `printer_text_size` bytes.
KZ_API int32_t PRP_GetPrinterInfo(char** driver, char** device, char** port, char* buffer);
KZ_API int32_t PRP_GetPrinterInfoEx(char** driver, char** device, char** port, char* buffer, int32_t size);
KZ_API void PRP_GetPrinterAsIs(char* buffer);
KZ_API void PRP_SetPrinterAsIs(const char* text);

// Settings that count for the printer whose name they bear. The stored copy, or null for none: it is good until the same thread asks
// for it or stores another one.
KZ_API DEVMODEA* PRP_GetDevMode();
KZ_API DEVMODEA* PRP_SetDevMode(const DEVMODEA* mode);

KZ_API int32_t PRP_GetPrinter(char* buffer);   // 0 when there is none
KZ_API int32_t PRP_GetPrintersLen();
KZ_API int32_t PRP_GetPrinters(char* buffer, int32_t size);   // how many; a line for each
// A device alone, or with its driver and port. 0, or -1 for an unknown one.
KZ_API int32_t PRP_SetPrinter(const char* description);

// ---- dialogs

KZ_API int32_t PRP_PrinterSetup(HWND owner);   // chooses the current printer; 0, or -1 when nobody is there to do it
KZ_API intptr_t PRP_PrtSetDlgProc(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);
// The printer's own settings: 1 when they were confirmed, 0 when not, -1 when it can't be reached.
KZ_API int32_t PRP_SetupPrinter(HWND owner);
