// What both ends of a call over a connection have in common.

#pragma once

#include "distrib/connections/distributed_connection.h"
#include "distrib/protocol/call_object.h"
#include "distrib/protocol/values.h"
#include "platform/counted.h"
#include "sessions/call_half.h"

namespace calls_traces {   // numbers of texts

inline constexpr int32_t add_reference = 25300, release = 25301, destroy_object = 25317, release_object = 25318,
                         get_property = 25319, set_property = 25320, invoke = 25321, send_result = 25322,
                         runtime_error = 25335, succeeded = 25336, failed = 25337;

}   // namespace calls_traces

// Answers for both interfaces.
class ConnectionCall : public CallHalf<DkzCallObject>, public DkzMessageHolder {
public:
    ConnectionCall(DKZ_RemoteSession* handle, ob_session_object* session, SMI_CONNECTION* connection);
    virtual ~ConnectionCall() = default;
    ConnectionCall& operator=(ConnectionCall&&) = delete;

    HRESULT QueryInterface(const GUID& id, void** out) override;
    uint32_t AddRef() final;
    uint32_t Release() final;
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT GetMessage(SMIMSG** out) override;

    HRESULT ReadRequest(uint8_t, uint8_t, DataIter*, ob_instance_handle*) override { return E_FAIL; }

protected:
    using Parcel = session_calls::Parcel;

    obThis* session() const { return own_->getSession(); }
    ValueContext context() const;
    template <class... Values>
    HRESULT fail(HRESULT code, Values... values) {
        connection_->SetError(code, values..., 0);
        return code;
    }
    template <class... Values>
    void trace(uint32_t categories, int32_t text, Values... values) const {
        SMI_TRACE_OPTIONS* options = connection_->GetTraceOptions();
        if (options && options->IsOn(categories)) options->TraceMessage(categories, text, values...);
    }
    // Records why a value could not be made here, as the peer reads it.
    HRESULT report(const session_calls::UnpackFault& fault);

    platform::Counted<DKZ_RemoteSession> handle_;
    ob_session_object* own_;
    platform::Counted<SMI_CONNECTION> connection_;
    platform::Counted<SMIMSG> message_;   // the request

private:
    int32_t count_ = 1;
};
