// Shared objects: one object under a name, with a session and a thread of its own, for all sessions of the process.
//
// A script registers a class under a name. The object is made in a new session, and whoever asks for the name gets a
// proxy for it. The names are kept by the top session, so that its children know the same objects.
//
// The lock of the names guards the table alone. Ending a shared object means waiting for its thread, which may itself
// need the names: an entry is taken out under the lock and ended outside of it. One whose session or object has gone is
// dropped when it is next met.
//
// No function here raises an error.

#pragma once

#include "objmgr/values/cell.h"

struct SharedObjects;   // the names of a top session

// Items of the system's enumeration of results.
inline constexpr int32_t shared_done = 1, shared_not_found = 19, shared_name_taken = 20, shared_not_created = 22,
                         shared_no_session = 23;

// System functions (OB_NATIVE_FUNC). While something is built they do nothing.
KZ_API int32_t ob_SharedObjectRegister(obThis* session, int32_t argumentCount);     // class name, name
KZ_API int32_t ob_SharedObjectGet(obThis* session, int32_t argumentCount);          // name, object variable
KZ_API int32_t ob_SharedObjectUnregister(obThis* session, int32_t argumentCount);   // name
KZ_API int32_t ob_SharedObjectDirectory(obThis* session, int32_t argumentCount);    // string arrays: names [, classes]

// Ends all shared objects of a top session, when the application ends.
KZ_API void ob_shared_object_cleanup(obThis* session);
KZ_API void* obSharedObjectKeyFunc(void* entry, void* unused);   // the key of the table of names
