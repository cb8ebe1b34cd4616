// What all descriptions have in common, and descriptions of types (definitions.h).

#include "reflection/definitions.h"

#include "class_fields.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/errors.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/values/types.h"
#include "reflection/class_definition.h"
#include "velmorandine/inspection.h"

using classes::ClassPlace;

namespace reflection {

// ---- users and keepers

namespace {

constexpr int32_t error_open_painter = 20588;   // "Cannot ask for ClassDefinition Information on open painter: %s."

}   // namespace

// The first user brings the session's reference and the lock; further ones only count. What has no
// owner group, or belongs to the session's typedef group, isn't locked. When locking fails,
// isLocked_ stays false, so that release() won't give back a lock that was never had.
int32_t Definition::addReference() {
    if (references_ == 0) {
        types_.addReference();
        obThis* session = runtime();
        const uint16_t owner = ownerGroup();
        if (session && owner != no_group && owner != session->typedef_group_id) {
            isLocked_ = ob_lock_group_readwrite(session, owner) == 1;
            if (!isLocked_) _rt_formatted_error(session, error_open_painter, ob_get_group_name(session, owner));
        }
    }
    return ++references_;
}

// With the last user the lock goes first, while ownerGroup() can still be asked. The session is
// then taken into a local reference, because types_ is gone after the delete, and it is released
// last.
int32_t Definition::release() {
    if (--references_ > 0) return references_;
    if (std::exchange(isLocked_, false) && runtime()) ob_unlock_group_readlock(runtime(), ownerGroup());
    TypeInfoSession& types = types_;
    if (!isKept_) delete this;
    types.release();   // may end the last keeper of this description
    return 0;
}

// With users left nothing ends here: release() sees isKept_ cleared and deletes the description
// with the last of them.
void Definition::endKeeping() {
    isKept_ = false;
    if (references_ == 0) delete this;
}

// An existing object is handed out without a further reference, since it counts as one user
// however often it is asked for. When none can be made, release() may delete this description, so
// a caller without a reference of its own must not use it after null.
ob_obinst* Definition::acquireScriptObject(obThis* session) {
    if (boundObject()) return boundObject();
    addReference();   // the object's
    ob_obinst* made = scriptObject(session);
    if (!made) release();
    return made;
}

// ---- types

namespace {

// Classes that each type of these descends from.
constexpr ob_class_hndl visual_class = system_classes::GraphicObject::class_code;

}   // namespace

// A class id is first resolved to its definition, so the description holds the id of that place
// and not the one asked for. Enumerations are told apart here; any other class that is found gets
// a ClassDefinition.
TypeDefinition* TypeDefinition::make(TypeInfoSession& types, ob_group_class_id type) {
    if (!isClass(type.handle)) return type.handle < simple_type_count ? new SimpleTypeDefinition(types, type) : nullptr;
    const ClassPlace place = classes::definitionOf(types.runtime(), type);
    if (!place) return nullptr;
    if (classes::isOfKind(place, slot_enum)) return new EnumerationDefinition(types, place.id());
    return new ClassDefinition(types, place.id());
}

HRESULT TypeDefinition::getName(std::string& out) const {
    out.clear();
    obThis* session = runtime();
    if (!session) return definition_missing;
    if (!isClass(type_.handle)) {
        if (type_.handle != type_void && type_.handle < simple_type_count) out = types::table[type_.handle].name;
        return S_OK;
    }
    const ClassPlace place = classes::definitionOf(session, type_);
    const char* name = classes::nameOf(place);
    if (!name) return definition_missing;
    if (*name == 1) return S_OK;   // the system's own
    // Class settings in entry main becomes "main`settings", while main itself stays "main".
    if (!place.isSystem() && text::compareText(place.group->nameText(), name))
        out = place.group->nameText() + std::string("`");
    out += name;
    return place.isSystem() ? S_OK : definition_answered;
}

HRESULT TypeDefinition::getLibraryName(std::string& out) const {
    out.clear();
    const obThis* session = runtime();
    if (!session || type_.group >= session->group_count) return definition_missing;
    const OB_LIBLIST_NODE* library = session->groups[type_.group].library;
    if (!library) return definition_missing;
    out = library->name;
    return S_OK;
}

ob_group_class_id TypeDefinition::dataType() const {
    obThis* session = runtime();
    OB_GROUP* group = session && category_ == category_class ? groupOf(session, type_.group) : nullptr;
    if (!group) return type_;
    // The search can move group to where the ancestor was found, so group->id must be read after
    // it.
    const ob_class_hndl type = ob_get_ancestor_system_class(session, &group, type_.handle);
    return {group->id, type};
}

// Answers S_OK even when the session has ended; the text is then "[No Type]", as it is for void.
HRESULT TypeDefinition::getDataTypeOf(std::string& out) const {
    const ob_group_class_id type = dataType();
    const char* name = runtime() ? ot_get_class_name(runtime(), groupOf(runtime(), type.group), type.handle) : nullptr;
    out = name && type.handle != type_void ? name : "[No Type]";
    return S_OK;
}

HRESULT TypeDefinition::getCategory(int32_t& out) const {
    out = category_;
    return S_OK;
}

HRESULT TypeDefinition::getIsVariableLength(int32_t& out) const {
    out = type_.handle == type_string || type_.handle == type_any || type_.handle == type_blob;
    return S_OK;
}

HRESULT TypeDefinition::getIsSystemType(int32_t& out) const {
    out = runtime() && isClass(type_.handle) && classes::definitionOf(runtime(), type_).isSystem();
    return runtime() ? S_OK : definition_missing;
}

// The ancestor is looked for in the session's typedef group, so it must be a handle from there.
// Simple types answer 0 and S_OK.
HRESULT TypeDefinition::getDescendsFrom(ob_class_hndl ancestor, int32_t& out) const {
    out = 0;
    obThis* session = runtime();
    if (!session) return definition_missing;
    int32_t status;
    if (isClass(type_.handle))
        out = ob_is_an_ancestor(session, groupOf(session, type_.group), type_.handle, session->typedef_group, ancestor,
                                &status);
    return S_OK;
}
HRESULT TypeDefinition::getIsVisualType(int32_t& out) const {
    return getDescendsFrom(visual_class, out);
}
HRESULT TypeDefinition::getIsStructure(int32_t& out) const {
    return getDescendsFrom(kind_structure, out);
}

// ---- enumerations

HRESULT EnumerationItemDefinition::getName(std::string& out) const {
    out = name_;
    return S_OK;
}
HRESULT EnumerationItemDefinition::getValue(uint32_t& out) const {
    out = value_;
    return S_OK;
}

// The items that the object manager lists, the last one first.
HRESULT EnumerationDefinition::loadItems() {
    // Only a successful load sets the flag, so a failed one is tried again at the next question.
    if (isLoaded_) return S_OK;
    obThis* session = runtime();
    uint32_t count = 0;
    OB_ENUM_INFO* items = session ? ob_get_enum_info(session, type(), &count) : nullptr;
    if (!items) return definition_without_items;
    std::vector<Kept<EnumerationItemDefinition>> made;
    // i is unsigned and is lowered within the test: a count of 3 gives 2, 1, 0, and a count of 0
    // gives no round at all.
    for (uint32_t i = count; i-- > 0;)
        made.emplace_back(new EnumerationItemDefinition(types(), items[i].name, items[i].value, ownerGroup()));
    // The items hold copies of the names by now, so the manager's list can go.
    ob_free_memory(session, items);
    items_ = std::move(made);
    isLoaded_ = true;
    return S_OK;
}

HRESULT EnumerationDefinition::getItemCount(int32_t& out) {
    const HRESULT loaded = loadItems();
    out = static_cast<int32_t>(items_.size());
    return loaded;
}

HRESULT EnumerationDefinition::getItem(int32_t index, EnumerationItemDefinition*& out) {
    const HRESULT loaded = loadItems();
    const HRESULT found = giveItem(items_, index, out);
    return loaded < 0 ? loaded : found;
}

}   // namespace reflection
