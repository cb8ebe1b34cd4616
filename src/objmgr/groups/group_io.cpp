// The compiled entry of a group: writing it, and reading it whole or in part.
//
// Saving writes what is stored from copies. So the references of a group stay resolved for those who use it, and the
// session keeps the values of its variables.

#include "objmgr/groups/group_io.h"

#include <cstring>
#include <exception>
#include <string>
#include <utility>

#include "foundation/process/trace.h"
#include "objmgr/build_parameters.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/groups/properties.h"
#include "objmgr/groups/source.h"
#include "objmgr/groups/stored_values.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/values.h"
#include "platform/within_memory.h"

namespace {

constexpr int32_t trace_errors = 0, trace_statistics = 29, trace_dump = 47;
constexpr uint32_t header_size = 16;
constexpr uint16_t refused_flag = 0x0001, resolved_marks = 0x0060;
static_assert(offsetof(OB_GROUP, id) == header_size);

// What stamps of old versions mean for the partial reader.
constexpr uint32_t oldest_stamp = 0x00010000, last_oldest_constants = 0x00030000, last_short_header = 0x00030002,
                   last_old_constants = 0x00030010;

class OpenedLibrary {   // until the end of the block
public:
    OpenedLibrary(obThis* session, int32_t status) : session_(session), status_(status) {}
    OpenedLibrary& operator=(OpenedLibrary&&) = delete;
    ~OpenedLibrary() {
        if (status_ == status_done) ob_close_lib(session_);
    }
    int32_t status() const { return status_; }

private:
    obThis* session_;
    int32_t status_;
};

bool counts() {
    return isTraceHeard() && sh_dbg_query(sh_dbg_this(), trace_statistics);
}

// ---- writing

// References as they were before linking. The copy lies in the session's memory, and is empty without memory.
OB_GLBSYM unresolved(obThis* session, const OB_GROUP* group) {
    OB_GLBSYM symbols = *group->globals;
    if (!symbols.entries) return symbols;
    symbols.entries = ob_copy_glbsym_entries(session, group->globals, nullptr);
    for (uint32_t i = 0; symbols.entries && i < symbols.count; ++i) {
        OB_GLBSYM_ENTRY& symbol = symbols.entries[i];
        symbol.group = no_group;   // ids are the session's
        if (symbol.scope() != global_reference) continue;
        symbol.target = no_symbol;
        symbol.flags = static_cast<uint16_t>(symbol.flags & ~resolved_marks);
    }
    return symbols;
}

int32_t writeSections(obThis* session, OB_GROUP* group, OB_GLBSYM* globals, OB_LOOKSYM* variables) {
    const OB_GROUP_PREAMBLE preamble = {group->stamp, group->systemClass, 0};
    if (int32_t status = ob_write(session, &preamble, sizeof preamble)) return status;
    if (int32_t status = ob_write(session, group, header_size)) return status;
    if (int32_t status = ob_glbsym_write(session, globals)) return status;
    if (int32_t status = ob_const_write(session, group->constants)) return status;
    if (int32_t status = ob_looksym_write(session, variables)) return status;
    return ob_typedef_write(session, group);
}

template <class Write>
int32_t writeEntry(obThis* session, const char* entry, const char* comment, const char* what, Write write) {
    int32_t status = ob_open_entry_for_write(session, entry, comment);
    if (status) {
        TRACE(trace_errors, "Error %d opening %s entry %s\n", status, what, entry);
        return status;
    }
    status = withinMemory<int32_t>(status_not_written, write);
    if (status) giveUpEntry(session);
    const int32_t closed = ob_close_entry(session);
    if (!status) status = closed;
    if (status) TRACE(trace_errors, "Error %d writing %s entry %s\n", status, what, entry);
    return status;
}

std::string propertyEntryOf(const char* entry) {
    std::string name(entry);
    return name.substr(0, name.find('.')) + ".prp";
}

int32_t writeProperties(obThis* session, OB_GROUP* group, const char* entry, bool isNew) try {
    std::string properties = propertyEntryOf(entry);
    if (!group->properties && !isNew) return status_done;   // nobody has looked at what is stored
    if (!group->properties || group->properties == no_properties()) {
        if (LMI_EntryExists(session->current_lib, properties.data()) == 0)
            ob_lib_entry_delete(session, properties.c_str());
        return status_done;
    }
    return writeEntry(session, properties.c_str(), nullptr, "property", [&]() -> int32_t {
        return ob_write_group_properties(session, group) ? status_not_written : status_done;
    });
} catch (const std::exception&) {
    return status_not_written;
}

// ---- reading

OB_GROUP* newGroupRecord(obThis* session, const char* entry) {
    GroupLoaderRegistry* registry = loaderRegistry();
    if (!registry) return nullptr;
    STG_POOL* pool = kzstg_new_pool(registry->heap);
    if (!pool) return nullptr;
    TRACE(3, "Object group subpool:\n");
    TRACE(3, "GetSubPool  : SP = %4ld\n", pool);
    if (entry) kzstg_set_pool_name(registry->heap, pool, entry);
    auto* group = newRecord<OB_GROUP>(session->heap, pool);
    if (!group) {
        kzstg_free_pool(registry->heap, pool);
        return nullptr;
    }
    group->pool = pool;
    group->id = no_group;
    return group;
}

void readHeader(EntryReader& reader, uint32_t stamp, OB_GROUP* group) {
    if (stamp > last_old_constants) {
        reader.read(group, header_size);
        return;
    }
    group->name = stamp > last_short_header ? reader.read<uint32_t>() : reader.read<uint16_t>();
    group->modified = reader.read<uint32_t>();
    group->compiled = reader.read<uint32_t>();
    group->flags = reader.read<uint16_t>();
}

OB_CONPOOL* readConstants(obThis* session, uint32_t stamp, STG_POOL* pool) {
    if (stamp <= last_oldest_constants) return ob_old_const_read(session, 200, pool);
    if (stamp <= last_old_constants) return ob_const_read_chg(session, 200, pool);
    return ob_const_read(session, 200, pool, 1);
}

// The name is a text of the group's constants.
bool hasName(const OB_GROUP* group) {
    const uint32_t position = group->name & position_bits;
    const OB_CONPOOL* constants = group->constants;
    return constants && position < constants->dataUsed &&
           std::memchr(constants->data + position, 0, constants->dataUsed - position);
}

bool readSymbols(obThis* session, uint32_t stamp, OB_GROUP* group) {
    group->globals = stamp > last_short_header ? ob_glbsym_read(session, 10, group->pool)
                                               : ob_old_glbsym_read(session, 10, group->pool);
    if (!group->globals) return false;
    group->constants = readConstants(session, stamp, group->pool);
    return hasName(group) && areNamesSound(group->globals, group->constants);
}

template <class Read>
OB_GROUP* readFrom(obThis* session, const char* library, const char* entry, int32_t* status, Read read) {
    OpenedLibrary opened(session, ob_open_lib_for_read(session, library));
    *status = opened.status();
    if (*status) {
        TRACE(trace_errors, "Error %d opening library %s\n", *status, library);
        return nullptr;
    }
    *status = ob_open_entry_for_read(session, entry);
    if (*status) TRACE(trace_errors, "Error %d opening object entry %s\n", *status, entry);
    OB_GROUP* group = *status ? nullptr : read();
    ob_close_entry(session);
    return group;
}

}   // namespace

// ---- writing

// No address may be stored: what a variable owns becomes a constant, and a variable with an object an empty one.
int32_t group_io::ob_make_stored_variables(obThis* session, OB_GROUP* group, OB_LOOKUP** out) {
    const OB_GROUP_SLOT* slot = group->id < session->group_count ? session->groups + group->id : nullptr;
    OB_LOOKSYM variables = slot && slot->sharedVariables ? *slot->sharedVariables : group->sharedVariables;
    *out = nullptr;
    if (!variables.lookup) return status_done;
    *out = variables.lookup = ob_lookup_copy(session, variables.lookup, group->pool);
    if (!*out) return status_not_written;

    bool owns = false;
    for (uint32_t i = 0; i < variables.lookup->count; ++i) {
        OB_DATA_NODE& cell = variables.lookup->entries[i].cell;
        if (cell.flags & cell_passing || cell.style() != ptr_style) continue;
        if (cell.holdsObject() || !(cell.flags & cell_produced)) {
            cell.value = 0;
        } else if (cell.value) {
            ot_copy_value(session, group->id, &cell, 1, 0, 0);
            owns = true;
        }
    }
    if (!owns) return status_done;
    CurrentGroup current(session, group);
    if (ob_convert_symtab_to_const(session, group, &variables) == 1) return status_done;
    ob_looksym_free_values(session, &variables);
    ob_del_lookup(session, std::exchange(*out, nullptr));
    return status_not_written;
}

void group_io::ob_set_stored_variables(obThis* session, OB_GROUP* group, OB_LOOKUP* variables) {
    if (OB_LOOKUP* old = std::exchange(group->sharedVariables.lookup, variables)) ob_del_lookup(session, old);
    group->hasSharedImage = 1;
}

int32_t group_io::ob_group_write(obThis* session, OB_GROUP* group) {
    LoadLocked locked;
    const bool builds = session->mode == mode_building;
    OB_GLBSYM globals = builds ? *group->globals : unresolved(session, group);
    // What the build has resolved. The group was given up and read again since.
    OB_GLBSYM_ENTRY* linked =
        builds && group->id < session->group_count ? session->groups[group->id].savedReferences : nullptr;
    if (linked) globals.entries = linked;
    OB_LOOKSYM variables = group->sharedVariables;
    int32_t status = ob_make_stored_variables(session, group, &variables.lookup);
    if (!status) status = writeSections(session, group, &globals, &variables);
    if (!status) {
        group->changed = 0;
        ob_set_stored_variables(session, group, variables.lookup);
    } else if (variables.lookup) {
        ob_del_lookup(session, variables.lookup);
    }
    if (!builds) ob_free_memory(session, globals.entries);
    return status;
}

int32_t group_io::ob_write_group_to_library(obThis* session, const char* library, uint16_t groupId, int32_t withSource,
                                            const char* comment) try {
    OB_GROUP* group = groupOf(session, groupId);
    if (!group) return session->last_status ? session->last_status : status_missing;
    for (uint32_t i = 0; i < group->types->descriptor->usedSlots; ++i) {
        const ob_class_slot& type = group->types->descriptor->slots[i];
        if (!type.isInUse() || type.kind() != slot_class) continue;
        ob_class_entry& entry = group->types->descriptor->entries[i];
        entry.ownRows = ob_collect_own_vtable_entries(session, group, &entry);
        if (withSource && !entry.forwardProtos) ob_build_forward_prototypes(session, group, &entry);
    }

    const std::string entry = session->groups[groupId].name;

    // An executable's library is open from the beginning of its build to the end. In any other one the group, its source
    // and its properties change together.
    const bool builds = session->mode == mode_building;
    if (builds) {
        session->current_lib = partOf<BuildState>(session).executable;
    } else if (int32_t status = ob_open_lib_for_write(session, library)) {
        return status;
    } else {
        LMI_BeginChanges(session->current_lib);
    }
    const bool isNew = !group->hasSharedImage;   // neither read nor saved yet: what its name had isn't its own
    int32_t status =
        writeEntry(session, entry.c_str(), nullptr, "group", [&] { return ob_group_write(session, group); });
    if (!status && withSource) {
        char* source = ob_get_source_entry_name(session, entry.c_str());
        status =
            source ? writeEntry(session, source, comment, "source", [&] { return ob_group_src_write(session, group); })
                   : static_cast<int32_t>(status_not_written);
        ob_free_memory(session, source);
    }
    if (!builds) {
        if (!status) status = writeProperties(session, group, entry.c_str(), isNew);
        if (LMI_EndChanges(session->current_lib, !status) < 0) status = status_not_written;
        ob_close_lib(session);
    }
    if (!status && isTraceHeard() && sh_dbg_query(sh_dbg_this(), trace_dump)) ob_dump_group(session, group);
    return status;
} catch (const std::exception&) {
    return status_not_written;
}

// ---- reading

OB_GROUP* group_io::ob_group_read(obThis* session, int32_t* status, const char* entry, const char*, uint16_t groupId) {
    const bool countsRecords = counts();
    if (countsRecords) {
        ob_io_stat_reset(session);
        TRACE(trace_statistics, "Reading Object Group: %s\n\n", entry);
        ob_io_stat_count(session, io_group, sizeof(OB_GROUP_PREAMBLE));
        ob_io_stat_count(session, io_group, header_size);
    }
    EntryReader reader(session);
    const auto preamble = reader.read<OB_GROUP_PREAMBLE>();
    *status = reader.failed()                 ? status_damaged
              : preamble.stamp < group_stamp  ? status_too_old
              : preamble.flags & refused_flag ? status_refused
                                              : status_done;
    if (*status) return nullptr;

    LoadLocked locked;   // the storage of all groups is the registry's
    OB_GROUP* group = newGroupRecord(session, entry);
    *status = status_damaged;
    if (!group) return nullptr;
    readHeader(reader, preamble.stamp, group);
    group->stamp = preamble.stamp;
    group->systemClass = preamble.systemClass;
    group->id = groupId;
    if (group->buildState() == build_partial && session->mode != mode_compiling && session->mode != mode_listing) {
        *status = status_partially_built;
    } else if (!reader.failed() && readSymbols(session, preamble.stamp, group) &&
               ob_looksym_read(session, &group->sharedVariables, group->pool) == 0 &&
               ob_typedef_read(session, 10, group, group->pool) && stored_values::areSound(*group)) {
        *status = status_done;
        group->hasSharedImage = 1;
    }
    if (countsRecords) ob_io_stat_print(session);
    if (!*status) return group;
    group->types = nullptr;   // what was read by half goes with the pool
    ob_del_group_structure(session, group);
    return nullptr;
}

OB_GROUP* group_io::ob_group_glbsym_read(obThis* session, int32_t* status) {
    EntryReader reader(session);
    const auto preamble = reader.read<OB_GROUP_PREAMBLE>();
    *status = reader.failed()                 ? status_damaged
              : preamble.stamp < oldest_stamp ? status_too_old
              : preamble.flags & refused_flag ? status_refused
                                              : status_done;
    if (*status) return nullptr;
    LoadLocked locked;
    OB_GROUP* group = newGroupRecord(session, nullptr);
    *status = status_damaged;
    if (!group) return nullptr;
    readHeader(reader, preamble.stamp, group);
    group->stamp = preamble.stamp;
    group->systemClass = preamble.systemClass;
    if (!reader.failed() && readSymbols(session, preamble.stamp, group)) {
        *status = status_done;
        return group;
    }
    ob_del_group_structure(session, group);
    return nullptr;
}

OB_GROUP* group_io::ob_read_group_from_library(obThis* session, const char* library, const char* entry,
                                               uint16_t groupId, int32_t* status) {
    return readFrom(session, library, entry, status,
                    [&] { return ob_group_read(session, status, entry, library, groupId); });
}

OB_GROUP* group_io::ob_read_group_glbsym_from_library(obThis* session, const char* library, const char* entry,
                                                      int32_t* status) {
    OB_GROUP* group = readFrom(session, library, entry, status, [&] { return ob_group_glbsym_read(session, status); });
    if (group) kzstg_set_pool_name(loaderRegistry()->heap, group->pool, entry);
    return group;
}

OB_GROUP* group_io::ob_read_group_header(obThis* session, const char* library, const char* entry, int32_t* status) {
    return readFrom(session, library, entry, status, [&]() -> OB_GROUP* {
        EntryReader reader(session);
        const auto preamble = reader.read<OB_GROUP_PREAMBLE>();
        auto* group = newRecord<OB_GROUP>(session->heap, session->work_pool);
        if (!group) {
            *status = status_damaged;
            return nullptr;
        }
        group->stamp = preamble.stamp;
        group->systemClass = preamble.systemClass;
        group->id = no_group;
        if (preamble.stamp >= oldest_stamp) readHeader(reader, preamble.stamp, group);
        if (!reader.failed()) return group;
        *status = status_damaged;
        ob_free_memory(session, group);
        return nullptr;
    });
}

int32_t group_io::ob_read_entry_preamble(obThis* session, const char* library, const char* entry,
                                         OB_GROUP_PREAMBLE* out) {
    OpenedLibrary opened(session, ob_open_lib_for_read(session, library));
    if (opened.status()) return opened.status();
    int32_t status = ob_open_entry_header_for_read(session, entry, out);
    ob_close_entry(session);
    return status;
}

KZ_API int32_t ob_entryInheritsFromClass(obThis* session, const char* library, const char* className,
                                         const char* entry) {
    OB_GROUP_PREAMBLE preamble = {};
    if (ob_read_entry_preamble(session, library, entry, &preamble)) return 0;
    uint16_t group = session->typedef_group_id;
    ob_class_hndl type = ob_search_class_in_liblist(session, className, &group);
    if (type == no_class) return 0;
    int32_t status = 0;
    return ob_is_an_ancestor(session, session->typedef_group, preamble.systemClass, groupOf(session, group), type,
                             &status);
}

// ---- families of entries

namespace {

std::string companionOf(const std::string& entry) {
    const size_t point = entry.find('.');
    const char kind = point + 1 < entry.size() ? entry[point + 1] : 0;
    const char* extension = kind == 'a' ? ".pra" : kind == 'u' || kind == 'w' ? ".bin" : nullptr;
    return extension ? entry.substr(0, point) + extension : std::string();
}

std::string sourceOf(obThis* session, const char* entry) {
    char* name = ob_get_source_entry_name(session, entry);
    std::string out = name ? name : "";
    ob_free_memory(session, name);
    return out;
}

using Transfer = int32_t (*)(STG_CONTEXT* context, char* name, char* newName, const char* source, const char* target);

int32_t transfer(obThis* session, const char* entry, const char* source, const char* target, Transfer one) try {
    std::string names[] = {entry, sourceOf(session, entry), companionOf(entry), propertyEntryOf(entry)};
    const auto go = [&](std::string& name) { return one(session->heap, name.data(), nullptr, source, target); };
    if (go(names[0]) < 0) return 0;
    bool isWhole = !names[1].empty() && go(names[1]) >= 0;
    if (isWhole && !names[2].empty()) {
        const int32_t result = go(names[2]);
        isWhole = result >= 0 || result == lmi_no_entry || !names[2].ends_with(".bin");
    }
    if (isWhole || one == LMI_MoveEntry) go(names[3]);   // what was moved has its properties with it
    return isWhole;
} catch (const std::exception&) {
    return 0;
}

}   // namespace

int32_t group_io::ob_copy_group_entries(obThis* session, const char* entry, const char* source, const char* target) {
    return transfer(session, entry, source, target, LMI_CopyEntry);
}

int32_t group_io::ob_move_group_entries(obThis* session, const char* entry, const char* source, const char* target) {
    return transfer(session, entry, source, target, LMI_MoveEntry);
}

int32_t group_io::ob_delete_group_entries(obThis* session, const char* library, const char* entry) try {
    OpenedLibrary opened(session, ob_open_lib_for_write(session, library));
    if (opened.status() || !ob_lib_entry_delete(session, entry)) return 0;
    const std::string companion = companionOf(entry);
    int32_t deleted = ob_lib_entry_delete(session, sourceOf(session, entry).c_str());
    if (deleted && !companion.empty()) ob_lib_entry_delete(session, companion.c_str());
    ob_lib_entry_delete(session, propertyEntryOf(entry).c_str());
    return deleted;
} catch (const std::exception&) {
    return 0;
}
