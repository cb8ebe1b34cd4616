// What both ends of a call over a connection have in common.

#include "distrib/protocol/call_object.h"

#include "distrib/protocol/connection_call.h"
#include "platform/near.h"
#include "sessions/session_calls.h"

// ---- counting

ConnectionCall::ConnectionCall(DKZ_RemoteSession* handle, ob_session_object* session, SMI_CONNECTION* connection)
    : handle_(handle), own_(session), connection_(connection) {}

HRESULT ConnectionCall::QueryInterface(const GUID& id, void** out) {
    *out = id == DkzMessageHolder::id ? static_cast<DkzMessageHolder*>(this) : nullptr;
    if (!*out) return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

uint32_t ConnectionCall::AddRef() {
    const int32_t count = __atomic_add_fetch(&count_, 1, __ATOMIC_SEQ_CST);
    trace(trace_ref_count, calls_traces::add_reference, "DKZ_MARSHALING", nearAddress(this), count);
    return static_cast<uint32_t>(count);
}

uint32_t ConnectionCall::Release() {
    const int32_t left = __atomic_sub_fetch(&count_, 1, __ATOMIC_SEQ_CST);
    trace(trace_ref_count, calls_traces::release, "DKZ_MARSHALING", nearAddress(this), left);
    if (left == 0) delete this;
    return static_cast<uint32_t>(left);
}

// ---- messages

HRESULT ConnectionCall::GetMessage(SMIMSG** out) {
    *out = platform::Counted(message_).detach();
    return *out ? S_OK : E_FAIL;
}

ValueContext ConnectionCall::context() const {
    return {connection_.get(), connection_->GetTraceOptions(), session_protocol::sessionIdOf(session()), handle_.get(),
            own_};
}

HRESULT ConnectionCall::report(const session_calls::UnpackFault& fault) {
    using Fault = session_calls::UnpackFault;
    const char* name = fault.name.c_str();
    switch (fault.kind) {
    case Fault::unknown_class: return fail(smi_unknown_class, name);
    case Fault::unknown_enumeration: return fail(smi_unknown_enumeration, name);
    case Fault::field_count: return fail(smi_field_count, name, fault.found, fault.expected);
    case Fault::not_created: return fail(smi_no_object_made, name);
    case Fault::field_refused: return fail(smi_field_refused, fault.found, name);
    case Fault::none:
    case Fault::wrong_content: break;
    }
    return fail(smi_bad_message, E_FAIL);
}

ob_request* makeCallRequest(DkzCallObject* call, uint8_t kind) {
    using namespace session_protocol;
    ob_request* request = nullptr;
    switch (kind) {
    case invoke:
    case invoke_async: request = ob_inproc_call_request_init(call, kind == invoke); break;
    case get_property: request = ob_inproc_request_init(call, call_get_property); break;
    case set_property: request = ob_inproc_request_init(call, call_set_property); break;
    case delete_instance: request = ob_inproc_request_init(call, call_destroy); break;
    case release_instance: request = ob_inproc_request_init(call, call_release); break;
    default: break;
    }
    if (request) request->AddRef();
    return request;
}
