// Choosing a file in the dialogs of objects, and what is said of one that can't be used.

#pragma once

#include <string>

#include "platform/types.h"

// `filter` is the number of a text whose last character separates its parts. False when nothing was chosen; `file` then stays.
bool KZOLE_BrowseForFile(HWND owner, const std::string& folder, uint32_t filter, std::string* file);
// `error` is that of opening it, or `no_icons`.
void KZOLE_ShowFileError(HWND window, uint32_t error, const std::string& file);

namespace ole {

inline constexpr uint32_t no_icons = 32430;

uint32_t errorOfFile(
    const std::string& file);   // of opening it to read; 0 when it can be, or somebody else has it open
std::string textWith(uint32_t number, const std::string& name);   // that text with the name for its %s
void tell(HWND window, const std::string& text, const std::string& caption);

}   // namespace ole
