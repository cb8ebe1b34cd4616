/*
 * Stands for the session at the other end: it passes what proxies ask on to the owning connection
 * and keeps the list of those proxies. When the connection ends, detach destroys the proxies and
 * forgets the owner. Proxies may still hold the handle then, so its methods check for an owner
 * before they pass anything on.
 */
#include "distrib/connections/remote_session.h"

#include <new>

#include "distrib/protocol/call_object.h"
#include "sessions/interface_ids.h"
#include "sessions/proxy_list.h"

namespace {

class Handle final : public platform::CountedObject<Handle, RemoteSession> {
public:
    Handle(DKZ_Connection* owner, uint32_t sessionId) : CountedObject(0), owner_(owner), sessionId_(sessionId) {}
    bool makeFactory(ob_session_object* session, SMI_CONNECTION* connection) {
        *factory_.out() = makeCallObjectFactory(this, session, connection);
        return static_cast<bool>(factory_);
    }

    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = nullptr;
        // Refused while the proxies are being destroyed, so that none of them can make a call that
        // tells the other side.
        if (id == IID_ob_remote_call_factory && owner_ && !isEnding_) *out = factory_.get();
        if (!*out) return E_NOINTERFACE;
        static_cast<IUnknown*>(*out)->AddRef();
        return S_OK;
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void detach() override {
        releaseRemotes();
        owner_ = nullptr;
    }

    uint32_t GetSessionId() override { return sessionId_; }
    HRESULT HandleError(HRESULT code, int32_t* failures, OB_DATA_NODE* result, int32_t raise) override {
        // Without an owner no script is asked, and the failure stands as it came.
        return owner_ ? owner_->HandleError(code, failures, result, raise) : code;
    }
    void* self() override { return this; }
    int32_t isBusy() override { return 0; }
    HRESULT unlink() override { return E_FAIL; }
    HRESULT createObject(const char* className, ob_obinst** out) override {
        *out = nullptr;
        return owner_ ? owner_->CreateInstance(className, nullptr, out, 0) : E_FAIL;
    }
    HRESULT postRequest(ob_request* request) override { return owner_ ? owner_->SendRequest(request) : E_FAIL; }
    // A call that ends after the connection has nothing left to do, so this succeeds where
    // postRequest fails.
    HRESULT endCall() override { return owner_ ? owner_->EndCall() : S_OK; }

    // ---- proxies; on the session's thread alone

    HRESULT addRemote(ob_remote_instance* proxy) override { return proxies_.add(proxy); }
    HRESULT removeRemote(ob_remote_instance* proxy) override { return proxies_.remove(proxy), S_OK; }
    HRESULT destroyRemotes() override { return S_OK; }
    HRESULT releaseRemotes() override {
        // The proxies may hold the last references to this handle, and isEnding_ is still written
        // after the loop. Each proxy is off the list before it is destroyed, so the loop doesn't
        // depend on what destroy does to the list.
        const platform::Counted<DKZ_RemoteSession> kept(this);
        isEnding_ = true;   // nobody is told: the other side lets go of all of them
        while (ob_remote_instance* proxy = proxies_.takeLast()) proxy->destroy(0, 1);
        isEnding_ = false;
        return S_OK;
    }
    void* getOther() override { return this; }
    ob_remote_instance* findRemote(int32_t remoteId) override { return proxies_.find(remoteId); }

private:
    DKZ_Connection* owner_;   // null once that has ended
    uint32_t sessionId_;
    platform::Counted<ob_remote_call_factory> factory_;
    ProxyList proxies_;
    bool isEnding_ = false;
};

}   // namespace

RemoteSession* makeRemoteSession(DKZ_Connection* owner, ob_session_object* session, SMI_CONNECTION* connection,
                                 uint32_t sessionId) {
    auto* made = new (std::nothrow) Handle(owner, sessionId);
    // Gives null as well when there was no memory. The count is still 0, so a handle without a
    // factory is deleted directly.
    if (!made || made->makeFactory(session, connection)) return made;
    delete made;
    return nullptr;
}
