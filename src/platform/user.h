// The person at the machine: message boxes, the beep, file dialogs, the clipboard.
//
// Without a display a box is written to the terminal and answered there when someone is at it;
// otherwise its harmless answer is taken at once. Nothing ever waits for a person who is not there.
// A test sets the answers and reads what was shown (platform/testing.h).

#pragma once

#include "platform/types.h"

inline constexpr uint32_t MB_OK = 0, MB_OKCANCEL = 1, MB_ABORTRETRYIGNORE = 2, MB_YESNOCANCEL = 3, MB_YESNO = 4,
                          MB_RETRYCANCEL = 5;
inline constexpr uint32_t MB_ICONHAND = 0x10, MB_ICONQUESTION = 0x20, MB_ICONEXCLAMATION = 0x30, MB_ICONASTERISK = 0x40;
inline constexpr uint32_t MB_TASKMODAL = 0x2000;
inline constexpr int32_t IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;

// Harmless answers: Cancel where there is one, else No, else Ignore, else OK.
int32_t MessageBoxA(HWND owner, const char* text, const char* caption, uint32_t style);
void MessageBeep(uint32_t style);

// The fields of the open and save dialogs that callers use. Without a person the dialog is cancelled.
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
};
inline constexpr uint32_t OFN_ALLOWMULTISELECT = 0x200, OFN_EXPLORER = 0x80000;
int32_t GetOpenFileNameA(OPENFILENAMEA* dialog);
int32_t GetSaveFileNameA(OPENFILENAMEA* dialog);
namespace platform {

// A folder, which begins as `initial`. The buffer has `path_size` bytes. 0 when the dialog was cancelled.
int32_t chooseFolder(const char* title, const char* initial, char* folder);

}   // namespace platform

inline constexpr uint32_t CF_TEXT = 1;
int32_t OpenClipboard(HWND owner);
int32_t EmptyClipboard();
int32_t SetClipboardData(uint32_t format, HGLOBAL data);   // takes the block over
HGLOBAL GetClipboardData(uint32_t format);                 // stays the clipboard's; 0 when there is none
int32_t CloseClipboard();

namespace platform {

bool openInBrowser(const char* address);   // false when there is no browser

}   // namespace platform

// The console that trace lines are echoed to: the terminal's standard error stream.
int32_t AllocConsole();

// Entries for the machine's event log.
HANDLE RegisterEventSourceA(const char* source);   // 0 on failure
int32_t DeregisterEventSource(HANDLE source);
inline constexpr uint16_t EVENTLOG_INFORMATION_TYPE = 4;
int32_t ReportEventA(HANDLE source, uint16_t type, uint16_t category, uint32_t eventId, uint16_t count,
                     const char* const* strings);

void DebugBreak();   // stops in a debugger when one is attached; otherwise does nothing
