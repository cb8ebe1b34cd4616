#include "window/object_fields.h"

#include "objmgr/classes/ancestry.h"
#include "objmgr/instances/instances.h"

inline namespace application {

FN_SYSCLASS systemClassOf(obThis* session, ob_obinst* instance) {
    OB_GROUP* group = nullptr;
    const ob_class_hndl type = ob_get_obinst_class_and_group(session, instance, &group);
    return static_cast<FN_SYSCLASS>(ob_get_ancestor_system_class(session, &group, type));
}

}   // namespace application
