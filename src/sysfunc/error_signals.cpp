// How a script reports errors of its own.

#include "engine/error_records.h"
#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session.h"
#include "sessions/runtime_data.h"

using namespace sysfunc;

namespace {

// Fills the error object with the script's number and text. With `fireEvent` the application hears of it.
int32_t userError(obThis* session, int32_t count, bool fireEvent) {
    Arguments arguments(session, count);
    const int32_t number = arguments.number();
    const char* text = arguments.text().data();
    if (!arguments.anyNull()) {
        if (!fireEvent) session->script_flags |= populating_error;
        rt_user_error(session, number, text, fireEvent);
        if (!fireEvent) session->script_flags &= static_cast<uint8_t>(~populating_error);
    }
    return giveInteger(session, 1);
}

}   // namespace

SYSTEM_FUNCTION(fnSignalError) {
    rt_call_error_hook(session, nullptr, 0);
    if (session->window_data && session->window_data->application) errors::runSystemError(session);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnSignalErrorMsg) {
    return userError(session, count, true);
}

SYSTEM_FUNCTION(fnPopulateError) {
    return userError(session, count, false);
}

// An object that stands for one behind an object request broker is received, never created.
SYSTEM_FUNCTION(fnLocalCorbaObjectError) {
    fail(session, error_local_corba_object);
    return giveInteger(session, -1);
}
