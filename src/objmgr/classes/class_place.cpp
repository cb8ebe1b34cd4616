// From handles to the places that define classes (class_place.h).

#include "objmgr/classes/class_place.h"

#include "objmgr/classes/class_references.h"
#include "objmgr/groups/groups.h"

namespace classes {

OB_GROUP* systemGroup(obThis* session) {
    return session->typedef_group ? session->typedef_group : groupOf(session, session->typedef_group_id);
}

ClassPlace definitionOf(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    if (!isClass(type)) return no_place;
    ClassPlace place = {group, type};
    return ob_class_indirect(session, &place.group, &place.type) == 1 ? place : no_place;
}

ClassPlace definitionOf(obThis* session, ob_group_class_id type) {
    return definitionOf(session, groupOf(session, type.group), type.handle);
}

bool hasAncestor(ClassPlace place) {
    ob_class_entry* entry = entryOf(place);
    return entry && entry->definition && entry->definition->super != no_class;
}

ClassPlace ancestorOf(obThis* session, ClassPlace place) {
    return hasAncestor(place) ? definitionOf(session, place.group, entryOf(place)->definition->super) : no_place;
}

uint16_t formOf(const OB_GROUP* group, ob_class_hndl type) {
    const OB_LOOKUP_ENTRY* symbol = group->types->types.at(typeIndexOf(type));
    return symbol ? symbol->cell.flags & (symbol_external | symbol_inherited) : 0;
}

ob_class_entry* entryOf(ClassPlace place) {
    if (!place.group || !place.group->types) return nullptr;
    const OB_LOOKUP_ENTRY* symbol = place.group->types->types.at(typeIndexOf(place.type));
    if (!symbol || !symbol->isInUse() || (symbol->cell.flags & cell_passing) == symbol_external) return nullptr;
    ob_type_descript* descriptor = place.group->types->descriptor;
    return symbol->target() < descriptor->usedSlots ? descriptor->entries + symbol->target() : nullptr;
}

const char* nameOf(ClassPlace place) {
    if (!place.group || !place.group->types) return nullptr;
    const OB_LOOKSYM& types = place.group->types->types;
    const OB_LOOKUP_ENTRY* symbol = types.at(typeIndexOf(place.type));
    return symbol && symbol->isInUse() ? types.names->textAt(symbol->name) : nullptr;
}

bool isOfKind(ClassPlace place, OB_SLOT_KIND kind) {
    ob_class_entry* entry = entryOf(place);
    return entry && entry->slot->kind() == kind;
}

}   // namespace classes
