// What a connection or listener is told, and what it tells: settings, traces, the last error.
//
// A script's `Connection` shares its own with each connection that is made of it, so they survive connecting. Threads of a driver may use
// them when the script's object has gone.

#pragma once

#include <memory>

#include "distrib/transport/errors.h"
#include "distrib/transport/property_list.h"
#include "distrib/transport/trace_options.h"
#include "platform/counted.h"

namespace transport {

struct Settings {
    SMI_PROPERTY_LIST properties;
    SMI_ERROR_INFO errors;
    const platform::Counted<TraceOptions> trace{makeTraceOptions()};
};
using SharedSettings = std::shared_ptr<Settings>;

}   // namespace transport
