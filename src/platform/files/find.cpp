// Searches for files: the names that match are gathered when the search begins and handed out in order.
// What has gone since then is left out. Names are compared, ordered and shown as the system has them.

#include <algorithm>
#include <cerrno>
#include <string>
#include <vector>

#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/files/file_status.h"
#include "platform/files/host_error.h"
#include "platform/files/host_text.h"
#include "platform/files/listing.h"
#include "platform/handle_table.h"
#include "platform/path.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

struct Name {
    std::string shown, onHost;

    explicit Name(std::string_view name) : shown(systemText(name)), onHost(name) {}
};

class Search : public Object {
public:
    Search(std::string folder, std::vector<Name> names) : folder_(std::move(folder)), names_(std::move(names)) {}

    bool next(WIN32_FIND_DATAA& found) {
        while (next_ < names_.size())
            if (describe(names_[next_++], found)) return true;
        return false;
    }

private:
    bool describe(const Name& name, WIN32_FIND_DATAA& found) const {
        struct stat status;
        std::string path = folder_ + name.onHost;
        if (stat(path.c_str(), &status) != 0 && lstat(path.c_str(), &status) != 0) return false;
        found = {};
        found.attributes = attributesOf(status, name.shown);
        found.modified = static_cast<uint32_t>(status.st_mtim.tv_sec);
        found.size = static_cast<uint32_t>(std::min<off_t>(status.st_size, 0xFFFFFFFF));
        name.shown.copy(found.fileName, sizeof found.fileName - 1);
        return true;
    }

    std::string folder_;   // ends in a slash
    std::vector<Name> names_;
    size_t next_ = 0;
};

bool isDots(const std::string& name) {
    return name == "." || name == "..";
}

// The folder itself and the one above it come first; the root has neither.
std::vector<Name> matchingNames(const std::string& folder, std::string_view pattern) {
    std::vector<Name> names;
    Listing listing(folder);
    while (const char* listed = listing.next())
        if (Name name(listed); paths::matchesPattern(name.shown, pattern) && (folder != "/" || !isDots(name.shown)))
            names.push_back(std::move(name));
    std::ranges::sort(names, [](const Name& a, const Name& b) {
        return isDots(a.shown) != isDots(b.shown) ? isDots(a.shown) : paths::nameBefore(a.shown, b.shown);
    });
    return names;
}

}   // namespace

HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found) {
    return withinMemory(INVALID_HANDLE_VALUE, [&] {
        std::string path = hostPath(pattern);
        std::string folder = hostFolder(path), wanted = hostName(path);
        bool open = wanted.find_first_of("*?") != std::string::npos;
        std::vector<Name> names = open ? matchingNames(folder, systemText(wanted)) : std::vector{Name(wanted)};
        Held<Search> search(new Search(folder, std::move(names)));
        if (!wanted.empty() && search->next(*found)) {
            HANDLE handle = handle_table::insert(search.giveUp());
            return handle ? handle : INVALID_HANDLE_VALUE;
        }
        errno = ENOENT;
        hostCallFailed(path);
        return INVALID_HANDLE_VALUE;
    });
}

int32_t FindNextFileA(HANDLE handle, WIN32_FIND_DATAA* found) {
    return withinMemory(0, [&] {
        Held<Search> search = handle_table::findAs<Search>(handle);
        if (!search) return 0;
        if (search->next(*found)) return 1;
        return refuse(ERROR_NO_MORE_FILES);
    });
}

int32_t FindClose(HANDLE search) {
    return CloseHandle(search);
}
