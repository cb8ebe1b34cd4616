// File dialogs, and the lines of lists that show a directory.

#pragma once

#include <string>
#include <vector>

#include "foundation/export.h"
#include "toolkit/common_dialogs.h"

KZ_API int32_t osFileGetOpenFileName(OPENFILENAMEA* dialog);
KZ_API int32_t osFileGetSaveFileName(OPENFILENAMEA* dialog);

// What a list shows: bits of file attributes, and these.
inline constexpr uint32_t list_directories = 0x10, list_drives = 0x4000, list_only_these = 0x8000;

namespace files {

// A specification is a directory, a pattern, or both.
struct DirectorySpecification {
    explicit DirectorySpecification(const char* text);
    std::string directory;   // empty for the current one
    std::string pattern;
};

// Files by name, directories as `[name]`, drives as `[-c-]`. Hidden and system files only where asked for.
std::vector<std::string> directoryLines(const DirectorySpecification& specification, uint32_t flags);

}   // namespace files

// Fills the list box, or the combo box, with this id in the window. The specification's directory becomes the current one,
// which the static control shows (id 0: none), and its pattern remains in `specification`: a buffer for a file's name, of
// 260 bytes. 0 when there is no such directory.
KZ_API int32_t osDlgDirList(HWND window, char* specification, int32_t list, int32_t shown, uint32_t flags);
KZ_API int32_t osDlgDirListComboBox(HWND window, char* specification, int32_t list, int32_t shown, uint32_t flags);
// Whether such a list would show more than the way up.
KZ_API int32_t osDlgDirListExists(HWND window, const char* specification, uint32_t flags);
