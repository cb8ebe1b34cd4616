// Opening, reading, writing and closing entries, and asking about them.

#include "objmgr/library/entries.h"

#include <algorithm>
#include <exception>

#include "foundation/text/multibyte.h"
#include "objmgr/library/registry.h"
#include "platform/clock.h"

using namespace library;

namespace {

using State = LMI_LIBRARY::State;

constexpr uint32_t longest_comment = 255;

// As others can read it, and without the blanks at its end.
std::string storedComment(const char* comment) {
    std::string text = comment ? comment : "";
    text.resize(platform::characterStart(text.c_str(),
                                         std::min<uint32_t>(static_cast<uint32_t>(text.size()), longest_comment)));
    text.resize(text.find_last_not_of(' ') + 1);
    return text;
}

std::string oldComment(LMI_LIBRARY& library, const char* name) {
    const EntryRecord* entry = library.directory.find(name);
    return entry ? commentOf(library, *entry) : "";
}

int32_t openToRead(LMI_LIBRARY& library, const char* name) {
    library.entryLock.emplace(library.store);
    const EntryRecord* entry = lookUp(library, [&] { return library.directory.find(name); });
    if (entry) startReading(library, *entry, name);
    return entry ? 0 : lmi_no_entry;
}

int32_t openToWrite(LMI_LIBRARY& library, const char* name, const char* comment) {
    if (!library.directory.fits(name)) return lmi_bad_name;
    startWriting(library, name, isEmpty(comment) ? oldComment(library, name) : storedComment(comment));
    return 0;
}

int32_t finishWriting(LMI_LIBRARY& library) {
    if (library.failure) throw LibraryError{library.failure};
    library.writer->finish();
    library.entry.firstBlock = library.writer->firstBlock();
    library.entry.length = library.writer->length();
    putEntry(library, library.entry, library.entryName.c_str());
    library.commit();
    return 0;
}

// The record of an entry, and its comment where that is wanted. While an entry is open, only that one is described.
int32_t describe(LMI_LIBRARY* library, char* name, const void* out, EntryRecord& entry, std::string* comment) {
    if (!library) return lmi_no_library;
    if (isEmpty(name)) return lmi_bad_name;
    if (!out) return lmi_no_record;
    text::lowerText(name);
    library->shownName = name;
    if (library->state != State::idle) {
        if (library->state == State::listing || library->entryName != name) return lmi_entry_open;
        entry = library->entry;
        if (library->writer) entry.length = library->writer->length();
        if (comment) *comment = library->comment;
        return 0;
    }
    return guarded(*library, [&] {
        const EntryLock lock(library->store);
        const EntryRecord* found = lookUp(*library, [&] { return library->directory.find(name); });
        if (!found) return lmi_no_entry;
        entry = *found;
        if (comment) *comment = commentOf(*library, entry);
        return 0;
    });
}

int32_t changeComment(LMI_LIBRARY& library, const char* name, const char* comment) {
    const EntryRecord* entry = library.directory.find(name);
    if (!entry) return lmi_no_entry;
    DataReader content(library.store, entry->firstBlock, entry->length, library.bufferSize);
    content.skip(entry->commentLength);
    return storeEntry(library, name, storedComment(comment), platform::secondsSince1970(), content);
}

}   // namespace

bool library::isEmpty(const char* text) {
    return !text || !*text;
}

uint32_t library::contentSize(const EntryRecord& entry) {
    return entry.length - std::min<uint32_t>(entry.length, entry.commentLength);
}

// ---- for the library's own files

EntryRecord library::newRecord(const char* name) {
    EntryRecord entry = {};
    setMagic(entry, entry_magic);
    std::memcpy(entry.version, format_version, sizeof entry.version);
    entry.modified = platform::secondsSince1970();
    entry.nameLength = static_cast<uint16_t>(std::strlen(name) + 1);
    return entry;
}

void library::putEntry(LMI_LIBRARY& library, const EntryRecord& entry, const char* name) {
    EntryRecord* old = library.directory.find(name);
    if (!old) return library.directory.add(entry, name);
    releaseData(library, old->firstBlock, old->length);
    *old = entry;
    library.directory.changed();
}

// Blocks of a damaged chain are not released, since they may belong to others: better lose them than what is there.
void library::releaseData(LMI_LIBRARY& library, uint32_t firstBlock, uint32_t length) {
    std::vector<uint32_t> addresses;
    try {
        DataReader data(library.store, firstBlock, length, library.bufferSize);
        data.eachBlock([&](uint32_t address) { addresses.push_back(address); });
    } catch (const LibraryError&) {
        return;
    }
    for (uint32_t address : addresses) library.space.release(address, 1);
}

std::string library::commentOf(LMI_LIBRARY& library, const EntryRecord& entry) {
    if (entry.commentLength == 0) return {};
    DataReader data(library.store, entry.firstBlock, entry.length, block_size);
    return readComment(data, entry);
}

std::string library::readComment(DataReader& data, const EntryRecord& entry) {
    std::string comment(std::min<uint32_t>(entry.commentLength, longest_comment), '\0');
    comment.resize(data.read(comment.data(), static_cast<uint32_t>(comment.size())));
    data.skip(entry.commentLength - static_cast<uint32_t>(comment.size()));
    return comment.c_str();
}

void library::startReading(LMI_LIBRARY& library, const EntryRecord& entry, const char* name) {
    library.entry = entry;
    library.entryName = name;
    library.reader.emplace(library.store, entry.firstBlock, entry.length, library.bufferSize);
    library.comment = readComment(*library.reader, entry);
    library.state = State::reading;
}

void library::startWriting(LMI_LIBRARY& library, const char* name, const std::string& comment) {
    library.entry = newRecord(name);
    library.entry.commentLength = static_cast<uint16_t>(comment.size());
    library.entryName = name;
    library.comment = comment;
    library.failure = 0;
    library.writer.emplace(library.store, library.space, library.bufferSize);
    library.writer->write(comment.data(), static_cast<uint32_t>(comment.size()));
    library.state = State::writing;
}

int32_t library::storeEntry(LMI_LIBRARY& library, const char* name, const std::string& comment, uint32_t modified,
                            DataReader& content) {
    if (!library.directory.fits(name)) return lmi_bad_name;
    int32_t result = guarded(library, [&] {
        startWriting(library, name, comment);
        library.entry.modified = modified;
        uint8_t piece[4096];
        while (uint32_t length = content.read(piece, sizeof piece)) library.writer->write(piece, length);
        return finishWriting(library);
    });
    endEntry(library);
    return result;
}

void library::endEntry(LMI_LIBRARY& library) {
    library.state = State::idle;
    library.reader.reset();
    library.writer.reset();
    library.entryLock.reset();
}

void library::abandonEntry(LMI_LIBRARY& library) {
    library.forget();
    endEntry(library);
}

// ---- opening and closing

int32_t LMI_OpenEntry(LMI_LIBRARY* library, char* name, int32_t type, const char* comment) {
    if (!library) return lmi_no_library;
    if (library->state != State::idle) return lmi_entry_open;
    if (isEmpty(name)) return lmi_bad_name;
    if (type != lmi_read && type != lmi_write) return lmi_bad_type;
    if (type == lmi_read && library->mode == lmi_write) return lmi_not_reading;
    if (type == lmi_write && !library->writes()) return lmi_not_writing;
    if (type == lmi_write && library->gathering && library->gathering->failure) return library->gathering->failure;
    text::lowerText(name);
    int32_t result = guarded(
        *library, [&] { return type == lmi_read ? openToRead(*library, name) : openToWrite(*library, name, comment); });
    if (result < 0) endEntry(*library);
    return result;
}

int32_t LMI_ReadEntry(LMI_LIBRARY* library, void* buffer, int32_t length) {
    if (!library) return lmi_no_library;
    if (!buffer) return lmi_no_buffer;
    if (length <= 0) return lmi_no_length;
    if (library->state != State::reading) return lmi_not_reading;
    return guarded(*library,
                   [&] { return static_cast<int32_t>(library->reader->read(buffer, static_cast<uint32_t>(length))); });
}

int32_t LMI_WriteEntry(LMI_LIBRARY* library, const void* data, int32_t length) {
    if (!library) return lmi_no_library;
    if (!data) return lmi_no_buffer;
    if (length <= 0) return lmi_no_length;
    if (library->state != State::writing) return lmi_not_writing;
    if (library->failure) return library->failure;
    int32_t result = guarded(*library, [&] {
        library->writer->write(data, static_cast<uint32_t>(length));
        return length;
    });
    if (result < 0) library->failure = result;   // closing it keeps the old entry
    return result;
}

int32_t LMI_CloseEntry(LMI_LIBRARY* library) {
    if (!library) return lmi_no_library;
    if (library->state != State::reading && library->state != State::writing) return lmi_none_open;
    int32_t result = 0;
    if (library->state == State::writing) result = guarded(*library, [&] { return finishWriting(*library); });
    endEntry(*library);
    return result;
}

// ---- questions

int32_t LMI_EntryExists(LMI_LIBRARY* library, char* name) {
    if (!library) return lmi_no_library;
    if (library->state != State::idle) return lmi_entry_open;
    if (isEmpty(name)) return lmi_bad_name;
    text::lowerText(name);
    return guarded(*library,
                   [&] { return lookUp(*library, [&] { return library->directory.find(name); }) ? 0 : lmi_no_entry; });
}

int32_t LMI_FindEntry(STG_CONTEXT* context, char* name, const char* path) {
    if (!context || isEmpty(name) || isEmpty(path)) return lmi_bad_name;
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path, lmi_read, 0);
    if (!library) return lmi_no_library;
    int32_t result = LMI_EntryExists(library, name);
    LMI_CloseLibrary(library);
    return result == lmi_no_entry ? lmi_file_error : result;
}

int32_t LMI_EntryInformation(LMI_LIBRARY* library, char* name, LMI_ENTRY_INFO* out) try {
    EntryRecord entry;
    int32_t result = describe(library, name, out, entry, nullptr);
    if (result == 0) *out = {entry.modified, contentSize(entry), library->shownName.c_str()};
    return result;
} catch (const std::exception&) {
    return lmi_file_error;
}

int32_t LMI_EntryInfoExtended(LMI_LIBRARY* library, char* name, LMI_ENTRY_INFO_EXTENDED* out) try {
    EntryRecord entry;
    std::string comment;
    int32_t result = describe(library, name, out, entry, &comment);
    if (result < 0) return result;
    std::memcpy(out->comment, comment.c_str(), comment.size() + 1);
    out->modified = entry.modified;
    out->size = contentSize(entry);
    out->name = library->shownName.c_str();
    return 0;
} catch (const std::exception&) {
    return lmi_file_error;
}

// ---- changes

int32_t LMI_ModifyEntry(LMI_LIBRARY* library, char* name, const char* comment) {
    if (!library) return lmi_no_library;
    if (!comment) return lmi_no_record;
    if (isEmpty(name)) return lmi_bad_name;
    if (!library->writes()) return lmi_not_writing;
    if (library->mode == lmi_write) return lmi_not_reading;
    if (library->state != State::idle) return lmi_entry_open;
    text::lowerText(name);
    return guarded(*library, [&] { return changeComment(*library, name, comment); });
}

int32_t LMI_DeleteEntry(LMI_LIBRARY* library, char* name) try {
    if (!library) return lmi_no_library;
    if (library->state != State::idle) return lmi_entry_open;
    if (isEmpty(name)) return lmi_bad_name;
    if (!library->writes()) return lmi_not_writing;
    text::lowerText(name);
    std::optional<CheckOut> checkedOut;
    int32_t result = guarded(*library, [&] {
        const EntryRecord* entry = library->directory.find(name);
        if (!entry) return lmi_no_entry;
        releaseData(*library, entry->firstBlock, entry->length);
        library->directory.remove(name);
        checkedOut = dropFromRegistry(*library, name);
        library->commit();
        return 0;
    });
    if (result == 0 && checkedOut) clearInOtherLibrary(*library, *checkedOut);
    return result;
} catch (const std::exception&) {
    return lmi_file_error;
}
