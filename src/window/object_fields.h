// Reading and writing what the window layer needs of script objects, beside the plain functions of instance_fields.h.

#pragma once

#include "objmgr/handlers/object_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "window/system_classes.h"

inline namespace application {   // within the library

FN_SYSCLASS systemClassOf(obThis* session, ob_obinst* instance);   // the first one among its ancestors
using sysfunc::objectsIn;
using sysfunc::setTextField;

}   // namespace application
