#include "ole/server/host_context.h"

#include <iterator>

#include "engine/calls/routine_execution.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/upper_layers.h"
#include "platform/counted.h"
#include "platform/near.h"
#include "platform/text.h"

namespace {

constexpr uint32_t host_field = 2;   // of a service object

class HostInformation final : public platform::CountedObject<HostInformation, context::Information> {
public:
    HRESULT getName(obThis*, char** out) override {
        return giveText({"Velmorandine ActiveX Server", "Velmorandine Corvane Component", "Velmorandine MTS Component"},
                        out);
    }
    HRESULT getShortName(obThis*, char** out) override { return giveText({"KZActXSvr", "KZCorvane", "KZMTS"}, out); }
    HRESULT getCompanyName(obThis*, char**) override { return E_NOTIMPL; }
    HRESULT getVersionName(obThis*, char**) override { return E_NOTIMPL; }
    HRESULT getMajorVersion(obThis*, int16_t*) override { return E_NOTIMPL; }
    HRESULT getMinorVersion(obThis*, int16_t*) override { return E_NOTIMPL; }
    HRESULT getFixVersion(obThis*, int16_t*) override { return E_NOTIMPL; }
    HRESULT getHostObject(obThis*, ob_obinst**) override { return E_FAIL; }

private:
    HRESULT giveText(const char* const (&byServer)[3], char** out) const {
        if (server_ >= std::size(byServer)) return E_NOTIMPL;
        *out = ob_heap_strdup(byServer[server_]);
        return *out ? S_OK : E_OUTOFMEMORY;
    }

    const uint32_t server_ = static_cast<uint32_t>(KZROI_TxnServerWhich());
};

class HostContext final : public platform::CountedObject<HostContext, context::Provider> {
public:
    HRESULT createService(obThis* session, const char* name, ob_obinst*, ob_obinst** out) override {
        *out = nullptr;
        const bool isInformation = _stricmp(name, "ContextInformation") == 0;
        if (!isInformation && _stricmp(name, "Keyword") != 0) return E_FAIL;
        if (!rt_create_obinst(session, isInformation ? "ContextInformation" : "ContextKeyword", out)) return E_FAIL;
        if (!isInformation) return S_OK;
        auto* host = new (std::nothrow) HostInformation;   // the service object releases it
        if (!host) return E_OUTOFMEMORY;
        ob_set_ulong_field(session, *out, host_field, nearAddress(static_cast<context::Information*>(host)));
        return S_OK;
    }
};

}   // namespace

context::Provider* ole::newHostContext() {
    return new (std::nothrow) HostContext;
}
