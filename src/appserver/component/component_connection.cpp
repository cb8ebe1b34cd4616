/*
 * Links a component's session to the broker for the calls that its scripts make themselves.
 * Requests that it doesn't serve answer E_NOTIMPL or null.
 */
#include "appserver/component/component_connection.h"

#include <new>

#include "appserver/connection/call_link.h"

namespace {

using platform::Counted;

class ComponentConnection final : public corvane::CallLink<ComponentConnection, CorvSessionLink> {
public:
    ComponentConnection(ob_session_object* session, const char* packageName)
        : CallLink(session, makeCorvConnection(session)), session_(session), packageName_(packageName) {}
    // Members of this class are destroyed before those of its base, so `session_` would go first
    // if the base's calls and connection weren't emptied here.
    ~ComponentConnection() {   // before the session goes
        calls_ = {};
        connection_ = {};
    }
    bool isComplete() const { return calls_ && connection_; }

    HRESULT createObject(const char*, ob_obinst** out) override {
        *out = nullptr;
        return E_NOTIMPL;
    }
    HRESULT endCall() override { return E_NOTIMPL; }
    HRESULT releaseRemotes() override {
        // Keeps the link alive until the loop is over, should destroying a proxy give back the
        // last other reference.
        const Counted<CorvSessionLink> kept(this);
        while (ob_remote_instance* proxy = proxies_.takeLast())
            proxy->destroy(1, 1);   // its server hears that nobody has it any more
        return S_OK;
    }
    void* getOther() override { return nullptr; }
    HRESULT getPackageName(const char** out) override {
        *out = packageName_;
        return S_OK;
    }

private:
    Counted<ob_session_object> session_;
    const char* packageName_;
};

}   // namespace

CorvSessionLink* makeComponentConnection(ob_session_object* session, const char* packageName) {
    auto* made = new (std::nothrow) ComponentConnection(session, packageName);
    // Null goes back as it is; a link that lacks its calls or connection is destroyed.
    if (!made || made->isComplete()) return made;
    delete made;
    return nullptr;
}
