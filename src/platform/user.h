// The machine's own ways to a person beside windows: the web browser, help, the terminal, the event log.

#pragma once

#include "platform/types.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

namespace platform {

bool openInBrowser(const char* address);   // false when there is no browser
void tellPerson(const char* text);         // a line, on the terminal or in the log of whoever has started the program

// The calling thread works for somebody at another computer, who sees none of its message boxes: they take their harmless answer at
// once.
void workUnseen();
bool worksUnseen();

}   // namespace platform

// Help in files of the kind ".hlp", which nothing here can show: always 0.
inline constexpr uint32_t HELP_CONTEXT = 0x1, HELP_QUIT = 0x2, HELP_CONTENTS = 0x3, HELP_CONTEXTPOPUP = 0x8,
                          HELP_FINDER = 0xB, HELP_SETPOPUP_POS = 0xD, HELP_PARTIALKEY = 0x105;
int32_t WinHelpA(HWND window, const char* file, uint32_t command, uintptr_t data);

// The console that trace lines are echoed to: the terminal's standard error stream.
int32_t AllocConsole();

// Entries for the machine's event log.
HANDLE RegisterEventSourceA(const char* source);   // 0 on failure
int32_t DeregisterEventSource(HANDLE source);
inline constexpr uint16_t EVENTLOG_INFORMATION_TYPE = 4;
int32_t ReportEventA(HANDLE source, uint16_t type, uint16_t category, uint32_t eventId, uint16_t count,
                     const char* const* strings);

void DebugBreak();   // stops in a debugger when one is attached; otherwise does nothing

#pragma GCC visibility pop
