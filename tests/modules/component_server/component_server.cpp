// What a component server (COM+) offers to the objects that it runs: a context, which here writes down what it is told.

#include <string>

#include "appserver/server_libraries.h"

namespace {

std::string told;

class Context final : public ObjectContext {
public:
    HRESULT QueryInterface(const GUID&, void** out) override { return *out = nullptr, E_NOINTERFACE; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return told += "released ", 1; }
    HRESULT SetComplete() override { return told += "complete ", S_OK; }
    HRESULT SetAbort() override { return told += "abort ", S_OK; }
    HRESULT EnableCommit() override { return told += "enable ", S_OK; }
    HRESULT DisableCommit() override { return told += "disable ", S_OK; }
    int32_t IsInTransaction() override { return 1; }
    int32_t IsSecurityEnabled() override { return 1; }
    HRESULT IsCallerInRole(const char16_t* role, int32_t* out) override {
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
