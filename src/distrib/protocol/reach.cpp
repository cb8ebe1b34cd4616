#include "distrib/protocol/reach.h"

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

bool mayBeCalled(obThis* session, const OB_RUNTIME_CLASS& own, ob_vtable_id row, OB_GROUP** group,
                 const ob_proto** out) {
    *group = own.group;
    ob_class_hndl type = own.handle;
    const uint16_t index = ob_type_vtable_module_srch(session, group, &type, row);
    const ob_class_entry* entry = index == no_symbol ? nullptr : ob_get_class_entry(session, group, type);
    if (!entry || scopeOf(type) == scope_system) return false;
    *out = entry->protos[index].proto;
    // A function of a C library would write over the end of a text that is shorter than it expects.
    return (*out)->access() == access_public && (*out)->kind() == routine_script;
}
