// Opens addresses in the user's browser, through the desktop's own command. The address is one argument of that command,
// so nothing in it is read as a command.

#include "platform/process.h"
#include "platform/user.h"
#include "platform/within_memory.h"

using namespace platform;

bool platform::openInBrowser(const char* address) {
    if (*address == '-') return false;   // it would be an option
    return withinMemory(false, [&] { return startProgram({"xdg-open", address}); });
}

int32_t WinHelpA(HWND, const char*, uint32_t, uintptr_t) {
    return 0;
}
