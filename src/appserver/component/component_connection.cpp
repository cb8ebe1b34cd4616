#include "appserver/component/component_connection.h"

#include <new>

#include "appserver/connection/connection.h"
#include "appserver/marshaller/marshaller.h"
#include "platform/counted.h"
#include "sessions/interface_ids.h"
#include "sessions/proxy_list.h"
#include "sessions/remote_instance.h"

namespace {

using platform::Counted;

class ComponentConnection final : public platform::CountedObject<ComponentConnection, CorvSessionLink> {
public:
    ComponentConnection(ob_session_object* session, const char* packageName)
        : CountedObject(0), session_(session), packageName_(packageName) {
        *factory_.out() = makeMarshallerFactory(this, session);
        const Counted settings(makeConnectObject(session, nullptr));
        if (settings) client_ = Counted(makeCorvConnection(session, settings.get(), nullptr, nullptr));
    }
    bool isComplete() const { return factory_ && client_; }

    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = nullptr;
        if (id == IID_ob_remote_call_factory)
            *out = Counted(factory_).detach();
        else if (id == CorvSessionLink::id)
            *out = Counted<CorvSessionLink>(this).detach();
        return *out ? S_OK : E_NOINTERFACE;
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void* self() override { return this; }
    int32_t isBusy() override { return 0; }
    HRESULT unlink() override { return E_FAIL; }
    HRESULT createObject(const char*, ob_obinst** out) override {
        *out = nullptr;
        return E_NOTIMPL;
    }
    HRESULT postRequest(ob_request* request) override { return client_->executeRequest(request); }
    HRESULT endCall() override { return E_NOTIMPL; }

    HRESULT addRemote(ob_remote_instance* proxy) override { return proxies_.add(proxy); }
    HRESULT removeRemote(ob_remote_instance* proxy) override { return proxies_.remove(proxy), S_OK; }
    HRESULT destroyRemotes() override { return S_OK; }
    HRESULT releaseRemotes() override {
        const Counted<CorvSessionLink> kept(this);
        while (ob_remote_instance* proxy = proxies_.takeLast())
            proxy->destroy(1, 1);   // its server hears that nobody has it any more
        return S_OK;
    }
    void* getOther() override { return nullptr; }

    HRESULT getConnection(CorvConnection** out) override {
        *out = client_.get();
        return S_OK;
    }
    HRESULT getTraceOptions(TraceOptions** out) override {
        *out = client_->getTrace();
        return S_OK;
    }
    HRESULT getPackageName(const char** out) override {
        *out = packageName_;
        return S_OK;
    }

private:
    Counted<ob_session_object> session_;
    const char* packageName_;
    Counted<ob_remote_call_factory> factory_;
    Counted<CorvConnection> client_;
    ProxyList proxies_;
};

}   // namespace

CorvSessionLink* makeComponentConnection(ob_session_object* session, const char* packageName) {
    auto* made = new (std::nothrow) ComponentConnection(session, packageName);
    if (!made || made->isComplete()) return made;
    delete made;
    return nullptr;
}
