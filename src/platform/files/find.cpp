// Searches for files: the names that match are gathered when the search begins and handed out in order.
// What has gone since then is left out.

#include <algorithm>
#include <cerrno>
#include <string>
#include <vector>

#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/files/file_status.h"
#include "platform/files/host_error.h"
#include "platform/files/listing.h"
#include "platform/handle_table.h"
#include "platform/path.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

// Keeps the names of one search between calls: `FindFirstFileA` fills it and puts it in the handle
// table, where `FindNextFileA` finds it again.
class Search : public Object {
public:
    Search(std::string folder, std::vector<std::string> names) : folder_(std::move(folder)), names_(std::move(names)) {}

    bool next(WIN32_FIND_DATAA& found) {
        // The place moves on before the name is described, so one that can't be described is
        // passed over for good.
        while (next_ < names_.size())
            if (describe(names_[next_++], found)) return true;
        return false;
    }

private:
    bool describe(const std::string& name, WIN32_FIND_DATAA& found) const {
        struct stat status;
        std::string path = folder_ + name;
        // `stat` fails for a symbolic link whose target is gone, but the link is still in the
        // folder; `lstat` then describes the link itself.
        if (stat(path.c_str(), &status) != 0 && lstat(path.c_str(), &status) != 0) return false;
        found = {};
        found.attributes = attributesOf(status, name);
        found.modified = static_cast<uint32_t>(status.st_mtim.tv_sec);
        // The field has 32 bits: a file of 5 GB is reported as 0xFFFFFFFF bytes rather than with
        // its upper bits lost.
        found.size = static_cast<uint32_t>(std::min<off_t>(status.st_size, 0xFFFFFFFF));
        // `copy` adds no closing zero. The last byte, cleared above, is left alone and ends even a
        // name that had to be cut.
        name.copy(found.fileName, sizeof found.fileName - 1);
        return true;
    }

    std::string folder_;   // ends in a slash
    std::vector<std::string> names_;
    size_t next_ = 0;
};

bool isDots(const std::string& name) {
    return name == "." || name == "..";
}

// The folder itself and the one above it come first; the root has neither.
std::vector<std::string> matchingNames(const std::string& folder, std::string_view pattern) {
    std::vector<std::string> names;
    Listing listing(folder);
    while (const char* listed = listing.next())
        if (paths::matchesPattern(listed, pattern) && (folder != "/" || !isDots(listed))) names.emplace_back(listed);
    std::ranges::sort(names, [](const std::string& a, const std::string& b) {
        // Between the two dot names `nameBefore` decides, and `.` comes first because `..` begins
        // with it.
        return isDots(a) != isDots(b) ? isDots(a) : paths::nameBefore(a, b);
    });
    return names;
}

}   // namespace

HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found) {
    return withinMemory(INVALID_HANDLE_VALUE, [&] {
        std::string path = hostPath(pattern);
        std::string folder = hostFolder(path), wanted = hostName(path);
        bool open = wanted.find_first_of("*?") != std::string::npos;
        // A name without wildcards needs no listing; whether it exists shows when `next` describes
        // it.
        std::vector<std::string> names = open ? matchingNames(folder, wanted) : std::vector{wanted};
        Held<Search> search(new Search(folder, std::move(names)));
        // An empty name would make `describe` look at the folder itself and report it as a file
        // found.
        if (!wanted.empty() && search->next(*found)) {
            HANDLE handle = handle_table::insert(search.giveUp());
            return handle ? handle : INVALID_HANDLE_VALUE;
        }
        // A search without a match need not have set `errno`. With ENOENT in place,
        // `hostCallFailed` can tell a missing folder from a missing file.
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
        // This error marks the end of the names, which the returned 0 alone would not tell from an
        // unknown handle.
        return refuse(ERROR_NO_MORE_FILES);
    });
}

int32_t FindClose(HANDLE search) {
    return CloseHandle(search);
}
