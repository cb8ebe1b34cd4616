// File names: their parts, their long form, and path records.
//
// A path record keeps its full path and the last component of it; the extension is a copy of what stands after
// that one's last point. Whatever changes the full path takes the file name from it anew.

#include "foundation/files/ospath.h"

#include <cstring>

#include "foundation/files/osfile.h"
#include "foundation/text/multibyte.h"
#include "foundation/text/storage_text.h"
#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/hand_out.h"
#include "platform/within_memory.h"

namespace {

int32_t handOutFitting(std::string_view text, char* buffer, int32_t size) {
    // All or nothing: the NUL needs a byte too, so a size of 4 takes "abc" but gives -1 for
    // "abcd", and the buffer is then left untouched.
    if (size <= 0 || text.size() >= static_cast<uint32_t>(size)) return -1;
    return static_cast<int32_t>(platform::handOut(text, buffer, static_cast<uint32_t>(size)));
}

// The point is part of the result. It may stand in a directory: `C:\a.b\c` gives `.b\c`, which
// equals no extension.
std::string_view endFromLastPoint(const char* path) {
    const char* point = std::strrchr(path, '.');
    return point ? point : "";
}

// The name as the directory has it. Patterns, "." and ".." are returned as they are.
std::string longNameOf(const std::string& path, std::string_view name) {
    // A search would match a pattern with some file and put that file's name in its place.
    if (name.empty() || name == "." || name == ".." || name.find_first_of("*?") != std::string_view::npos)
        return std::string(name);
    WIN32_FIND_DATAA found;
    HANDLE search = FindFirstFileA(path.c_str(), &found);
    // A name that is not found stays as given, so a path to a file that does not exist yet still
    // gets through.
    if (search == INVALID_HANDLE_VALUE) return std::string(name);
    FindClose(search);
    return found.fileName;
}

// ---- path records. Their lengths count characters

constexpr int32_t longest_name = 254, longest_extension = 3;

template <size_t size>
void setText(char (&field)[size], std::string_view text) {
    platform::handOutCut(text, field, size);
}

void setFileName(OS_PATH& record) {
    const std::string_view name = paths::lastName(record.fullPath);
    // The limit counts characters but `substr` counts bytes, so the first 254 characters are
    // turned into a byte count, which is larger when some take two bytes.
    setText(record.fileName, name.substr(0, static_cast<size_t>(fmbsnbcnt(name.data(), longest_name))));
}

bool setFullPath(OS_PATH& record, const char* path) {
    // Checked before anything is written: on false the record keeps its old path and file name.
    if (platform::widenText(nullptr, path, 0) >= path_size) return false;
    std::strcpy(record.fullPath, path);
    setFileName(record);
    return true;
}

// Relies on the extension being what the full path ends in, with a point before it: `C:\a.txt`
// with "txt" loses 4 bytes and gives `C:\a`. The result is a view into the record, good only until
// its path changes.
std::string_view withoutExtension(const OS_PATH& record) {
    std::string_view path = record.fullPath;
    if (*record.extension) path.remove_suffix(std::strlen(record.extension) + 1);
    return path;
}

void setExtension(OS_PATH& record) {
    const char* point = std::strrchr(record.fileName, '.');
    // A longer extension is not stored and so counts as part of the name: for `page.html` nothing
    // is cut off later, and adding "txt" gives `page.html.txt`.
    if (point && fmbslen(point + 1) <= longest_extension) setText(record.extension, point + 1);
}

}   // namespace

int32_t osFileGetDirectory(const char* path, char* buffer, int32_t size) {
    return handOutFitting(paths::directoryOf(path), buffer, size);
}

int32_t osFileGetFileName(const char* path, char* buffer, int32_t size) {
    return handOutFitting(paths::lastName(path), buffer, size);
}

int32_t osFileMakePath(const char* directory, const char* name, char* buffer, int32_t size) {
    return withinMemory<int32_t>(
        -1, [&]() -> int32_t { return handOutFitting(paths::joinPath(directory, name), buffer, size); });
}

// Works from left to right, looking each name up below the long form of those before it. The
// buffer is written only at the end.
int32_t osFileGetLongName(const char* path, char* buffer, int32_t size) {
    return withinMemory<int32_t>(-1, [&]() -> int32_t {
        std::string_view rest = path;
        // From here on, what is converted and what is left are together shorter than `size`, and
        // each round keeps it so.
        if (size <= 0 || rest.size() >= static_cast<uint32_t>(size)) return -1;
        std::string full(paths::driveOf(rest));
        // The drive or share is copied as it is, being no entry of a directory.
        rest.remove_prefix(full.size());
        while (!rest.empty()) {
            std::string_view name = rest.substr(0, paths::firstSeparator(rest));
            rest.remove_prefix(name.size());
            std::string longName = longNameOf(full + std::string(name), name);
            // The long name is taken only if the rest still fits behind it. `C:\PROGRA~1\a.txt`
            // with "Program Files" needs 3 + 13 + 6 = 22 characters: a size of 23 takes it, while
            // a size of 20 keeps the short name.
            full += full.size() + longName.size() + rest.size() < static_cast<uint32_t>(size) ? longName : name;
            if (rest.empty()) break;
            full += rest[0];
            rest.remove_prefix(1);
        }
        return handOutFitting(full, buffer, size);
    });
}

int32_t osIsApplication(const char* path) {
    return endFromLastPoint(path) == ".exe";
}

int32_t osIsApplicationOrLibrary(const char* path) {
    std::string_view end = endFromLastPoint(path);
    return end == ".exe" || end == ".dll" || end == ".ocx";
}

// The selection is a path, or a directory and the names in it, each with a NUL at its end. All files or none.
SH_LIST* osMakeFileList(STG_CONTEXT* context, STG_POOL* pool, const char* selection) {
    SH_LIST* files = shlist_new(context, pool);
    // An empty selection gives an empty list, whereas null means failure.
    if (!files || !*selection) return files;
    const auto add = [&](const char* path) {
        char* copy = kzstg_strdup(context, path, pool);
        return copy && shlist_insert(files, copy);
    };
    const bool isComplete = withinMemory(false, [&] {
        // The byte after the first NUL is read as well, so even a single path needs a second NUL
        // behind it. Another name there makes the first text the directory of all that follow.
        const char* name = selection + std::strlen(selection) + 1;
        if (!*name) return add(selection);
        for (; *name; name += std::strlen(name) + 1)
            if (!add(paths::joinPath(selection, name).c_str())) return false;
        return true;
    });
    if (isComplete) return files;
    shlist_deleteFree(files);
    return nullptr;
}

// ---- path records ------------------------------------------------------------------------------------

OS_PATH* osPathCreate(STG_CONTEXT* context, STG_POOL* pool, const char* path) {
    auto* record = newRecord<OS_PATH>(context, pool);
    if (!record) return nullptr;
    record->context = context;
    record->pool = pool;
    record->separator = '\\';
    if (!path || !*path) return record;
    OS_OPEN found;
    bool exists = osOpenFile(path, &found, os_exist) != INVALID_HANDLE_VALUE;
    // A file that exists is recorded by the full path found, any other by the path as given.
    record->valid = setFullPath(*record, exists ? found.path : path);
    if (record->valid) setExtension(*record);
    return record;
}

int32_t osPathAddExtension(OS_PATH* path, const char* extension) {
    return withinMemory<int32_t>(0, [&]() -> int32_t {
        if (!path || !path->valid || !extension || fmbslen(extension) > longest_extension) return 0;
        // The old extension must still be in the record here, since its length tells what to cut:
        // `C:\a.txt` with "bak" becomes `C:\a.bak`. A result that is too long leaves the record
        // unchanged.
        if (!setFullPath(*path, (std::string(withoutExtension(*path)) + "." + extension).c_str())) return 0;
        setText(path->extension, extension);
        return 1;
    });
}

int32_t osPathRemExtension(OS_PATH* path) {
    if (!path || !path->valid) return 0;
    // Cut before the extension is cleared, for the same reason. The path only gets shorter, so no
    // length check is needed.
    path->fullPath[withoutExtension(*path).size()] = 0;
    setFileName(*path);
    *path->extension = 0;
    return 1;
}

// The block still belongs to the record and goes with the next `osPathSetAttrs` or
// `osPathDestroy`.
void* osPathGetAttrs(OS_PATH* path) {
    return path ? path->attributes : nullptr;
}

uint32_t osPathGetAttrSize(OS_PATH* path) {
    return path && path->attributes ? kzstg_sz(path->context, path->attributes) : 0;
}

int32_t osPathSetAttrs(OS_PATH* path, const void* data, uint32_t length) {
    if (!path || !data) return 0;
    void* copy = kzstg_alc(path->context, length, path->pool);
    // Without memory for the copy, the old attributes stay.
    if (!copy) return 0;
    std::memcpy(copy, data, length);   // before the old block goes: the data may be in it
    kzstg_fee(path->context, path->attributes);
    path->attributes = copy;
    return 1;
}

int32_t osPathResolve(OS_PATH*) {
    return 0;
}

void osPathDestroy(OS_PATH* path) {
    if (!path) return;
    // The attributes go first, because the record holds the pointer to them.
    kzstg_fee(path->context, path->attributes);
    kzstg_fee(path->context, path);
}
