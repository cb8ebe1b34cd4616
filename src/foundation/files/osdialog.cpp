// The listing is made here; whoever has a list on the screen puts the lines into it. Asking whether there would be any
// does not change the current directory.

#include "foundation/files/osdialog.h"

#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/path.h"
#include "platform/within_memory.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/window.h"

using namespace files;

namespace {

// Has to match what directoryLines makes of the entry "..", since osDlgDirListExists compares
// whole lines with it.
constexpr char parent_line[] = "[..]";

// Directories are refused whatever the flags, as directoryLines collects them separately. A file
// needs a flag for each unusual attribute it has: one both hidden and system stays out when only
// the hidden flag is given. With `list_only_these` it must also have at least one of the chosen
// attributes, so that flag without any choice shows no files.
bool isShown(uint32_t attributes, uint32_t flags) {
    constexpr uint32_t unusual = FILE_ATTRIBUTE_HIDDEN | FILE_ATTRIBUTE_SYSTEM;
    constexpr uint32_t choices = unusual | FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_ARCHIVE;
    if (attributes & FILE_ATTRIBUTE_DIRECTORY) return false;
    if (attributes & unusual & ~flags) return false;
    return !(flags & list_only_these) || (attributes & flags & choices);
}

// A search that can't start gives no entries, so a missing directory looks the same as one without
// matches. FindFirstFileA has already filled in the first entry, which is why the loop takes
// before it advances.
template <class Take>
void eachEntry(const std::string& pattern, Take take) {
    WIN32_FIND_DATAA found;
    HANDLE search = FindFirstFileA(pattern.c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return;
    do take(found);
    while (FindNextFileA(search, &found));
    FindClose(search);
}

struct ListMessages {
    uint32_t empty, add;
};

int32_t fillList(HWND window, char* specification, int32_t list, int32_t shown, uint32_t flags, ListMessages messages) {
    return withinMemory(0, [&] {
        // Parsed into strings of its own first, because the buffer is overwritten below.
        const DirectorySpecification wished(specification);
        // Leaves before anything is touched: list, shown path and specification stay as they were.
        if (!wished.directory.empty() && !SetCurrentDirectoryA(wished.directory.c_str())) return 0;
        if (wished.pattern.size() < path_size) std::strcpy(specification, wished.pattern.c_str());
        char directory[long_path_size];
        if (shown && GetCurrentDirectoryA(sizeof directory, directory))
            SetWindowTextA(GetDlgItem(window, shown), directory);
        const HWND control = GetDlgItem(window, list);
        SendMessageA(control, messages.empty, 0, 0);
        // The pattern is enough here, since its directory is the current one by now.
        for (const std::string& line : directoryLines(DirectorySpecification(wished.pattern.c_str()), flags))
            SendMessageA(control, messages.add, 0, reinterpret_cast<intptr_t>(line.c_str()));
        return 1;
    });
}

}   // namespace

int32_t osDlgDirList(HWND window, char* specification, int32_t list, int32_t shown, uint32_t flags) {
    return fillList(window, specification, list, shown, flags, {LB_RESETCONTENT, LB_ADDSTRING});
}

int32_t osDlgDirListComboBox(HWND window, char* specification, int32_t list, int32_t shown, uint32_t flags) {
    return fillList(window, specification, list, shown, flags, {CB_RESETCONTENT, CB_ADDSTRING});
}

int32_t osFileGetOpenFileName(OPENFILENAMEA* dialog) {
    // The flag stays set in the caller's record.
    dialog->flags |= OFN_EXPLORER;
    return GetOpenFileNameA(dialog);
}

int32_t osFileGetSaveFileName(OPENFILENAMEA* dialog) {
    dialog->flags |= OFN_EXPLORER;
    return GetSaveFileNameA(dialog);
}

// Without a wildcard the whole text counts as a directory: "docs" lists "*.*" in "docs".
DirectorySpecification::DirectorySpecification(const char* text) : directory(text), pattern("*.*") {
    if (directory.find_first_of("?*") == std::string::npos) return;
    pattern = paths::lastName(text);
    directory = paths::directoryOf(text);
}

std::vector<std::string> files::directoryLines(const DirectorySpecification& specification, uint32_t flags) {
    std::vector<std::string> lines;
    auto addFile = [&](const WIN32_FIND_DATAA& found) {
        if (isShown(found.attributes, flags)) lines.push_back(found.fileName);
    };
    auto addDirectory = [&](const WIN32_FIND_DATAA& found) {
        std::string name = found.fileName;
        if ((found.attributes & FILE_ATTRIBUTE_DIRECTORY) && name != ".") lines.push_back("[" + name + "]");
    };
    // Compared as a whole: 0x4000 alone leaves files out, while 0x4010 lists files, directories
    // and drives.
    if (flags != list_drives) eachEntry(paths::joinPath(specification.directory, specification.pattern), addFile);
    // Directories are matched by "*", so a pattern such as "*.txt" doesn't narrow them.
    if (flags & list_directories) eachEntry(paths::joinPath(specification.directory, "*"), addDirectory);
    // Bit 0 stands for drive a, so bit 2 gives "[-c-]".
    for (uint32_t drive = 0; (flags & list_drives) && drive < 26; ++drive)
        if (GetLogicalDrives() >> drive & 1) lines.push_back({'[', '-', static_cast<char>('a' + drive), '-', ']'});
    return lines;
}

int32_t osDlgDirListExists(HWND, const char* specification, uint32_t flags) {
    return withinMemory<int32_t>(0, [&]() -> int32_t {
        return std::ranges::any_of(directoryLines(DirectorySpecification(specification), flags),
                                   [](const std::string& line) { return line != parent_line; });
    });
}
