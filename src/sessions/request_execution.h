// Executing one request in a session, by its own thread or by a caller who is inside.

#pragma once

#include "objmgr/session/request.h"

namespace request_execution {

// With the request's call chain as the current one. An exception that leaves it aborts the request.
HRESULT execute(obThis* session, ob_request_queue* queue, ob_request* request);

}   // namespace request_execution
