// The connection object: what a script's `Connection` has while it is not connected. Its settings, traces and last error go on to each
// connection that is made of it.

#include <memory>
#include <new>

#include "distrib/connections/distributed_connection.h"
#include "distrib/connections/script_objects.h"
#include "objmgr/session/session.h"
#include "platform/counted.h"
#include "platform/text.h"

namespace {

constexpr int32_t trace_error = 26308;

bool isOneOf(const char* name, std::initializer_list<const char*> names) {
    for (const char* one : names)
        if (name && lstrcmpiA(name, one) == 0) return true;
    return false;
}

class ConnectObject final : public platform::CountedObject<ConnectObject, DKZ_CONNECT_OBJECT> {
public:
    ConnectObject(ob_session_object* session, ob_obinst* scriptInstance)
        : CountedObject(0), session_(session), scriptInstance_(scriptInstance), properties_(makePropertyList()) {
        trace_ = platform::Counted<TraceOptions>(makeTraceOptions());
    }
    ~ConnectObject() {
        if (properties_) properties_->deleteThis(1);
    }
    bool isComplete() const { return properties_ && trace_; }

    HRESULT QueryInterface(const GUID&, void** out) override {
        *out = nullptr;
        return E_NOINTERFACE;
    }

    // ---- settings, traces, the last error

    HRESULT SetProperty(const char* name, const char* value) override { return properties_->SetProperty(name, value); }
    HRESULT SetOptionsProperty(const char* name, const char* value) override {
        return properties_->SetOptionsProperty(name, value);
    }
    HRESULT GetProperty(const char* name, const char** out) override {
        *out = properties_->GetProperty(name, nullptr);
        return S_OK;
    }
    HRESULT GetLongProperty(const char* name, int32_t* out) override { return GetLongPropertyDefault(name, 0, out); }
    HRESULT GetLongPropertyDefault(const char* name, int32_t otherwise, int32_t* out) override {
        *out = properties_->GetLongProperty(name, otherwise);
        return S_OK;
    }
    HRESULT BuildOrbArgs(int32_t* count, char*** out) override { return properties_->BuildOrbArgs(count, out); }
    HRESULT FreeOrbArgs(char** vector) override { return properties_->FreeOrbArgs(vector); }
    HRESULT SetTraceOptionText(const char* text) override { return trace_->SetOptions(text); }
    HRESULT GetTraceOptionText(const char** out) override {
        *out = trace_->GetOptions();
        return S_OK;
    }
    HRESULT GetErrorNumber(int32_t* out) override {
        *out = static_cast<int32_t>(error_.number());
        return S_OK;
    }
    HRESULT GetErrorText(const char** out) override {
        *out = error_.text();
        return S_OK;
    }
    HRESULT SetErrorV(HRESULT code, va_list arguments) override {
        error_.setV(code, arguments);
        if (code < 0)
            trace_->TraceMessage(trace_always, trace_error, nearAddress(this), error_.text() ? error_.text() : "",
                                 code);
        return S_OK;
    }

    SMI_PROPERTY_LIST* properties() override { return properties_; }
    SMI_ERROR_INFO* errorInfo() override { return &error_; }
    TraceOptions* traceOptions() override { return trace_.get(); }

    // ---- connecting

    HRESULT Connect() override {
        const char* driver = properties_->GetProperty(property_driver, nullptr);
        if (isOneOf(driver, {"CORBA"})) return S_OK;   // such objects come from a broker, without a connection
        platform::Counted<IDkzConnection> made;
        if (!isOneOf(driver, {"Corvane", "Corvane_DKZ"}))
            made = platform::Counted<IDkzConnection>(makeClientConnection(session_, this, scriptInstance_));
        else if (makeAppServerConnection)
            made = platform::Counted<IDkzConnection>(makeAppServerConnection(session_, this, scriptInstance_));
        else
            return fail(smi_unknown_driver, driver ? driver : "");
        if (!made) return E_OUTOFMEMORY;
        const platform::Counted<IUnknown> kept(this);
        const HRESULT result = made->Connect();
        if (result < 0 || !scriptInstance_) return result;
        return withinMemory([&] {
            script_objects::setNative(session_->getSession(), scriptInstance_, {made, {}});
            return result;
        });
    }

    HRESULT Disconnect() override { return fail(smi_not_connected); }
    HRESULT CreateInstance(const char*, const char*, ob_obinst** out, int32_t) override {
        *out = nullptr;
        return fail(smi_not_connected);
    }
    HRESULT CreateInstanceFromProxy(ob_obinst*) override { return fail(smi_not_connected); }
    HRESULT Lookup(const char*, const char*, ob_obinst** out, int32_t) override {
        *out = nullptr;
        return fail(smi_not_connected);
    }
    HRESULT IsConnected(int32_t* out) override {
        *out = 0;
        return S_OK;
    }
    HRESULT Close() override { return S_OK; }

private:
    template <class... Arguments>
    HRESULT fail(HRESULT code, Arguments... arguments) {
        SetError(code, arguments..., 0);   // the last one is for texts that end with a number
        return code;
    }

    ob_session_object* session_;
    ob_obinst* scriptInstance_;   // which ends this object, or the one that holds it
    SMI_PROPERTY_LIST* properties_;
    SMI_ERROR_INFO error_;
    platform::Counted<TraceOptions> trace_;
};

}   // namespace

MakeServerConnection* makeAppServerConnection = nullptr;

DKZ_CONNECT_OBJECT* makeConnectObject(ob_session_object* session, ob_obinst* scriptInstance) {
    auto* made = new (std::nothrow) ConnectObject(session, scriptInstance);
    if (!made || made->isComplete()) return made;
    delete made;
    return nullptr;
}
