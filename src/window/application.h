// The life of an application object: created, opened, run, closed.
//
//     FN_AppOpen ... message loop ... FN_AppClose, and all of it again when a script asked for a restart
//
// The application's class is known to the session by then, and its libraries are linked.

#pragma once

#include "objmgr/upper_layers.h"
#include "sessions/runtime_data.h"

KZ_API ob_obinst* FN_GetApplicationObInst(obThis* session);
KZ_API int32_t FN_RtActive(obThis* session);   // what else others ask about a run is in objmgr/upper_layers.h

inline namespace application {   // within the library

int32_t FN_AppCreate(obThis* session, ob_group_class_id type);   // 1, or 0 when the object can't be made
int32_t FN_AppOpen(obThis* session, ob_group_class_id type);     // 1 when the open event ran
int32_t FN_AppClose(obThis* session, int32_t fire);              // the exit code
void FN_SessionEnd(obThis* session);

}   // namespace application
