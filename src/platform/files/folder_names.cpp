// The system writes many names in lower case, whatever they are on the disk, and reading a large folder
// for each of them would be slow. So the names of a folder are kept while its time of change stays the same:
// each as the system would write it in lower case, with what it is on the disk.
//
// Two changes within one tick of the disk's clock look like one. A folder that has only just changed, as one does
// while files are made in it, is therefore searched on the disk each time.

#include "platform/files/folder_names.h"

#include <ctime>
#include <unordered_map>

#include "platform/file_name.h"
#include "platform/files/file_status.h"
#include "platform/files/listing.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/text.h"

using namespace platform;

namespace {

constexpr int64_t tick = 100'000'000;    // nanoseconds; longer than any disk's
constexpr size_t most_names = 100'000;   // of all folders that are kept

struct FolderNames {
    ino_t number = 0;
    int64_t changed = 0;                                  // nanoseconds since 1970
    std::unordered_map<std::string, std::string> names;   // in lower case
};

struct Known {
    std::unordered_map<std::string, FolderNames> folders;
    size_t names = 0;
};

CRITICAL_SECTION known_lock;   // guards what is known

Known& known() {
    return lasting<Known>();
}

bool hasJustChanged(const struct stat& folder) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return nanoseconds(now) - nanoseconds(folder.st_ctim) <= tick;
}

std::string inSmallLetters(std::string_view name) {
    std::string small(name);
    CharLowerA(small.data());
    return small;
}

std::string findOnDisk(const std::string& folder, std::string_view name) {
    std::string found;
    Listing listing(folder);
    while (const char* listed = listing.next())
        if (paths::sameName(listed, name) && (found.empty() || listed < found)) found = listed;
    return found;
}

const FolderNames& namesIn(const std::string& folder, const struct stat& status) {
    if (known().names > most_names) known() = {};
    FolderNames& kept = known().folders[folder];
    if (kept.number == status.st_ino && kept.changed == nanoseconds(status.st_ctim)) return kept;

    known().names -= kept.names.size();
    kept = {};
    Listing listing(folder);
    while (const char* listed = listing.next()) {
        auto [place, isNew] = kept.names.try_emplace(inSmallLetters(listed), listed);
        if (!isNew && listed < place->second) place->second = listed;
    }
    known().names += kept.names.size();
    kept.number = status.st_ino;   // these say that all names are there
    kept.changed = nanoseconds(status.st_ctim);
    return kept;
}

}   // namespace

std::string platform::nameIgnoringCase(const std::string& folder, std::string_view name) {
    struct stat status;
    if (stat(folder.c_str(), &status) != 0) return {};
    if (hasJustChanged(status)) return findOnDisk(folder, name);

    Locked guard(known_lock);
    const FolderNames& kept = namesIn(folder, status);
    auto found = kept.names.find(inSmallLetters(name));
    return found == kept.names.end() ? std::string() : found->second;
}
