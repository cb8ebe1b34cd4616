// Events of classes (events.h).

#include "objmgr/classes/events.h"

#include <algorithm>
#include <cstring>

#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/classes/recent_finds.h"
#include "objmgr/classes/system_events.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/groups/source.h"
#include "objmgr/session/session.h"
#include "objmgr/values/types.h"

using namespace classes;

namespace {

constexpr int32_t trace_classes = 25;

ob_class_entry* classOf(ClassPlace place) {
    ob_class_entry* entry = entryOf(place);
    return entry && entry->definition ? entry : nullptr;
}

const char* nameOf(ClassPlace place, const ob_proto& prototype) {
    return place.group->types->classTexts->textAt(prototype.name);
}

// The token of a system event: none for no name, -1 for an unknown one.
int32_t tokenOf(const char* systemEvent) {
    return systemEvent && *systemEvent ? FN_SysEvtSrch(systemEvent) : no_event_token;
}

// The event that the class itself declares: the one with a script first, else by its exact name.
uint16_t findOwn(obThis* session, ClassPlace place, const char* name) {
    ob_class_entry* entry = classOf(place);
    if (!entry) return no_symbol;
    LowerEventName stored(session, name);
    const uint16_t count = entry->definition->prototypeCount;
    const uint16_t symbol = ob_looksym_reference(session, &entry->modules, stored);
    // A symbol stays when its event goes, and may then lead to another one.
    const OB_LOOKUP_ENTRY* module = entry->modules.at(symbol);
    if (module && module->target() < count && entry->protoRecords[module->target()].module_id == symbol)
        return module->target();
    uint16_t i = firstNamed(place.group, entry, stored);
    while (i != no_symbol && std::strcmp(nameOf(place, entry->protoRecords[i]), stored) != 0)
        i = nextNamed(place.group, entry, stored, i);
    return i;
}

ob_proto* findRow(ClassPlace place, ob_vtable_id row) {
    ob_class_entry* entry = classOf(place);
    for (uint16_t i = 0; entry && i < entry->definition->prototypeCount; ++i)
        if (entry->protoRecords[i].vtable_id == row) return entry->protoRecords + i;
    return nullptr;
}

// The arguments that a system event brings along.
struct SystemEventArguments {
    static constexpr int32_t longest = 16;
    int32_t modes[longest] = {}, arrays[longest] = {};
    const char* types[longest] = {};
    const char* names[longest] = {};
    int32_t count = 0, resultType = type_void;

    SystemEventArguments(obThis* session, int32_t token) {
        int32_t byReference = 0, ignored = 0;
        const char* name = nullptr;
        FN_LookupEventDecl(token, &count, &resultType, &byReference, &name, -1);
        count = std::min(count, longest);
        for (int32_t i = 0; i < count; ++i) {
            int32_t type = type_void;
            FN_LookupEventDecl(token, &ignored, &type, &modes[i], &names[i], i);
            types[i] = ot_get_class_name(session, nullptr, static_cast<uint16_t>(type));
        }
    }
};

bool rename(obThis* session, ClassPlace place, ob_proto& event, const char* name) {
    LowerEventName stored(session, name);
    const char* old = nameOf(place, event);
    if (text::compareTextNoCase(old, stored) == 0) return true;
    WorkText oldName(session, old);
    uint32_t position = ob_add_const_data(session, place.group->types->classTexts, static_cast<const char*>(stored),
                                          constant_text, 1, static_cast<uint32_t>(std::strlen(stored) + 1));
    if (position == no_position) return false;
    event.name = position;
    ob_looksym_rename(session, &entryOf(place)->modules, oldName, stored);
    ob_index_prototypes(session, place.group, entryOf(place));
    return true;
}

// Stores the list when there is one. False when the pool is full.
bool store(obThis* session, OB_CONPOOL* pool, const void* list, uint16_t type, uint16_t count, size_t size,
           uint32_t* position) {
    *position = no_position;
    if (count == 0) return true;
    *position = ob_add_const_data(session, pool, list, type, count, static_cast<uint32_t>(count * size));
    return *position != no_position;
}

}   // namespace

// ---- declaring

ob_vtable_id ob_new_event(obThis* session, ob_group_class_id type, const char* name, const char* systemEvent,
                          const char* returnTypeName, uint16_t argumentCount, const int32_t* passModes,
                          const char* const* typeNames, const char* const* names, const int32_t* isArray,
                          int32_t isExternal) {
    TraceBlock trace(session->trace_ctx, trace_classes, "ob_new_event");
    ClassPlace place = definitionOf(session, type);
    const int32_t token = tokenOf(systemEvent);
    if (!classOf(place) || token < 0) return ob_vtable_id::none;
    OB_PROTO_ARG* arguments = nullptr;
    uint16_t returnType = type_void;
    int32_t built = 0;
    if (token != no_event_token && !passModes && !typeNames && !names && !isArray) {
        SystemEventArguments own(session, token);
        argumentCount = static_cast<uint16_t>(own.count);
        built = ob_create_proto_args(
            session, place.group->id, ot_get_class_name(session, nullptr, static_cast<uint16_t>(own.resultType)),
            argumentCount, own.modes, own.types, own.names, own.arrays, &returnType, &arguments);
    } else {
        built = ob_create_proto_args(session, place.group->id, returnTypeName, argumentCount, passModes, typeNames,
                                     names, isArray, &returnType, &arguments);
    }
    if (!built) return ob_vtable_id::none;

    int32_t status = 0;
    uint16_t index = ob_type_proto_add(session, place.group, place.type, LowerName(session, name), 1, returnType,
                                       no_symbol, arguments, argumentCount, routine_script, nullptr, nullptr, 0, 2,
                                       access_public, 0, 1, static_cast<uint16_t>(token), 0, nullptr, 0, &status);
    kzstg_fee(session->heap, arguments);
    ob_class_entry* entry = classOf(place);
    if (index == no_symbol || index >= entry->definition->prototypeCount) return ob_vtable_id::none;
    if (isExternal) entry->protoRecords[index].attrs |= proto_external;
    return entry->protoRecords[index].vtable_id;
}

int32_t ob_update_event(obThis* session, ob_group_class_id type, ob_vtable_id row, const char* name,
                        const char* systemEvent, const char* returnTypeName, uint16_t argumentCount,
                        const int32_t* passModes, const char* const* typeNames, const char* const* names,
                        const int32_t* isArray, int32_t isExternal, uint16_t throwsCount, const char* const* throws) {
    TraceBlock trace(session->trace_ctx, trace_classes, "ob_update_event");
    ClassPlace place = definitionOf(session, type);
    ob_proto* event = findRow(place, row);
    if (!event || argumentCount > 0xFF || throwsCount > 0xFF) return 0;
    // First everything that can fail, so that a failure leaves the event as it was.
    OB_PROTO_ARG* arguments = nullptr;
    uint16_t* exceptions = nullptr;
    uint16_t returnType = type_void;
    uint32_t argumentPosition = no_position, throwsPosition = no_position;
    const ob_typedef* types = place.group->types;
    bool done =
        ob_create_proto_args(session, place.group->id, returnTypeName, argumentCount, passModes, typeNames, names,
                             isArray, &returnType, &arguments) &&
        ob_create_proto_throws_list(session, place.group->id, throwsCount, throws, &exceptions) &&
        store(session, types->argumentTexts, arguments, constant_argument, argumentCount, sizeof(OB_PROTO_ARG),
              &argumentPosition) &&
        store(session, types->classTexts, exceptions, constant_word, throwsCount, sizeof(uint16_t), &throwsPosition);
    WorkText signature(session);
    uint32_t signaturePosition = no_position;
    if (done) {
        addSignature(session, place.group, returnType, arguments, argumentCount, signature);
        signaturePosition = ob_add_const_data(session, types->argumentTexts, static_cast<const char*>(signature),
                                              constant_text, 1, static_cast<uint32_t>(std::strlen(signature) + 1));
        done = signaturePosition != no_position;
    }
    kzstg_fee(session->heap, arguments);
    kzstg_fee(session->heap, exceptions);
    if (!done || !rename(session, place, *event, name)) return 0;

    const int32_t token = tokenOf(systemEvent);
    ++codeGeneration;                                 // the event may have been found before
    event->token_id = static_cast<uint16_t>(token);   // none for an unknown name too
    event->return_type = returnType;
    event->arg_descs = argumentPosition;
    event->signature = signaturePosition;
    event->throws = throwsPosition;
    event->flags = static_cast<uint16_t>((event->flags & ~0xFF) | argumentCount);
    event->attrs = static_cast<uint16_t>((event->attrs & 0xFF & ~proto_external) | (isExternal ? proto_external : 0) |
                                         throwsCount << 8);
    return 1;
}

int32_t ob_modify_event(obThis* session, ob_group_class_id type, const char* name, const char* systemEvent) {
    TraceBlock trace(session->trace_ctx, trace_classes, "ob_modify_event");
    const int32_t token = FN_SysEvtSrch(systemEvent);
    ClassPlace place = definitionOf(session, type);
    const uint16_t index = token < 0 ? no_symbol : findOwn(session, place, name);
    if (index == no_symbol) return 0;
    classOf(place)->protoRecords[index].token_id = static_cast<uint16_t>(token);
    ++codeGeneration;
    return 1;
}

int32_t ob_delete_event(obThis* session, ob_group_class_id type, const char* name) {
    TraceBlock trace(session->trace_ctx, trace_classes, "ob_delete_event");
    ClassPlace place = definitionOf(session, type);
    const uint16_t index = findOwn(session, place, name);
    if (index == no_symbol) return 0;
    ob_delete_routine(session, place.id(), classOf(place)->protoRecords[index].vtable_id);
    ob_type_proto_delete(session, place.group, place.type, index);
    return 1;
}

// ---- finding

namespace {

struct SoughtEvent {
    classes::Asking asking;
    ob_group_class_id type;
    classes::ShortName name;
};
using FoundEvents = classes::RecentFinds<SoughtEvent, classes::FoundEvent>;

}   // namespace

classes::FoundEvent classes::findEvent(obThis* session, ob_group_class_id type, const char* name) {
    SoughtEvent sought{classes::asking(session), type, {}};
    const bool canRemember = sought.name.set(name);
    if (const FoundEvent* known = canRemember ? FoundEvents::find(sought) : nullptr) return *known;
    for (ClassPlace place : withAncestors(session, definitionOf(session, type))) {
        const uint16_t index = findOwn(session, place, name);
        if (index == no_symbol) continue;
        const ob_proto& event = classOf(place)->protoRecords[index];
        const FoundEvent found{event.vtable_id, event.token_id, event.argumentCount()};
        if (canRemember) FoundEvents::keep(sought, found);
        return found;
    }
    return {ob_vtable_id::none, no_event_token, 0};
}

uint16_t ob_get_event_token_id(obThis* session, ob_group_class_id type, const char* name, ob_vtable_id* row) {
    TraceBlock trace(session->trace_ctx, trace_classes, "ob_get_event_token_id");
    const classes::FoundEvent found = classes::findEvent(session, type, name);
    *row = found.row;
    return found.token;
}

ob_vtable_id ob_get_event_id_from_token(obThis* session, ob_group_class_id type, uint16_t token) {
    TraceBlock trace(session->trace_ctx, trace_classes, "ob_get_event_id_from_token");
    ob_class_entry* entry = classOf(definitionOf(session, type));
    if (!entry || !entry->eventRows) return ob_vtable_id::none;
    const ob_event_row *rows = entry->eventRows, *end = rows + entry->definition->eventRowCount;
    const ob_event_row* found =
        std::lower_bound(rows, end, token, [](const ob_event_row& row, uint16_t sought) { return row.token < sought; });
    return found != end && found->token == token ? found->row : ob_vtable_id::none;
}

ob_vtable_id ob_find_first_event(obThis* session, ob_group_class_id* type, const char* name) {
    ob_vtable_id row = ob_vtable_id::none;
    for (ClassPlace place : withAncestors(session, definitionOf(session, *type))) {
        const uint16_t index = findOwn(session, place, name);
        if (index == no_symbol) continue;
        row = classOf(place)->protoRecords[index].vtable_id;
        *type = place.id();
    }
    return row;
}

uint16_t ob_type_event_script_srch(obThis* session, OB_GROUP** group, ob_class_hndl* type, const char* name,
                                   ob_class_entry** entry) {
    EventName stored(session, name);
    for (ClassPlace place : withAncestors(session, definitionOf(session, *group, *type))) {
        *group = place.group;
        *type = place.type;
        *entry = classOf(place);
        if (!*entry) return no_symbol;
        uint16_t module = ob_looksym_reference(session, &(*entry)->modules, stored);
        if (module != no_symbol) return module;
        if (!hasAncestor(place)) return no_symbol;
    }
    *entry = nullptr;
    return no_symbol;
}

const char* ob_event_module_name(obThis*, OB_GROUP*, ob_class_entry* entry, uint16_t module) {
    const OB_LOOKUP_ENTRY* symbol = entry->modules.at(module);
    if (!symbol) return nullptr;
    const char* name = entry->modules.names->textAt(symbol->name);
    return *name == '+' ? name + 1 : name;
}

// ---- what there is

int32_t ob_has_events(obThis* session, ob_group_class_id type) {
    ob_class_entry* entry = classOf(definitionOf(session, type));
    return entry && entry->definition->hasEvents;
}

// The routine of an event that the class implements itself; null for every other row.
static const ob_routine* ownEvent(ClassPlace place, uint32_t row) {
    ob_class_entry* entry = classOf(place);
    if (!entry || row >= entry->definition->rowCount) return nullptr;
    const ob_vtable_row& own = entry->functionTable[row];
    if (own.routine == ob_routine_id::none || !isEventRoutine(own.routine)) return nullptr;
    if (own.group != place.group->id || own.handle != place.type) return nullptr;
    uint32_t index = routineIndexOf(own.routine);
    return entry->routines && index < entry->routines->used ? entry->routines->routines + index : nullptr;
}

int32_t ob_has_scripts(obThis* session, ob_group_class_id type) {
    ClassPlace place = definitionOf(session, type);
    ob_class_entry* entry = classOf(place);
    if (!entry || entry->definition->eventCount == 0) return 0;
    // The first two rows of every class are its constructor and its destructor.
    for (uint32_t row = 2; row < entry->definition->rowCount; ++row)
        if (const ob_routine* event = ownEvent(place, row); event && event->sourceLength) return 1;
    return 0;
}
