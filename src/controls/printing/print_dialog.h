// The dialog for printing, as scripts call it through a C library's name: all that the person may change stands in one record.

#pragma once

#include "foundation/export.h"
#include "platform/near.h"
#include "platform/types.h"

#pragma pack(push, 1)
struct ZUL_PRINTDIALOG {
    int16_t allPages, pageRange, selection;   // what was chosen; the last two also what is proposed
    int16_t noPageNumbers, noSelection;       // hides the choice
    int16_t collate;
    int32_t copies;
    int16_t printToFile, disablePrintToFile, hidePrintToFile;
    int32_t fromPage, toPage, minPage, maxPage;
    PackedNear<char> device;                 // the caller's; receives the printer's name, at most 255 bytes
    int16_t orientation;                     // 1 landscape, 2 portrait
    int16_t color;                           // 1 colour, 2 black and white
    int16_t duplex;                          // 1 one side, 2 turned by the short edge, 3 by the long one
    int16_t paperSize, paperSource, scale;   // DMPAPER_, DMBIN_, percent; a paper or source of 0 is the printer's
    int16_t quality;                         // 1 to 4 from high to draft, more: dots per inch; 0 is the printer's
};
#pragma pack(pop)
static_assert(sizeof(ZUL_PRINTDIALOG) == 56);

// 1 when the person confirms, 0 when not. -2: `toPage` lies behind the last page, -3: `fromPage` before the first, -4: one of
// them is none.
KZ_API int32_t ZUL_PrintDlg(HWND owner, ZUL_PRINTDIALOG* record);
