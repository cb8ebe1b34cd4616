/*
 * Carries a library handle through its life: finding and opening the file, reading its header,
 * committing or dropping changes, and closing. openLibrary resolves the name, opens the file with
 * openPatiently and lets attach read what the handle needs. An operation that writes leaves its
 * changes in `newHeader`, `space` and `directory`; commit collects them into one list for the
 * store, and forget throws them away. Between LMI_BeginChanges and LMI_EndChanges, commit holds
 * back, and the last call writes everything at once. Readers go through LookUp, which refreshes
 * the memory when the file has changed.
 */
#include "objmgr/library/library.h"

#include <algorithm>

#include "objmgr/library/check.h"
#include "objmgr/library/new_library.h"
#include "platform/clock.h"
#include "platform/file_name.h"
#include "platform/path.h"
#include "platform/resources.h"
#include "platform/thread.h"
#include "platform/within_memory.h"

using namespace library;

namespace {

constexpr uint32_t usual_buffer = 16384, smallest_buffer = 512, largest_buffer = 64000;
constexpr uint32_t patience = 5000, pause_between_attempts = 50;   // milliseconds, for another writer to finish

bool endsWith(std::string_view path, std::string_view extension) {
    return path.size() >= extension.size() && paths::sameName(path.substr(path.size() - extension.size()), extension);
}

// Where the library begins in an executable that has no trailer: right after its stub.
uint32_t startWithoutTrailer(const std::string& path) {
    return endsWith(path, ".exe") ? static_cast<uint32_t>(platform::findResource(stub_type, usual_stub).size()) : 0;
}

bool openPatiently(LMI_LIBRARY& library) {
    const uint32_t start = GetTickCount();
    uint32_t error = library.openFile();
    // Only a writer waits, and only for a sharing violation; any other error ends the loop at
    // once. That makes about 100 attempts in 5 seconds. The unsigned difference stays right when
    // the tick count wraps round to 0.
    while (error == ERROR_SHARING_VIOLATION && library.mode != lmi_read && GetTickCount() - start < patience) {
        Sleep(pause_between_attempts);
        error = library.openFile();
    }
    return error == ERROR_SUCCESS;
}

}   // namespace

LMI_LIBRARY* library::openLibrary(STG_CONTEXT* context, const char* name, int32_t mode, uint32_t bufferSize,
                                  std::shared_ptr<HeldFile> held) {
    // 0 means the usual 16384, and 100000 is cut to 64000. The lower limit is checked in
    // LMI_OpenLibrary, not here.
    const uint32_t buffer = bufferSize ? std::min(bufferSize, largest_buffer) : usual_buffer;
    auto library = std::make_unique<LMI_LIBRARY>(context, libraryPath(name, mode != lmi_read), mode, buffer);
    library->held = std::move(held);
    if (library->path.empty() || !openPatiently(*library)) return nullptr;
    try {
        library->attach();
    } catch (const LibraryError&) {
        return nullptr;
    }
    return library.release();
}

std::string library::libraryPath(const char* name, bool writes) {
    char path[long_path_size];
    uint32_t length = writes ? 0 : SearchPathA(nullptr, name, nullptr, sizeof path, path, nullptr);
    if (length == 0) length = GetFullPathNameA(name, sizeof path, path, nullptr);
    // A length as large as the buffer or larger means that the path didn't fit. The empty string
    // tells callers so, and openLibrary gives up on it.
    return length < sizeof path ? std::string(path, length) : "";
}

bool library::isSameLibrary(const std::string& a, const std::string& b) {
    return platform::hostPath(libraryPath(a.c_str(), true)) == platform::hostPath(libraryPath(b.c_str(), true));
}

// ---- the handle

uint32_t LMI_LIBRARY::openFile() {
    return store.open(held && held->isHeld() ? held->path() : path, mode != lmi_read);
}

void LMI_LIBRARY::attach() {
    const bool mayHaveTrailer = endsWith(path, ".exe") || endsWith(path, ".dll") || endsWith(path, ".ocx");
    directory.forget();
    // This settles where the library starts, which readHeader needs for its first read.
    store.attach(mayHaveTrailer, startWithoutTrailer(path));
    readHeader();
    shownRegistryLength = header.registryLength;
    // The free-space maps are loaded for a writer only.
    if (!writes()) return;
    if ((header.type & type_bits) == type_temporary) {
        store.keepOffDisk();
        if (isOwnTemporary(path)) space.trust();
    }
    space.load();
    if (store.blockCount() > space.coveredBlocks()) cutLostBlocks(*this);
}

void LMI_LIBRARY::closeFile() {
    if (state != State::idle) LMI_CloseEntry(this);
    store.close();
}

bool LMI_LIBRARY::reopenFile() {
    if (store.isOpen()) return true;
    if (openFile() != ERROR_SUCCESS) return false;
    try {
        attach();
    } catch (const LibraryError&) {
        store.close();
    }
    // False also after a failed attach, because the handler above has closed the file again.
    return store.isOpen();
}

void LMI_LIBRARY::readHeader() {
    // Cleared first, so that a throw further down leaves it false and the next LookUp reads the
    // header again even if the file hasn't changed.
    isHeaderRead = false;
    store.read(store.start(), &header, sizeof header);
    if (std::memcmp(header.product, product_name, sizeof header.product) != 0) throw LibraryError{lmi_file_error};
    // Another creation time means that a different library now stands in the held file's place.
    if (held && held->isHeld() && !held->isStill(header.created)) throw LibraryError{lmi_file_error};
    header.comment[sizeof header.comment - 1] = 0;
    constexpr std::string_view current[] = {"0200", "0300", "0301", "0400", "0500", "0600", "0700"};
    const std::string_view version(header.version, sizeof header.version);
    const bool isCurrent = std::ranges::find(current, version) != std::end(current);
    // A version that isn't in the list, such as "0100", gets the old layout with nodes of 1024
    // bytes instead of 3072.
    directory.setLayout(isCurrent ? current_layout : old_layout);
    isHeaderRead = true;
}

// What a library no longer needs at its end is cut off, unless someone may still read there.
void LMI_LIBRARY::commit() {
    if (gathering) {
        // After one failure, each later operation of the same gathering fails with the same code.
        if (gathering->failure) throw LibraryError{gathering->failure};
        // `newHeader` is kept here, since the final commit still has to write it.
        if (newHeader) header = *newHeader;
        return;
    }
    space.settle();
    // Readers are shut out only if there is something to cut.
    const bool shrinks = space.canShrink() && store.keepReadersOut();
    if (shrinks) space.dropEmptyMaps();
    std::vector<BlockChange> changes;
    if (newHeader) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(&*newHeader);
        changes.push_back({store.start(), {bytes, bytes + sizeof *newHeader}});
    }
    space.collectChanges(changes);
    directory.collectChanges(changes);
    // Without the cut, the end never moves down: if the space ends at 8192 and the store at 10240,
    // it stays at 10240. If this throws, `header` still has its old value, and forget lets the
    // readers in again.
    store.commit(std::move(changes), shrinks ? space.end() : std::max(space.end(), store.end()));
    if (shrinks) store.letReadersIn();
    if (newHeader) header = *newHeader;
    newHeader.reset();
}

void LMI_LIBRARY::forget() {
    newHeader.reset();
    // Gathered operations have already changed `header` in commit, so the copy from
    // LMI_BeginChanges has to come back.
    if (gathering) header = gathering->headerBefore;
    directory.forget();
    space.forget();
    if (!writes()) return;
    store.letReadersIn();
    try {
        store.abandon();
    } catch (...) {   // what lies after the end then is free space
    }
}

LookUp::LookUp(LMI_LIBRARY& library)
    : lock_(afterWriter(library.store.fileOfReader()), DiskFile::changing_blocks, false) {
    if (library.writes() || (library.isHeaderRead && !library.store.mayHaveChanged())) return;
    library.directory.forget();
    library.store.refresh();
    library.readHeader();
}

// ---- opening and closing

LMI_LIBRARY* LMI_OpenLibrary(STG_CONTEXT* context, const char* path, int32_t mode, int32_t bufferSize) {
    if (!context || !path || mode < lmi_read || mode > lmi_write) return nullptr;
    // The cast keeps the comparison signed. Without it, -1 would count as 4294967295 and pass; as
    // it is, negative sizes and 1 to 511 are refused.
    if (bufferSize != 0 && bufferSize < static_cast<int32_t>(smallest_buffer)) return nullptr;
    return withinMemory<LMI_LIBRARY*>(
        nullptr, [&] { return openLibrary(context, path, mode, static_cast<uint32_t>(bufferSize)); });
}

int32_t LMI_CloseLibrary(LMI_LIBRARY* library) {
    if (!library) return lmi_no_library;
    int32_t result = library->state == LMI_LIBRARY::State::idle ? 0 : LMI_CloseEntry(library);
    // Changes still being gathered are dropped, not saved. This also matters for a cached handle,
    // which lives on and must not stay in that state.
    if (library->gathering) LMI_EndChanges(library, 0);
    if (!library->isCached) delete library;
    return result;
}

// ---- several operations as one

int32_t LMI_BeginChanges(LMI_LIBRARY* library) {
    if (!library) return lmi_no_library;
    if (!library->writes()) return lmi_not_writing;
    if (library->state != LMI_LIBRARY::State::idle || library->gathering) return lmi_entry_open;
    library->gathering = {library->header, 0};
    return 0;
}

int32_t LMI_EndChanges(LMI_LIBRARY* library, int32_t keep) {
    if (!library) return lmi_no_library;
    if (!library->gathering) return lmi_none_open;
    if (library->state == LMI_LIBRARY::State::listing) return lmi_entry_open;
    // Comes before the failure is read, so that one recorded during the closing counts too.
    if (library->state != LMI_LIBRARY::State::idle) LMI_CloseEntry(library);
    const int32_t failure = library->gathering->failure;
    if (!keep || failure) library->forget();
    // Has to stand between forget, which needs the saved header, and commit, which would write
    // nothing while `gathering` is set.
    library->gathering.reset();
    if (!keep) return 0;
    if (failure) return failure;
    return guarded(*library, [&] {
        library->commit();
        return 0;
    });
}
