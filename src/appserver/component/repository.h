// What the server's module `kzcorv80.dll` offers to components: its repository, and its debugger.
//
// A function is null where the module lacks it, and all are without the module: then it is looked for again. What was found stays.

#pragma once

#include "appserver/server_libraries.h"

namespace corvane {

struct Repository {
    decltype(&::obGetCorvRepPropertyInfo) propertiesOf = nullptr;
    decltype(&::DebugNotify) callBegins = nullptr;
    decltype(&::DebugNotifyEvent) callHasEnded = nullptr;
};

Repository repository();
void useRepository(const Repository& other);   // from now on

}   // namespace corvane
