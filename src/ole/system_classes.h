// How the layer tells which objects stand for something outside.

#pragma once

#include "class_fields.h"
#include "objmgr/instances/instance.h"

namespace ole {

// The system class that the object's own class descends from.
ob_class_hndl systemClassOf(obThis* session, ob_obinst* instance);

}   // namespace ole
