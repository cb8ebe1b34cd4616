/*
 * Splits path names into views of the caller's text, looking for separators only forwards, because
 * a backslash byte may also be the second half of a double-byte character.
 */
#include "foundation/files/path_text.h"

#include <algorithm>

namespace {

bool hasDriveLetter(std::string_view path) {
    char letter = path.size() > 1 && path[1] == ':' ? static_cast<char>(path[0] | 0x20) : 0;
    return letter >= 'a' && letter <= 'z';
}

// From a place where a character begins.
size_t separatorFrom(std::string_view path, size_t at) {
    at = std::min(at, path.size());
    return at + paths::firstSeparator(path.substr(at));
}

}   // namespace

size_t paths::lastSeparator(std::string_view path) {
    size_t last = std::string_view::npos;
    // A separator is one byte, so a character begins right after it.
    for (size_t at = separatorFrom(path, 0); at < path.size(); at = separatorFrom(path, at + 1)) last = at;
    return last;
}

bool paths::endsInSeparator(std::string_view path) {
    return !path.empty() && lastSeparator(path) == path.size() - 1;
}

std::string_view paths::driveOf(std::string_view path) {
    if (hasDriveLetter(path)) return path.substr(0, 2);
    if (!path.starts_with(R"(\\)")) return {};
    // Ends before the separator that follows the share: `\\srv\pub\dir` gives `\\srv\pub`, and
    // `\\srv` is returned whole.
    return path.substr(0, separatorFrom(path, separatorFrom(path, 2) + 1));
}

std::string_view paths::directoryOf(std::string_view path) {
    size_t last = lastSeparator(path), drive = hasDriveLetter(path) ? 2 : 0;
    if (last == std::string_view::npos) return path.substr(0, drive);
    // A root keeps its separator: `C:\a` gives `C:\`, but `C:\d\a` gives `C:\d`.
    return path.substr(0, last == drive ? last + 1 : last);
}

std::string_view paths::nameOf(std::string_view path) {
    size_t last = lastSeparator(path);
    return path.substr(last != std::string_view::npos ? last + 1 : hasDriveLetter(path) ? 2 : 0);
}

std::string paths::joinPath(std::string_view directory, std::string_view name) {
    std::string path(directory);
    if (!path.empty() && !endsInSeparator(path)) path += '\\';
    return path += name;
}
