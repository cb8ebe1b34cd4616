// The cache of each session that runs an application.

#include "foundation/text/multibyte.h"
#include "foundation/text/storage_text.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/library/entries.h"
#include "objmgr/library/open.h"
#include "objmgr/library/runtime_cache.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"

#include <exception>
#include <memory>
#include <utility>

using namespace library;

namespace {

struct OpenLibraries {
    std::unique_ptr<RuntimeCache> cache;   // null when no application runs
};

// Null for a null session as well, so callers can test for both at once.
RuntimeCache* cacheOf(obThis* session) {
    return session ? partOf<OpenLibraries>(session).cache.get() : nullptr;
}

std::vector<std::string> libraryListOf(obThis* session) {
    int32_t count = 0;
    char** names = ob_get_liblist(session, &count);
    // The names are copied into strings, so the array can be freed before the list is used.
    std::vector<std::string> list(names, names + count);
    ob_free_memory(session, names);
    return list;
}

// Those that the application begins with, and what came with it. Others that it adds, such as those of reports, may be made anew at any time.
// Where it has been running before the list was changed, it keeps the file that it had.
void takeList(obThis* session, RuntimeCache& cache, bool isBeginning) {
    std::vector<std::string> list = libraryListOf(session);
    std::vector<std::shared_ptr<HeldFile>> files(list.size());
    // Held until the cache has its new list, as the loop reads and changes libraries of the
    // loader.
    const LoadLocked locked;
    for (size_t i = 0; i < list.size() && session->loader; ++i) {
        const char* name = list[i].c_str();
        OB_LOADER_LIBRARY* library = nullptr;
        if (session->loader->GetLibrary(name, &library, 0) < 0) continue;
        // The loader's library doesn't keep the file alive by itself. If somebody still holds it,
        // the same one is shared; otherwise the cache's earlier one is tried, which is there until
        // setList replaces it.
        files[i] = library->file.lock();
        if (!files[i]) files[i] = cache.fileOf(name);
        // A new one is made only at the beginning or for a deployed library. Others stay null, and
        // the cache then opens them without a held file.
        if (!files[i] && (isBeginning || LMI_GetLibraryType(session->heap, name) == lmi_type_deployed))
            files[i] = std::make_shared<HeldFile>(name);
        library->file = files[i];
    }
    cache.setList(std::move(list), files);
}

}   // namespace

int32_t LMI_StartRuntimeSession(obThis* session, STG_CONTEXT* context) try {
    if (!session || !context) return lmi_no_session;
    if (cacheOf(session)) return lmi_file_error;
    auto cache = std::make_unique<RuntimeCache>(context);
    // Done before the session gets the cache, so that a failure here leaves the session without
    // one and it can be started again.
    takeList(session, *cache, !session->shares_groups);
    partOf<OpenLibraries>(session).cache = std::move(cache);
    return 0;
} catch (const std::exception&) {
    return lmi_file_error;
}

int32_t LMI_StopRuntimeSession(obThis* session, STG_CONTEXT* context) {
    if (!session || !context) return lmi_no_session;
    // Takes the cache out of the session and destroys it with its handles. A second stop finds
    // null and gives an error.
    return std::exchange(partOf<OpenLibraries>(session).cache, nullptr) ? 0 : lmi_file_error;
}

int32_t LMI_StartRuntimeWorkUnit(obThis* session, STG_CONTEXT* context) {
    if (!session || !context) return lmi_no_session;
    // There is nothing to prepare, because the cache reopens each file at its next use; this only
    // tells whether a runtime session is there.
    return cacheOf(session) ? 0 : lmi_file_error;
}

int32_t LMI_StopRuntimeWorkUnit(obThis* session, STG_CONTEXT* context) {
    if (!session || !context) return lmi_no_session;
    RuntimeCache* cache = cacheOf(session);
    if (!cache) return lmi_file_error;
    // The handles stay in the cache, so pointers to them remain valid over the end of the work
    // unit.
    cache->closeFiles();
    return 0;
}

LMI_LIBRARY* LMI_OpenRuntimeLibrary(obThis* session, STG_CONTEXT* context, const char* name) try {
    if (isEmpty(name)) return nullptr;
    RuntimeCache* cache = cacheOf(session);
    // Without a cache the caller gets a plain handle, opened for this call.
    return cache ? cache->open(name) : LMI_OpenLibrary(context, name, lmi_read, 0);
} catch (const std::exception&) {
    return nullptr;
}

int32_t LMI_ReadRuntimeText(obThis* session, STG_CONTEXT* context, const char* name, const char* entry,
                            char** out) try {
    // A copy, since the lowering works in place and `entry` is const.
    std::string key = entry;
    text::lowerText(key.data());
    const RuntimeCache* cache = cacheOf(session);
    const std::shared_ptr<HeldFile> file = cache ? cache->fileOf(name) : nullptr;
    // Only a file that is still held may answer from its kept texts; otherwise the entry is read
    // from the library.
    std::optional<std::string> text = file && file->isHeld() ? file->text(key) : std::nullopt;
    if (!text) {
        const std::unique_ptr<LMI_LIBRARY> library(openLibrary(context, name, lmi_read, 0, file));
        // emplace makes the empty string that readWhole fills. The library may be null here, which
        // readWhole answers with a code.
        const int32_t result = readWhole(library.get(), key, text.emplace());
        if (result < 0) return result;
        // Reached only after a complete read, so a failed one is never kept as a text.
        if (file) file->keep(key, *text);
    }
    *out = kzstg_strdup(context, text->c_str(), nullptr);
    // The text is copied into storage of the context, so `out` doesn't depend on the cache.
    return *out ? 0 : lmi_no_buffer;
} catch (const std::exception&) {
    return lmi_no_buffer;
}

LMI_LIBRARY* LMI_SearchForRuntimeLibrary(obThis* session, STG_CONTEXT* context, char* entry, int32_t type,
                                         const char* comment) try {
    if (!session || isEmpty(entry)) return nullptr;
    if (RuntimeCache* cache = cacheOf(session)) return cache->search(entry, type, comment);
    // Without a cache nothing is remembered: each call fetches the list and opens the libraries in
    // its order until one has the entry.
    for (const std::string& name : libraryListOf(session)) {
        LMI_LIBRARY* library = LMI_OpenLibrary(context, name.c_str(), lmi_read, 0);
        // The library is returned with the entry open, so closing it falls to the caller. One that
        // didn't serve is closed before the next is tried.
        if (library && LMI_OpenEntry(library, entry, type, comment) == 0) return library;
        LMI_CloseLibrary(library);
    }
    return nullptr;
} catch (const std::exception&) {
    return nullptr;
}

void LMI_RefreshRuntimeLibList(obThis* session) try {
    // The function has no result, so an exception is swallowed; if it comes before setList, the
    // cache goes on with the list it had.
    if (RuntimeCache* cache = cacheOf(session)) takeList(session, *cache, !session->running);
} catch (const std::exception&) {
}

void LMI_RemoveLibraryHashEntry(obThis* session, const char* name) try {
    RuntimeCache* cache = cacheOf(session);
    // Without a cache there is nothing to forget, and a null name is ignored.
    if (cache && name) cache->remove(name);
} catch (const std::exception&) {
}
