// A script's listener: its settings are those of a listener of the transport layer, which it starts and stops.
//
// An administrator may stop it from any thread. So while it listens, its transport listener has a reference to it.

#include <atomic>
#include <cstring>
#include <new>

#include "distrib/connections/distributed_listener.h"
#include "distrib/connections/session_service.h"
#include "distrib/connections/traced_object.h"
#include "distrib/transport/service_manager.h"
#include "objmgr/session/session.h"
#include "platform/text.h"

namespace {

// Numbers of the trace texts for the start and for the stop of a listener.
constexpr int32_t trace_start = 25311, trace_stop = 25312;

// The main thread may sleep until something comes.
class WakeRequest final : public Request {
public:
    HRESULT execute(obThis*) override { return S_OK; }
};

// StartListening makes the transport listener this object's holder and StopListening undoes that,
// so while it listens it outlives the script's own reference. Settings, errors and trace options
// stay in the transport listener.
class Listener final : public TracedObject<DKZ_LISTENER> {
public:
    Listener(ob_session_object* session, SMI_SERVICE_MANAGER* manager, SMI_LISTENER* transport)
        : TracedObject("DKZ_LISTENER"), session_(session), manager_(manager), transport_(transport) {}
    // Members go after this body, so transport_ is still held while the manager takes it out.
    ~Listener() override { manager_->RemoveListener(transport_.get()); }

    const transport::SharedSettings& settings() override { return transport_->settings(); }
    int32_t GetTimeOut() override { return timeOut_; }
    void SetTimeOut(int32_t milliseconds) override { timeOut_ = milliseconds; }
    int32_t IsListening() override { return isListening_; }

    HRESULT StartListening() override {
        if (isListening_) return fail(smi_listening_already);
        const char* driver = transport_->GetProperty(property_driver, nullptr);
        HRESULT result = driver ? S_OK : E_FAIL;
        // A missing driver has left E_FAIL without an error number; the two refusals here do
        // record one.
        if (driver && lstrcmpiA(driver, "Local") == 0) result = fail(smi_local_driver);
        if (driver && std::strchr(driver, '@') && session_->getSession()->secured)   // a library of the script's own
            result = fail(smi_unknown_listener);
        if (result >= 0) {
            // Set before the start, so that listenerBehind finds the owner as soon as clients can
            // come. A failed start takes it back, or the two objects would hold each other for
            // good.
            transport_->setOwner(this);
            result = transport_->StartListening(timeOut_);
            if (result >= 0) isListening_ = true;
            if (result < 0) transport_->setOwner(nullptr);
        }
        trace(trace_connection, trace_start, transport_->GetProperty(property_application, ""),
              transport_->GetProperty(property_location, ""), driver ? driver : "", outcomeOf(result), result);
        traceStorage(transport_->GetTraceOptions(), session_->getSession(), nearAddress(this));
        return result;
    }
    HRESULT StopListening() override {
        // setOwner(nullptr) may drop the last other reference, and session_ is still needed after
        // it.
        const platform::Counted<IUnknown> kept(this);
        // When two threads stop it at once, the exchange lets one through; the other gets
        // smi_not_listening.
        if (!isListening_.exchange(false)) return fail(smi_not_listening);
        trace(trace_object_calls, trace_stop, "...", 0);
        // New clients are shut out before the present ones are closed, so that none slips in
        // between.
        transport_->StopListening();
        const HRESULT result = transport_->CloseAllConnections();
        trace(trace_connection, trace_stop, outcomeOf(result), result);
        transport_->setOwner(nullptr);
        const platform::Counted<ob_request> wake(new (std::nothrow) WakeRequest);
        // isListening_ is false by now, so a main thread that this wakes sees that listening has
        // ended. Without memory for the request the stop still counts.
        if (wake) session_->postRequest(wake.get());
        return result;
    }

private:
    SMI_TRACE_OPTIONS* traceOptions() override { return transport_->GetTraceOptions(); }
    template <class... Arguments>
    void trace(uint32_t categories, int32_t text, Arguments... arguments) {
        transport_->GetTraceOptions()->TraceMessage(categories, text, nearAddress(this), arguments...);
    }
    HRESULT fail(HRESULT code) {
        transport_->SetError(code, 0);
        return code;
    }

    platform::Counted<ob_session_object> session_;
    // Not counted: it has to outlive this object, whose destructor calls it.
    SMI_SERVICE_MANAGER* manager_;
    platform::Counted<SMI_LISTENER> transport_;   // traces need it to the end
    int32_t timeOut_ = 0;
    std::atomic<bool> isListening_{false};
};

}   // namespace

platform::Counted<DKZ_LISTENER> listenerBehind(SMI_LISTENER* transport) {
    // The cast relies on StartListening, which sets a DKZ_LISTENER as the owner.
    return platform::Counted(static_cast<DKZ_LISTENER*>(transport->owner().get()));
}

DKZ_LISTENER* makeDistributedListener(ob_session_object* session) {
    SMI_SERVICE_MANAGER* manager = nullptr;
    SMI_LISTENER* transport = nullptr;
    if (smi_get_service_manager(&manager) < 0 || RegisterSessionServiceFactory(manager) < 0 ||
        manager->CreateListener(&transport) < 0)
        return nullptr;
    auto* made = new (std::nothrow) Listener(session, manager, transport);
    // No destructor runs for an object that wasn't made, so the transport listener is taken out
    // here.
    if (!made) manager->RemoveListener(transport);
    return made;
}
