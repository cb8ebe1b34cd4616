// Printing groups and routines to the debug trace: names, constants, classes, code.
//
// What is printed depends on the switches that are on: 43 for headers, names and constants, 44 for classes, 45 for
// routines.

#pragma once

#include "objmgr/groups/group_records.h"
#include "objmgr/session/session.h"
#include "objmgr/upper_layers.h"   // `ob_dump_group`

// As a function of scripts: the entry's name, and how much (0 to 2). The switches are off afterwards.
KZ_API int32_t ob_extern_dump_group(obThis* session, int32_t argumentCount);

inline namespace dumps {   // within the library

inline constexpr int32_t dump_headers = 43, dump_classes = 44, dump_routines = 45;

void ob_dump_routine(obThis* session, OB_GROUP* group, ob_class_entry* entry, ob_proto* prototype,
                     ob_routine* routine /* may be null */, int32_t traceSwitch);

// Both pools are checked for what they hold: a group that was read only in part may be damaged.
void dumpConstants(const OB_CONPOOL* constants, const OB_CONPOOL* names, const char* title, int32_t traceSwitch);
const char* textIn(const OB_CONPOOL* constants, uint32_t position);   // empty for none

}   // namespace dumps
