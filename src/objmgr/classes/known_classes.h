// Classes that running code has asked for lately, by their handles.
//
// From a handle to its class the way leads through the names of groups. Each variable with an object of its own, such as a
// structure, goes it whenever it is made or copied. So a session remembers some of the last answers, until code is freed
// anywhere.

#pragma once

#include "objmgr/classes/class_records.h"

struct KnownClass {
    ob_group_class_id id;   // as it was asked for
    uint32_t generation;    // frames::codeGeneration at that time
    Near<OB_RUNTIME_CLASS> type;
    uint32_t isCopied;   // 1: each variable has an object of its own
};
inline constexpr uint32_t most_known_classes = 16;

// Null when the session does not run, or the class can't be found. Valid until the next call.
const KnownClass* findKnownClass(obThis* session, ob_group_class_id id);
