/*
 * Links the driver calls under way on a thread into a stack, so that an error raised meanwhile
 * reaches the call it belongs to, and turns a driver's error numbers into result codes and texts.
 */
#include "distrib/transport/endpoint.h"

#include <utility>

#include "platform/text.h"

namespace transport {

static thread_local DriverCall* currentCall;

DriverCall::DriverCall(const void* endpoint, bool isQuiet)
    : endpoint_(endpoint), before_(std::exchange(currentCall, this)), isQuiet_(isQuiet) {}

DriverCall::~DriverCall() {
    currentCall = before_;
}

// Searches from the innermost call outwards: of two nested calls on one endpoint, only the inner
// one gets the result. With no such call on this thread, the error record may change.
bool DriverCall::note(const void* endpoint, HRESULT result) {
    for (DriverCall* call = currentCall; call; call = call->before_) {
        if (call->endpoint_ != endpoint) continue;
        call->result_ = result;
        return !call->isQuiet_;
    }
    return true;
}

HRESULT codeOf(int32_t driverError) {
    switch (driverError) {
    case driver_no_error: return S_OK;
    case driver_server_busy: return smi_busy;
    case driver_server_not_found: return smi_not_found;
    case driver_server_shutting_down: return smi_shutting_down;
    case driver_message_incomplete: return smi_incomplete;
    default: return smi_communication;
    }
}

void fillRaised(SMI_ERROR_INFO& errors, HRESULT code, const char* text, va_list arguments) {
    if (code != smi_communication) return errors.setV(code, arguments);
    char filled[1024 + 1];
    wvsprintfA(filled, text, arguments);
    errors.set(code, filled);
}

}   // namespace transport
