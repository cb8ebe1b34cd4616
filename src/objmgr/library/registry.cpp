/*
 * Reads a library's registry into memory as one run of bytes, changes it there and stores it anew.
 * The functions that take a path go through changeRegistry, which opens the library, runs the
 * change and commits it if that gave 0; those that take an open handle want it idle. The LMI
 * functions that take an entry name put it in lower case in the caller's own buffer, since
 * findRecord compares exactly. A check-out between two libraries is two commits, one in each, so a
 * failure at the second calls for another change to the first.
 */
#include "objmgr/library/registry.h"

#include <algorithm>

#include "foundation/text/multibyte.h"
#include "objmgr/library/entries.h"
#include "objmgr/library/open.h"
#include "platform/within_memory.h"

using namespace library;

namespace {

using State = LMI_LIBRARY::State;
using Bytes = std::vector<char>;

// copyText writes up to this many characters and a NUL, so a caller's buffer must have room for
// 260 bytes.
constexpr size_t longest_text = 259;

Bytes readRegistry(LMI_LIBRARY& library) {
    const EntryLock lock(library.store);
    const LookUp look(library);
    const LibraryHeader& header = library.header;
    DataReader data(library.store, header.registryBlock, header.registryLength, library.bufferSize);
    // A registry length of 0 gives an empty vector, which recordsIn turns into no records.
    Bytes registry(header.registryLength);
    data.read(registry.data(), header.registryLength);
    return registry;
}

// Takes one text with its NUL off the front.
std::string takeText(const char*& at, const char* end) {
    const char* nul = std::find(at, end, '\0');
    // A text must end with its NUL before the end of the registry. Without this check a cut
    // registry would move `at` past the end.
    if (nul == end) throw LibraryError{lmi_file_error};
    std::string text(at, nul);
    at = nul + 1;
    return text;
}

// Splits the bytes in the order that append writes them. For example, "a.lib", "win" and "joe"
// with their NULs take 6 + 4 + 4 bytes, and the status byte makes it a record of 15; the next one
// begins right after it.
std::vector<CheckOut> recordsIn(const Bytes& registry) {
    std::vector<CheckOut> records;
    const char *at = registry.data(), *end = at + registry.size();
    while (at < end) {
        CheckOut record;
        record.otherLibrary = takeText(at, end);
        record.name = takeText(at, end);
        record.user = takeText(at, end);
        // The user's NUL may be the last byte there is. Then the status is missing, and reading it
        // would go one past the end.
        if (at == end) throw LibraryError{lmi_file_error};
        record.status = *at++;
        records.push_back(std::move(record));
    }
    return records;
}

// The order of the three texts and the status must stay the same as in recordsIn, because nothing
// in the bytes tells the fields apart.
void append(Bytes& registry, const CheckOut& record) {
    for (const std::string* text : {&record.otherLibrary, &record.name, &record.user})
        registry.insert(registry.end(), text->c_str(), text->c_str() + text->size() + 1);
    registry.push_back(record.status);
}

// Part of the operation under way.
void storeRegistry(LMI_LIBRARY& library, const void* data, uint32_t length) {
    const LibraryHeader& old = library.header;
    releaseData(library, old.registryBlock, old.registryLength);
    DataWriter writer(library.store, library.space, library.bufferSize);
    writer.write(data, length);
    writer.finish();
    // Begins with a copy of the current header, so that its other fields stay as they are and just
    // the place and length of the registry change. library.header itself is not touched here.
    library.newHeader = old;
    library.newHeader->registryBlock = writer.firstBlock();
    library.newHeader->registryLength = length;
}

// The first record of an entry, or the end.
auto findRecord(std::vector<CheckOut>& records, const char* name) {
    // With several records of one name, which addRecord allows, this gives the one that was added
    // first.
    return std::ranges::find(records, name, &CheckOut::name);
}

// Opens a library, does something to its registry and closes it.
template <class Change>
int32_t changeRegistry(STG_CONTEXT* context, const char* path, Change change) {
    const OpenLibrary library(context, path, lmi_read_write);
    if (!library) return lmi_file_error;
    return guarded(*library, [&] {
        int32_t result = change(*library);
        // A change that gives anything but 0 is not committed. The library is closed by
        // OpenLibrary on each way out.
        if (result == 0) library->commit();
        return result;
    });
}

// Adds the record at the end without splitting the registry or looking for the same name, so a
// second check-out of an entry leaves two records.
int32_t addRecord(STG_CONTEXT* context, const char* path, const CheckOut& record) {
    return changeRegistry(context, path, [&](LMI_LIBRARY& library) {
        Bytes registry = readRegistry(library);
        append(registry, record);
        storeRegistry(library, registry.data(), static_cast<uint32_t>(registry.size()));
        return 0;
    });
}

// The record that was there, if any, comes back in `removed`. An empty registry is an error.
int32_t removeRecord(STG_CONTEXT* context, const char* path, const char* name, std::optional<CheckOut>& removed) {
    return changeRegistry(context, path, [&](LMI_LIBRARY& library) {
        if (library.header.registryLength == 0) return lmi_file_error;
        // No record of that name is no error here: `removed` stays empty and the result is 0. It
        // is set before the commit, so a caller must look at the result too.
        removed = dropFromRegistry(library, name);
        return 0;
    });
}

int32_t removeRecord(STG_CONTEXT* context, const char* path, const char* name) {
    std::optional<CheckOut> removed;
    return removeRecord(context, path, name, removed);
}

// The code for missing arguments, or 0 and the name in lower case.
int32_t cannotUse(STG_CONTEXT* context, const char* library, char* name) {
    if (isEmpty(library) || isEmpty(name)) return lmi_bad_name;
    if (!context) return lmi_no_context;
    // The name is changed in place, and only once the arguments have passed, so a refused call
    // leaves it as it was.
    text::lowerText(name);
    return 0;
}

// A std::string can't be made from a null pointer, and callers may leave out the user.
const char* orEmpty(const char* text) {
    return text ? text : "";
}

void copyText(char* out, const std::string& text) {
    // copy() returns how many characters it wrote, which is where the NUL goes: a text of 300
    // characters is cut to 259 and ended at index 259. A null `out` means that the caller doesn't
    // want the text.
    if (out) out[text.copy(out, longest_text)] = 0;
}

}   // namespace

std::optional<CheckOut> library::dropFromRegistry(LMI_LIBRARY& library, const char* name) {
    if (library.header.registryLength == 0) return {};
    std::vector<CheckOut> records = recordsIn(readRegistry(library));
    auto found = findRecord(records, name);
    // Nothing is stored when the name isn't found, so the operation under way keeps its registry
    // as it is.
    if (found == records.end()) return {};
    // Must be moved out before the erase, which moves the later records down over it.
    std::optional<CheckOut> removed = std::move(*found);
    records.erase(found);
    Bytes registry;
    for (const CheckOut& record : records) append(registry, record);
    // When the last record goes, this stores a length of 0, which the checks of registryLength
    // take as no registry.
    storeRegistry(library, registry.data(), static_cast<uint32_t>(registry.size()));
    return removed;
}

void library::clearInOtherLibrary(const LMI_LIBRARY& library, const CheckOut& checkOut) {
    // An entry that is only registered has no record in a second library to clear.
    if (checkOut.status == lmi_status_registered || checkOut.otherLibrary.empty()) return;
    if (isSameLibrary(library.path, checkOut.otherLibrary)) return;
    // The result is dropped, so the caller isn't told when the other library can't be opened or
    // has no such record.
    removeRecord(library.context, checkOut.otherLibrary.c_str(), checkOut.name.c_str());
}

// ---- checking out and in

int32_t LMI_CheckOutEntry(STG_CONTEXT* context, char* name, const char* source, const char* target, const char* user) {
    return withinMemory<int32_t>(lmi_file_error, [&]() -> int32_t {
        if (isEmpty(target)) return lmi_bad_name;
        if (int32_t error = cannotUse(context, source, name)) return error;
        // The two records point at each other: the one kept in the source names the target, and
        // the one kept in the target names the source.
        const CheckOut taken = {target, name, orEmpty(user), lmi_status_checked_out};
        const CheckOut origin = {source, name, orEmpty(user), lmi_status_source};
        const bool isOneLibrary = isSameLibrary(source, target);
        int32_t result = addRecord(context, source, taken);   // nothing fails between the two but the second itself
        // Within one library the first record is enough; a second would only be a duplicate under
        // the same name.
        if (result < 0 || isOneLibrary) return result;
        result = addRecord(context, target, origin);
        // The source is already committed, so the record is removed there by a change of its own.
        // Its result is dropped, and the caller gets the code of the failure at the target.
        if (result < 0) removeRecord(context, source, name);
        return result;
    });
}

int32_t LMI_CheckOutWithMode(STG_CONTEXT* context, const char* library, char* name, const char* user, char status) {
    return withinMemory<int32_t>(lmi_file_error, [&]() -> int32_t {
        if (int32_t error = cannotUse(context, library, name)) return error;
        // The library names itself as the other one, so LMI_CheckInEntry is done after one
        // removal.
        return addRecord(context, library, {library, name, orEmpty(user), status});
    });
}

int32_t LMI_CheckInEntry(STG_CONTEXT* context, char* name, const char* source, char* otherLibrary, const char* user,
                         int32_t keepGoing) {
    return withinMemory<int32_t>(lmi_file_error, [&]() -> int32_t {
        if (int32_t error = cannotUse(context, source, name)) return error;
        std::optional<CheckOut> removed;
        int32_t result = removeRecord(context, source, name, removed);
        // Filled in before the result is looked at, so the caller's buffer holds a text on failure
        // too, an empty one if nothing was removed.
        copyText(otherLibrary, removed ? removed->otherLibrary : "");
        if (result < 0) return result;
        // keepGoing forgives a missing record, but not an empty registry, which has already
        // returned an error above.
        if (!removed) return keepGoing ? 0 : lmi_file_error;
        const std::string& other = removed->otherLibrary;
        if (other.empty() || isSameLibrary(source, other)) return 0;
        // The removal stands first in the condition so that it is tried with keepGoing as well;
        // that only decides whether its failure counts.
        if (removeRecord(context, other.c_str(), name) == 0 || keepGoing) return 0;
        // The removal from `source` is already committed, so a record is added again, at the end
        // and with the user and status given here.
        addRecord(context, source, {other, name, orEmpty(user), lmi_status_source});
        return lmi_file_error;
    });
}

int32_t LMI_CheckClearRegEntry(STG_CONTEXT* context, const char* library, char* name) {
    return withinMemory<int32_t>(lmi_file_error, [&]() -> int32_t {
        int32_t error = cannotUse(context, library, name);
        // Clears the record in this library alone; one in the other library stays, unlike with
        // LMI_CheckInEntry.
        return error ? error : removeRecord(context, library, name);
    });
}

int32_t LMI_CheckRegisterEntry(STG_CONTEXT* context, const char* library, char* name) {
    return withinMemory<int32_t>(lmi_file_error, [&]() -> int32_t {
        int32_t error = cannotUse(context, library, name);
        return error ? error : addRecord(context, library, {"", name, "", lmi_status_registered});
    });
}

// ---- reading it

int32_t LMI_IsEntryCheckedOut(LMI_LIBRARY* library, char* name, char* user, char* status, char* otherLibrary) {
    if (!library) return lmi_no_library;
    if (library->state != State::idle) return lmi_entry_open;
    if (isEmpty(name)) return lmi_bad_name;
    text::lowerText(name);
    // The empty record is what the caller gets when there is none or reading fails: empty texts
    // and status 0.
    CheckOut record = {};
    int32_t result = guarded(*library, [&] {
        std::vector<CheckOut> records = recordsIn(readRegistry(*library));
        auto found = findRecord(records, name);
        if (found == records.end()) return 0;
        // Copied, because the list of records ends with the lambda while the texts are handed out
        // after it.
        record = *found;
        return record.status == lmi_status_registered ? lmi_registered : lmi_checked_out;
    });
    copyText(user, record.user);
    copyText(otherLibrary, record.otherLibrary);
    if (status) *status = record.status;
    return result;
}

int32_t LMI_GetCheckOutEntries(LMI_LIBRARY* library, void* buffer) {
    if (!library) return lmi_no_library;
    if (!buffer) return lmi_no_buffer;
    if (library->state != State::idle) return lmi_entry_open;
    if (library->mode != lmi_read) return lmi_not_reading;
    return guarded(*library, [&] {
        const Bytes registry = readRegistry(*library);
        // The caller passes no size, so shownRegistryLength is the limit: the buffer must hold
        // that many bytes, and a registry that is longer by now is refused instead of copied.
        if (registry.empty() || registry.size() > library->shownRegistryLength) return lmi_file_error;
        std::memcpy(buffer, registry.data(), registry.size());
        return 0;
    });
}

int32_t LMI_SetCheckOutEntries(STG_CONTEXT* context, const char* library, const void* data, int32_t length) {
    if (isEmpty(library)) return lmi_bad_name;
    if (!context) return lmi_no_context;
    if (!data) return lmi_no_buffer;
    // Keeps the cast to an unsigned length right, and means that a registry can't be emptied this
    // way.
    if (length <= 0) return lmi_no_length;
    return changeRegistry(context, library, [&](LMI_LIBRARY& open) {
        // The bytes are stored without being split. If they aren't in the layout of append, it
        // shows only when recordsIn reads them.
        storeRegistry(open, data, static_cast<uint32_t>(length));
        return 0;
    });
}

int32_t LMI_ListCheckOutEntries(STG_CONTEXT* context, const char* library,
                                void (*visit)(const LMI_CHECK_OUT* entry, void* user), void* user) {
    if (isEmpty(library)) return lmi_bad_name;
    if (!context) return lmi_no_context;
    // Filled in an inner block so that the library is closed again before the first visit, which
    // leaves the callback free to open it.
    std::vector<CheckOut> records;
    {
        const OpenLibrary open(context, library, lmi_read);
        if (!open) return lmi_file_error;
        int32_t result = guarded(*open, [&] {
            records = recordsIn(readRegistry(*open));
            return 0;
        });
        if (result < 0) return result;
    }
    for (const CheckOut& record : records) {
        // The pointers lead into `records` and end with this call, so a visitor must copy what it
        // wants to keep.
        const LMI_CHECK_OUT entry = {static_cast<uint8_t>(record.status), record.name.c_str(),
                                     record.otherLibrary.c_str(), record.user.c_str()};
        visit(&entry, user);
    }
    // An empty registry is reported as an error, though reading it went well.
    return records.empty() ? lmi_file_error : 0;
}
