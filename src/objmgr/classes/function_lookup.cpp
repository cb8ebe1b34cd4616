// From a call to its routine: what the rows of function tables stand for (function_tables.h).

#include <algorithm>
#include <cstring>

#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/implementations.h"
#include "objmgr/classes/named_rows.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/instances.h"
#include "objmgr/interpreter.h"
#include "objmgr/session/session.h"
#include "objmgr/values/types.h"

using namespace classes;

namespace {

const ob_vtable_row* rowAt(ClassPlace place, uint32_t row) {
    const ob_class_entry* entry = entryOf(place);
    if (!entry || !entry->definition || row >= entry->definition->rowCount) return nullptr;
    return entry->functionTable + row;
}

Implementation implementationOf(obThis* session, ClassPlace place, uint32_t index) {
    const ob_vtable_row* row = rowAt(place, index);
    if (!row || row->prototype == no_symbol) return {};
    Implementation found;
    found.place = {row->group == place.group->id ? place.group : groupOf(session, row->group), row->handle};
    found.entry = entryOf(found.place);
    found.prototype = row->prototype;
    if (!found.entry || !found.entry->definition || found.prototype >= found.entry->definition->prototypeCount)
        return {};
    return found;
}

Implementation implementationOf(obThis* session, ClassPlace place, ob_vtable_id row) {
    return implementationOf(session, place, static_cast<uint16_t>(row));
}

ClassPlace classOf(obThis* session, ob_obinst* instance) {
    OB_GROUP* group = nullptr;
    ob_class_hndl type = ob_get_obinst_class_and_group(session, instance, &group);
    return definitionOf(session, group, type);
}

// The rows whose routine has the name, in their order. `visit` returns false to end the search.
template <class Visit>
void forEachNamed(obThis* session, ClassPlace place, const char* name, Visit visit) {
    for (uint16_t row : NamedRows(session, place, name)) {
        Implementation found = implementationOf(session, place, row);
        if (found && text::compareTextNoCase(found.name(), name) == 0 && !visit(row, found)) return;
    }
}

}   // namespace

// ---- from a row to its routine

ob_proto_entry* ob_get_prototype(obThis* session, OB_GROUP** group, ob_class_hndl* type, ob_vtable_id row) {
    ClassPlace asked = definitionOf(session, *group, *type);
    Implementation found = implementationOf(session, asked, row);
    if (!found) return nullptr;
    const bool isOwn = found.place == asked && found.routine()->proto->attrs & proto_local;
    // The topmost ancestor that has the row declared the routine; whoever is below implements it anew.
    if (!isOwn)
        for (ClassPlace place : ancestorsOf(session, asked)) {
            Implementation above = implementationOf(session, place, row);
            if (!above) break;
            found = above;
        }
    *group = found.place.group;
    *type = found.place.type;
    return found.routine();
}

const ob_proto_entry* ob_get_first_prototype(obThis* session, OB_GROUP** group, ob_class_hndl type, ob_vtable_id row) {
    Implementation first;
    for (ClassPlace place : withAncestors(session, definitionOf(session, *group, type))) {
        const Implementation found = implementationOf(session, place, row);
        if (!found) break;
        first = found;
    }
    if (!first) return nullptr;
    *group = first.place.group;
    return first.routine();
}

bool classes::isDeclaredAlike(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_vtable_id row) {
    const ClassPlace place = definitionOf(session, group, type);
    const Implementation own = implementationOf(session, place, row);
    if (!own) return true;
    const std::span<const OB_PROTO_ARG> arguments = own.arguments();
    for (ClassPlace above : ancestorsOf(session, place)) {
        const Implementation other = implementationOf(session, above, row);
        if (!other) break;
        const bool isAlike =
            std::ranges::equal(arguments, other.arguments(), [&](const OB_PROTO_ARG& a, const OB_PROTO_ARG& b) {
                return a.passMode() == b.passMode() && a.isArray() == b.isArray() &&
                       ot_is_same_type(session, own.place.group, a.type, other.place.group, b.type);
            });
        if (!isAlike) return false;
    }
    return true;
}

Implementation classes::findImplementation(obThis* session, ClassPlace asked, ob_vtable_id row) {
    return implementationOf(session, definitionOf(session, asked.group, asked.type), row);
}

uint16_t ob_type_vtable_module_srch(obThis* session, OB_GROUP** group, ob_class_hndl* type, ob_vtable_id row) {
    const Implementation found = findImplementation(session, {*group, *type}, row);
    *type = found ? found.place.type : uint16_t{0xFFFF};
    if (found) *group = found.place.group;
    return found.prototype;
}

uint16_t ob_get_vtable_module(obThis* session, OB_GROUP** group, ob_class_hndl* type, ob_vtable_id row,
                              OB_NATIVE_FUNC* handler, int32_t* wasFound) {
    Implementation found = implementationOf(session, definitionOf(session, *group, *type), row);
    *wasFound = static_cast<bool>(found);
    *handler = nullptr;
    if (!found) return no_symbol;
    *group = found.place.group;
    *type = found.place.type;
    const OB_RUNTIME_CLASS* native = found.entry->runtimeClass;
    if (session->runtime_kind == runtime_machine_code && native && native->nativeRoutines)
        *handler = native->nativeRoutines[static_cast<uint16_t>(row)];
    return found.routine()->proto->module_id;
}

ob_class_entry* ob_get_vtable_entry_class(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_vtable_id row) {
    return implementationOf(session, definitionOf(session, group, type), row).entry;
}

ob_vtable_id ob_get_vtable_id_from_proto_id(obThis* session, ob_group_class_id type, uint16_t prototype) {
    const ob_class_entry* entry = entryOf(definitionOf(session, type));
    const bool exists = entry && entry->definition && prototype < entry->definition->prototypeCount;
    return exists ? entry->protoRecords[prototype].vtable_id : ob_vtable_id::none;
}

ob_routine_id ob_get_routid_from_vtable_id(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const ob_vtable_row* found = rowAt(definitionOf(session, type), static_cast<uint16_t>(row));
    return found ? found->routine : ob_routine_id::none;
}

int32_t ob_get_routine_type(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    Implementation found = implementationOf(session, definitionOf(session, type), row);
    if (!found) return routine_unknown;
    return found.routine()->proto->isEvent() ? routine_is_event : routine_is_function;
}

// ---- from a name to a row

HRESULT ob_lookup_routine_by_name(obThis* session, ob_obinst* instance, const char* name, OB_ROUTINE_SHAPE* out) {
    *out = {};
    out->row = ob_vtable_id::none;
    Implementation first;
    forEachNamed(session, classOf(session, instance), name, [&](uint32_t row, const Implementation& found) {
        if (out->sameName++ == 0) {
            first = found;
            out->row = static_cast<ob_vtable_id>(row);
        }
        return true;
    });
    if (!first) return E_FAIL;
    const ob_proto& routine = *first.routine()->proto;
    const auto* arguments = first.place.group->types->argumentTexts->at<OB_PROTO_ARG>(routine.arg_descs);
    const uint16_t count = routine.argumentCount();
    out->isEvent = routine.isEvent();
    out->isVariable = count && arguments[count - 1].passMode() == pass_variable_list;
    out->argumentTypes = static_cast<uint16_t*>(KzHeap_malloc(count * sizeof(uint16_t) + 1));
    if (!out->argumentTypes) return E_OUTOFMEMORY;
    for (uint16_t i = 0; i < count; ++i)
        if (arguments[i].passMode() != pass_variable_list) out->argumentTypes[out->argumentCount++] = arguments[i].type;
    return 0;
}

HRESULT classes::findRoutineByName(obThis* session, ob_obinst* instance, const char* name, OB_GROUP** group,
                                   ob_proto_entry** out, int32_t publicOnly) {
    HRESULT result = ob_routine_not_found;
    *out = nullptr;
    forEachNamed(session, classOf(session, instance), name, [&](uint32_t, const Implementation& found) {
        if (publicOnly && found.routine()->proto->access() != access_public) return true;
        result = *out ? ob_name_ambiguous : 0;
        *group = found.place.group;
        *out = *out ? nullptr : found.routine();
        return result == 0;
    });
    return result;
}

int32_t classes::findRoutineBySignature(obThis* session, ob_obinst* instance, const char* name, const char* signature,
                                        OB_GROUP** group, ob_proto_entry** out, int32_t publicOnly) {
    constexpr int32_t found_whole = 0, found_nothing = 1, found_name = 3;
    int32_t result = found_nothing;
    *out = nullptr;
    forEachNamed(session, classOf(session, instance), name, [&](uint32_t, const Implementation& found) {
        const ob_proto& routine = *found.routine()->proto;
        if (publicOnly && routine.access() != access_public) return true;
        result = found_name;
        if (std::strcmp(found.place.group->types->argumentTexts->textAt(routine.signature), signature)) return true;
        result = found_whole;
        *group = found.place.group;
        *out = found.routine();
        return false;
    });
    return result;
}
