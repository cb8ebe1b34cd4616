// Executables that carry their libraries.
//
// An application's entries are gathered in a temporary library beside the executable. At the end they are copied into a
// library after the executable's own code. This happens in a copy of the executable, which takes its place when it is
// complete.

#include "foundation/text/storage_text.h"
#include "objmgr/build_parameters.h"
#include "objmgr/library/entries.h"
#include "objmgr/library/new_library.h"
#include "objmgr/library/open.h"
#include "platform/file_name.h"
#include "platform/module.h"
#include "platform/resources.h"

#include <exception>

using namespace library;

namespace {

constexpr uint32_t other_stub = 306;

// ---- beginning

bool writeStub(const std::string& path, int32_t selector) {
    const std::span<const std::byte> stub = platform::findResource(stub_type, selector ? other_stub : usual_stub);
    if (stub.empty()) return false;
    HANDLE file = CreateFileA(path.c_str(), GENERIC_WRITE, 0, CREATE_NEW);
    if (file == INVALID_HANDLE_VALUE) return false;
    uint32_t written;
    const bool isWritten = WriteFile(file, stub.data(), static_cast<uint32_t>(stub.size()), &written);
    CloseHandle(file);
    if (isWritten && platform::allowToRun(path.c_str())) return true;
    DeleteFileA(path.c_str());
    return false;
}

// The compiler library puts the application's icons and texts into the executable.
bool addResources(STG_CONTEXT* context, const std::string& path, const KZ_BUILD_PARAMETERS& build) {
    using AddResources = int32_t (*)(STG_CONTEXT*, const char*, const char*, int32_t, const KZ_BUILD_PARAMETERS*);
    HMODULE compiler = LoadLibraryA("rodod80.dll");
    if (!compiler) return false;
    auto add = reinterpret_cast<AddResources>(GetProcAddress(compiler, "cm_addResourcesToExe"));
    const bool added = add && add(context, path.c_str(), build.source, build.stubSelector, &build);
    FreeLibrary(compiler);
    return added;
}

std::string temporaryLibraryFor(const std::string& executable) {
    const size_t name = executable.size() - paths::lastName(executable).size(), dot = executable.rfind('.');
    return (dot == std::string::npos || dot < name ? executable : executable.substr(0, dot)) + ".tmp";
}

LMI_LIBRARY* openTemporaryLibrary(STG_CONTEXT* context, const std::string& path) {
    LMI_DeleteLibrary(context, path.c_str());
    if (LMI_CreateLibrary(context, path.c_str(), "KZD For PCODE exe Generation") < 0) return nullptr;
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read_write, 0);
    if (library) library->store.keepOffDisk();   // nobody needs it after a crash
    return library;
}

// ---- ending

bool mayWriteTo(const char* path) {
    HANDLE file = CreateFileA(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, OPEN_EXISTING);
    if (file == INVALID_HANDLE_VALUE) return false;
    CloseHandle(file);
    return true;
}

// An empty library after the file's bytes, and the trailer that tells where it begins.
bool appendEmptyLibrary(const std::string& path) {
    HANDLE file = CreateFileA(path.c_str(), GENERIC_READ | GENERIC_WRITE, 0, OPEN_EXISTING);
    if (file == INVALID_HANDLE_VALUE) return false;
    const uint32_t size = GetFileSize(file);
    bool isWritten = size < last_address - 2 * sizeof(NewLibrary);
    if (isWritten) {
        Trailer trailer = {};
        setMagic(trailer, trailer_magic);
        trailer.start = (size + block_size - 1) / block_size * block_size;
        const NewLibrary library = newLibrary(type_deployed, "");
        uint32_t written;
        isWritten = WriteFileAt(file, trailer.start, &library, sizeof library, &written) &&
                    WriteFileAt(file, trailer.start + sizeof library, &trailer, sizeof trailer, &written);
    }
    CloseHandle(file);
    return isWritten;
}

// All in one commit. Returns the code of the last entry that could not be copied, or 0.
int32_t copyAll(LMI_LIBRARY& source, LMI_LIBRARY& target) {
    int32_t result = LMI_BeginChanges(&target);
    if (result < 0) return result;
    SH_LIST* names = shlist_new(source.context, nullptr);
    result = LMI_ListEntries(&source, ".*", LMI_AppendExecutableList, names);
    for (char* name : itemsOf<char>(names)) {
        const int32_t copied = copyEntry(source, target, name);
        if (copied < 0) result = copied;
    }
    shlist_deleteFree(names);
    const int32_t kept = LMI_EndChanges(&target, 1);
    return result < 0 ? result : kept;
}

// False when the executable cannot take a library at all.
bool appendTo(STG_CONTEXT* context, const std::string& executable, LMI_LIBRARY& library, int32_t& result) {
    if (!appendEmptyLibrary(executable)) return false;
    const OpenLibrary target(context, executable.c_str(), lmi_read_write);
    if (!target) return false;
    target->store.keepOffDisk();   // until it is complete
    result = copyAll(library, *target);
    return true;
}

}   // namespace

LMI_LIBRARY* LMI_CreateExecutable(STG_CONTEXT* context, const KZ_BUILD_PARAMETERS* build, int32_t bufferSize) try {
    if (!context || !build || isEmpty(build->target) || (bufferSize > 0 && bufferSize < 512)) return nullptr;
    const std::string executable = libraryPath(build->target, true);
    if (executable.empty() || !writeStub(executable, build->stubSelector)) return nullptr;
    LMI_LIBRARY* library = nullptr;
    if (addResources(context, executable, *build))
        library = openTemporaryLibrary(context, temporaryLibraryFor(executable));
    if (library)
        library->executable = executable;
    else
        DeleteFileA(executable.c_str());
    return library;
} catch (const std::exception&) {
    return nullptr;
}

int32_t LMI_CloseExecutable(LMI_LIBRARY* library) try {
    if (!library) return lmi_no_library;
    STG_CONTEXT* context = library->context;
    const std::string executable = library->executable, temporary = library->path;
    int32_t result = LMI_CloseLibrary(library);
    if (result < 0) return result;
    result = LMI_AppendExecutable(context, executable.c_str(), temporary.c_str());
    const int32_t deleted = LMI_DeleteLibrary(context, temporary.c_str());
    return result < 0 ? result : deleted;
} catch (const std::exception&) {
    return lmi_file_error;
}

int32_t LMI_AppendExecutable(STG_CONTEXT* context, const char* executable, const char* library) try {
    if (isEmpty(executable) || isEmpty(library)) return lmi_bad_name;
    if (!context) return lmi_no_context;
    const std::string path = libraryPath(executable, true);
    if (!mayWriteTo(path.c_str())) return lmi_no_executable;
    const OpenLibrary source(context, library, lmi_read);
    if (!source) return lmi_file_error;

    const std::string copy = path + ".new.exe";
    if (!CopyFileA(path.c_str(), copy.c_str(), 0)) return lmi_file_error;
    int32_t result = 0;
    const bool isComplete = appendTo(context, copy, *source, result) && ReplaceFileA(path.c_str(), copy.c_str());
    if (isComplete) return result;
    DeleteFileA(copy.c_str());
    return lmi_file_error;
} catch (const std::exception&) {
    return lmi_file_error;
}

void LMI_AppendExecutableList(const LMI_ENTRY_INFO* entry, void* list) {
    auto* names = static_cast<SH_LIST*>(list);
    shlist_insert(names, kzstg_strdup(names->context, entry->name, names->pool));
}
