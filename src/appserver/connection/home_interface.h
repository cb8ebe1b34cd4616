// The home interface of a component: how a client gets at the component's instances in its own way.

#pragma once

#include "appserver/client_library/stub_call.h"

// The component `object`, which the server has under that name, as a home for a variable of that class. Its interface is the one given, as
// "com.shop.CartHome", or else follows from the names:
//
//     Sales/CartBean into carthome    IDL:Sales/CartBeanHome:1.0, IDL:Sales/CartHome:1.0, IDL:Sales/cartHome:1.0
//
// The classes "factory" and "sessionmanager_factory" are the session manager's own. Null when it has none of these. Throws.
corvane::Reference homeOf(const corvane::Reference& object, const char* className, const std::string& componentName,
                          const char* homeInterface /* or null */);
