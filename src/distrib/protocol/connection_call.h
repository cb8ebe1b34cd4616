// What both ends of a call over a connection have in common.

#pragma once

#include "distrib/connections/distributed_connection.h"
#include "distrib/protocol/call_object.h"
#include "distrib/protocol/values.h"
#include "platform/counted.h"

namespace calls_traces {   // numbers of texts

inline constexpr int32_t add_reference = 25300, release = 25301, destroy_object = 25317, release_object = 25318,
                         get_property = 25319, set_property = 25320, invoke = 25321, send_result = 25322,
                         runtime_error = 25335, succeeded = 25336, failed = 25337;

}   // namespace calls_traces

// Answers for both interfaces, and fails where only the other end has something to do.
class ConnectionCall : public DkzCallObject, public DkzMessageAccess {
public:
    ConnectionCall(DKZ_RemoteSession* handle, ob_session_object* session, SMI_CONNECTION* connection);
    virtual ~ConnectionCall() = default;
    ConnectionCall(const ConnectionCall&) = delete;
    ConnectionCall& operator=(const ConnectionCall&) = delete;

    HRESULT QueryInterface(const GUID& id, void** out) override;
    uint32_t AddRef() final;
    uint32_t Release() final;
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void setSequenceNumber(uint32_t number) override { sequenceNumber_ = number; }
    uint32_t getSequenceNumber() override { return sequenceNumber_; }
    HRESULT GetMessage(SMIMSG** out) override;

    HRESULT setOperation(int32_t) override { return E_FAIL; }
    HRESULT setTarget(ob_obinst*) override { return E_FAIL; }
    HRESULT setRoutine(ob_vtable_id, int32_t) override { return E_FAIL; }
    HRESULT setRoutineName(const char*, int32_t) override { return E_FAIL; }
    HRESULT setPropertyIndex(uint16_t) override { return E_FAIL; }
    HRESULT setArguments(uint16_t, OB_DATA_NODE*) override { return E_FAIL; }
    HRESULT prepare() override { return E_FAIL; }
    HRESULT importReply(HRESULT, ob_request*) override { return E_FAIL; }
    HRESULT getResult(OB_DATA_NODE*) override { return E_FAIL; }
    HRESULT ReadReply(HRESULT, SMIMSG*) override { return E_FAIL; }

    HRESULT reply(OB_DATA_NODE*, int32_t) override { return E_FAIL; }
    HRESULT replyWithError(RT_ERROR_STRUCT*) override { return E_FAIL; }
    HRESULT replyWithException(ob_obinst*) override { return E_NOTIMPL; }
    HRESULT releaseTarget() override { return S_OK; }
    HRESULT getTarget(ob_obinst**) override { return E_FAIL; }
    HRESULT getRoutine(ob_vtable_id*, int32_t*) override { return E_FAIL; }
    HRESULT getRoutineName(const char**, int32_t*) override { return E_FAIL; }
    HRESULT getPropertyIndex(uint16_t*) override { return E_FAIL; }
    HRESULT getNameForMessages(const char**) override { return E_FAIL; }
    HRESULT getArgumentCount(uint16_t*) override { return E_FAIL; }
    HRESULT takeArguments(OB_DATA_NODE**) override { return E_FAIL; }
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
    uint32_t sequenceNumber_ = 0;

private:
    int32_t count_ = 1;
};

// With a reference; null when there is no memory.
ConnectionCall* makeClientCall(DKZ_RemoteSession* handle, ob_session_object* session, SMI_CONNECTION* connection);
