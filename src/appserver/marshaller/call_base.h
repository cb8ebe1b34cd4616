// What both ends of a call have in common: the count and the traces.

#pragma once

#include <utility>

#include "appserver/client_library/guarded.h"
#include "appserver/client_library/stub_call.h"
#include "appserver/marshaller/marshaller.h"
#include "appserver/marshaller/null_flags.h"
#include "appserver/marshaller/object_values.h"
#include "platform/near.h"
#include "sessions/call_half.h"

namespace corvane {

class CallBase : public CallHalf<CorvMarshaller> {
public:
    CallBase(CorvSessionLink* link, ob_session_object* session, CorvStream* stream)
        : link_(link), own_(session), stream_(stream) {
        TraceOptions* trace = nullptr;
        operation_ = call_invoke;
        if (link->getTraceOptions(&trace) >= 0) trace_ = platform::Counted<SMI_TRACE_OPTIONS>(trace);
    }
    virtual ~CallBase() = default;
    CallBase& operator=(CallBase&&) = delete;

    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = id == CorvMarshaller::id ? static_cast<CorvMarshaller*>(this) : nullptr;
        if (!*out) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() final { return counted(trace_add_reference, __atomic_add_fetch(&count_, 1, __ATOMIC_SEQ_CST)); }
    uint32_t Release() final {
        const uint32_t left = counted(trace_release, __atomic_sub_fetch(&count_, 1, __ATOMIC_SEQ_CST));
        if (!left) delete this;
        return left;
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT getStream(CorvStream** out) override {
        *out = stream_;
        return stream_ ? S_OK : E_FAIL;
    }

    HRESULT setRoutine(ob_vtable_id row, int32_t replyWanted) override {
        isTwoWay = replyWanted;
        return CallHalf::setRoutine(row, replyWanted);
    }
    int32_t writeRuntimeErrorReply(RT_ERROR_STRUCT*, int32_t*, int32_t*) override { return 0; }
    HRESULT getNameForMessages(const char** name) override {
        *name = name_.c_str();
        return S_OK;
    }
    HRESULT readRequest(int32_t, ob_instance_handle*, const char*, ob_obinst*) override { return E_FAIL; }

protected:
    obThis* session() const { return own_->getSession(); }
    ValueContext context() const { return {session(), stream_, link_, trace_.get()}; }

    CorvSessionLink* link_;   // neither is counted
    ob_session_object* own_;
    CorvStream* stream_;
    platform::Counted<SMI_TRACE_OPTIONS> trace_;
    NullFlags nulls_;

private:
    static constexpr int32_t trace_add_reference = 26300, trace_release = 26301;   // numbers of texts

    uint32_t counted(int32_t text, int32_t count) const {
        if (trace_ && trace_->IsOn(trace_ref_count))
            trace_->TraceMessage(trace_ref_count, text, "CORV_MARSHALING", nearAddress(this), count);
        return static_cast<uint32_t>(count);
    }

    int32_t count_ = 0;
};

// ---- exceptions (exceptions.cpp)

// In place of a reply: a run-time error, and an exception that a component has thrown. The package is the component's.
void writeError(CorvStream* stream, const RT_ERROR_STRUCT& error);
HRESULT writeException(const ValueContext& context, const char* package, ob_obinst* exception, int32_t* isRuntimeError);
// Reads what a call has ended with, and raises it. The script's event Error may give a *result in its place, or want the call to be made
// again: `ob_retry`. The caller counts how often that has failed.
HRESULT raiseReceived(const ValueContext& context, CorvConnection* connection, int32_t& failures, OB_DATA_NODE* result);

bool isOutOnly(OB_GROUP* group, const OB_PROTO_ARG& argument);   // by reference, and its value isn't sent

}   // namespace corvane
