// Sheets: windows within a frame window, of which one is active.
//
// Between frame and sheets stands a window of the class "mdiclient", which is given a `CLIENTCREATESTRUCT`. It makes the
// sheets, arranges them and lists them in the frame's window menu; the messages below go to it. The procedures of frame and
// sheets leave what they don't handle to `DefFrameProcA` and `DefMDIChildProcA`.
//
// A maximised sheet fills the client and has no frame of its own: its system menu becomes the first entry of the frame's
// menu, and its title follows that of the frame. The next sheet that becomes active is maximised in its place.

#pragma once

#include "toolkit/message.h"

struct CLIENTCREATESTRUCT {   // the creation data of an "mdiclient"
    HMENU windowMenu;         // where the sheets are listed; 0 for none
    uint32_t firstChild;   // the id of the first sheet; the others follow, and their commands in the menu are the same
};
inline constexpr uint32_t MDIS_ALLCHILDSTYLES =
    1;   // a style of the client: sheets have just the styles that are asked for

struct MDICREATESTRUCTA {   // the value of WM_MDICREATE; the sheet gets it as its creation data
    const char* className;
    const char* title;
    HMODULE owner;
    int32_t x, y, width, height;   // CW_USEDEFAULT: the client chooses
    uint32_t style;
    intptr_t value;
};

// Their word is a sheet, unless it is told otherwise.
inline constexpr uint32_t WM_MDICREATE = 0x0220;   // returns the new one
inline constexpr uint32_t WM_MDIDESTROY = 0x0221;
inline constexpr uint32_t WM_MDIACTIVATE = 0x0222;   // both sheets get it too: word the one before, value the new one
inline constexpr uint32_t WM_MDIRESTORE = 0x0223;
inline constexpr uint32_t WM_MDINEXT = 0x0224;   // the one after it, or with a value before it; 0: after the active one
inline constexpr uint32_t WM_MDIMAXIMIZE = 0x0225;
inline constexpr uint32_t WM_MDITILE = 0x0226;      // word: MDITILE_ flags
inline constexpr uint32_t WM_MDICASCADE = 0x0227;   // the same
inline constexpr uint32_t WM_MDIICONARRANGE = 0x0228;
inline constexpr uint32_t WM_MDIGETACTIVE = 0x0229;   // the value may be a place that receives whether it is maximised
inline constexpr uint32_t WM_MDISETMENU = 0x0230;     // word frame's menu, value window menu; 0: none new
inline constexpr uint32_t WM_MDIREFRESHMENU = 0x0234;
inline constexpr uintptr_t MDITILE_VERTICAL = 0, MDITILE_HORIZONTAL = 1, MDITILE_SKIPDISABLED = 2;

#pragma GCC visibility push(default)   // modules beside the library call these, too
namespace platform {

HWND topLevelAround(HWND window);    // itself, when it lies in no other
HWND sheetAreaAround(HWND window);   // the "mdiclient"; 0 for none
HWND sheetAround(HWND window);       // the sheet, or the window that lies in no other
HWND sheetBehind(HWND window);       // the sheet around it, if that is shown and another one is active; else 0
void returnFrom(HWND sheet);         // it closes: where a timer has led there, the keys go back to where they were

}   // namespace platform
#pragma GCC visibility pop

intptr_t DefFrameProcA(HWND frame, HWND client, uint32_t message, uintptr_t word, intptr_t value);
intptr_t DefMDIChildProcA(HWND sheet, uint32_t message, uintptr_t word, intptr_t value);
// Ctrl+F4 closes the active sheet, Ctrl+F6 and Ctrl+Tab go to the next one, with Shift to the one before.
int32_t TranslateMDISysAccel(HWND client, const MSG* message);
