#include "distrib/protocol/reach.h"

#include <string_view>

#include "class_fields.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session.h"
#include "sessions/process_manager.h"
#include "sessions/remote_instance.h"

bool mayBeCreated(obThis* session, const char* className) {
    OB_RUNTIME_CLASS* type = nullptr;
    ob_get_session_object(session)->getRuntimeClassByName(className, &type);
    return type && type->group != session->typedef_group && mayCross(session, *type);
}

// Not with numbers for the event, which a script may take for the address of a text.
static bool isHarmless(const OB_GROUP& group, ob_class_hndl type, const ob_proto& function) {
    if (type != system_classes::VelObject::class_code || function.argumentCount() > 1) return false;
    const std::string_view name = group.types->classTexts->textAt(function.name);
    return name == "classname" || name == "triggerevent" || name == "postevent";
}

bool mayBeCalled(obThis* session, const OB_RUNTIME_CLASS& own, ob_vtable_id row, OB_GROUP** group,
                 const ob_proto** out) {
    *group = own.group;
    ob_class_hndl type = own.handle;
    const uint16_t index = ob_type_vtable_module_srch(session, group, &type, row);
    const ob_class_entry* entry = index == no_symbol ? nullptr : ob_get_class_entry(session, group, type);
    if (!entry) return false;
    *out = entry->protos[index].proto;
    if (scopeOf(type) == scope_system) return isHarmless(**group, type, **out);
    // A function of a C library would write over the end of a text that is shorter than it expects.
    return (*out)->access() == access_public && (*out)->kind() == routine_script;
}
