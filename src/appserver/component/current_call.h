// The call of a component that a session runs: null and 0 while there is none.

#pragma once

#include "appserver/client_library/stream.h"
#include "appserver/marshaller/marshaller.h"
#include "objmgr/session/session_parts.h"

struct ComponentResult {   // what the method was declared to return
    CorvStream* stream;
    uint16_t group;   // of the component's class, or 0xFFFF
    uint16_t type;
};

struct ComponentCall {
    ComponentResult* result = nullptr;
    CorvMarshaller* marshaller = nullptr;
    int32_t resultSetNotified = 0;   // the stream knows already that rows are coming
};

// A DataStore or presentation makes rows for the result of the component's method. E_FAIL when none runs.
KZ_API HRESULT obCorvResultsetNotify(obThis* session);
