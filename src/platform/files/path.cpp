// A path is taken apart into a drive and the names below it, and put together again in either form.
//
// "." and ".." are worked out on the text, as the system expects it, and never lead above the drive's
// root. The current directory is the host's own; the drive it is on is the mapped one that holds it, so
// `\x` and `D:x` mean what they say. Drives are read from the environment when the first path is seen.

#include "platform/path.h"

#include <sys/auxv.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <climits>
#include <cstdlib>
#include <memory>
#include <optional>
#include <vector>

#include "platform/environment.h"
#include "platform/file_name.h"
#include "platform/files/folder_names.h"
#include "platform/files/host_error.h"
#include "platform/hand_out.h"
#include "platform/host_path.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/module.h"
#include "platform/testing.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

constexpr std::string_view null_device = R"(\\.\nul)";

// Text that the host allocated.
using HostText = std::unique_ptr<char, decltype(&std::free)>;

struct Place {
    std::string drive;      // `C:`, or `\\server\share`
    std::string names;      // the host's, below the drive's root, with `/` between them and none at the ends
    bool openEnd = false;   // the path ended in a separator
};

bool isLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Adds the names in a path to those of its folder. Tells whether the path ended in a separator.
bool follow(std::string& names, std::string_view path) {
    bool openEnd = false;
    while (!path.empty()) {
        size_t end = paths::firstSeparator(path);
        std::string_view name = path.substr(0, end);
        openEnd = end < path.size();
        path.remove_prefix(openEnd ? end + 1 : end);
        if (name.empty() || name == ".") continue;
        if (name == "..") {
            size_t last = names.rfind('/');
            names.resize(last == std::string::npos ? 0 : last);
            continue;
        }
        if (!names.empty()) names += '/';
        names += name;
    }
    return openEnd;
}

// ---- drives ----------------------------------------------------------------------------------------

// Empty for a program with more rights than its user.
std::string environmentText(const char* name) {
    if (getauxval(AT_SECURE)) return {};
    std::string text(GetEnvironmentVariableA(name, nullptr, 0), '\0');
    text.resize(GetEnvironmentVariableA(name, text.data(), static_cast<uint32_t>(text.size())));
    return text;
}

// The folder of each drive, as names below `/`. Drive C is `/` itself.
class Drives {
public:
    Drives() {
        const std::string variable = "VELMORANDINE_DRIVE_";
        for (char letter = 'A'; hasVariableLike(variable.c_str()) && letter <= 'Z'; ++letter) {
            std::string folder = environmentText((variable + letter).c_str());
            if (!folder.empty()) set(letter, folder);
        }
        of('C') = "";
    }

    std::optional<std::string>& of(char letter) { return folders_[static_cast<size_t>((letter | 0x20) - 'a')]; }

    // Without its symbolic links, as the host reports the current directory.
    void set(char letter, const std::string& folder) {
        HostText real(realpath(folder.c_str(), nullptr), std::free);
        std::string names;
        follow(names, real ? real.get() : folder);
        of(letter) = names;
    }

private:
    std::array<std::optional<std::string>, 26> folders_;
};

CRITICAL_SECTION drives_lock;

Drives& drives() {
    return lasting<Drives>();
}

std::optional<std::string> folderOf(const std::string& drive) {
    if (!isLetter(drive[0])) return std::nullopt;   // a server
    Locked guard(drives_lock);
    return drives().of(drive[0]);
}

// The innermost drive that holds a path of the host.
Place placeOnHost(std::string_view path) {
    Place place;
    place.openEnd = follow(place.names, path);
    place.drive = "C:";
    size_t depth = 0;
    Locked guard(drives_lock);
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        const std::optional<std::string>& folder = drives().of(letter);
        if (!folder || folder->size() <= depth || !(place.names + "/").starts_with(*folder + "/")) continue;
        place.drive[0] = letter;
        depth = folder->size();
    }
    if (depth > 0) place.names.erase(0, depth + 1);
    return place;
}

// Where the current directory was. Nothing is found there any more, and nothing is made in another folder instead.
std::string deletedFolder() {
    constexpr std::string_view mark = " (deleted)";
    char path[PATH_MAX];
    ssize_t length = readlink("/proc/self/cwd", path, sizeof path);
    std::string_view folder(path, length > 0 ? static_cast<size_t>(length) : 0);
    if (folder.ends_with(mark)) folder.remove_suffix(mark.size());
    return std::string(folder);
}

Place currentPlace() {
    HostText folder(getcwd(nullptr, 0), std::free);
    return placeOnHost(folder ? folder.get() : deletedFolder());
}

// ---- from and to text ------------------------------------------------------------------------------

Place placeOf(std::string_view path) {
    if (paths::sameName(path, "nul") || paths::sameName(path, null_device)) return {std::string(null_device), ""};
    if (path.starts_with('/')) return placeOnHost(path);
    Place place;
    if (path.starts_with(R"(\\)")) {
        size_t server = 2 + paths::firstSeparator(path.substr(2));
        size_t share = server == path.size() ? server : server + 1 + paths::firstSeparator(path.substr(server + 1));
        place.drive = path.substr(0, share);
        path.remove_prefix(share);
    } else if (path.size() >= 2 && isLetter(path[0]) && path[1] == ':') {
        place.drive = path.substr(0, 2);
        path.remove_prefix(2);
        if (path.empty() || !paths::isSeparator(path[0])) {
            Place current = currentPlace();
            if (paths::sameName(current.drive, place.drive)) place.names = current.names;
        }
    } else {
        place = currentPlace();
        if (path.starts_with('\\')) place.names.clear();
    }
    place.openEnd = follow(place.names, path);
    return place;
}

// Takes the first of the host's names off, with the slash after it.
std::string_view takeName(std::string_view& names) {
    std::string_view name = names.substr(0, names.find('/'));
    names.remove_prefix(std::min(name.size() + 1, names.size()));
    return name;
}

std::string inSystemForm(const Place& place) {
    std::string text = place.drive;
    if (!place.names.empty() || place.drive.size() == 2) text += '\\';
    for (std::string_view names = place.names; !names.empty();) {
        std::string_view name = takeName(names);
        text += name;
        if (!names.empty() || place.openEnd) text += '\\';
    }
    return text;
}

// ---- looking at the disk ---------------------------------------------------------------------------

bool exists(const std::string& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

std::string pathIgnoringCase(std::string folder, std::string_view names) {
    while (!names.empty()) {
        std::string_view before = names, name = takeName(names);
        std::string next = folder + std::string(name);
        if (!exists(next)) {
            std::string found = nameIgnoringCase(folder, name);
            if (found.empty()) return folder + std::string(before);
            next = folder + found;
        }
        folder = names.empty() ? next : next + '/';
    }
    return folder;
}

// ---- searching -------------------------------------------------------------------------------------

// A list of folders is parted by ";" as the system writes it, or by ":" as the host does.
std::vector<std::string> foldersIn(std::string_view list) {
    std::vector<std::string> folders;
    while (!list.empty()) {
        size_t from = list.size() >= 3 && isLetter(list[0]) && list[1] == ':' && paths::isSeparator(list[2]) ? 2 : 0;
        size_t end = std::min(list.find_first_of(";:", from), list.size());
        if (end > 0) folders.emplace_back(list.substr(0, end));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return folders;
}

// Along the programs' search path lie hundreds of commands, whose names are common words. So it counts only for names
// with an extension, which the host's commands don't have.
std::vector<std::string> searchFolders(std::string_view name) {
    std::vector<std::string> folders{".", programFolder(), libraryFolder()};
    if (paths::lastName(name).find('.') == std::string_view::npos) return folders;
    for (std::string& folder : foldersIn(environmentText("PATH"))) folders.push_back(std::move(folder));
    return folders;
}

bool isFullPath(std::string_view path) {
    return !path.empty() && (paths::isSeparator(path[0]) || (path.size() > 1 && isLetter(path[0]) && path[1] == ':'));
}

}   // namespace

std::string platform::hostPath(std::string_view path) {
    if (path.empty()) return {};
    Place place = placeOf(path);
    if (place.drive == null_device) return "/dev/null";
    std::optional<std::string> folder = folderOf(place.drive);
    if (!folder) return {};
    std::string root = folder->empty() ? "/" : "/" + *folder + "/";
    std::string exact = root + place.names;
    return exists(exact) ? exact : pathIgnoringCase(root, place.names);
}

std::string platform::systemPath(std::string_view path) {
    return inSystemForm(placeOf(path));
}

uint32_t GetHostPathA(const char* path, uint32_t size, char* buffer) {
    return withinMemory(0u, [&] { return platform::handOut(platform::hostPath(path), buffer, size); });
}

uint32_t GetFullPathNameA(const char* path, uint32_t size, char* buffer, char** fileName) {
    return withinMemory(0u, [&]() -> uint32_t {
        if (!*path) return refuse(ERROR_INVALID_NAME);
        Place place = placeOf(path);
        std::string full = inSystemForm(place);
        uint32_t length = handOut(full, buffer, size);
        if (fileName && length < size) {
            const std::string name = hostName(place.names);
            *fileName = place.openEnd || name.empty() ? nullptr : buffer + length - name.size();
        }
        return length;
    });
}

uint32_t SearchPathA(const char* path, const char* name, const char* extension, uint32_t size, char* buffer,
                     char** fileName) {
    return withinMemory(0u, [&]() -> uint32_t {
        std::string wanted = extension ? paths::withExtension(name, extension) : name;
        std::vector<std::string> folders;
        if (isFullPath(wanted))
            folders = {""};
        else
            folders = path ? foldersIn(path) : searchFolders(wanted);
        for (const std::string& folder : folders) {
            std::string candidate = folder.empty() ? wanted : folder + "/" + wanted;
            if (!wanted.empty() && exists(hostPath(candidate)))
                return GetFullPathNameA(candidate.c_str(), size, buffer, fileName);
        }
        return refuse(ERROR_FILE_NOT_FOUND);
    });
}

uint32_t GetCurrentDirectoryA(uint32_t size, char* buffer) {
    return withinMemory(0u, [&] { return handOut(inSystemForm(currentPlace()), buffer, size); });
}

int32_t SetCurrentDirectoryA(const char* path) {
    return withinMemory(0, [&] {
        std::string folder = hostPath(path);
        return chdir(folder.c_str()) == 0 ? 1 : hostCallFailed(folder);
    });
}

uint32_t GetTempPathA(uint32_t size, char* buffer) {
    return withinMemory(0u, [&] {
        std::string folder = environmentText("TMPDIR");
        return handOut(systemPath((folder.empty() ? "/tmp" : folder) + "/"), buffer, size);
    });
}

uint32_t GetLogicalDrives() {
    return withinMemory(0u, [&] {
        Locked guard(drives_lock);
        uint32_t bits = 0;
        for (char letter = 'A'; letter <= 'Z'; ++letter)
            if (drives().of(letter)) bits |= 1u << (letter - 'A');
        return bits;
    });
}

void testing_platform::setDrive(char letter, const std::string& folder) {
    if ((letter | 0x20) == 'c') return;
    Locked guard(drives_lock);
    if (folder.empty())
        drives().of(letter).reset();
    else
        drives().set(letter, folder);
}
