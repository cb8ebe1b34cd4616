// Dialogs that all programs have in common: choosing files, a folder, a colour, a font, a printer.
//
// With a display they are windows; without one the person at the terminal is asked, and when nobody is there the answer is
// "cancelled". A test answers them in advance (testing.h) or lets them open and uses them.
//
// Callers may pass a hook for file dialogs, a dialog procedure. It gets WM_INITDIALOG with their record as value. With
// OFN_EXPLORER it belongs to a small dialog within the large one and is then told CDN_INITDONE and CDN_HELP by WM_NOTIFY;
// else it sees the messages of the dialog itself and handles those that it answers.

#pragma once

#include "toolkit/dialog.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/printer.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

// ---- files -----------------------------------------------------------------------------------------------------------------

struct OPENFILENAMEA {
    HWND owner;
    const char* filter;     // pairs of texts, each with a NUL, one more at the end
    uint32_t filterIndex;   // from 1; receives the choice
    char* file;             // holds the proposed name, receives the result
    uint32_t fileSize;
    const char* initialDirectory;
    const char* title;
    uint32_t flags;
    const char* defaultExtension;
    char* fileTitle = nullptr;   // receives the name without its folder
    uint32_t fileTitleSize = 0;
    uint16_t fileOffset = 0;   // receives where in `file` the first name begins
    HMODULE instance = nullptr;
    DLGPROC hook = nullptr;   // with OFN_ENABLEHOOK
    intptr_t customData = 0;
};
// Several files come as the folder and their names, each with a NUL, and one more at the end.
inline constexpr uint32_t OFN_HIDEREADONLY = 0x4, OFN_SHOWHELP = 0x10, OFN_ENABLEHOOK = 0x20,
                          OFN_ALLOWMULTISELECT = 0x200, OFN_EXTENSIONDIFFERENT = 0x400, OFN_FILEMUSTEXIST = 0x1000,
                          OFN_EXPLORER = 0x80000;
int32_t GetOpenFileNameA(OPENFILENAMEA* dialog);
int32_t GetSaveFileNameA(OPENFILENAMEA* dialog);   // the file need not exist, whatever the flags say

inline constexpr int32_t CDN_INITDONE = -601, CDN_HELP = -605;
inline constexpr int32_t help_button = 1038;   // in file dialogs with OFN_SHOWHELP

// ---- a folder ----------------------------------------------------------------------------------------------------------------

namespace platform {

// The buffer has `long_path_size` bytes. 0 when the dialog was cancelled.
int32_t chooseFolder(HWND owner, const char* title, const char* initial, char* folder);

}   // namespace platform

// ---- a colour ------------------------------------------------------------------------------------------------------------------

struct CHOOSECOLORA {
    HWND owner;
    COLORREF result;          // with CC_RGBINIT also the one at first
    COLORREF* customColors;   // 16, which the person may change; may be null
    uint32_t flags;
};
inline constexpr uint32_t CC_RGBINIT = 0x1, CC_FULLOPEN = 0x2;   // the second: all is always open
int32_t ChooseColorA(CHOOSECOLORA* dialog);

// ---- a font ----------------------------------------------------------------------------------------------------------------------

struct CHOOSEFONTA {
    HWND owner;
    LOGFONTA* font;      // receives it; with CF_INITTOLOGFONTSTRUCT also the one at first
    int32_t pointSize;   // receives it, in tenths of a point
    uint32_t flags;
    COLORREF color;   // with CF_EFFECTS the person may change it, and have lines below and through the text
};
inline constexpr uint32_t CF_SCREENFONTS = 0x1, CF_INITTOLOGFONTSTRUCT = 0x40, CF_EFFECTS = 0x100;
int32_t ChooseFontA(CHOOSEFONTA* dialog);

// ---- a printer -------------------------------------------------------------------------------------------------------------------

#pragma pack(push, 2)
struct PRINTDLGA {
    uint32_t size;   // of this record
    HWND owner = 0;
    // Global blocks with a DEVMODEA and a DEVNAMES, or 0: what is proposed, then what was chosen. The caller frees them.
    HGLOBAL mode = 0, names = 0;
    HDC context = 0;      // stays as it is
    uint32_t flags = 0;   // PD_, also what was chosen
    uint16_t fromPage = 0, toPage = 0;
    uint16_t minPage = 0, maxPage = 0;   // a last page of 0 is not known
    uint16_t copies = 0;                 // 0 leaves them to the mode, which receives them too
    uint16_t unused[16] = {};
};
#pragma pack(pop)
static_assert(sizeof(PRINTDLGA) == 66);
struct DEVNAMES {
    uint16_t driver, device, output;   // where in the block each text begins; the last is "FILE:" with PD_PRINTTOFILE
    uint16_t isUsual;                  // it is the usual printer
};
inline constexpr uint32_t PD_SELECTION = 0x1, PD_PAGENUMS = 0x2, PD_NOSELECTION = 0x4, PD_NOPAGENUMS = 0x8,
                          PD_COLLATE = 0x10, PD_PRINTTOFILE = 0x20, PD_DISABLEPRINTTOFILE = 0x80000,
                          PD_HIDEPRINTTOFILE = 0x100000;
inline constexpr uint32_t PD_RETURNDEFAULT = 0x400;   // shows nothing and answers the usual printer; both blocks are 0
int32_t PrintDlgA(PRINTDLGA* dialog);

#pragma GCC visibility pop
