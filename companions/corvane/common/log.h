// The server's log: a line with its time for each event, on the standard error output or in the file that CORV_LOGFILE names.
//
// Any client may have written a part of a line. So control characters become escapes, and nobody forges a line of its own.

#pragma once

#include <string_view>

namespace server_log {

void write(std::string_view line);   // with or without its end; on any thread

}   // namespace server_log
