// A component of this process that the client library asks while a secured connection begins.
//
// The library finds it by a text, "module/package/component": it loads the module and calls its function `_sk_package_component`, which
// names a handler for each operation. Handlers read the question from the stream and write the answer, on the thread that connects.

#pragma once

#include "appserver/client_library/stream.h"
#include "velmorandine/export.h"

// The servant is the component's. "_create" stores it where this points to, and "_destroy" ends it.
using CorvCallbackHandler = void(CorvStream* request, void* servant);

struct CorvCallbackRegistration {
    const void* reserved[2];
    void (*add)(CorvCallbackRegistration* registration, const char* operation, CorvCallbackHandler* handler);
};
using CorvCallbackSkeleton = void(CorvCallbackRegistration* registration);

// Asks the callback object of a script (script_callbacks.h).
KZ_API void _sk_kzsslcbpkg_kzsslcbpseudocomp(CorvCallbackRegistration* registration);
