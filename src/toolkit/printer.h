// Printers: a context for their paper, and documents that are made of pages.
//
// The sections "devices" and "windows" of the user's profile name the printers: the first has for each one its driver and
// ports, in the second "device" is the usual one. They are those of the machine's print server, and "PDF", which writes a
// file. Lines that the profile itself has there go before.
//
// A printer's context measures at any time, but draws only between `StartPage` and `EndPage`. A document is complete when
// `EndDoc` says so: one that fails, is aborted, or whose context is deleted meanwhile leaves no file.

#pragma once

#include <string>

#include "toolkit/drawing.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

inline constexpr uint32_t ERROR_NOT_SUPPORTED = 50, ERROR_PRINT_CANCELLED = 63, ERROR_INVALID_PRINTER_NAME = 1801;

inline constexpr uint32_t DM_ORIENTATION = 0x1, DM_PAPERSIZE = 0x2, DM_PAPERLENGTH = 0x4, DM_PAPERWIDTH = 0x8,
                          DM_SCALE = 0x10, DM_COPIES = 0x100, DM_DEFAULTSOURCE = 0x200, DM_PRINTQUALITY = 0x400,
                          DM_COLOR = 0x800, DM_DUPLEX = 0x1000, DM_COLLATE = 0x8000;
inline constexpr int16_t DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2;
inline constexpr int16_t DMPAPER_LETTER = 1, DMPAPER_LEGAL = 5, DMPAPER_A3 = 8, DMPAPER_A4 = 9, DMPAPER_A5 = 11;
inline constexpr int16_t DMBIN_UPPER = 1, DMBIN_LOWER = 2, DMBIN_MIDDLE = 3, DMBIN_MANUAL = 4, DMBIN_ENVELOPE = 5,
                         DMBIN_LARGECAPACITY = 11, DMBIN_CASSETTE = 14;   // else the printer chooses
inline constexpr int16_t DMCOLOR_MONOCHROME = 1, DMCOLOR_COLOR = 2;
inline constexpr int16_t DMDUP_SIMPLEX = 1, DMDUP_VERTICAL = 2,
                         DMDUP_HORIZONTAL = 3;   // turned by the long or short edge
inline constexpr int16_t DMRES_DRAFT = -1, DMRES_LOW = -2, DMRES_MEDIUM = -3, DMRES_HIGH = -4;   // or dots per inch
struct DEVMODEA {
    char deviceName[32];
    uint16_t specVersion, driverVersion;
    uint16_t size, driverExtra;   // of this record, and what the driver has behind it
    uint32_t fields;              // which of the following count: DM_
    int16_t orientation, paperSize;
    int16_t paperLength, paperWidth;   // in tenths of a millimetre; they go before `paperSize`
    int16_t scale, copies, defaultSource, printQuality, color, duplex, yResolution, ttOption, collate;
    char formName[32];
    uint16_t logPixels;
    uint32_t unused[13];   // of screens
};
static_assert(sizeof(DEVMODEA) == 156);

// The handle is for `DocumentPropertiesA`; there is nothing to say in the third parameter.
int32_t OpenPrinterA(const char* name, HANDLE* printer, const void* defaults);
int32_t ClosePrinter(HANDLE printer);
inline constexpr uint32_t DM_OUT_BUFFER = 2, DM_IN_PROMPT = 4, DM_IN_BUFFER = 8;
// Mode 0 asks for the size of a printer's settings. DM_OUT_BUFFER hands them out, changed by those given with DM_IN_BUFFER.
// DM_IN_PROMPT lets the person change them before, and answers IDOK or IDCANCEL. Failure is less than 0.
int32_t DocumentPropertiesA(HWND owner, HANDLE printer, const char* device, DEVMODEA* out, const DEVMODEA* in,
                            uint32_t mode);

// A null mode stands for the printer's own settings, and so does one of another printer. 0 for an unknown device.
HDC CreateDCA(const char* driver, const char* device, const char* port, const DEVMODEA* mode);

struct DOCINFOA {
    int32_t size;
    const char* docName;
    const char* output;   // the file; null leaves the choice to the printer
    const char* datatype;
    uint32_t type;
};
// A print server gets the document with `EndDoc`, unless it is to go to a file. Without a file's name "PDF" calls it after
// the document and puts it into the person's folder of documents, or into the home folder. All these return more than 0
// when they succeed.
int32_t StartDocA(HDC printer, const DOCINFOA* document);
int32_t StartPage(HDC printer);
int32_t EndPage(HDC printer);
namespace platform {
bool isPageUsed(HDC printer);   // whether anything stands on the page
}
int32_t EndDoc(HDC printer);
int32_t AbortDoc(HDC printer);

// Called with each page, so that the program can go on meanwhile; an answer of 0 aborts the document.
using ABORTPROC = int32_t (*)(HDC printer, int32_t error);
int32_t SetAbortProc(HDC printer, ABORTPROC procedure);   // null for none

// `data` begins with the length of what follows, in two bytes: commands of the printer, which it gets unchanged and before
// the pages. "PDF" takes none.
inline constexpr int32_t PASSTHROUGH = 19;
int32_t Escape(HDC printer, int32_t code, int32_t size, const char* data, void* answer);

#pragma GCC visibility pop
