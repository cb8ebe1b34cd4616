// The native objects behind a session's `Connection` and `TransportListener` objects.
//
// Field 1 of the script's object has the native one's address. Scripts can write to that field, so nobody believes it: the session
// knows the pairs itself. A pair holds the native object, but not the script's: that one ends with its last variable, and takes the
// native one along.

#pragma once

#include <vector>

#include "distrib/connections/distributed_listener.h"
#include "distrib/connections/dkz_connection.h"
#include "platform/counted.h"

namespace script_objects {

struct Native {   // one of the two
    platform::Counted<IDkzConnection> connection;
    platform::Counted<DKZ_LISTENER> listener;
};

Native nativeOf(obThis* session, ob_obinst* instance);   // empty for an object that has none
// In place of the one that was there; an empty one ends the pair.
void setNative(obThis* session, ob_obinst* instance, Native native);

void endAll(obThis* session);   // while its objects are still there

std::vector<platform::Counted<DKZ_LISTENER>> listenersOf(obThis* session);   // the oldest first

}   // namespace script_objects
