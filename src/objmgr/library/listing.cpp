// Lists of entries by a pattern.
//
// What is to be listed is gathered first and handed out then, so a callback may change the library through another
// opening. Meanwhile the library counts as having an entry open.

#include <exception>

#include "foundation/text/regexpr.h"
#include "objmgr/library/entries.h"

using namespace library;

namespace {

using State = LMI_LIBRARY::State;

class EntryPattern {
public:
    // False when it is none.
    bool compile(const char* pattern) {
        if (!pattern) return false;
        program_.resize(3 * std::strlen(pattern));
        int32_t error;
        do {
            program_.resize(program_.size() + 16);
            error = shregExprCmpl(program_.data(), pattern, static_cast<uint32_t>(program_.size()));
        } while (error == regexpr_too_large);
        return error == 0;
    }
    bool matches(const char* name) const { return shregExprMatch(name, program_.data()) > 0; }

private:
    std::vector<uint8_t> program_;
};

struct ListedEntry {
    EntryRecord record;
    std::string name;
};

std::vector<ListedEntry> matchingEntries(LMI_LIBRARY& library, const EntryPattern& pattern) {
    const LookUp look(library);
    std::vector<ListedEntry> entries;
    library.directory.walk([&](Node& node) {
        for (EntryRecord* record = node.first(); record; record = node.next(record))
            if (pattern.matches(nameOf(*record))) entries.push_back({*record, nameOf(*record)});
        return true;
    });
    return entries;
}

// A comment that cannot be read does not keep the entry from being listed.
std::string readableComment(LMI_LIBRARY& library, const EntryRecord& entry) {
    try {
        return commentOf(library, entry);
    } catch (const LibraryError&) {
        return {};
    }
}

template <class Visit>
int32_t listEntries(LMI_LIBRARY* library, const char* pattern, Visit visit) {
    if (!library) return lmi_no_library;
    if (library->state != State::idle) return lmi_entry_open;
    EntryPattern compiled;
    if (!compiled.compile(pattern)) return lmi_bad_pattern;
    const int32_t result = guarded(*library, [&] {
        const EntryLock lock(library->store);
        const std::vector<ListedEntry> entries = matchingEntries(*library, compiled);
        library->state = State::listing;
        for (const ListedEntry& entry : entries) visit(entry);
        return 0;
    });
    library->state = State::idle;
    return result;
}

}   // namespace

int32_t LMI_ListEntries(LMI_LIBRARY* library, const char* pattern, LMI_LIST_ENTRY visit, void* user) try {
    return listEntries(library, pattern, [&](const ListedEntry& entry) {
        const LMI_ENTRY_INFO shown = {entry.record.modified, contentSize(entry.record), entry.name.c_str()};
        visit(&shown, user);
    });
} catch (const std::exception&) {
    return lmi_file_error;
}

int32_t LMI_ListEntriesExtended(LMI_LIBRARY* library, const char* pattern, LMI_LIST_ENTRY_EXTENDED visit,
                                void* user) try {
    return listEntries(library, pattern, [&](const ListedEntry& entry) {
        LMI_ENTRY_INFO_EXTENDED shown = {{}, entry.record.modified, contentSize(entry.record), entry.name.c_str(), 'x'};
        readableComment(*library, entry.record).copy(shown.comment, sizeof shown.comment - 1);
        visit(&shown, user);
    });
} catch (const std::exception&) {
    return lmi_file_error;
}

int32_t LMI_ListEntryExists(LMI_LIBRARY* library, const char* pattern, int32_t* found) try {
    if (library && !found) return lmi_no_record;
    return listEntries(library, pattern, [&](const ListedEntry&) { *found = 1; });
} catch (const std::exception&) {
    return lmi_file_error;
}
