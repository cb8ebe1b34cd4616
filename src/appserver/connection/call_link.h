// What both links have in common (appserver/session_link.h): a connection for the calls of their proxies, and the maker of these calls.

#pragma once

#include "appserver/connection/connection.h"
#include "appserver/marshaller/marshaller.h"
#include "platform/counted.h"
#include "sessions/proxy_list.h"
#include "sessions/remote_instance.h"

namespace corvane {

template <class Self, class Interface>
class CallLink : public platform::CountedObject<Self, Interface> {
public:
    HRESULT QueryInterface(const GUID& id, void** out) final {
        *out = nullptr;
        if (id == CorvSessionLink::id) *out = static_cast<CorvSessionLink*>(this);
        // releaseRemotes sets `isClosing_` while it destroys the proxies; whoever asks for the
        // factory then gets E_NOINTERFACE and can start no call with it.
        if (id == IID_ob_remote_call_factory && !isClosing_) *out = calls_.get();
        if (!*out) return E_NOINTERFACE;
        static_cast<IUnknown*>(*out)->AddRef();
        return S_OK;
    }
    // The destructor below is protected, so the object is deleted as the derived class `Self`.
    void deleteThis(int32_t flags) final { platform::deleteObject(static_cast<Self*>(this), flags); }
    void* self() final { return this; }
    int32_t isBusy() final { return 0; }
    HRESULT unlink() final { return E_FAIL; }
    HRESULT postRequest(ob_request* request) final { return connection_->executeRequest(request); }

    HRESULT addRemote(ob_remote_instance* proxy) final { return proxies_.add(proxy); }
    HRESULT removeRemote(ob_remote_instance* proxy) final { return proxies_.remove(proxy), S_OK; }
    HRESULT destroyRemotes() final { return S_OK; }

    // Lent: no reference is added here, unlike in QueryInterface.
    HRESULT getConnection(CorvConnection** out) final {
        *out = connection_.get();
        return S_OK;
    }
    HRESULT getTraceOptions(TraceOptions** out) final {
        *out = connection_->settings()->trace.get();
        return S_OK;
    }

protected:
    // The count starts at 0, so whoever makes a link must take the first reference. The factory
    // may turn out null, which the derived class has to check.
    CallLink(ob_session_object* session, CorvConnection* connection)
        : platform::CountedObject<Self, Interface>(0), connection_(connection) {
        *calls_.out() = makeMarshallerFactory(this, session);
    }
    ~CallLink() = default;

    // Members end in reverse order, so the proxy list and the factory go before the connection
    // that serves their calls.
    platform::Counted<CorvConnection> connection_;
    platform::Counted<ob_remote_call_factory> calls_;
    ProxyList proxies_;
    bool isClosing_ = false;   // its proxies make no calls at their end
};

}   // namespace corvane
