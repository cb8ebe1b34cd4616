// The transaction server in whose process the library runs.
//
// A server has its own libraries loaded before this one, so it is found by them. What was found stays: only a look that
// found nothing is repeated.

#include <atomic>

#include "foundation/process/attach.h"
#include "objmgr/upper_layers.h"
#include "platform/com.h"
#include "platform/module.h"

namespace {

enum TransactionServer : int32_t { no_server = 0, corvane_server = 1, component_server = 2 };

std::atomic<int32_t> hostingServer{no_server};

template <class Function>
Function* functionOf(const char* module, const char* name) {
    const HMODULE loaded = GetModuleHandleA(module);
    return loaded ? reinterpret_cast<Function*>(GetProcAddress(loaded, name)) : nullptr;
}

using GetContext = HRESULT(IUnknown** context);

bool hasContext() {
    if (functionOf<GetContext>("mtxex.dll", "GetObjectContext")) return true;
    auto* getContext = functionOf<GetContext>("comsvcs.dll", "GetObjectContext");
    IUnknown* context = nullptr;
    if (!getContext || getContext(&context) < 0 || !context) return false;
    context->Release();
    return true;
}

}   // namespace

KZ_API void KZROI_TxnServerFigureOutWhich() {
    if (hostingServer.load() != no_server) return;
    auto* isInCorvane = functionOf<int32_t()>("libcvdispatch.dll", "CorvInCorvane");
    if (isInCorvane && isInCorvane())
        hostingServer = corvane_server;
    else if (hasContext())
        hostingServer = component_server;
}

int32_t KZROI_TxnServerWhich() {
    return hostingServer;
}

namespace {
const process::AttachStep look(process::AttachOrder::transport,
                               [](HMODULE) -> int32_t { return KZROI_TxnServerFigureOutWhich(), 1; });
}
