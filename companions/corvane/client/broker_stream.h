// A stream over the values of a message: at both ends of a call the same operations, on what is to be sent and on what has come.

#pragma once

#include "appserver/client_library/stream.h"
#include "values.h"

struct BrokerStream : CorvStream {
    values::Reader in;
    values::Writer out;
    CORBA::Object_var target;   // which is called; nil at the server
    bool isServer = false;
    const char* reachedAt = "";      // where the call came in at the server (places.h)
    bool hasUserException = false;   // what is written is one, its id first

    BrokerStream(void (*invoke)(CorvStream*), void (*end)(CorvStream*));
};
