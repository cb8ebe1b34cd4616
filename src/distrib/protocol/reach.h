// What peers may reach, who may be anybody: objects of the application's own classes that may be passed to other sessions at all, and
// what these classes declare as public. The system's classes open files, databases and programs; of their functions peers have those
// that tell an object's class and fire its events by name.

#pragma once

#include "objmgr/classes/class_records.h"

struct obThis;

bool mayBeCreated(obThis* session, const char* className);

// With the group in which the types of the routine count, and its declaration.
bool mayBeCalled(obThis* session, const OB_RUNTIME_CLASS& own, ob_vtable_id row, OB_GROUP** group,
                 const ob_proto** out);
