#include "ole/dialogs/file_choice.h"

#include <algorithm>

#include "platform/file.h"
#include "platform/resources.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using platform::findString;

bool KZOLE_BrowseForFile(HWND owner, const std::string& folder, uint32_t filter, std::string* file) {
    constexpr uint32_t title = 32322;
    std::string parts = findString(filter);
    std::ranges::replace(parts, parts.back(), '\0');
    char chosen[path_size] = "";
    OPENFILENAMEA dialog{};
    dialog.owner = owner;
    dialog.filter = parts.c_str();
    dialog.filterIndex = 1;
    dialog.file = chosen;
    dialog.fileSize = sizeof chosen;
    dialog.initialDirectory = folder.empty() ? nullptr : folder.c_str();
    dialog.title = findString(title);
    dialog.flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY;
    if (!GetOpenFileNameA(&dialog)) return false;
    *file = chosen;
    return true;
}

void KZOLE_ShowFileError(HWND window, uint32_t error, const std::string& file) {
    constexpr uint32_t missing = 32431, denied = 32432, shared = 32433, general = 32434;
    const uint32_t text = error == ERROR_FILE_NOT_FOUND || error == ERROR_PATH_NOT_FOUND ? missing
                          : error == ERROR_ACCESS_DENIED                                 ? denied
                          : error == ERROR_SHARING_VIOLATION                             ? shared
                          : error == ole::no_icons                                       ? ole::no_icons
                                                                                         : general;
    char caption[256] = "";
    GetWindowTextA(window, caption, sizeof caption);
    ole::tell(window, ole::textWith(text, file), caption);
}

uint32_t ole::errorOfFile(const std::string& file) {
    const HANDLE opened = CreateFileA(file.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    if (opened == INVALID_HANDLE_VALUE) {
        const uint32_t error = GetLastError();
        return error == ERROR_SHARING_VIOLATION ? 0 : error;
    }
    CloseHandle(opened);
    return 0;
}

std::string ole::textWith(uint32_t number, const std::string& name) {
    std::string text = findString(number);
    if (const size_t place = text.find("%s"); place != text.npos) text.replace(place, 2, name);
    return text;
}

void ole::tell(HWND window, const std::string& text, const std::string& caption) {
    MessageBoxA(window, text.c_str(), caption.c_str(), MB_OK | MB_TASKMODAL);
}
