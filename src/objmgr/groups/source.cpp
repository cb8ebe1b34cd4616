#include "objmgr/groups/source.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <exception>
#include <string>
#include <utility>
#include <vector>

#include "foundation/process/trace.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/events.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/compiler_library.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"
#include "platform/clock.h"

namespace {

// ---- places

struct Class {
    OB_GROUP* group = nullptr;
    ob_class_hndl type = no_class;
    ob_class_entry* entry = nullptr;

    Class(obThis* session, ob_group_class_id id) : group(groupOf(session, id.group)), type(id.handle) {
        if (group) entry = ob_get_class_entry(session, &group, type);
        if (entry && !entry->definition) entry = nullptr;
        if (entry) type = entry->slot->handle;
    }
    Class() = default;
    explicit operator bool() const { return entry; }

    uint16_t rowCount() const {   // also of a class whose table couldn't be built
        return entry && entry->functionTable ? entry->definition->rowCount : uint16_t{0};
    }
    // The row, when the class has so many.
    ob_vtable_row* row(ob_vtable_id id) const {
        const auto index = static_cast<uint16_t>(id);
        return index < rowCount() ? entry->functionTable + index : nullptr;
    }
    bool owns(const ob_vtable_row* row) const {
        return row && row->handle == type && row->group == group->id && row->prototype != no_symbol;
    }
    ob_proto* prototype(const ob_vtable_row* row) const {
        return row->prototype < entry->definition->prototypeCount ? entry->protoRecords + row->prototype : nullptr;
    }
};

// For reading and changing texts. Sources that are loaded later would replace what was changed, so there is no class while they
// can't be loaded.
Class withSources(obThis* session, ob_group_class_id type) {
    return bringSource(session, type.group) ? Class(session, type) : Class();
}

void changed(obThis* session, OB_GROUP* group, bool sets_time) {
    group->changed = 1;
    group->setHasSource();
    if (!sets_time) return;
    group->modified = platform::secondsSince1970();
    if (group->id < session->group_count) session->groups[group->id].modified = group->modified;
}

// The group's copy of a text that was given away.
char* take(obThis* session, OB_GROUP* group, char* text, uint32_t length) {
    if (!text) return nullptr;
    auto* copy = static_cast<char*>(kzstg_alc(session->heap, length + 1, group->pool));
    if (copy) {
        std::memcpy(copy, text, length);
        copy[length] = 0;
    }
    kzstg_fee(session->heap, text);
    return copy;
}

void replace(obThis* session, OB_GROUP* group, char*& place, uint32_t& size, char* text, uint32_t length) {
    if (place) kzstg_fee(session->heap, place);
    place = take(session, group, text, length);
    size = place ? length : 0;
}

// ---- texts of a group: each is the source of a type that exists for it alone

int32_t storeBlock(obThis* session, uint32_t groupId, const char* name, OB_SLOT_KIND kind, std::string_view text,
                   bool sets_time) {
    OB_GROUP* group = bringSource(session, groupId) ? groupOf(session, static_cast<uint16_t>(groupId)) : nullptr;
    if (!group) return 0;
    int32_t notStored = 0;
    const ob_class_hndl type =
        ob_type_declare(session, group, name, scope_group, kind, no_class, no_class, 0, &notStored);
    if (notStored || type == no_class) return 0;
    ob_set_class_source(session, group, type, text.data(), static_cast<uint32_t>(text.size()));
    changed(session, group, sets_time);
    return 1;
}

const char* fetchBlock(obThis* session, uint32_t groupId, const char* name, uint32_t* length) {
    *length = 0;
    ob_load_group_source(session, groupId);
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    const ob_class_hndl type = group ? ob_type_reference(session, group, name) : no_class;
    return type == no_class ? nullptr : ob_get_class_source(session, group, type, length);
}

// ---- routines

constexpr uint16_t symbol_kind = 0x003E;   // of the flags of a module symbol

ob_routine* routineOf(obThis* session, const Class& place, const ob_proto* prototype) {
    int32_t isEvent = 0;
    return prototype && prototype->routine_id != ob_routine_id::none
               ? ob_fetch_routine(session, place.entry, prototype->routine_id, &isEvent)
               : nullptr;
}

const char* nameOf(const Class& place, const ob_proto& prototype) {
    const char* name = place.group->types->classTexts->textAt(prototype.name);
    return name + (prototype.isEvent() && *name == '+');
}

// The routine of a prototype; a new one when it has none yet.
ob_routine* routineFor(obThis* session, const Class& place, ob_vtable_row* row) {
    ob_proto* prototype = place.prototype(row);
    if (!prototype) return nullptr;
    if (prototype->routine_id == ob_routine_id::none) {
        int32_t status = 0;
        prototype->module_id = ob_rout_declare(session, place.group, place.entry, nameOf(place, *prototype), nullptr,
                                               prototype->isEvent(), routine_script, row->prototype, no_symbol,
                                               &prototype->routine_id, place.group->pool, 0, &status);
        row->routine = prototype->routine_id;
    }
    return routineOf(session, place, prototype);
}

void dropSymbol(obThis* session, const Class& place, uint16_t module) {
    if (module != no_symbol) ob_looksym_delete(session, &place.entry->modules, module);
}

// With its declaration, for a row that the class owns. 0 when that can't be.
int32_t removeRoutine(obThis* session, const Class& place, const ob_vtable_row* row) {
    const ob_proto* prototype = place.prototype(row);
    const uint16_t module = prototype->module_id;
    if (ob_routine* routine = routineOf(session, place, prototype)) ob_del_routine(session, routine);
    const int32_t deleted = ob_type_proto_delete(session, place.group, place.type, row->prototype);
    if (!deleted) return 0;
    dropSymbol(session, Class(session, {place.group->id, place.type}), module);
    changed(session, place.group, false);
    return deleted;
}

// ---- the lines of forward prototypes

bool beginsName(char c) {
    const auto byte = static_cast<uint8_t>(c);
    return std::isalpha(byte & 0x7F ? byte : 0) || std::strchr("_#$%\x01", c ? c : ' ') || byte >= 128;
}
bool continuesName(char c) {
    return beginsName(c) || (c >= '0' && c <= '9') || c == '-';
}

class Line {
public:
    Line(const char* text, size_t length) : text_(afterComments({text, strnlen(text, length)})) {}

    // From the first word through the first bracket that closes, and the exceptions that follow it.
    std::string_view head() {
        at_ = text_.find(')');
        if (at_ == text_.npos) return text_.substr(0, text_.find_first_of("\r\n"));
        ++at_;
        blanks();
        constexpr std::string_view throws = "throws";
        if (text_.size() - at_ < throws.size() || continuesName(next(throws.size())) ||
            strncasecmp(text_.data() + at_, throws.data(), throws.size()))
            return text_.substr(0, at_);
        at_ += throws.size();
        blanks();
        while (name()) {
            blanks();
            if (next() != ',') break;
            ++at_;
            blanks();
        }
        return text_.substr(0, at_);
    }

private:
    char next(size_t further = 0) const { return at_ + further < text_.size() ? text_[at_ + further] : '\0'; }
    void blanks() {
        while (next() == ' ' || next() == '\t') ++at_;
    }
    bool name() {
        if (!beginsName(next()) || !next()) return false;
        while (next() && continuesName(next())) ++at_;
        if (next() == '`') {
            ++at_;
            name();
        }
        return true;
    }

    std::string_view text_;
    size_t at_ = 0;
};

// ---- scanning

thread_local const char* scanned = nullptr;   // the next byte, and the end
thread_local const char* scanned_end = nullptr;

}   // namespace

// ---- of a group

int32_t ob_init_source(obThis* session, uint32_t groupId, char* text, uint32_t length) try {
    const std::string whole = "forward\r\n" + std::string(text ? text : "", text ? length : 0) + "end forward\r\n";
    if (text) kzstg_fee(session->heap, text);
    return storeBlock(session, groupId, "_initsrc", slot_init_source, whole, true);
} catch (const std::exception&) {
    return 0;
}

int32_t ob_store_global_src(obThis* session, uint32_t groupId, char* text, uint32_t length) {
    const int32_t stored = storeBlock(session, groupId, "_globsrc", slot_var_block, {text, length}, false);
    if (stored) kzstg_fee(session->heap, text);
    return stored;
}
int32_t ob_store_shared_src(obThis* session, uint32_t groupId, char* text, uint32_t length) {
    const int32_t stored = storeBlock(session, groupId, "_sharsrc", slot_var_block, {text, length}, false);
    if (stored) kzstg_fee(session->heap, text);
    return stored;
}
const char* ob_get_global_src(obThis* session, uint32_t groupId, uint32_t* length) {
    return fetchBlock(session, groupId, "_globsrc", length);
}
const char* ob_get_shared_src(obThis* session, uint32_t groupId, uint32_t* length) {
    return fetchBlock(session, groupId, "_sharsrc", length);
}

// ---- of a class

void ob_store_source(obThis* session, ob_group_class_id type, char* text, uint32_t length) {
    OB_GROUP* group = bringSource(session, type.group) ? groupOf(session, type.group) : nullptr;
    if (!group) return;
    ob_set_class_source(session, group, type.handle, text, length);
    kzstg_fee(session->heap, text);
    changed(session, group, true);
}

void ob_store_prototype_source(obThis* session, ob_group_class_id type, char* text, uint32_t length) {
    const Class place = withSources(session, type);
    if (!place) return;
    ob_class_entry& entry = *place.entry;
    replace(session, place.group, entry.protoSource, entry.protoSourceLength, text, length);
    entry.slot->flags = static_cast<uint16_t>((entry.slot->flags & ~slot_has_proto_source) |
                                              (entry.protoSourceLength ? slot_has_proto_source : 0));
    changed(session, place.group, true);
}

void ob_store_instvar_source(obThis* session, ob_group_class_id type, char* text, uint32_t length) {
    const Class place = withSources(session, type);
    if (!place) return;
    ob_class_entry& entry = *place.entry;
    replace(session, place.group, entry.variableSource, entry.variableSourceLength, text, length);
    entry.slot->flags = static_cast<uint16_t>((entry.slot->flags & ~slot_has_variable_source) |
                                              (entry.variableSourceLength ? slot_has_variable_source : 0));
    changed(session, place.group, true);
}

const char* ob_get_prototype_source(obThis* session, ob_group_class_id type, uint32_t* length) {
    const Class place = withSources(session, type);
    *length = place ? place.entry->protoSourceLength : 0;
    return place ? place.entry->protoSource : nullptr;
}
const char* ob_get_instvar_source(obThis* session, ob_group_class_id type, uint32_t* length) {
    const Class place = withSources(session, type);
    *length = place ? place.entry->variableSourceLength : 0;
    return place ? place.entry->variableSource : nullptr;
}

// ---- events

int32_t ob_is_valid_event_index(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    return Class(session, type).row(row) != nullptr;
}

const char* ob_get_routine_name(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    for (Class place(session, type); place;) {
        const ob_vtable_row* found = place.row(row);
        if (place.owns(found))
            if (const ob_proto* prototype = place.prototype(found)) return nameOf(place, *prototype);
        if (place.entry->definition->super == no_class) break;
        place = Class(session, {place.group->id, place.entry->definition->super});
    }
    return "<UNKNOWN EVENT>";
}

const char* ob_get_routine_src(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const Class place = withSources(session, type);
    const ob_vtable_row* found = place.row(row);
    if (!place.owns(found)) return nullptr;
    const ob_routine* routine = routineOf(session, place, place.prototype(found));
    if (!routine) return nullptr;
    place.entry->definition->lastEdited = static_cast<uint16_t>(row);
    return routine->source;
}

ob_vtable_id ob_store_routine_src(obThis* session, ob_group_class_id type, ob_vtable_id row, char* text,
                                  uint32_t length) {
    Class place = withSources(session, type);
    ob_vtable_row* found = place.row(row);
    if (!found) return ob_vtable_id::none;
    if (!place.owns(found)) {
        // The first script of its own: the class gets a copy of what the ancestor declares.
        OB_GROUP* source = groupOf(session, found->group);
        int32_t status = 0;
        if (!source || ob_type_proto_clone(session, source, found->handle, found->prototype, place.group, place.type,
                                           &status) == no_symbol)
            return ob_vtable_id::none;
        place = Class(session, type);
        found = place.row(row);
        if (!place.owns(found)) return ob_vtable_id::none;
    }
    ob_routine* routine = routineFor(session, place, found);
    if (!routine) return ob_vtable_id::none;
    replace(session, place.group, routine->source, routine->sourceLength, text, length);
    place.entry->definition->lastEdited = static_cast<uint16_t>(row);
    changed(session, place.group, false);
    return row;
}

void ob_delete_routine(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const Class place = withSources(session, type);
    ob_vtable_row* found = place.row(row);
    ob_proto* prototype = place.owns(found) ? place.prototype(found) : nullptr;
    if (!prototype) return;
    const ob_class_hndl super = place.entry->definition->super;
    if (super != no_class && Class(session, {place.group->id, super}).row(row)) {   // whose script counts again
        removeRoutine(session, place, found);
        return;
    }
    if (ob_routine* routine = routineOf(session, place, prototype)) ob_del_routine(session, routine);
    prototype->routine_id = found->routine = ob_routine_id::none;
    dropSymbol(session, place, std::exchange(prototype->module_id, no_symbol));
    changed(session, place.group, false);
}

ob_vtable_id ob_get_curr_routine(obThis* session, ob_group_class_id type) {
    const Class place(session, type);
    return place ? static_cast<ob_vtable_id>(place.entry->definition->lastEdited) : ob_vtable_id::none;
}

int32_t ob_decl_and_store_routine_src(obThis* session, ob_group_class_id type, const char* event,
                                      const char* returnTypeName, uint16_t argumentCount, const int32_t* passModes,
                                      const char* const* typeNames, const char* const* names, const int32_t* isArray,
                                      char* text, uint32_t length) {
    if (!text) return ob_delete_event(session, type, event);
    const ob_vtable_id row = ob_new_event(session, type, event, nullptr, returnTypeName, argumentCount, passModes,
                                          typeNames, names, isArray, 0);
    const Class place = withSources(session, type);
    ob_vtable_row* found = row == ob_vtable_id::none ? nullptr : place.row(row);
    if (!found || !place.owns(found)) return 0;
    ob_routine* target = routineFor(session, place, found);
    if (!target) return 0;
    replace(session, place.group, target->source, target->sourceLength, text, length);
    changed(session, place.group, false);
    return 1;
}

namespace {

// With the arguments that the event has where it is declared first.
int32_t storeFirstEvent(obThis* session, ob_group_class_id type, const char* event, char* text, uint32_t length) try {
    ob_group_class_id declaring = type;
    const ob_vtable_id row = ob_find_first_event(session, &declaring, event);
    OB_GROUP* group = row == ob_vtable_id::none ? nullptr : groupOf(session, declaring.group);
    ob_class_hndl handle = declaring.handle;
    const ob_proto_entry* found = group ? ob_get_prototype(session, &group, &handle, row) : nullptr;
    if (!found) return 0;
    const ob_proto& prototype = *found->proto;
    const OB_PROTO_ARG* arguments =
        prototype.argumentCount() ? group->types->argumentTexts->at<OB_PROTO_ARG>(prototype.arg_descs) : nullptr;
    std::vector<int32_t> modes, arrays;
    std::vector<std::string> typeTexts, nameTexts;
    auto typeName = [&](uint16_t code) {
        const char* name = ot_get_class_name(session, group, code);
        return std::string(name ? name : "");
    };
    for (uint16_t i = 0; i < prototype.argumentCount(); ++i) {
        modes.push_back(arguments[i].passMode());
        arrays.push_back(arguments[i].isArray());
        typeTexts.push_back(typeName(arguments[i].type));
        nameTexts.push_back(arguments[i].name == no_position ? ""
                                                             : group->types->classTexts->textAt(arguments[i].name));
    }
    std::vector<const char*> types, names;
    for (size_t i = 0; i < modes.size(); ++i) {
        types.push_back(typeTexts[i].c_str());
        names.push_back(nameTexts[i].c_str());
    }
    const std::string result = typeName(prototype.return_type);
    return ob_decl_and_store_routine_src(session, type, event, result.c_str(), prototype.argumentCount(), modes.data(),
                                         types.data(), names.data(), arrays.data(), text, length);
} catch (const std::exception&) {
    return 0;
}

}   // namespace

int32_t ob_store_create_src(obThis* session, ob_group_class_id type, char* text, uint32_t length) {
    return storeFirstEvent(session, type, "create", text, length);
}
int32_t ob_store_destroy_src(obThis* session, ob_group_class_id type, char* text, uint32_t length) {
    return storeFirstEvent(session, type, "destroy", text, length);
}

// ---- functions

const char* ob_get_function_name(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const Class place(session, type);
    const ob_vtable_row* found = place.row(row);
    if (!found || found->prototype == no_symbol) return nullptr;
    const Class declaring(session, {found->group, found->handle});
    const ob_proto* prototype = declaring ? declaring.prototype(found) : nullptr;
    return prototype ? nameOf(declaring, *prototype) : nullptr;
}

const char* ob_get_function_src(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const ob_vtable_row* found = Class(session, type).row(row);
    const Class declaring = found ? withSources(session, {found->group, found->handle}) : Class();
    const ob_routine* routine = declaring ? routineOf(session, declaring, declaring.prototype(found)) : nullptr;
    return routine ? routine->source : nullptr;
}

void ob_store_function_src(obThis* session, ob_group_class_id type, ob_vtable_id row, char* text, uint32_t length) {
    const Class place = withSources(session, type);
    ob_vtable_row* found = place.row(row);
    ob_routine* routine = place.owns(found) ? routineFor(session, place, found) : nullptr;
    if (!routine) return;
    replace(session, place.group, routine->source, routine->sourceLength, text, length);
    place.entry->definition->currentFunction = found->prototype;
    changed(session, place.group, false);
    ob_build_forward_prototypes(session, place.group, place.entry);
}

int32_t ob_delete_function(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const Class place = withSources(session, type);
    const ob_vtable_row* found = place.row(row);
    if (!place.owns(found) || !place.prototype(found)) return 0;
    const int32_t deleted = removeRoutine(session, place, found);
    if (deleted) ob_build_forward_prototypes(session, place.group, Class(session, type).entry);
    return deleted;
}

ob_vtable_id ob_get_curr_function(obThis* session, ob_group_class_id type) {
    const Class place(session, type);
    const uint16_t index = place ? place.entry->definition->currentFunction : no_symbol;
    return index == no_symbol ? ob_vtable_id::none : ob_get_vtable_id_from_proto_id(session, type, index);
}

int32_t ob_find_routine(obThis* session, ob_group_class_id type, const char* name, const char* returnTypeName,
                        uint16_t argumentCount, const int32_t* passModes, const char* const* typeNames,
                        const char* const* names, const int32_t* isArray, uint16_t* prototype, ob_vtable_id* row) {
    *prototype = no_symbol;
    *row = ob_vtable_id::none;
    const Class place(session, type);
    uint16_t returnType = 0;
    OB_PROTO_ARG* arguments = nullptr;
    if (!place || !ob_create_proto_args(session, place.group->id, returnTypeName, argumentCount, passModes, typeNames,
                                        names, isArray, &returnType, &arguments))
        return 0;
    constexpr int32_t either = 2;
    int32_t difference = 0;
    *prototype = ob_prototype_search(session, place.group, place.entry, name, either, returnType, arguments,
                                     argumentCount, &difference);
    kzstg_fee(session->heap, arguments);
    if (*prototype == no_symbol) return 0;
    *row = ob_get_vtable_id_from_proto_id(session, {place.group->id, place.type}, *prototype);
    return 1;
}

namespace {

// Of external functions: in libraries, in the system's own, and in databases.
bool isExternal(const ob_proto& prototype) {
    return prototype.kind() == routine_dll || prototype.kind() == routine_remote ||
           prototype.kind() == routine_system_dll;
}

ob_vtable_id* rowsOf(obThis* session, ob_group_class_id type, int32_t what, bool all, bool byRow, bool forTools,
                     uint32_t* count) try {
    *count = 0;
    std::vector<ob_vtable_id> rows;
    const Class place(session, type);
    if (!place) return nullptr;
    if (byRow) {
        for (uint16_t i = 0; i < place.rowCount(); ++i) {
            const ob_vtable_row& row = place.entry->functionTable[i];
            if (row.prototype == no_symbol || row.handle == no_class) continue;
            const Class owner(session, {row.group, row.handle});
            const ob_proto* prototype = owner ? owner.prototype(&row) : nullptr;
            if (!prototype || (what != list_functions_and_events && prototype->isEvent() != (what == list_events)))
                continue;
            if (all ? prototype->kind() == routine_remote : isExternal(*prototype)) continue;
            rows.push_back(static_cast<ob_vtable_id>(i));
        }
    } else {
        int32_t listed = 0, error = 0;
        OB_PROTO_NAME* names =
            forTools ? ob_get_type_proto_names_for_ide(session, place.group, place.type, what, 0, 0, &listed, &error)
                     : ob_get_type_proto_names(session, place.group, place.type, what, 0, 0, &listed, &error);
        for (int32_t i = 0; i < listed; ++i)
            if ((what == list_functions_and_events || names[i].isEvent == (what == list_events)) &&
                (all || (!names[i].isExternal && !names[i].isRemote)))
                rows.push_back(names[i].row);
        if (names) kzstg_fee(session->heap, names);
    }
    if (rows.empty()) return nullptr;
    const auto bytes = static_cast<uint32_t>(rows.size() * sizeof(ob_vtable_id));
    auto* out = static_cast<ob_vtable_id*>(kzstg_alc(session->heap, bytes, session->result_pool));
    if (!out) return nullptr;
    std::memcpy(out, rows.data(), bytes);
    *count = static_cast<uint32_t>(rows.size());
    return out;
} catch (const std::exception&) {
    return nullptr;
}

}   // namespace

ob_vtable_id* ob_get_function_vtable_ids(obThis* session, ob_group_class_id type, int32_t all, int32_t byRow,
                                         uint32_t* count) {
    return rowsOf(session, type, list_functions, all, byRow, false, count);
}
ob_vtable_id* ob_get_function_vtable_ids_for_ide(obThis* session, ob_group_class_id type, int32_t all, int32_t byRow,
                                                 uint32_t* count) {
    return rowsOf(session, type, list_functions, all, byRow, true, count);
}
ob_vtable_id* ob_get_event_vtable_ids(obThis* session, ob_group_class_id type, int32_t all, uint32_t* count) {
    return rowsOf(session, type, list_events, all, true, false, count);
}

// ---- forward prototypes

std::string_view source::afterComments(std::string_view text) {
    for (;;) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
        const bool isLine = text.starts_with("//");
        if (!isLine && !text.starts_with("/*")) return text;
        const size_t end = text.find(isLine ? "\n" : "*/", 2);
        text.remove_prefix(end == text.npos ? text.size() : end + (isLine ? 1 : 2));
    }
}

void source::ob_build_forward_prototypes(obThis* session, OB_GROUP* group, ob_class_entry* entry) try {
    std::string lines;
    for (uint32_t i = 0; entry->modules.lookup && i < entry->modules.lookup->count; ++i) {
        const OB_LOOKUP_ENTRY& symbol = *entry->modules.at(i);
        if (!symbol.isInUse() || symbol.cell.flags & symbol_kind) continue;
        if (symbol.target() >= entry->definition->prototypeCount) continue;
        const ob_proto& prototype = entry->protoRecords[symbol.target()];
        if (prototype.attrs & proto_external || prototype.isEvent() || prototype.routine_id == ob_routine_id::none)
            continue;
        int32_t isEvent = 0;
        const ob_routine* routine = ob_fetch_routine(session, entry, prototype.routine_id, &isEvent);
        if (!routine || !routine->header->hasBody || !routine->source || !routine->sourceLength) continue;
        lines.append(Line(routine->source, routine->sourceLength).head());
        lines += "\r\n";
    }
    if (entry->slot->flags & slot_has_forward_protos && entry->forwardProtos)
        kzstg_fee(session->heap, entry->forwardProtos);
    entry->forwardProtos = nullptr;
    entry->forwardProtosLength = 0;
    entry->slot->flags &= static_cast<uint16_t>(~slot_has_forward_protos);
    if (lines.empty()) return;
    const std::string text = "forward prototypes\r\n" + lines + "end prototypes\r\n";
    const auto length = static_cast<uint32_t>(text.size() + 1);
    entry->forwardProtos = static_cast<char*>(kzstg_alc(session->heap, length, group->pool));
    if (!entry->forwardProtos) return;
    std::memcpy(entry->forwardProtos, text.c_str(), length);
    entry->forwardProtosLength = length;
    entry->slot->flags |= slot_has_forward_protos;
} catch (const std::exception&) {
}

// ---- splitting

int32_t ob_source_getch() {
    return scanned < scanned_end ? static_cast<uint8_t>(*scanned++) : 0;
}

char** ob_scan_source_blocks(obThis* session, const char* text, uint32_t length, OB_SOURCE_BLOCK** blocks,
                             uint32_t* count, STG_POOL* pool) {
    *blocks = nullptr;
    *count = 0;
    auto scan = reinterpret_cast<SCN_SOURCE>(compiler::function(session, "scn_source"));
    if (!session->scan_state)
        if (auto init = reinterpret_cast<SCN_INIT>(compiler::function(session, "scn_init")))
            session->scan_state = init(session->trace_ctx, session->heap);
    auto* scanner = static_cast<SourceScanner*>(session->scan_state);
    scanned = text;
    scanned_end = text + length;
    if (!scan || !scanner || scan(scanner, ob_source_getch) != 1) {
        TRACE(0, "Error scanning object source\n");
        return nullptr;
    }

    const uint32_t found = scanner->blockCount;
    auto* out = newRecords<OB_SOURCE_BLOCK>(session, found + 1, session->work_pool);
    auto** texts = newRecords<char*>(session, found + 1, session->work_pool);
    if (!out || !texts) {
        kzstg_fee(session->heap, out);
        kzstg_fee(session->heap, texts);
        return nullptr;
    }
    const char *at = text, *const end = text + length;
    uint32_t line = 1;
    auto skipTo = [&](uint32_t wanted) {
        for (; line < wanted && at < end; ++line) {
            const auto* newline = static_cast<const char*>(std::memchr(at, '\n', static_cast<size_t>(end - at)));
            at = newline ? newline + 1 : end;
        }
    };
    for (uint32_t i = 0; i < found; ++i) {
        out[i] = scanner->blocks[i];
        skipTo(out[i].firstLine);
        const char* begin = at;
        skipTo(out[i].lastLine + 1);
        const auto size = static_cast<uint32_t>(at - begin);
        texts[i] = static_cast<char*>(kzstg_alc(session->heap, size + 1, pool));
        if (!texts[i]) return nullptr;
        std::memcpy(texts[i], begin, size);
        texts[i][size] = 0;
    }
    *blocks = out;
    *count = found;
    return texts;
}
