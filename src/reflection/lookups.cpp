/*
 * Turns names into ids by asking the object manager, and wraps what is found in a new description.
 * Class names go through findClassId, which follows a backquote into an entry or else tries the
 * global names before the applications. findType puts the simple types before that, and
 * findFunction goes from the symbol to its prototype. All three need a session that is still
 * running and answer null without one.
 */
#include "reflection/lookups.h"

#include <cstring>

#include "foundation/containers/list.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/values/types.h"
#include "velmorandine/inspection.h"

namespace reflection {

namespace {

ob_group_class_id findNested(obThis* session, const std::string& outer, const char* inner) {
    const ob_group_class_id found = ob_global_reference(session, outer.c_str(), nullptr);
    OB_GROUP* group = found.handle == no_class ? nullptr : groupOf(session, found.group);
    const ob_class_hndl type = ob_type_reference(session, group, classes::LowerName(session, inner));
    return type == no_class ? no_class_id : ob_group_class_id{found.group, type};
}

// Applications are classes, too, but no library declares them for others.
ob_group_class_id findApplication(obThis* session, const char* name) {
    // The libraries are tried in the list's order, and the first application of that name wins.
    for (const OB_LIBLIST_NODE* library : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        const ob_group_class_id found =
            ob_global_reference_in_lib(session, name, library->name, nullptr, kind_application);
        if (found.handle != no_class) return found;
    }
    return no_class_id;
}

ob_group_class_id findClassId(obThis* session, const char* name) {
    // Only the first mark splits: "main`settings" gives main and settings.
    if (const char* mark = std::strchr(name, '`')) return findNested(session, std::string(name, mark), mark + 1);
    const ob_group_class_id found = ob_global_reference(session, name, nullptr);
    return found.handle == no_class ? findApplication(session, name) : found;
}

}   // namespace

TypeInfoSession* sessionFor(obThis* session, const std::vector<std::string>& libraries) {
    return ob_get_typeinfo_session(session, pointersTo(libraries).data(), static_cast<uint32_t>(libraries.size()));
}

TypeDefinition* findClass(TypeInfoSession* types, const char* name) {
    if (!types || !types->runtime()) return nullptr;
    const ob_group_class_id type = findClassId(types->runtime(), name);
    // make() would also describe an enumeration, so the slot is checked here first.
    const bool isReal =
        isClass(type.handle) && classes::isOfKind(classes::definitionOf(types->runtime(), type), slot_class);
    return isReal ? TypeDefinition::make(*types, type) : nullptr;
}

TypeDefinition* findType(TypeInfoSession* types, const char* name) {
    if (!types || !types->runtime()) return nullptr;
    // A negative answer means that no simple type has the name. Simple types are described with
    // the session's typedef group, and they win over a class of the same name.
    const int32_t simple = ot_type_srch(name);
    if (simple >= 0)
        return TypeDefinition::make(*types, {types->runtime()->typedef_group_id, static_cast<uint16_t>(simple)});
    return TypeDefinition::make(*types, findClassId(types->runtime(), name));
}

ScriptDefinition* findFunction(TypeInfoSession* types, const char* name) {
    if (!types || !types->runtime()) return nullptr;
    obThis* session = types->runtime();
    ob_group_class_id type = no_class_id;
    // The search fills in the declaring class through type and returns the row in that class's
    // modules. The steps after it pass a miss on, down to the test of found, so symbol isn't null
    // past that.
    const uint16_t module = ob_global_func_decl_search(session, name, &type.group, &type.handle);
    const classes::ClassPlace place = classes::definitionOf(session, type);
    const ob_class_entry* entry = classes::entryOf(place);
    const OB_LOOKUP_ENTRY* symbol = entry && module != no_symbol ? entry->modules.at(module) : nullptr;
    const PrototypePlace found = symbol ? prototypeAt(session, place.id(), symbol->target()) : PrototypePlace();
    if (!found) return nullptr;
    const ob_group_class_id owner = {type.group, no_class};   // no class was asked
    return new ScriptDefinition(*types, place.id(), symbol->target(), found.record->vtable_id, owner);
}

}   // namespace reflection
