// The source entry of a group: the texts of its types, one after the other.
//
// Writing and reading go through the types in one order, four times: the initial declarations, the structures, the blocks
// of variables, and then all others, each with its further texts and its routines. Not everything has a text, and a person
// may have written the entry in another order. So when it is read, each takes the first text that is left of its kind and
// name.

#include <algorithm>
#include <cstring>
#include <exception>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/process/trace.h"
#include "foundation/text/names.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/groups/source.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "platform/within_memory.h"

namespace {

constexpr int32_t trace_errors = 0;
constexpr uint16_t routine_kind_bits = 0x003E;   // of a routine's name: 0 for one with a script

struct Type {
    ob_class_entry* entry;
    const char* name;
};

// In the order of the names. Classes of other groups are left out.
std::vector<Type> typesOf(obThis* session, OB_GROUP* group) {
    std::vector<Type> out;
    const OB_LOOKSYM& names = group->types->types;
    for (uint32_t i = 0; names.lookup && i < names.lookup->count; ++i) {
        const OB_LOOKUP_ENTRY& name = names.lookup->entries[i];
        if (!name.isInUse() || (name.cell.flags & cell_passing) == symbol_external) continue;
        if (name.target() >= group->types->descriptor->usedSlots) continue;
        out.push_back({group->types->descriptor->entries + name.target(), names.names->textAt(name.name)});
    }
    (void)session;
    return out;
}

enum Pass { pass_initial, pass_structures, pass_variables, pass_others, pass_count };

Pass passOf(obThis* session, OB_GROUP* group, ob_class_entry* entry) {
    switch (entry->slot->kind()) {
    case slot_init_source: return pass_initial;
    case slot_var_block: return pass_variables;
    case slot_inherited: return pass_count;
    default: return ob_is_structure_class(session, group, entry, group->types) ? pass_structures : pass_others;
    }
}

// Calls visit(type, pass) in the order of the entry, until it answers false.
template <class Visit>
bool inOrder(obThis* session, OB_GROUP* group, Visit visit) {
    const std::vector<Type> types = typesOf(session, group);
    for (int pass = pass_initial; pass < pass_count; ++pass)
        for (const Type& type : types) {
            if (passOf(session, group, type.entry) != pass) continue;
            if (!visit(type, static_cast<Pass>(pass))) return false;
            if (pass == pass_initial) break;   // there is one
        }
    return true;
}

struct Text {
    char** place;
    uint32_t* length;
    OB_SOURCE_KIND kind;
};

// The further texts of a class, whether it has them or not.
struct FurtherText {
    uint16_t mark;
    char* ob_class_entry::*text;
    uint32_t ob_class_entry::*length;
    OB_SOURCE_KIND kind;
    OB_BLOCK_KIND block;
};
constexpr FurtherText further[] = {
    {slot_has_proto_source, &ob_class_entry::protoSource, &ob_class_entry::protoSourceLength, source_prototypes,
     block_externals},
    {slot_has_variable_source, &ob_class_entry::variableSource, &ob_class_entry::variableSourceLength,
     source_instance_variables, block_rest},
    {slot_has_forward_protos, &ob_class_entry::forwardProtos, &ob_class_entry::forwardProtosLength,
     source_forward_prototypes, block_prototypes},
};

struct Routine {
    ob_routine* routine;
    ob_vtable_id row;
    const char* name;   // "+" before an event's
};

// The routines of a class that may have scripts, in the order of their names.
std::vector<Routine> routinesOf(obThis* session, ob_class_entry* entry) {
    std::vector<Routine> out;
    const OB_LOOKUP* names = entry->modules.lookup;
    for (uint32_t i = 0; names && i < names->count; ++i) {
        const OB_LOOKUP_ENTRY& name = names->entries[i];
        if (!name.isInUse() || name.cell.flags & routine_kind_bits) continue;
        if (name.target() >= entry->definition->prototypeCount) continue;
        const ob_proto& prototype = entry->protoRecords[name.target()];
        int32_t isEvent = 0;
        ob_routine* routine = ob_fetch_routine(session, entry, prototype.routine_id, &isEvent);
        if (routine) out.push_back({routine, prototype.vtable_id, entry->modules.names->textAt(name.name)});
    }
    return out;
}

// How many rows of its function table the class has from its ancestor.
uint32_t inheritedRows(obThis* session, OB_GROUP* group, const ob_class_entry* entry) {
    const ob_class_hndl super = entry->definition->super;
    const ob_class_entry* ancestor = super == no_class ? nullptr : ob_get_class_entry(session, &group, super);
    return ancestor && ancestor->definition ? ancestor->definition->rowCount : 0;
}

bool hasScript(const std::vector<Routine>& routines) {
    for (const Routine& one : routines)
        if (one.routine->source && *one.routine->source) return true;
    return false;
}

// ---- collecting all texts, for writing and for tools

template <class Give>   // give(text, kind) answers false to stop
bool textsOf(obThis* session, OB_GROUP* group, const Type& type, Pass pass, Give give) {
    ob_class_entry* entry = type.entry;
    const OB_SOURCE_KIND kind = pass == pass_initial     ? source_initial
                                : pass == pass_variables ? source_variables
                                                         : source_class;
    if (!give(entry->source, kind)) return false;
    if (pass != pass_others || entry->slot->kind() != slot_class) return true;
    const std::vector<Routine> routines = routinesOf(session, entry);
    if ((!entry->forwardProtos || !*entry->forwardProtos) && hasScript(routines))
        ob_build_forward_prototypes(session, group, entry);
    for (const FurtherText& text : further)
        if (!give(entry->*text.text, text.kind)) return false;
    const uint32_t inherited = inheritedRows(session, group, entry);
    for (const Routine& one : routines) {
        const bool isInherited = static_cast<uint16_t>(one.row) < inherited;
        if (!give(one.routine->source, isInherited ? source_inherited_routine : source_routine)) return false;
    }
    return true;
}

// ---- giving blocks back

// Whose text it is.
struct Owner {
    OB_BLOCK_KIND kind;
    std::string_view type = {}, routine = {};   // empty where the kind says enough
    bool isMain = true;                         // a routine without a type in its head belongs to the main class
};

// "global type main from Window": main; "public function long main.add (long n)": main and add
class Head {
public:
    Head(std::string_view text, uint32_t kind) {
        text = afterComments(text);
        text = text.substr(0, text.find_first_of("(;\r\n"));
        text = text.substr(0, text.find("//"));
        std::string_view word, last;
        for (; !(word = next(text)).empty(); last = word) {
            if (kind == block_type && text::isSameName(last, "type")) {
                type = word;
                return;
            }
            isEvent |= text::isSameName(word, "event");
        }
        const size_t point = last.find('.');
        if (point != last.npos) type = last.substr(0, point);
        routine = last.substr(point + 1);   // the whole word without a point
    }

    std::string_view type, routine;
    bool isEvent = false;

private:
    static std::string_view next(std::string_view& text) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
        const std::string_view word = text.substr(0, text.find_first_of(" \t"));
        text.remove_prefix(word.size());
        return word;
    }
};

// The last line of forward prototypes. All of them belong to one class.
std::string_view lastPrototype(std::string_view text) {
    std::string_view last;
    while (!(text = afterComments(text)).empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        if (line.find('(') != line.npos) last = line;
        text.remove_prefix(line.size());
    }
    return last;
}

class Blocks {
public:
    Blocks(obThis* session, STG_POOL* pool, char** texts, const OB_SOURCE_BLOCK* blocks, uint32_t count)
        : session_(session), pool_(pool), texts_(texts, texts + count), blocks_(blocks) {}
    ~Blocks() {
        for (char* text : texts_) ob_free_memory(session_, text);   // of what the group doesn't declare
    }
    Blocks& operator=(Blocks&&) = delete;

    // With what goes on with it. An owner for whom there is none keeps what it has.
    void take(const Owner& owner, char** text, uint32_t* length) {
        size_t at = 0;
        while (at < texts_.size() && !(texts_[at] && fits(blocks_[at], texts_[at], owner))) ++at;
        if (at == texts_.size()) return;
        *text = std::exchange(texts_[at], nullptr);
        std::string whole;
        while (++at < texts_.size() && blocks_[at].kind == block_continued && texts_[at]) {
            whole += texts_[at];
            ob_free_memory(session_, std::exchange(texts_[at], nullptr));
        }
        if (!whole.empty()) {
            whole.insert(0, *text);
            ob_free_memory(session_, std::exchange(*text, ob_strdup(session_, whole.c_str(), pool_)));
        }
        *length = *text ? lengthWithoutLineEnd(*text) + 1 : 0;
    }

    // Whether there is a text that the group doesn't declare, such as a function that nobody has compiled yet.
    bool hasUndeclared() const {
        return std::ranges::any_of(texts_, [](const char* text) { return text && !afterComments(text).empty(); });
    }

private:
    // Each text is written with a line end. So it has none here, and a source that is saved again and again doesn't grow.
    static uint32_t lengthWithoutLineEnd(char* text) {
        size_t length = std::strlen(text);
        if (length && text[length - 1] == '\n') --length;
        if (length && text[length - 1] == '\r') --length;
        text[length] = 0;
        return static_cast<uint32_t>(length);
    }

    static bool fits(const OB_SOURCE_BLOCK& block, const char* text, const Owner& owner) {
        if (block.kind < block_forward) return block.kind != block_continued;   // nothing is known of it
        if (block.kind != owner.kind) return false;
        if (owner.type.empty()) return true;
        const Head head(block.kind == block_prototypes ? lastPrototype(text) : text, block.kind);
        if (head.type.empty() ? !owner.isMain : !text::isSameName(head.type, owner.type)) return false;
        if (owner.routine.empty()) return true;
        return head.isEvent == owner.routine.starts_with('+') &&
               text::isSameName(head.routine, owner.routine.substr(head.isEvent));
    }

    obThis* session_;
    STG_POOL* pool_;
    std::vector<char*> texts_;
    const OB_SOURCE_BLOCK* blocks_;
};

}   // namespace

int32_t group_io::ob_is_structure_class(obThis*, OB_GROUP* group, ob_class_entry* entry, ob_typedef* types) {
    if (entry->slot->kind() != slot_class || !entry->definition) return 0;
    const ob_class_hndl ancestor = entry->definition->super;
    const OB_LOOKUP_ENTRY* name = ancestor == no_class ? nullptr : types->types.at(typeIndexOf(ancestor));
    if (!name || (name->cell.flags & 0x00FF) <= 63 || name->target() >= group->globals->count) return 0;
    return group->globals->entries[name->target()].type == kind_structure;
}

int32_t group_io::ob_group_src_write(obThis* session, OB_GROUP* group) {
    int32_t status = status_done;
    inOrder(session, group, [&](const Type& type, Pass pass) {
        return textsOf(session, group, type, pass, [&](const char* text, OB_SOURCE_KIND) {
            const size_t length = text ? std::strlen(text) : 0;
            if (!length) return true;
            status = ob_write(session, text, static_cast<uint32_t>(length));
            if (!status) status = ob_write(session, "\r\n", 2);
            return status == status_done;
        });
    });
    return status;
}

// From the open entry to the classes of the group.
static int32_t takeSource(obThis* session, OB_GROUP* group) {
    const std::string text(reinterpret_cast<const char*>(session->read_buffer), session->read_length);
    OB_SOURCE_BLOCK* blocks = nullptr;
    uint32_t count = 0;
    char** texts =
        ob_scan_source_blocks(session, text.c_str(), static_cast<uint32_t>(text.size()), &blocks, &count, group->pool);
    if (!texts) return status_source_damaged;
    const int32_t status = ob_assign_source_blocks(session, group, texts, blocks, count);
    ob_free_memory(session, texts);
    ob_free_memory(session, blocks);
    return status;
}

int32_t group_io::ob_read_group_source(obThis* session, const char* library, const char* entry, OB_GROUP* group) {
    char* source = ob_get_source_entry_name(session, entry);
    if (!source) return status_not_opened;
    int32_t status = ob_open_lib_for_read(session, library);
    if (status) {
        TRACE(trace_errors, "Error %d opening library %s\n", status, library);
        ob_free_memory(session, source);
        return status;
    }
    LMI_ENTRY_INFO info = {};
    if (const int32_t result = LMI_EntryInformation(session->current_lib, source, &info); result < 0) {
        status = result == lmi_no_entry ? status_damaged : status_not_opened;
        TRACE(trace_errors, "Error %d accessing info on source entry %s\n", status, source);
    } else {
        status = ob_open_entry_for_read(session, source);
        if (!status) status = withinMemory<int32_t>(status_source_damaged, [&] { return takeSource(session, group); });
        ob_close_entry(session);
    }
    ob_close_lib(session);
    ob_free_memory(session, source);
    return status;
}

int32_t group_io::ob_assign_source_blocks(obThis* session, OB_GROUP* group, char** texts, const OB_SOURCE_BLOCK* blocks,
                                          uint32_t count) {
    Blocks left(session, group->pool, texts, blocks, count);
    inOrder(session, group, [&](const Type& type, Pass pass) {
        ob_class_entry* entry = type.entry;
        const bool isClass = entry->slot->kind() == slot_class, isMain = text::isSameName(type.name, group->nameText());
        if (pass == pass_others && !isClass && entry->slot->kind() != slot_enum) return true;
        const Owner owner = pass == pass_initial                      ? Owner{block_forward}
                            : pass != pass_variables                  ? Owner{block_type, type.name}
                            : text::isSameName(type.name, "_globsrc") ? Owner{block_globals}
                                                                      : Owner{block_shared};
        left.take(owner, &entry->source, &entry->sourceLength);
        if (pass != pass_others || !isClass) return true;
        for (const FurtherText& text : further)
            if (entry->slot->flags & text.mark)
                left.take(text.block == block_prototypes ? Owner{text.block, type.name, {}, isMain} : Owner{text.block},
                          &(entry->*text.text), &(entry->*text.length));
        for (const Routine& one : routinesOf(session, entry))
            left.take({block_routine, type.name, one.name, isMain}, &one.routine->source, &one.routine->sourceLength);
        return true;
    });
    return left.hasUndeclared() ? status_source_damaged : status_done;
}

// ---- for development tools

KZ_API char** ob_get_source_from_group(obThis* session, OB_GROUP* group, uint32_t** kinds, uint32_t* count,
                                       STG_POOL* pool, OB_LAST_EDIT** lastEdits, uint32_t* lastEditCount) try {
    SH_GRWBLK texts, textKinds, edits;
    sh_grwblk_init(&texts, 10, sizeof(char*));
    sh_grwblk_init(&textKinds, 10, sizeof(uint32_t));
    sh_grwblk_init(&edits, 10, sizeof(OB_LAST_EDIT));
    ob_load_group_source(session, group->id);
    inOrder(session, group, [&](const Type& type, Pass pass) {
        textsOf(session, group, type, pass, [&](const char* text, OB_SOURCE_KIND kind) {
            char* copy = text && *text ? ob_strdup(session, text, pool) : nullptr;
            if (!copy) return true;
            const uint32_t word = kind;
            sh_add_to_grwblk(session->heap, &texts, &copy, nullptr);
            sh_add_to_grwblk(session->heap, &textKinds, &word, nullptr);
            return true;
        });
        if (pass == pass_others && type.entry->definition && type.entry->definition->lastEdited) {
            const OB_LAST_EDIT edit = {type.name, static_cast<ob_vtable_id>(type.entry->definition->lastEdited)};
            sh_add_to_grwblk(session->heap, &edits, &edit, nullptr);
        }
        return true;
    });
    *lastEdits = static_cast<OB_LAST_EDIT*>(sh_grwblk_close(session->heap, &edits, lastEditCount));
    *kinds = static_cast<uint32_t*>(sh_grwblk_close(session->heap, &textKinds, count));
    return static_cast<char**>(sh_grwblk_close(session->heap, &texts, count));
} catch (const std::exception&) {
    return nullptr;
}

KZ_API void obUpdateSrcLastEdit(obThis* session, OB_GROUP* group, const OB_LAST_EDIT* lastEdits, uint32_t count) {
    for (const OB_LAST_EDIT* edit = lastEdits; edit < lastEdits + count; ++edit) {
        const ob_class_hndl type = ob_type_reference(session, group, edit->className);
        OB_GROUP* owner = group;
        ob_class_entry* entry = type == no_class ? nullptr : ob_get_class_entry(session, &owner, type);
        if (entry && entry->definition) entry->definition->lastEdited = static_cast<uint16_t>(edit->row);
    }
}
