// The table of a group's shared variables.

#pragma once

#include "objmgr/groups/group_records.h"

// With the session's own values, once it has the group; else as the group declares them.
OB_LOOKSYM* sharedVariablesOf(obThis* session, OB_GROUP* group);
