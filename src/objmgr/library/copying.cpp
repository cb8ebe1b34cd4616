// Copying and moving entries between libraries, and renaming them.
//
// The target gets the whole entry or keeps what it had; the source of a move loses its entry only after that.

#include "foundation/text/multibyte.h"
#include "objmgr/library/entries.h"
#include "objmgr/library/open.h"
#include "platform/within_memory.h"

using namespace library;

namespace {

// Finds an entry wherever it stands in the directory.
const EntryRecord* findAnywhere(LMI_LIBRARY& library, const char* name) {
    const EntryRecord* found = nullptr;
    library.directory.walk([&](Node& node) { return !(found = node.find(name)); });
    return found;
}

const EntryRecord* findSource(LMI_LIBRARY& library, const char* name, bool searchesAll) {
    const EntryRecord* entry = library.directory.find(name);
    return entry || !searchesAll ? entry : findAnywhere(library, name);
}

int32_t openSource(LMI_LIBRARY& library, const char* name, bool searchesAll) {
    library.entryLock.emplace(library.store);
    const LookUp look(library);
    const EntryRecord* entry = findSource(library, name, searchesAll);
    if (entry) startReading(library, *entry, name);
    return entry ? 0 : lmi_no_entry;
}

int32_t copy(STG_CONTEXT* context, const char* name, const char* newName, const char* from, const char* to,
             bool searchesAll) {
    const OpenLibrary source(context, from, lmi_read);
    if (!source) return lmi_file_error;
    int32_t result = guarded(*source, [&] { return openSource(*source, name, searchesAll); });
    if (result < 0) return result;
    const OpenLibrary target(context, to, lmi_read_write);
    if (!target) return lmi_file_error;
    return storeEntry(*target, newName, source->comment, source->entry.modified, *source->reader);
}

// One opening reads and writes: a reader beside the writer would keep it from using the free blocks again.
int32_t copyWithin(STG_CONTEXT* context, const char* name, const char* newName, const char* path, bool searchesAll) {
    const OpenLibrary library(context, path, lmi_read_write);
    if (!library) return lmi_file_error;
    return guarded(*library, [&] {
        const EntryRecord* entry = findSource(*library, name, searchesAll);
        if (!entry) return lmi_no_entry;
        DataReader content(library->store, entry->firstBlock, entry->length, library->bufferSize);
        const std::string comment = readComment(content, *entry);
        return storeEntry(*library, newName, comment, entry->modified, content);
    });
}

// The data stays where it is and gets another name.
int32_t rename(LMI_LIBRARY& library, const char* name, const char* newName) {
    if (!library.directory.fits(newName)) return lmi_bad_name;
    const EntryRecord* old = library.directory.find(name);
    if (!old) return lmi_no_entry;
    EntryRecord entry = newRecord(newName);
    entry.firstBlock = old->firstBlock;
    entry.length = old->length;
    entry.commentLength = old->commentLength;
    library.directory.remove(name);
    putEntry(library, entry, newName);
    library.commit();
    return 0;
}

int32_t renameIn(STG_CONTEXT* context, const char* path, const char* name, const char* newName) {
    const OpenLibrary library(context, path, lmi_read_write);
    if (!library) return lmi_file_error;
    return guarded(*library, [&] { return rename(*library, name, newName); });
}

int32_t remove(STG_CONTEXT* context, const char* path, char* name) {
    const OpenLibrary library(context, path, lmi_read_write);
    return library ? LMI_DeleteEntry(library.get(), name) : lmi_file_error;
}

// The code for missing or contradicting arguments, or 0 and the names in lower case.
int32_t cannotCopy(STG_CONTEXT* context, char* name, char* newName, const char* source, const char* target) {
    if (isEmpty(name) || isEmpty(source) || (isEmpty(newName) && isEmpty(target))) return lmi_bad_name;
    if (!context) return lmi_no_context;
    if (!isEmpty(target) && isSameLibrary(source, target)) return lmi_bad_name;
    text::lowerText(name);
    if (newName) text::lowerText(newName);
    return 0;
}

int32_t copyChecked(STG_CONTEXT* context, char* name, char* newName, const char* source, const char* target,
                    bool searchesAll) {
    if (int32_t error = cannotCopy(context, name, newName, source, target)) return error;
    const char* wanted = isEmpty(newName) ? name : newName;
    if (!isEmpty(target)) return copy(context, name, wanted, source, target, searchesAll);
    return std::strcmp(name, wanted) == 0 ? lmi_bad_name : copyWithin(context, name, wanted, source, searchesAll);
}

}   // namespace

int32_t library::copyEntry(LMI_LIBRARY& source, LMI_LIBRARY& target, const char* name) {
    int32_t result = LMI_OpenEntry(&source, std::string(name).data(), lmi_read, nullptr);
    if (result == 0) result = storeEntry(target, name, source.comment, source.entry.modified, *source.reader);
    LMI_CloseEntry(&source);
    return result;
}

int32_t LMI_CopyEntry(STG_CONTEXT* context, char* name, char* newName, const char* source, const char* target) {
    return withinMemory<int32_t>(
        lmi_file_error, [&]() -> int32_t { return copyChecked(context, name, newName, source, target, false); });
}

int32_t LMI_CopyEntrySequential(STG_CONTEXT* context, char* name, char* newName, const char* source,
                                const char* target) {
    return withinMemory<int32_t>(
        lmi_file_error, [&]() -> int32_t { return copyChecked(context, name, newName, source, target, true); });
}

int32_t LMI_MoveEntry(STG_CONTEXT* context, char* name, char* newName, const char* source, const char* target) {
    return withinMemory<int32_t>(lmi_file_error, [&]() -> int32_t {
        if (int32_t error = cannotCopy(context, name, newName, source, target)) return error;
        const char* wanted = isEmpty(newName) ? name : newName;
        if (isEmpty(target)) return renameIn(context, source, name, wanted);
        int32_t result = copy(context, name, wanted, source, target, false);
        return result < 0 ? result : remove(context, source, name);
    });
}
