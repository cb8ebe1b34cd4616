// Resources: the pictures, icons and presentation objects that windows and controls name, which are delivered too.
//
// They are found in the classes' images, where their fields have the values that new objects begin with. So nothing has
// to be created, and no script runs. Names that scripts set later are delivered when a list of resources has them.

#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "class_fields.h"
#include "development/build.h"
#include "engine/presentation_engine.h"
#include "foundation/files/osfile.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/array_values.h"

namespace {

constexpr ob_class_hndl data_store = system_classes::DataStore::class_code;

// The comparison is exact and minds case, so a field counts only when its name is spelled in lower
// case as here. A picture property that is not in this list is never delivered through namedBy.
bool isPictureField(const char* name) {
    for (const char* known :
         {"picturename", "disabledpicturename", "icon", "iconname", "pointer", "dragicon", "picturenames",
          "smallpictures", "largepictures", "statepictures", "tabpicture", "toolbarpicture", "toolbardownpicture"})
        if (std::strcmp(name, known) == 0) return true;
    return false;
}

// One text, or those of an array.
std::vector<std::string> textsOf(obThis* session, const OB_FIELD_INFO& field) {
    // The field's initial value is dressed as a data node, so that the node's own tests for null,
    // array and style can be used on it.
    OB_DATA_NODE cell = {{field.value}, field.flags, field.type};
    // A value of 0 is no text; without this test it would be turned into a pointer below.
    if (field.type != type_string || cell.isNull() || !field.value) return {};
    if (!cell.isArray()) return {nearPointer<const char>(field.value)};
    // A constant array is first made into a real one by ob_init_array_var. Only that one is freed
    // below; any other array still belongs to the class's image and must stay.
    const bool isConstant = cell.style() == const_style;
    if (isConstant) ob_init_array_var(session, &cell, {field.declaringGroup, field.type});
    std::vector<std::string> texts;
    const uint32_t count = cell.array ? ot_array_num_items(session, cell.array) : 0;
    for (uint32_t i = 0; i < count; ++i)
        if (const OB_DATA_NODE* item = ot_array_index(session, cell.array, i); item->value)
            texts.emplace_back(nearPointer<const char>(item->value));
    // The texts were copied into strings above, so nothing in the result points into the freed
    // array.
    if (isConstant) ob_narray_free_with_values(session, cell.array);
    return texts;
}

// An empty name gives false, so callers test for it themselves.
bool isBuiltIn(std::string_view picture) {
    return picture.ends_with('!');
}

struct Named {
    std::vector<std::string> pictures, presentations;
};

// Goes through the fields of one class and sorts the names into pictures and presentation objects.
// The result owns its strings, so it stays valid when groups are loaded or dropped later.
Named namedBy(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    // The search for the ancestor gets the address of a group pointer and may change it. The copy
    // keeps `group` for listFields.
    OB_GROUP* systemGroup = group;
    const ob_class_hndl system = ob_get_ancestor_system_class(session, &systemGroup, type);
    const bool isPresentation = system == kind_presentation || system == data_store;
    Named named;
    for (const OB_FIELD_INFO& field : classes::listFields(session, group, type, true)) {
        // A variable that a script's author has called "icon" lacks this flag and is not taken for
        // a picture.
        if (!(field.attributes & field_is_system)) continue;
        // Only presentation classes and data stores name a presentation object this way; in other
        // classes a field called "objectname" is passed over.
        const bool isObject = isPresentation && std::strcmp(field.name, "objectname") == 0;
        if (!isObject && !isPictureField(field.name)) continue;
        std::vector<std::string>& names = isObject ? named.presentations : named.pictures;
        for (std::string& name : textsOf(session, field)) names.push_back(std::move(name));
    }
    return named;
}

std::vector<ob_class_hndl> classesOf(obThis* session, OB_GROUP* group) {
    std::vector<ob_class_hndl> types;
    ob_class_hndl type = no_class;
    int32_t kind = 0;
    for (const char* name = ob_get_first_type(session, group, &type, &kind); name;
         name = ob_get_next_type(session, &type, &kind))
        if (kind == slot_class && !ob_is_class_indirect(session, group, type)) types.push_back(type);
    return types;
}

// A failure doesn't stop the loops: `&=` remembers it and the remaining names are still tried, so
// one run reports everything that is missing.
int32_t collectOfClass(obThis* session, OB_GROUP* group, ob_class_hndl type, OB_REPORT* parent) {
    const Named named = namedBy(session, group, type);   // linking may load groups
    int32_t isDone = 1;
    for (const std::string& name : named.pictures) isDone &= ob_add_resource_file(session, name.c_str(), group, 1);
    for (const std::string& name : named.presentations)
        isDone &= ob_link_presentation_object(session, name.c_str(), group, parent);
    return isDone;
}

// 1 for a new name, 0 for a known one.
bool add(obThis* session, const char* name) {
    // Without a table nothing is recorded and the answer is the same as for a known name.
    // ob_link_presentation_object then goes no deeper.
    SH_HASH* names = partOf<BuildState>(session).resources;
    if (!names || shhash_search_unique(names, name)) return false;
    // The table keeps the pointer, while callers pass the text of temporary strings, so it needs a
    // copy that outlives the call.
    char* copy = ob_strdup(session, name, session->work_pool);
    return copy && shhash_insert(names, copy) == 1;
}

// The engine knows what its objects use; without it they are delivered alone.
SH_LIST* namesInPresentation(obThis* session, const char* library, const char* object) {
    const auto ask = presentation_engine::entries().rsInfoResourceNames;
    return ask ? ask(session->heap, session->work_pool, library, object) : nullptr;
}

// Takes the name by value to cut off its ending: "f_sum.fun" has 9 characters and becomes "f_sum"
// with 5. The name must end in those 4 characters, which linkUsed has checked.
int32_t linkFunction(obThis* session, std::string name, OB_GROUP* group) {
    name.resize(name.size() - 4);
    uint16_t id = no_group;
    ob_class_hndl type = no_class;
    if (ob_global_func_decl_search(session, name.c_str(), &id, &type) == no_symbol) {
        ob_link_error(session, link_no_presentation, group, name.c_str());
        return 0;
    }
    OB_GROUP* target = groupOf(session, id);
    return target ? ob_link_group_for_build(session, target) : 0;
}

// Follows what a presentation object uses. Names ending in ".rso" lead back to
// ob_link_presentation_object, which may call this again for the next object, to any depth.
int32_t linkUsed(obThis* session, const std::string& library, const char* object, OB_GROUP* group, OB_REPORT* parent) {
    SH_LIST* list = namesInPresentation(session, library.c_str(), object);
    std::vector<std::string> names;
    // The names are copied before the list and its texts are freed, and before linking starts.
    for (const char* name : itemsOf<char>(list)) names.emplace_back(name);
    if (list) shlist_deleteFree(list);
    int32_t isDone = 1;
    for (const std::string& name : names) {
        // The ending is removed because ob_link_presentation_object appends it again: "d_list.rso"
        // is passed as "d_list". Names with neither ending are recorded as they are, without a
        // look at the disk, and don't affect the result.
        if (name.ends_with(".rso"))
            isDone &= ob_link_presentation_object(session, name.substr(0, name.size() - 4).c_str(), group, parent);
        else if (name.ends_with(".fun"))
            isDone &= linkFunction(session, name, group);
        else
            add(session, name.c_str());
    }
    return isDone;
}

// The entry is taken by value because the library call wants a buffer that it could write to. Its
// 0 means found.
bool hasEntry(obThis* session, const char* library, std::string entry) {
    return LMI_FindEntry(session->heap, entry.data(), library) == 0;
}

}   // namespace

SH_HASH* building::ob_new_resource_list(obThis* session) {
    return shhash_new(17, nullptr, 1, 0, session->heap, session->work_pool);
}

// Every name is followed by a line end, the last one too: "a.bmp" and "b.ico" give two complete
// lines. Their order is the table's, and without a table the text is empty.
std::string building::ob_join_resource_names(obThis* session) {
    std::string all;
    SH_HASH* names = partOf<BuildState>(session).resources;
    for (void* name = names ? shhash_get_first(names) : nullptr; name; name = shhash_get_next(names))
        all.append(static_cast<const char*>(name)).append("\r\n");
    return all;
}

int32_t building::ob_collect_resources(obThis* session) {
    int32_t isDone = 1;
    // The count is read anew in each round, because collecting may load groups.
    for (uint32_t id = 0; id < session->group_count; ++id) {
        const OB_GROUP_SLOT& slot = session->groups[id];
        if (!isDelivered(session, slot) || !isVisualEntry(slot.name)) continue;
        OB_GROUP* group = groupOf(session, static_cast<uint16_t>(id));
        // A group that can't be loaded counts as a failure, but the others are still visited.
        isDone &= group && ob_collect_object_resources(session, group, nullptr);
        // Drops what this round has loaded, so that groups don't pile up. No group pointer may be
        // kept from one round to the next.
        ob_clear_unlocked_groups(session);
    }
    return isDone;
}

int32_t building::ob_collect_object_resources(obThis* session, OB_GROUP* group, OB_REPORT* parent) {
    int32_t isDone = 1;
    // classesOf has finished its list before the first class is collected, so loading groups can't
    // disturb the walk through the types.
    for (ob_class_hndl one : classesOf(session, group)) isDone &= collectOfClass(session, group, one, parent);
    return isDone;
}

// Null means that the group could not be loaded; a group without pictures gives an empty list.
// Names of presentation objects are left out, and no file is looked for.
KZ_API SH_LIST* ob_list_pictures(obThis* session, const char* library, const char* entry) {
    return withinMemory(static_cast<SH_LIST*>(nullptr), [&] {
        OB_GROUP* group = ob_load_group(session, library, entry, group_unlocked, 0);
        SH_LIST* names = group ? shlist_new(session->heap, nullptr) : nullptr;
        for (const ob_class_hndl type : group ? classesOf(session, group) : std::vector<ob_class_hndl>())
            for (const std::string& name : namedBy(session, group, type).pictures)
                if (!name.empty() && !isBuiltIn(name)) shlist_insert(names, ob_strdup(session, name.c_str(), nullptr));
        return names;
    });
}

int32_t building::ob_add_resource_file(obThis* session, const char* name, OB_GROUP* group, int32_t mustExist) {
    // With `mustExist` a built-in picture is done at once, as it has no file. With 0 its name is
    // looked up like any other.
    if (!*name || (mustExist && isBuiltIn(name))) return 1;
    OS_OPEN found = {};
    if (osOpenFile(name, &found, os_exist) != 1) {
        ob_link_error(session, link_no_resource, group, name);
        return 0;
    }
    // The result is ignored: a name that is already listed is as good as a new one.
    add(session, name);
    return 1;
}

int32_t building::ob_link_presentation_object(obThis* session, const char* object, OB_GROUP* group, OB_REPORT* parent) {
    if (!object || !*object) return 1;
    const std::string entry = std::string(object) + ".rso";
    // The first library of the list is passed over in the search below, so an object that only it
    // holds ends in the error.
    auto* own = static_cast<OB_LIBLIST_NODE*>(shlist_get_first(session->liblist));
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        if (node == own || !hasEntry(session, node->name, entry)) continue;
        // When only a report is wanted, the object is noted under its library and nothing that it
        // uses is followed.
        if (session->mode == mode_report || session->mode == mode_object_report) {
            ob_add_report(session, parent, node->name, entry.c_str(), 0);
            return 1;
        }
        if (ob_get_deploy_kind(session, node->name)) return 1;
        const std::string library = node->name;
        // The name is recorded as library and object, such as "x.lib(d_list)", and before linkUsed
        // runs. That ends the recursion: when two objects name each other, the second visit finds
        // the name known and returns.
        if (!add(session, (library + "(" + object + ")").c_str())) return 1;
        return linkUsed(session, library, object, group, parent);
    }
    ob_link_error(session, link_no_presentation, group, object);
    return 0;
}
