// The person at the machine: message boxes, the beep, the clipboard. Dialogs for choosing files: common_dialogs.h.
//
// Without a display a box is written to the terminal and answered there when someone is at it;
// otherwise its harmless answer is taken at once. Nothing ever waits for a person who is not there.
// A test sets the answers and reads what was shown (platform/testing.h).

#pragma once

#include "platform/types.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

inline constexpr uint32_t MB_OK = 0, MB_OKCANCEL = 1, MB_ABORTRETRYIGNORE = 2, MB_YESNOCANCEL = 3, MB_YESNO = 4,
                          MB_RETRYCANCEL = 5;
inline constexpr uint32_t MB_ICONHAND = 0x10, MB_ICONQUESTION = 0x20, MB_ICONEXCLAMATION = 0x30, MB_ICONASTERISK = 0x40;
inline constexpr uint32_t MB_ICONERROR = MB_ICONHAND, MB_ICONWARNING = MB_ICONEXCLAMATION, MB_DEFBUTTON2 = 0x100,
                          MB_DEFBUTTON3 = 0x200, MB_TASKMODAL = 0x2000, MB_RIGHT = 0x80000, MB_RTLREADING = 0x100000;
inline constexpr int32_t IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;

// Harmless answers: Cancel where there is one, else No, else Ignore, else OK.
int32_t MessageBoxA(HWND owner, const char* text, const char* caption, uint32_t style);
void MessageBeep(uint32_t style);

// The data of the second is a bitmap instead of a block; the block of the third has a METAFILEPICT, whose metafile goes with it.
inline constexpr uint32_t CF_TEXT = 1, CF_BITMAP = 2, CF_METAFILEPICT = 3;
uint32_t RegisterClipboardFormatA(const char* name);   // the same number for the same name, from 0xC000
int32_t OpenClipboard(HWND owner);
int32_t EmptyClipboard();
int32_t SetClipboardData(uint32_t format, HGLOBAL data);   // takes the block over
HGLOBAL GetClipboardData(uint32_t format);                 // stays the clipboard's; 0 when there is none
int32_t CloseClipboard();

#pragma GCC visibility pop
