// What an "mdiclient" remembers, in its extra words, and what it does for its frame and its sheets.

#pragma once

#include <vector>

#include "toolkit/sheets.h"
#include "toolkit/window.h"

namespace platform::sheets {

enum Word : int32_t {
    window_menu_word = 0,
    first_id_word = 4,
    active_word = 8,
    entry_menu_word = 12,      // the frame's menu that a maximised sheet has its entry in,
    entry_word = 16,           // the system menu that opens from there,
    entry_picture_word = 20,   // and its picture
    bars_word = 24,            // WS_HSCROLL and WS_VSCROLL, if it may have them
    scrolled_x_word = 28,
    scrolled_y_word = 32,
    busy_word = 36,      // its scroll bars are being set
    listed_word = 40,    // how many ids the list in the window menu may have
    fitting_word = 44,   // maximised sheets get the client's new size
    extra_bytes = 48,
};

inline uint32_t wordOf(HWND client, Word word) {
    return static_cast<uint32_t>(GetWindowLongA(client, word));
}
inline void setWord(HWND client, Word word, intptr_t value) {
    SetWindowLongA(client, word, value);
}

inline bool canBeActive(HWND sheet) {
    return (styleOf(sheet) & (WS_VISIBLE | WS_DISABLED)) == WS_VISIBLE;
}

std::vector<HWND> sheetsOf(HWND client);   // in the order of their ids

void activate(HWND client, HWND sheet);
void activateNext(HWND client, HWND sheet, bool previous);
void sheetEnds(HWND client, HWND sheet);

// The frame's menu and title, as the active sheet's state wants them; the list of sheets in the window menu.
void showInFrame(HWND client);
void listSheets(HWND client);
void setFrameMenu(HWND client, HMENU menu, HMENU windowMenu);
void setFrameTitle(HWND client, const char* title);

void tile(HWND client, uintptr_t flags);
void cascade(HWND client, uintptr_t flags);
void arrangeIcons(HWND client);
RECT nextPlace(HWND client);     // for a sheet that leaves it open
void fitToClient(HWND client);   // its size has changed
void showBars(HWND client);      // for sheets that lie partly outside
void scroll(HWND client, int32_t bar, uint16_t command);

}   // namespace platform::sheets
