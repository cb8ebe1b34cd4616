// The system writes many names in small letters, whatever they are on the disk, and reading a large folder
// for each of them would be slow. So the names of a folder are kept while its time of change stays the same:
// as one text, "/One/Two/", and again in small letters, where each name has the same place.
//
// Two changes within one tick of the disk's clock look like one. A folder that has only just changed is
// therefore read again each time.

#include "platform/files/folder_names.h"

#include <sys/stat.h>

#include <ctime>
#include <map>

#include "platform/files/listing.h"
#include "platform/lock.h"
#include "platform/text.h"

namespace {

constexpr int64_t tick = 100'000'000;   // nanoseconds; longer than any disk's
constexpr size_t most_folders = 100;
constexpr size_t most_text = 1 << 20;

struct FolderNames {
    ino_t number;
    int64_t changed;   // nanoseconds since 1970
    std::string names, small;
};

CRITICAL_SECTION known_lock;

std::map<std::string, FolderNames>& known() {
    static auto& only = *new std::map<std::string, FolderNames>;
    return only;
}

int64_t nanoseconds(const timespec& time) {
    return time.tv_sec * 1'000'000'000LL + time.tv_nsec;
}

std::string inSmallLetters(std::string_view name) {
    std::string small(name);
    CharLowerA(small.data());
    return small;
}

FolderNames readNames(const std::string& folder, const struct stat& status) {
    FolderNames read = {status.st_ino, nanoseconds(status.st_ctim), "/", "/"};
    Listing listing(folder);
    while (const char* name = listing.next()) {
        read.names.append(name).append("/");
        read.small.append(inSmallLetters(name)).append("/");
    }
    return read;
}

bool maybeKept(const FolderNames& folder, const timespec& readAt) {
    return nanoseconds(readAt) - folder.changed > tick && folder.names.size() < most_text;
}

std::string find(const FolderNames& folder, std::string_view name) {
    std::string wanted = "/" + inSmallLetters(name) + "/", found;
    for (size_t at = 0; (at = folder.small.find(wanted, at)) != std::string::npos; ++at) {
        std::string candidate = folder.names.substr(at + 1, name.size());
        if (found.empty() || candidate < found) found = candidate;
    }
    return found;
}

}   // namespace

std::string nameIgnoringCase(const std::string& folder, std::string_view name) {
    struct stat status;
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    if (stat(folder.c_str(), &status) != 0) return {};

    Locked guard(known_lock);
    auto entry = known().find(folder);
    if (entry != known().end()) {
        const FolderNames& kept = entry->second;
        if (kept.number == status.st_ino && kept.changed == nanoseconds(status.st_ctim)) return find(kept, name);
        known().erase(entry);
    }
    FolderNames read = readNames(folder, status);
    std::string found = find(read, name);
    if (!maybeKept(read, now)) return found;
    if (known().size() == most_folders) known().clear();
    known().emplace(folder, std::move(read));
    return found;
}
