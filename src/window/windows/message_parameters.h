// What is handed to a window that opens, and what comes back from one that closes: a text, a number or an object.
//
// The session's Message object carries it until the next window takes its place.

#pragma once

#include "objmgr/session/session.h"
#include "objmgr/values/cell.h"

inline namespace application {   // within the library

void FN_MessageResetParms(obThis* session);   // an empty text, 0 and no object
// A null cell makes all three null.
void setMessageParameter(obThis* session, OB_DATA_NODE* parameter);

}   // namespace application
