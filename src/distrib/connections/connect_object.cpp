// The connection object: what a script's `Connection` has while it is not connected. Its settings, traces and last error go on to each
// connection that is made of it.

#include <memory>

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

class ConnectObject final : public platform::CountedObject<ConnectObject, IDkzConnection> {
public:
    ConnectObject(ob_session_object* session, ob_obinst* scriptInstance)
        : CountedObject(0), session_(session), scriptInstance_(scriptInstance) {}

    const transport::SharedSettings& settings() override { return settings_; }

    // ---- connecting

    HRESULT Connect() override {
        const char* driver = settings_->properties.GetProperty(property_driver, nullptr);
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
    const transport::SharedSettings settings_ = std::make_shared<transport::Settings>();
};

}   // namespace

MakeServerConnection* makeAppServerConnection = nullptr;

HRESULT IDkzConnection::SetError(HRESULT code, ...) {
    transport::Settings& own = *settings();
    va_list arguments;
    va_start(arguments, code);
    own.errors.setV(code, arguments);
    va_end(arguments);
    const char* text = own.errors.text();
    if (code < 0) own.trace->TraceMessage(trace_always, trace_error, nearAddress(this), text ? text : "", code);
    return S_OK;
}

IDkzConnection* makeConnectObject(ob_session_object* session, ob_obinst* scriptInstance) {
    return new ConnectObject(session, scriptInstance);
}
