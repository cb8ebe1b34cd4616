// What the client's and the server's connection have in common: the calls that are in progress, and the session at the other end.
//
// While a call waits for its reply, scripts of this session may run and want the connection to end. That is remembered, and the last
// call that ends does it.

#pragma once

#include <utility>
#include <vector>

#include "distrib/connections/distributed_connection.h"
#include "distrib/connections/remote_session.h"
#include "distrib/connections/traced_object.h"
#include "distrib/protocol/call_object.h"
#include "engine/error_records.h"
#include "platform/counted.h"
#include "sessions/request_queue.h"

class ConnectionBase : public TracedObject<DKZ_Connection>, sessions::SilenceWatch {
public:
    ~ConnectionBase() override { endRemoteSession(); }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT SetDisconnectPending() override {
        disconnects_ = true;
        return S_OK;
    }
    HRESULT SetReleasePending() override {
        if (!std::exchange(releases_, true)) AddRef();
        return SetDisconnectPending();
    }
    HRESULT SendMessage(SMIMSG* message, int32_t replyWanted) override {
        beginCall(replyWanted);
        const HRESULT result = transport_->SendMessage(message, replyWanted);
        if (!replyWanted || result < 0) EndCall();
        return result;
    }
    HRESULT WaitForReply(uint32_t sequenceNumber, SMIMSG** out) override {
        const HRESULT result = transport_->WaitForReply(sequenceNumber, out);
        EndCall();
        return result;
    }
    HRESULT EndCall() override {
        if (!waits_.empty() && waits_.back().call == calls_) {
            sessions::receiveFrom(session_->getSession(), std::move(waits_.back().before));
            waits_.pop_back();
        }
        if (calls_ > 0 && --calls_ > 0) return S_OK;
        const platform::Counted<IUnknown> kept(this);
        if (std::exchange(disconnects_, false)) Disconnect();
        if (std::exchange(releases_, false)) Release();
        return S_OK;
    }
    HRESULT SendRequest(ob_request* request) override {
        const bool waits = request->isSynchronous();
        if (waits) beginCall(true);   // until the call has read its reply
        const auto holder = platform::query<DkzMessageHolder>(request);
        platform::Counted<SMIMSG> message;
        if (!holder || holder->GetMessage(message.out()) < 0 || !message) return E_FAIL;
        return transport_->SendMessage(message.get(), 0);
    }
    HRESULT IsConnected(int32_t* out) override {
        *out = static_cast<bool>(remote_);
        return S_OK;
    }
    DKZ_RemoteSession* GetRemoteSession() override { return remote_.get(); }

protected:
    explicit ConnectionBase(ob_session_object* session, SMI_CONNECTION* transport = nullptr)
        : TracedObject("DKZ_Connection"), session_(session), transport_(transport) {}

    SMI_TRACE_OPTIONS* traceOptions() override { return transport_ ? transport_->GetTraceOptions() : nullptr; }
    bool hasCalls() const { return calls_ > 0; }
    bool makeRemote(uint32_t sessionId) {
        remote_ = platform::Counted<RemoteSession>(makeRemoteSession(this, session_, transport_.get(), sessionId));
        return static_cast<bool>(remote_);
    }
    void endRemoteSession() {
        const auto remote = std::exchange(remote_, {});
        if (remote) remote->detach();
    }

    // The last error, as it is now: a thread of the transport may replace it at any time.
    struct LastError : errors::CopiedError {
        explicit LastError(SMI_CONNECTION* transport) : CopiedError(infoOf(transport)) {}
        void restore(SMI_CONNECTION* transport) { transport->settings()->errors.set(record(nullptr)); }
        static RT_ERROR_STRUCT infoOf(SMI_CONNECTION* transport) {
            RT_ERROR_STRUCT error = {};
            transport->settings()->errors.getInfo(&error);
            return error;
        }
    };

    virtual bool isServers() const { return false; }   // its session receives from it all the time

    ob_session_object* session_;   // which outlives the connection
    platform::Counted<SMI_CONNECTION> transport_;
    platform::Counted<RemoteSession> remote_;

    int32_t idleAnswers_ = 0;   // of the server, in a row, while a call waits

private:
    void onSilence() override {}
    // While the session waits for a reply, it receives from this connection; afterwards from where it did before.
    void beginCall(bool waits) {
        ++calls_;
        if (!waits || isServers()) return;
        if (calls_ == 1) idleAnswers_ = 0;
        withinMemory([&] {
            platform::Counted<SMI_DRIVER_CONNECTION> driver;
            transport_->GetDriver(driver.out());
            waits_.reserve(waits_.size() + 1);
            waits_.push_back({calls_, sessions::receiveFrom(session_->getSession(), {driver, this})});
            return S_OK;
        });
    }

    struct Wait {
        int32_t call;   // the number of those that were in progress with it
        sessions::Source before;
    };
    std::vector<Wait> waits_;
    int32_t calls_ = 0;   // in progress
    bool disconnects_ = false, releases_ = false;
};
