// What a component server (COM+) offers to the objects that it runs: a context, which here writes down what it is told.

#include <string>

#include "velmorandine/com.h"
#include "velmorandine/export.h"

namespace {

std::string told;

class Context final : public IUnknown {
public:
    HRESULT QueryInterface(const GUID&, void** out) override { return *out = nullptr, E_NOINTERFACE; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return told += "released ", 1; }
    virtual HRESULT SetComplete() { return told += "complete ", S_OK; }
    virtual HRESULT SetAbort() { return told += "abort ", S_OK; }
    virtual HRESULT EnableCommit() { return told += "enable ", S_OK; }
    virtual HRESULT DisableCommit() { return told += "disable ", S_OK; }
    virtual int32_t IsInTransaction() { return 1; }
    virtual int32_t IsSecurityEnabled() { return 1; }
    virtual HRESULT IsCallerInRole(const char16_t* role, int32_t* out) {
        return *out = std::u16string(role) == u"Kassierer Łódź", S_OK;
    }
};

}   // namespace

KZ_API HRESULT GetObjectContext(IUnknown** out) {
    static Context context;
    return *out = &context, S_OK;
}
KZ_API const char* whatWasTold() {
    return told.c_str();
}
