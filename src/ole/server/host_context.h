// What tells scripts that another program drives them: the services ContextInformation and Keyword of such a session.

#pragma once

#include "sessions/context_services.h"

namespace ole {

context::Provider* newHostContext();   // with one reference; null without memory

}   // namespace ole
