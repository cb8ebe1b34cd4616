#include "objmgr/classes/strict_classes.h"

#include <algorithm>
#include <cstring>

#include "class_fields.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/classes/field_places.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/implementations.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session.h"
#include "objmgr/values/types.h"

using namespace classes;

namespace {

class StrangersClass {
public:
    StrangersClass(obThis* session, const OB_RUNTIME_CLASS& type)
        : session_(session), type_(type), place_{type.group, type.handle}, entry_(entryOf(place_)) {}

    bool isSound() const {
        return entry_ && hasFieldsOfAncestor() && hasFieldsAsDeclared() && arePrototypesOfScripts() && areRowsSound() &&
               areEventsSound();
    }

private:
    // ---- fields

    static bool isAlike(const OB_DATA_NODE& a, const OB_DATA_NODE& b) {
        const uint16_t kind = cell_array | (isClass(a.type) ? cell_enum | cell_autoinstantiate : 0);
        return !((a.flags ^ b.flags) & kind);
    }
    // A class that isn't there is the same where it has one name: no object of it can come.
    bool isSameType(uint16_t type, OB_GROUP* group, uint16_t other) const {
        if (ot_is_same_type(session_, place_.group, type, group, other)) return true;
        if (!isClass(type) || !isClass(other) || definitionOf(session_, place_.group, type) ||
            definitionOf(session_, group, other))
            return false;
        const char *name = ot_get_class_name(session_, place_.group, type),
                   *otherName = ot_get_class_name(session_, group, other);
        return name && otherName && !std::strcmp(name, otherName);
    }

    bool hasFieldsOfAncestor() const {
        const OB_RUNTIME_CLASS& above = *type_.ancestor;
        return type_.imageCount >= above.imageCount &&
               std::equal(above.image, above.image + above.imageCount, type_.image,
                          [&](const OB_DATA_NODE& inherited, const OB_DATA_NODE& own) {
                              return isAlike(inherited, own) && (isSameType(own.type, above.group, inherited.type) ||
                                                                 isChangedControl(own, above.group, inherited));
                          });
    }
    // A window may give a control of its ancestor a class of its own. An object that comes there is looked at.
    bool isChangedControl(const OB_DATA_NODE& own, OB_GROUP* group, const OB_DATA_NODE& inherited) const {
        int32_t status = 0;
        return own.holdsObject() && !(own.flags & cell_autoinstantiate) && isClass(inherited.type) &&
               ob_is_an_ancestor(session_, place_.group, own.type, group, inherited.type, &status);
    }

    // Whoever asks for a field by its name goes by the declaration, and finds the place by counting.
    bool hasFieldsAsDeclared() const {
        const OB_DATA_NODE *cell = type_.image + type_.ancestor->imageCount, *end = type_.image + type_.imageCount;
        for (uint16_t i = 0; const OB_LOOKUP_ENTRY* field = entry_->fields.at(i); ++i) {
            if (!isInstanceVariable(*field)) continue;
            if (cell == end || cell->type != field->cell.type || !isAlike(*cell, field->cell)) return false;
            if (!isVariableSound(session_, *place_.group, entry_->fields, *field)) return false;
            if (!isKindSound(session_, place_.group->id, *cell++)) return false;
        }
        return cell == end;
    }

    // ---- routines

    // What the system has built in is the system's alone.
    bool arePrototypesOfScripts() const {
        const ob_proto* prototypes = entry_->protoRecords;
        return std::all_of(prototypes, prototypes + (prototypes ? entry_->definition->prototypeCount : 0),
                           [](const ob_proto& one) { return one.kind() != routine_system_definition; });
    }

    const ob_vtable_row* ownRow(uint32_t row) const {
        const ob_vtable_row& found = entry_->functionTable[row];
        const bool isOwn = found.group == place_.group->id && found.handle == place_.type;
        return isOwn && found.prototype < entry_->definition->prototypeCount ? &found : nullptr;
    }

    bool areRowsSound() const {
        for (uint16_t row = 0; entry_->functionTable && row < entry_->definition->rowCount; ++row) {
            const ob_vtable_row* own = ownRow(row);
            if (!own) continue;
            const ob_proto& prototype = entry_->protoRecords[own->prototype];
            const Implementation above =
                findImplementation(session_, ancestorOf(session_, place_), static_cast<ob_vtable_id>(row));
            if (above && !mayStandFor(prototype, above.place.group, above.declaration())) return false;
        }
        return true;
    }
    bool mayStandFor(const ob_proto& own, OB_GROUP* group, const ob_proto& inherited) const {
        if (!givesAs(session_, own, place_.group, inherited, group)) return false;
        // What makes the objects in another one is an event, and begins as a function of the system that gives nothing.
        if (own.isEvent())   // gets its arguments as it declares them
            return inherited.isEvent() || (!own.argumentCount() && !inherited.argumentCount());
        if (inherited.isEvent() || own.argumentCount() != inherited.argumentCount()) return false;
        const auto* to = place_.group->types->argumentTexts->at<const OB_PROTO_ARG>(own.arg_descs);
        const auto* from = group->types->argumentTexts->at<const OB_PROTO_ARG>(inherited.arg_descs);
        return takesAs(session_, own, place_.group, inherited, group) &&
               std::equal(to, to + own.argumentCount(), from, [&](const OB_PROTO_ARG& a, const OB_PROTO_ARG& b) {
                   return a.isArray() == b.isArray() && ot_is_same_type(session_, place_.group, a.type, group, b.type);
               });
    }

    // The system hands an event what it has, and the event takes that as it can. A function would take it as it is.
    bool areEventsSound() const {
        const ob_event_row *rows = entry_->eventRows, *end = rows + (rows ? entry_->definition->eventRowCount : 0);
        return std::all_of(rows, end, [&](const ob_event_row& event) {
            const Implementation found = findImplementation(session_, place_, event.row);
            return !found || found.declaration().isEvent();
        });
    }

    obThis* session_;
    const OB_RUNTIME_CLASS& type_;
    ClassPlace place_;
    const ob_class_entry* entry_;
};

}   // namespace

// Whether a variable may have an object of its own: of a class that is copied like a value, or of one of which each application has an
// object from the beginning.
static bool mayBeOwn(obThis* session, ob_group_class_id type) {
    using namespace system_classes;
    if (obIsClassAutoinstantiate(session, type)) return true;
    OB_GROUP* group = groupOf(session, type.group);
    const ob_class_hndl ancestor = ob_get_ancestor_system_class(session, &group, type.handle);
    constexpr ob_class_hndl own[] = {Transaction::class_code, DynamicDescription::class_code,
                                     DynamicStaging::class_code, Error::class_code, Message::class_code};
    return std::ranges::find(own, ancestor) != std::end(own);
}

// Whether all that the group declares is sound, beside the groups of its classes' ancestors.
static bool isGroupSound(obThis* session, OB_GROUP* group) {
    const uint32_t known = __atomic_load_n(&group->learned, __ATOMIC_ACQUIRE);
    if (known & (learned_sound | learned_unsound)) return known & learned_sound;
    const ob_type_descript* types = group->types->descriptor;
    const OB_LOOKUP* variables = group->sharedVariables.lookup;
    const auto isVariable = [&](const OB_LOOKUP_ENTRY& one) {
        return isVariableSound(session, *group, group->sharedVariables, one);
    };
    const bool isSound =
        (!variables || std::all_of(variables->entries, variables->entries + variables->count, isVariable)) &&
        std::all_of(types->entries, types->entries + types->usedSlots, [&](const ob_class_entry& entry) {
            const OB_RUNTIME_CLASS* type = entry.definition ? entry.runtimeClass : nullptr;
            return !type || !type->ancestor ||
                   StrangersClass(session, *type).isSound();   // without an ancestor it has no objects
        });
    group->hasLearned(isSound ? learned_sound : learned_unsound);
    return isSound;
}

bool classes::isKindSound(obThis* session, uint16_t groupId, const OB_DATA_NODE& cell) {
    if (!isClass(cell.type)) return true;
    if (!(cell.flags & cell_enum) != !ob_is_class_enum(session, {groupId, cell.type})) return false;
    if (!(cell.flags & cell_enum) && cell.flags & cell_autoinstantiate && !mayBeOwn(session, {groupId, cell.type}))
        return false;
    const bool hasValue = cell.flags & cell_enum && !cell.isArray() && !cell.isNull() && cell.unsignedInteger;
    return !hasValue || ob_get_enum_item_name(session, groupOf(session, groupId), cell.type, cell.unsignedInteger);
}

bool classes::isVariableSound(obThis* session, const OB_GROUP& group, const OB_LOOKSYM& table,
                              const OB_LOOKUP_ENTRY& variable, const OB_CONPOOL* ownConstants) {
    const OB_DATA_NODE& cell = variable.cell;
    if (!isClass(cell.type) || (cell.flags & cell_passing) == cell_global) return true;
    if (!isKindSound(session, group.id, cell)) return false;
    if (!cell.isArray() || (cell.style() == const_style && cell.isNull())) return true;
    uint16_t flags;
    if (cell.style() == const_style) {
        const OB_CONPOOL* pool = cell.value & position_in_group || !ownConstants ? group.constants : ownConstants;
        flags = pool->at<const ob_narray>(cell.value)->flags;
    } else {
        flags = table.names->at<const OB_ARRAY_DEF>(variable.bounds)->flags;
    }
    return isKindSound(session, group.id, {{0}, static_cast<uint16_t>(flags & ~cell_passing), cell.type});
}

bool classes::isSoundForStrangers(obThis* session, const OB_RUNTIME_CLASS* type) {
    for (; type && type->group != session->typedef_group; type = type->ancestor)
        if (!isGroupSound(session, type->group)) return false;
    return type;
}
