// How connections and listeners are made, and what lists of them need besides their interface.

#pragma once

#include "distrib/transport/connection.h"
#include "distrib/transport/listener.h"

struct SMI_SERVICE_MANAGER;

namespace transport {

SMI_CONNECTION* makeConnection(
    SMI_SERVICE_MANAGER* manager);       // without a reference. Throws, or gives null, without memory
bool hold(SMI_CONNECTION* connection);   // takes a reference to one that stands in a list uncounted; false at its end
bool hasSpoken(SMI_CONNECTION* connection);   // a whole message has come
void turnAway(SMI_CONNECTION* connection);    // its first request is answered with "busy", and the connection ends
SMI_LISTENER* makeListener(SMI_SERVICE_MANAGER* manager);   // the same

}   // namespace transport
