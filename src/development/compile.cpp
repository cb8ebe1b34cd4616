/*
 * Turns the stored source of a library entry into a compiled group and saves it. The compile calls
 * for tools differ in the pass that they hand to compileEntry, which reads the old header and the
 * source, makes a new group and lets compileSource split, compile and write it. The entries that
 * were looked at and the folders of sources are kept as parts of the session, so they outlast a
 * call. The last functions judge stored headers by their stamp and rewrite the source of old
 * functions, without compiling.
 */
#include "development/compile.h"

#include <cstring>
#include <exception>
#include <map>
#include <string>
#include <vector>

#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/compiler_library.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/groups/source.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_parts.h"
#include "platform/clock.h"
#include "platform/within_memory.h"

namespace {

constexpr uint32_t previous_stamp = 0x000300A5;   // of groups that must be compiled anew
constexpr uint32_t functions_in_types = 5;        // up to this stamp a function's source had no prototypes

// An entry's source name in the session's storage, for the length of a block.
class SourceName {
public:
    SourceName(obThis* session, const char* entry)
        : session_(session), name_(ob_get_source_entry_name(session, entry)) {}
    ~SourceName() { kzstg_fee(session_->heap, name_); }
    // Declaring this one as deleted also removes copying, so two objects can never free the same
    // name.
    SourceName& operator=(SourceName&&) = delete;

    char* get() const { return name_; }
    // 'u' for a user object, 'x' for a proxy
    char kind() const {
        // Takes the third character after the last point, and setting the bit 0x20 makes a capital
        // small: ".sru" and ".SRU" both give 'u'. The length counts the point, so at least three
        // characters must follow it; otherwise the answer is 0.
        const char* point = std::strrchr(name_, '.');
        return point && std::strlen(point) > 3 ? static_cast<char>(point[3] | 0x20) : 0;
    }

private:
    obThis* session_;
    char* name_;
};

struct Source {
    std::string text;
    uint32_t modified = 0;
    // Borrowed from the arguments of readSource, so the library's name and the SourceName must
    // outlive this.
    const char* missing = nullptr;   // what could not be read: the library or the entry
};

// Reads an entry's text and time, and leaves the library closed on every path. The caller has to
// look at `missing` first, since an empty text alone is no error.
Source readSource(obThis* session, const char* library, char* name) {
    if (int32_t status = ob_open_lib_for_read(session, library)) {
        TRACE(21, "Error %d opening lib %s for source entry %s\n", status, library, name);
        return {{}, 0, library};
    }
    Source source;
    LMI_ENTRY_INFO info;
    // The library must be open by now, because the session's current library is what is asked.
    if (int32_t status = LMI_EntryInformation(session->current_lib, name, &info)) {
        TRACE(21, "Error %d accessing info on source entry %s\n", status, name);
        source.missing = name;
    } else if (int32_t opened = ob_open_entry_for_read(session, name)) {
        TRACE(0, "Error %d opening source entry %s\n", opened, name);
        source.missing = name;
    } else {
        source.modified = info.modified;
        entries::EntryReader reader(session);
        source.text.resize(reader.left());
        reader.read(source.text.data(), reader.left());
        // Cuts the text at its first zero byte: 10 bytes with a zero after the third leave 3
        // characters. Without a zero byte everything stays.
        source.text.resize(std::strlen(source.text.c_str()));
        ob_close_entry(session);
    }
    ob_close_lib(session);
    return source;
}

// A class that another process uses gets an interface class beside it, when it says under which name.
void makeInterface(obThis* session, OB_GROUP* group, const char* library, char kind) {
    // The letter of the source's ending and the group's system class must both fit; with only one
    // of them no interface is made.
    const bool isUserObject = kind == 'u' && group->systemClass == 0x4061;
    const bool isProxy = kind == 'x' && group->systemClass == 0x40BB;
    if (!isUserObject && !isProxy) return;
    ob_class_hndl type = ob_type_reference(session, group, group->nameText());
    uint16_t fieldType = 0, image = 0;
    uint16_t symbol =
        type == no_class ? no_symbol : ob_type_field_search(session, group, type, "proxyname", &fieldType, &image);
    if (symbol == no_symbol) return;
    // The value is a place among the group's constants, and 0 means that the class gives no name.
    const uint32_t value = ob_get_field_init_value(session, group, type, symbol);
    if (!value) return;
    // Copied, because making the interface compiles as well and may drop groups, and this group's
    // constants with them.
    const std::string name = group->constants->textAt(value);
    const ob_group_class_id id = {group->id, type};
    // For a user object the name found is that of the interface. A proxy's interface bears the
    // class's own name, and the name found goes along as the proxy name.
    if (isUserObject)
        ob_create_interface_class(session, id, name.c_str(), library, nullptr, nullptr);
    else
        ob_create_interface_class(session, id, group->nameText(), library, nullptr, name.c_str());
}

// True only when the group is compiled and written. After false the new group is still in the
// session, and compileEntry removes it.
bool compileSource(obThis* session, const char* library, const SourceName& name, const std::string& source,
                   OB_GROUP* group, int32_t pass, int32_t withSource, uint32_t modified) {
    OB_SOURCE_BLOCK* blocks = nullptr;
    uint32_t count = 0;
    char** texts = ob_scan_source_blocks(session, source.c_str(), static_cast<uint32_t>(source.size()), &blocks, &count,
                                         session->work_pool);
    TRACE(56, "Found %d source blocks for %s.\n", count, name.get());
    if (!texts) {
        std::string base = name.get();
        // "w_main.srw" has its point at 6 and becomes "w_main". Without a point rfind gives the
        // largest number, so the minimum keeps the whole name.
        base.resize(std::min(base.size(), base.rfind('.')));
        compiler::report(session, compiler_not_split, base.c_str());
        TRACE(0, "Error %d scanning source\n", compiler_not_split);
        return false;
    }
    // The compiler wants the kinds as an array of their own, in step with the texts.
    std::vector<uint32_t> kinds;
    for (uint32_t i = 0; i < count; ++i) kinds.push_back(blocks[i].kind);
    auto compile = reinterpret_cast<CM_SRC_BLOCK_COMPILE>(compiler::function(session, "cm_src_block_compile"));
    // A compiler function that can't be found counts as a failed compilation, and the blocks are
    // still freed below.
    const bool compiled = compile && compile(session->compiler_ctx, group->id, texts, kinds.data(), count, pass) == 1;
    for (uint32_t i = 0; i < count; ++i) kzstg_fee(session->heap, texts[i]);
    kzstg_fee(session->heap, texts);
    kzstg_fee(session->heap, blocks);
    // Both times are set before the group is written, so that they are stored with it.
    group->modified = modified;
    group->compiled = platform::secondsSince1970();
    if (!group->properties) group->properties = no_properties();   // those of the old group don't fit this one
    // If the compiler fails, nothing is written and the stored group stays as it was.
    if (!compiled || ob_write_group_to_library(session, library, group->id, withSource, nullptr)) return false;
    ob_add_entry_name(session, library, session->groups[group->id].name);
    // Comes after the group is saved, and its failure doesn't change the result: the class itself
    // is compiled.
    makeInterface(session, group, library, name.kind());
    return true;
}

struct UsedEntries {   // a part of the session
    // The items point at the session's own names and are not copies.
    std::vector<OB_COMPILE_ITEM> items;
};

// Whatever the compiler has looked at is still loaded.
void noteUsedEntries(obThis* session) {
    // Must run before unlocked groups are cleared, because a slot whose group is gone is not
    // counted.
    std::vector<OB_COMPILE_ITEM>& items = partOf<UsedEntries>(session).items;
    items.clear();
    for (uint32_t id = 0; id < session->group_count; ++id)
        if (const OB_GROUP_SLOT& slot = session->groups[id]; slot.reference && slot.reference->group && slot.library)
            items.push_back({slot.library->name, slot.name});
}

// The try block spans the whole function, so running out of memory while a string grows also ends
// as 0 and doesn't reach the caller as an exception.
int32_t compileEntry(obThis* session, const char* library, const char* asked, int32_t pass, int32_t withSource) try {
    // Libraries keep the names of entries in lower case, and a group's main class bears the entry's.
    std::string lower = asked;
    text::lowerText(lower.data());
    const char* entry = lower.c_str();
    // The compiler must have a context for this session. Without one the call ends before anything
    // is read, and leaves no message.
    auto context = reinterpret_cast<CM_GET_CURR_THIS>(compiler::function(session, "cm_get_curr_this"));
    if (!context || !context(session)) return 0;

    int32_t status = 0;
    // Read before the new group is made, and only for its time. No header, or one with an older
    // stamp, counts as time 0.
    OB_GROUP* stored = ob_read_group_header(session, library, entry, &status);
    // A class whose source is as old as before keeps its time, so that its descendants still fit it.
    const uint32_t modified = stored && stored->stamp >= group_stamp ? stored->modified : 0;
    if (stored) kzstg_fee(session->heap, stored);

    const SourceName name(session, entry);
    Source source = readSource(session, library, name.get());
    if (source.missing) {
        compiler::report(session, compiler_not_readable, source.missing);
        return 0;
    }
    OB_GROUP* group = ob_new_group(session, library, entry, group_unlocked, pass ? group_ready : group_unfinished);
    if (!group) {
        compiler::report(session, compiler_no_room, nullptr);
        TRACE(0, "Internal Overflow\n");
        return 0;
    }
    // Compiling may drop or move groups, so from here on the group is looked up by its number and
    // the pointer isn't trusted.
    const uint16_t id = group->id;
    // With a stored time of 500, a source from 400 keeps 500, while a source from 600 gets the new
    // group's time. So does an entry with stored time 0.
    const uint32_t time = modified && modified >= source.modified ? modified : group->modified;
    const bool done = compileSource(session, library, name, source.text, group, pass, withSource, time);
    if (!done)
        if (OB_GROUP* left = groupOf(session, id)) ob_remove_group(session, left);
    // Also runs when compiling has failed. The earlier returns above leave the list of the
    // previous compilation in place.
    noteUsedEntries(session);
    ob_clear_unlocked_groups(session);
    return done;
} catch (const std::exception&) {
    return 0;
}

}   // namespace

int32_t ob_compile_lib_entry(obThis* session, const char* library, const char* entry, int32_t withSource) {
    return compileEntry(session, library, entry, pass_whole, withSource);
}
int32_t ob_compile_lib_typedefs(obThis* session, const char* library, const char* entry) {
    return compileEntry(session, library, entry, pass_types, 0);
}
int32_t ob_compile_lib_scripts(obThis* session, const char* library, const char* entry) {
    return compileEntry(session, library, entry, pass_scripts, 0);
}

const OB_COMPILE_ITEM* ob_get_used_entries(obThis* session, uint32_t* count) {
    const std::vector<OB_COMPILE_ITEM>& items = partOf<UsedEntries>(session).items;
    *count = static_cast<uint32_t>(items.size());
    // Without items the pointer may be null, so go by the count.
    return items.data();
}

// In the first two rounds a class may still refer to something unknown, so their failures are
// forgotten along with their messages. Only the last, whole compilation decides the result and
// leaves its messages.
int32_t ob_compile_lib_entry_3_pass(obThis* session, const char* library, const char* entry) {
    // Classes that refer to each other are only all known after the second time.
    for (int32_t round = 0; round < 2; ++round)
        if (!ob_compile_lib_typedefs(session, library, entry)) ob_free_compiler_messages(session);
    return ob_compile_lib_entry(session, library, entry, 1);
}

namespace {

struct SourceFolders {   // a part of the session
    // The key is the library's name exactly as given: another spelling or case of the same path is
    // another key.
    std::map<std::string, std::string> ofLibrary;
    // Holds the text whose pointer ob_get_source_folder returns, which is why each call overwrites
    // the answer before it.
    std::string answer;
};

}   // namespace

void ob_set_source_folder(obThis* session, const char* library, const char* folder) {
    // The 0 is there only to give withinMemory a result; the caller isn't told when memory runs
    // out.
    withinMemory(0, [&] { return partOf<SourceFolders>(session).ofLibrary[library] = folder, 0; });
}
const char* ob_get_source_folder(obThis* session, const char* library) {
    return withinMemory("", [&]() -> const char* {
        auto& folders = partOf<SourceFolders>(session);
        const auto known = folders.ofLibrary.find(library);
        const std::string path(library);
        // "c:/apps/x.lib" has its last separator at 7, so the first 8 characters, "c:/apps/", are
        // the answer. Without a separator the sum wraps to 0 and the folder is empty. A folder
        // that was set comes back as it was given, with no separator added.
        folders.answer =
            known == folders.ofLibrary.end() ? path.substr(0, path.find_last_of("/\\") + 1) : known->second;
        return folders.answer.c_str();
    });
}

// The group is loaded unlocked, so the next clearing of unlocked groups may drop it again.
int32_t ob_load_appl_group(obThis* session) {
    return session->appl_lib && session->appl_name &&
           ob_load_group(session, session->appl_lib, session->appl_name, group_unlocked, 0) != nullptr;
}

// ---- entries of old versions

int32_t ob_is_vers2_obj(obThis* session, const char* library, const char* entry, int32_t* present) {
    session->last_status = 0;
    int32_t status = 0;
    OB_GROUP* header = ob_read_group_header(session, library, entry, &status);
    *present = header != nullptr;
    // No header: the result and `present` are both 0 and `last_status` stays 0, which tells this
    // case from an entry that is there but old.
    if (!header) return 0;
    int32_t result = 1;
    // The stamp is tested before the build state, so an entry that is both old and partially built
    // is reported as too old.
    if (header->stamp <= previous_stamp) {
        session->last_status = status_too_old;
        result = 0;
    } else if (header->buildState() == build_partial) {
        session->last_status = status_partially_built;
        result = 0;
    } else if (header->stamp > group_stamp) {
        session->last_status = status_too_old;
        *present = 0;
    }
    kzstg_fee(session->heap, header);
    return result;
}

namespace {

// Finds the letters in any case and anywhere, also inside a longer word: "type" is found in
// "prototypes". Starting from npos gives npos.
size_t findWord(const std::string& text, const char* word, size_t from) {
    const size_t length = std::strlen(word);
    for (size_t at = from; at != std::string::npos && at + length <= text.size(); ++at)
        if (!strncasecmp(text.c_str() + at, word, length)) return at;
    return std::string::npos;
}

// The function's head is also told among forward prototypes. Empty when the text has none of the words.
std::string withPrototypes(const std::string& old) {
    // Each search starts where the one before ended, and a part that isn't found passes npos on to
    // the last test. "global" is looked for only after the line of "end type", so that one in the
    // type's own head isn't taken for the function's.
    const size_t type = findWord(old, "type", 0);
    const size_t endType = type == std::string::npos ? type : findWord(old, "end type", type);
    const size_t line = endType == std::string::npos ? endType : old.find('\n', endType);
    const size_t head = line == std::string::npos ? line : findWord(old, "global", line);
    const size_t bracket = head == std::string::npos ? head : old.find(')', head);
    if (bracket == std::string::npos) return {};
    // The head, from "global" up to and including the first closing bracket, is copied and not
    // moved: the function itself still follows in full after the prototypes.
    return old.substr(0, line + 1) + "forward prototypes\r\n" + old.substr(head, bracket + 1 - head) +
           "\r\nend prototypes\r\n" + old.substr(line + 1);
}

}   // namespace

int32_t ob_convert_to_ver2_source(obThis* session, const char* library, const char* entry) try {
    int32_t status = 0;
    OB_GROUP* header = ob_read_group_header(session, library, entry, &status);
    if (!header) return 0;
    const uint32_t stamp = header->stamp;
    kzstg_fee(session->heap, header);
    // Only functions with a stamp of 5 or less are changed; 6 is already new enough, and other
    // kinds of entries need nothing.
    if (extensionLetter(entry) != 'f' || stamp > functions_in_types) return 1;

    const SourceName name(session, entry);
    // readSource has closed the library again when it returns, so it can be opened for writing
    // below.
    const Source source = readSource(session, library, name.get());
    if (source.missing) return 0;
    const std::string text = withPrototypes(source.text);
    // One of the expected words is missing. The stored source hasn't been touched yet and stays as
    // it is.
    if (text.empty()) {
        TRACE(0, "Error converting function source\n");
        return 0;
    }
    if (ob_open_lib_for_write(session, library)) return 0;
    const bool opened = !ob_open_entry_for_write(session, name.get(), nullptr);
    const bool written = opened && !ob_write(session, text.data(), static_cast<uint32_t>(text.size()));
    ob_close_entry(session);
    ob_close_lib(session);
    return written;
} catch (const std::exception&) {
    return 0;
}
