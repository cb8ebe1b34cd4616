#include "appserver/marshaller/marshaller.h"

#include <new>

#include "appserver/marshaller/call_base.h"

namespace {

class Factory final : public platform::CountedObject<Factory, ob_remote_call_factory> {
public:
    Factory(CorvSessionLink* link, ob_session_object* session) : link_(link), session_(session) {}
    HRESULT QueryInterface(const GUID&, void** out) override {
        *out = nullptr;
        return E_NOINTERFACE;
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT createCall(ob_session_object*, ob_remote_call** out) override {
        *out = corvane::makeClientCall(link_, session_);
        if (!*out) return E_OUTOFMEMORY;
        (*out)->AddRef();
        return S_OK;
    }

private:
    CorvSessionLink* link_;   // neither is counted
    ob_session_object* session_;
};

}   // namespace

ob_remote_call_factory* makeMarshallerFactory(CorvSessionLink* link, ob_session_object* session) {
    return new (std::nothrow) Factory(link, session);
}
