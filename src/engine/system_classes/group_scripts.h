// The scripts of two groups that this library has in machine code besides the system classes, with their tables.

#pragma once

#include "objmgr/classes/native_methods.h"

struct OB_GROUP;

namespace group_scripts {

extern const OB_VTABLE_INFO default_application;   // __kz_default_application
extern const OB_VTABLE_INFO context_keyword;       // plugincontextkeyword

// The group under which a session has registered the table; null when it has not.
OB_GROUP* registeredGroup(obThis* session, const OB_VTABLE_INFO& table);

}   // namespace group_scripts
