// Paths relative to a directory, as library lists keep them.
//
// A path that begins at the root of this machine (`/data`) is taken in the system's form, so that it can be compared
// with one that names its drive. Only a drive and the directories below it are ever left by "..".

#include "foundation/files/relative_path.h"

#include <algorithm>

#include "foundation/text/multibyte.h"
#include "foundation/text/storage_text.h"
#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/path.h"
#include "platform/within_memory.h"

namespace {

std::string inSystemForm(std::string_view path) {
    if (path.starts_with('/')) return platform::systemPath(path);
    std::string text(path);
    for (char& character : text)
        if (character == '/') character = '\\';
    return text;
}

std::string lowered(std::string text) {
    text::lowerText(text.data());
    return text;
}

std::string withSeparator(std::string_view directory) {
    return paths::joinPath(directory, "");
}

// Goes one level up. False at the root, where the directory stays as it is. It ends in a separator before and after.
bool climb(std::string& directory) {
    if (directory.empty()) return false;
    std::string_view inner(directory.data(), directory.size() - 1);
    size_t last = paths::lastSeparator(inner);
    if (last == std::string_view::npos || last < paths::driveOf(directory).size()) return false;
    directory.resize(last + 1);
    return true;
}

std::string relativeName(std::string_view path, std::string_view base) {
    std::string given = inSystemForm(path), wanted = lowered(given), level = lowered(withSeparator(inSystemForm(base)));
    std::string steps;
    do {
        if (level != "\\" && wanted.starts_with(level)) return steps + given.substr(level.size());
        steps += "..\\";
    } while (climb(level));
    return std::string(path);
}

std::string absoluteName(std::string_view path, std::string_view base) {
    if (!paths::driveOf(path).empty() || path.starts_with('/')) return std::string(path);
    std::string directory = withSeparator(inSystemForm(base));
    if (path.starts_with('\\')) return std::string(paths::driveOf(directory)) + std::string(path);
    while (path.starts_with("..") && (path.size() == 2 || paths::isSeparator(path[2]))) {
        climb(directory);
        path.remove_prefix(path.size() == 2 ? 2 : 3);
    }
    return directory + std::string(path);
}

// Converts every path of a list.
template <class Convert>
char* convertList(std::string_view list, Convert convert) {
    std::string converted;
    for (size_t at = 0; at <= list.size();) {
        size_t end = std::min(list.find(';', at), list.size());
        if (at > 0) converted += ';';
        converted += convert(list.substr(at, end - at));
        at = end + 1;
    }
    return kzstg_strdup_malloc(converted.c_str());
}

bool isDirectory(const std::string& path) {
    uint32_t attributes = GetFileAttributesA(path.c_str());
    return attributes != 0xFFFFFFFF && (attributes & FILE_ATTRIBUTE_DIRECTORY);
}

}   // namespace

char* KZ_GetPath(const char* path) {
    return withinMemory<char*>(nullptr, [&]() -> char* {
        return kzstg_strdup_malloc(std::string(path, paths::lastSeparator(path) + 1).c_str());
    });
}

char* KZ_GetRelativeName(const char* path, const char* base) {
    return withinMemory<char*>(nullptr, [&]() -> char* {
        return convertList(path, [base](std::string_view each) { return relativeName(each, base); });
    });
}

char* KZ_GetAbsoluteName(const char* path, const char* base) {
    return withinMemory<char*>(nullptr, [&]() -> char* {
        return convertList(path, [base](std::string_view each) { return absoluteName(each, base); });
    });
}

int32_t KZ_BuildRelativeDirectory(const char* relative, const char* base) {
    return withinMemory<int32_t>(0, [&]() -> int32_t {
        std::string directory = base;
        for (std::string_view rest = relative; !rest.empty();) {
            std::string_view name = rest.substr(0, paths::firstSeparator(rest));
            rest.remove_prefix(std::min(name.size() + 1, rest.size()));
            if (name.empty()) continue;
            directory = paths::joinPath(directory, name);
            // Another program may make it at the same time.
            if (!isDirectory(directory) && !CreateDirectoryA(directory.c_str()) && !isDirectory(directory)) return 0;
        }
        return 1;
    });
}
