// Tips: small windows of the class "KZTooltips16_80" that say what lies under the pointer.
//
// One tip window serves many tools. A tool is a part of a window, or a whole one, with a text. The tip learns where the pointer is
// from mouse messages that the program relays (TTM_RELAYEVENT), or takes them itself from the tool's window (TTF_SUBCLASS). It
// appears when the pointer has rested on a tool for a moment, and goes with a click, after some seconds, or when the pointer has
// left.
//
// Who owns what: the control keeps a copy of the tool's record, but not of its text. That stays the program's and must live until
// the tool is deleted or gets another one.

#pragma once

#include "foundation/export.h"
#include "toolkit/controls.h"
#include "toolkit/message.h"

inline constexpr uint32_t TTS_ALWAYSTIP = 0x1,   // also while the program isn't active
    TTS_NOPREFIX = 0x2;                          // "&" is shown like any other character

inline constexpr uint32_t TTF_IDISHWND = 0x01,   // `id` is a window, and the tool is all of it
    TTF_CENTERTIP = 0x02, TTF_SUBCLASS = 0x10;

struct TOOLINFOA {
    uint32_t size = sizeof(TOOLINFOA);   // a record of another size is refused
    uint32_t flags = 0;
    HWND window = 0;   // gets the notifications; with `id` it names the tool
    uint32_t id = 0;
    RECT place{};   // in the client area of `window`
    HMODULE instance = nullptr;
    char* text = nullptr;   // LPSTR_TEXTCALLBACK: ask for it; below 0x10000: the number of a text in `instance`
};
inline constexpr int32_t tip_text_size = 80;   // of a buffer that gets a text, with its NUL

struct TTHITTESTINFOA {
    HWND window = 0;
    POINT point{};
    TOOLINFOA tool{};   // left as it is
};

// The value is a TOOLINFOA where nothing else is said. Messages that hand out a tool copy its text to where the record's own
// `text` points, unless that is null.
inline constexpr uint32_t TTM_ADDTOOLA = 0x404, TTM_DELTOOLA = 0x405, TTM_NEWTOOLRECTA = 0x406,
                          TTM_GETTOOLINFOA = 0x408, TTM_SETTOOLINFOA = 0x409, TTM_GETTEXTA = 0x40B,
                          TTM_UPDATETIPTEXTA = 0x40C, TTM_GETTOOLCOUNT = 0x40D, TTM_GETCURRENTTOOLA = 0x40F;
inline constexpr uint32_t TTM_ENUMTOOLSA = 0x40E;        // word: the tool's place, from 0
inline constexpr uint32_t TTM_HITTESTA = 0x40A;          // value: TTHITTESTINFOA. 1 when there is a tool
inline constexpr uint32_t TTM_RELAYEVENT = 0x407;        // value: MSG
inline constexpr uint32_t TTM_ACTIVATE = 0x401;          // word: whether tips are shown at all
inline constexpr uint32_t TTM_SETDELAYTIME = 0x403;      // word: TTDT_, value: milliseconds
inline constexpr uint32_t TTM_WINDOWFROMPOINT = 0x410;   // value: POINT on the screen. The window there

inline constexpr uintptr_t TTDT_AUTOMATIC = 0,   // all three, from one number
    TTDT_RESHOW = 1,                             // from one tool to the next
    TTDT_AUTOPOP = 2,                            // how long it stays
    TTDT_INITIAL = 3;                            // until the first one appears

inline constexpr int32_t TTN_NEEDTEXTA = -520,   // NMTTDISPINFOA
    TTN_SHOW = -521, TTN_POP = -522;             // NMHDR

struct NMTTDISPINFOA {
    NMHDR header{};               // `id` is the tool's
    const char* text = nullptr;   // the answer: the buffer below, a text of the program's, or the number of one
    char buffer[tip_text_size] = "";
    HMODULE instance = nullptr;
    uint32_t flags = 0;   // TTF_IDISHWND
};

KZ_API intptr_t KZTooltipSubclassProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
