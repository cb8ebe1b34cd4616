// Making, deleting and describing whole libraries.

#include "objmgr/library/entries.h"
#include "objmgr/library/new_library.h"
#include "objmgr/library/open.h"
#include "platform/file_name.h"

#include <exception>

using namespace library;

namespace {

struct KnownExtension {
    std::string_view text;
    uint16_t type;
};
constexpr KnownExtension extensions[] = {{".kzl", type_development}, {".kzd", type_deployed}, {".tmp", type_temporary}};

// The result includes the dot and points into `path`, which must outlive it. Only the last name is
// searched: "tools.old.kzl" gives ".kzl", and a dot in a directory's name doesn't count.
std::string_view extensionOf(std::string_view path) {
    const std::string_view name = paths::lastName(path);
    const size_t dot = name.rfind('.');
    return dot == std::string_view::npos ? std::string_view() : name.substr(dot);
}

// type_unknown for any other one.
uint16_t typeByExtension(std::string_view extension) {
    for (const KnownExtension& known : extensions)
        if (paths::sameName(known.text, extension)) return known.type;
    return type_unknown;
}

// It gets its name when it is complete, so nobody ever finds half a library.
int32_t writeNewLibrary(const std::string& path, uint16_t type, const char* comment) {
    if (GetFileAttributesA(path.c_str()) != 0xFFFFFFFF) return lmi_exists;
    const std::string unfinished = path + ".new";
    // An unfinished file left from an earlier attempt is overwritten. With no sharing, nobody else
    // can open it while it is being written.
    HANDLE file = CreateFileA(unfinished.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS);
    if (file == INVALID_HANDLE_VALUE) return lmi_file_error;
    const NewLibrary library = newLibrary(type, comment);
    uint32_t written;
    // The flush comes before the renaming, so the final name isn't given to a file whose contents
    // have yet to reach the disk.
    const bool isWritten = WriteFileAt(file, 0, &library, sizeof library, &written) && FlushFileBuffers(file);
    CloseHandle(file);
    // MoveFileA doesn't replace an existing file. If someone has taken the name since the check at
    // the top, the move fails, and the next lines tell that case from a failed write.
    if (isWritten && MoveFileA(unfinished.c_str(), path.c_str())) return 0;
    const bool wasTaken = isWritten && GetFileAttributesA(path.c_str()) != 0xFFFFFFFF;
    DeleteFileA(unfinished.c_str());
    return wasTaken ? lmi_exists : lmi_not_written;
}

}   // namespace

int32_t LMI_CreateLibrary(STG_CONTEXT* context, const char* name, const char* comment) try {
    if (isEmpty(name)) return lmi_bad_name;
    if (!context) return lmi_no_context;
    std::string path = libraryPath(name, true);
    if (paths::lastName(path).empty()) return lmi_bad_name;
    // "tools" becomes "tools.kzl", while an extension outside the table is refused below instead
    // of being replaced.
    if (extensionOf(path).empty()) path += ".kzl";
    const uint16_t type = typeByExtension(extensionOf(path));
    if (type == type_unknown) return lmi_bad_name;
    const int32_t result = writeNewLibrary(path, type, comment);
    if (result == 0 && type == type_temporary) noteOwnTemporary(path);
    return result;
} catch (const std::exception&) {
    return lmi_file_error;
}

int32_t LMI_DeleteLibrary(STG_CONTEXT* context, const char* name) try {
    if (isEmpty(name)) return lmi_bad_name;
    if (!context) return lmi_no_context;
    const std::string path = libraryPath(name, true);
    // Only what opens as a library is deleted. The temporary handle is gone at the end of this
    // condition, before DeleteFileA runs.
    if (!OpenLibrary(context, path.c_str(), lmi_read)) return lmi_file_error;
    return DeleteFileA(path.c_str()) ? 0 : lmi_file_error;
} catch (const std::exception&) {
    return lmi_file_error;
}

int32_t LMI_GetLibraryType(STG_CONTEXT* context, const char* name) {
    const OpenLibrary library(context, name, lmi_read);
    if (!library) return lmi_type_unknown;
    // The header decides if its two type bits say anything; a stored 5 counts as 1, development.
    // Otherwise the extension does: one that isn't in the table means deployed, and none at all
    // means unknown.
    if (uint16_t type = library->header.type & type_bits) return type;
    const std::string_view extension = extensionOf(library->path);
    const uint16_t type = typeByExtension(extension);
    return type != type_unknown ? type : extension.empty() ? lmi_type_unknown : lmi_type_deployed;
}

int32_t LMI_LibraryInformation(LMI_LIBRARY* library, LMI_LIBRARY_INFO* out) {
    if (!library) return lmi_no_library;
    if (!out) return lmi_no_record;
    return guarded(*library, [&] {
        // Must come before the fields are read, since it reads the header again if the file has
        // changed, and must live until they are copied.
        const LookUp look(*library);
        const LibraryHeader& header = library->header;
        library->shownRegistryLength = header.registryLength;
        *out = {header.registryLength, header.created, header.comment};
        return 0;
    });
}

int32_t LMI_ModifyLibrary(LMI_LIBRARY* library, const LMI_LIBRARY_INFO* changed) {
    if (!library) return lmi_no_library;
    if (!changed) return lmi_no_record;
    if (library->mode != lmi_write) return lmi_not_writing;
    if (library->state != LMI_LIBRARY::State::idle) return lmi_entry_open;
    if (!changed->comment) return 0;
    return guarded(*library, [&] {
        // The change is made to a copy, so `header` stays valid if the commit throws; guarded then
        // has forget drop the copy. While changes are being gathered, `header` already contains
        // those of earlier operations, so starting from it loses none.
        library->newHeader = library->header;
        setComment(*library->newHeader, changed->comment);
        library->commit();
        return 0;
    });
}
