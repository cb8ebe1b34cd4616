#include "distrib/protocol/reach.h"

#include <string_view>

#include "class_fields.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/implementations.h"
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
    const classes::Implementation found = classes::findImplementation(session, {own.group, own.handle}, row);
    if (!found) return false;
    *group = found.place.group;
    *out = found.routine()->proto;
    if (found.place.isSystem()) return isHarmless(**group, found.place.type, **out);
    // A function of a C library would write over the end of a text that is shorter than it expects.
    return (*out)->access() == access_public && (*out)->kind() == routine_script;
}
