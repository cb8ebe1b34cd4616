// What a folder holds, as a dialog lists it: folders first, each in the order of names.

#pragma once

#include <string>
#include <vector>

#include "platform/types.h"
#include "toolkit/rectangle.h"

struct DRAWITEMSTRUCT;

namespace platform::choosing {

struct Entry {
    std::string name;
    bool isFolder;
    uint32_t size, modified;   // seconds since 1970
};

// Those whose names match one of the patterns, which are separated by semicolons. Hidden ones are left out.
std::vector<Entry> entriesOf(const std::string& folder, const std::string& patterns, bool onlyFolders);

void drawEntry(const DRAWITEMSTRUCT& item, const Entry& entry);   // sign, name, size and time
inline constexpr int32_t entry_height = 18;

std::string shownPath(std::string path);   // as people write it here: "/data/x"
bool isFolder(const std::string& path);
std::string insideOf(const std::string& folder, const std::string& path);   // in full, when it isn't already

}   // namespace platform::choosing
