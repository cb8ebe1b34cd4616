#include "life_events.h"

#include <algorithm>

#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/events.h"
#include "objmgr/groups/group_records.h"
#include "parser.h"

namespace compiler {

namespace {

struct LifeEvent {
    const char* fired;
    const char* firing;
    ob_vtable_id row;   // of `firing`, in every class
    const char* text;
};

constexpr LifeEvent life_events[] = {
    {"constructor", "create", ob_vtable_id{0},
     "event create ()\nevent super.create()\nevent Constructor()\nend event\n"},
    {"destructor", "destroy", ob_vtable_id{1},
     "event destroy ()\nevent Destructor()\nevent super.destroy()\nend event\n"},
};

bool hasRoutine(const SourceFile& file, const Type& type, const char* name) {
    return std::any_of(file.routines.begin(), file.routines.end(), [&](const Routine& routine) {
        const std::string owner = routine.owner.empty() && type.isGlobal ? type.name : routine.owner;
        return routine.head.kind == RoutineKind::event && lowerCase(owner) == lowerCase(type.name) &&
               lowerCase(routine.head.name) == name;
    });
}

const Type* typeNamed(const SourceFile& file, const std::string& name) {
    for (const Type& type : file.types)
        if (lowerCase(type.name) == lowerCase(name)) return &type;
    return nullptr;
}

// Whether objects of the ancestor already fire the event, or get it from elsewhere.
bool isFired(const SourceFile& file, GroupNames& names, const Type& type, const LifeEvent& event) {
    if (const Type* ancestor = typeNamed(file, type.ancestor.name))
        return hasRoutine(file, *ancestor, event.firing) || isFired(file, names, *ancestor, event);
    const uint16_t code = names.find(type.ancestor.name);
    if (!isClass(code)) return true;
    ob_group_class_id ancestor = ob_classhndl_indirect(names.session, {names.group->id, code});
    for (; scopeOf(ancestor.handle) == scope_group; ancestor = ob_get_parent_class(names.session, ancestor))
        if (ob_does_event_script_exist(names.session, ancestor, event.row)) return true;
    OB_GROUP* system = names.session->typedef_group;
    const ob_class_hndl unseen = ob_type_reference(names.session, system, "nonvisualobject");
    int32_t status = 0;
    return ancestor.handle != unseen &&
           !ob_is_an_ancestor(names.session, system, ancestor.handle, system, unseen, &status);
}

}   // namespace

void addLifeEvents(SourceFile& file, GroupNames& names) {
    for (const Type& type : file.types)
        for (const LifeEvent& event : life_events) {
            if (type.kind != TypeKind::class_type || !hasRoutine(file, type, event.fired) ||
                hasRoutine(file, type, event.firing) || isFired(file, names, type, event))
                continue;
            Diagnostics none;
            SourceFile written = parseFile(event.text, "", none);
            written.routines[0].owner = type.name;
            file.routines.push_back(std::move(written.routines[0]));
        }
}

}   // namespace compiler
