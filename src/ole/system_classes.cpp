/*
 * Looks up the object's class and group, then climbs from there through its ancestors to a system
 * class.
 */
#include "ole/system_classes.h"

#include "objmgr/classes/ancestry.h"
#include "objmgr/instances/instances.h"

ob_class_hndl ole::systemClassOf(obThis* session, ob_obinst* instance) {
    OB_GROUP* group = nullptr;
    const ob_class_hndl type = ob_get_obinst_class_and_group(session, instance, &group);
    return ob_get_ancestor_system_class(session, &group, type);
}
