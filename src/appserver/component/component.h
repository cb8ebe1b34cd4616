// Components: classes of applications that a server runs for its clients.
//
// The server asks for a definition by the name of a component, that for instances, and drives each of them through one function. All
// three are records with the function to call next, so that the server needs to know one name alone, `new_CorvComponent`.

#pragma once

#include "appserver/client_library/stream.h"
#include "velmorandine/export.h"

class KZ_Component;   // a definition
class CKZ_Object;     // an instance

enum ComponentControlOp : int32_t {
    component_call = 0,
    component_initialise = 1,   // with an empty name. The stream's status tells why it can't work
    component_activate = 4,     // these four with a name that begins with "$"
    component_deactivate = 5,
    component_activate_again = 6,
    component_deactivate_again = 8,
    component_can_reuse = 9,   // the answer is a boolean on the stream
    component_destroy = 16,    // with an empty name
};

struct CorvOperation {   // what is called
    const void* reserved;
    const char* name;   // null: nothing happens
};

struct CorvInstance {
    // On any thread, but one at a time.
    void (*dispatch)(CorvInstance* instance, CorvStream* stream, const CorvOperation* operation, int32_t code);
    CKZ_Object* object;
};

struct CorvDefinition {
    CorvInstance* (*create)(CorvDefinition* definition);   // null when there is none
    KZ_Component* component;
};

struct CorvComponentName {
    const void* reserved;
    const char* name;   // "Sales/Cart"
};
KZ_API CorvDefinition* new_CorvComponent(const CorvComponentName* component);   // null when it can't be had

// A line in the server's log; what is longer than 511 bytes is cut. Nothing outside a server.
void KZCorvLog(const char* format, ...) __attribute__((format(printf, 1, 2)));
