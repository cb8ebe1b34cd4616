// The transaction server in whose process the library runs.
//
// A server has its own libraries loaded before this one, so it is found by them. What was found stays: only a look that
// found nothing is repeated.

#include <atomic>

#include "appserver/transactions/hosting_server.h"
#include "foundation/process/attach.h"
#include "objmgr/upper_layers.h"

using namespace hosting_server;

namespace {

// Leaves no_server once a server is found, and nothing here sets it back. Other threads may read
// it meanwhile, hence the atomic.
std::atomic<int32_t> hostingServer{no_server};

using GetContext = HRESULT(IUnknown** context);

// With mtxex.dll it is enough that the function is there. With comsvcs.dll a context must really
// come back, since an ordinary process can have that module loaded too.
bool hasContext() {
    if (functionOf<GetContext>("mtxex.dll", "GetObjectContext")) return true;
    auto* getContext = functionOf<GetContext>("comsvcs.dll", "GetObjectContext");
    IUnknown* context = nullptr;
    if (!getContext || getContext(&context) < 0 || !context) return false;
    // The context was fetched just as a test, but its reference still has to be given back.
    context->Release();
    return true;
}

}   // namespace

// Corvane is asked first, so a process in which both would answer counts as Corvane.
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

// On success the caller owns a reference and must release it, as askContext does. The pointer is
// cleared first, so that it is null after E_FAIL.
KZ_API HRESULT KZROI_TxnServerObjectContext(IUnknown** context) {
    *context = nullptr;
    const int32_t server = hostingServer;
    if (server == no_server) return E_FAIL;
    // The same preference as in hasContext: mtxex.dll if it is loaded, else comsvcs.dll.
    const char* module = server == corvane_server        ? "libcvdispatch.dll"
                         : GetModuleHandleA("mtxex.dll") ? "mtxex.dll"
                                                         : "comsvcs.dll";
    auto* getContext = functionOf<GetContext>(module, "GetObjectContext");
    return getContext ? getContext(context) : E_FAIL;
}

namespace {

// The 1 says that there was a server to vote in, not how it took the vote: the operation's own
// HRESULT is dropped. In a component server without a context askContext makes it 0.
int32_t vote(const char* corvaneName, HRESULT (ObjectContext::*operation)()) {
    if (hostingServer == component_server)
        return askContext([&](ObjectContext* context) { return (context->*operation)(), 1; });
    if (hostingServer != corvane_server || !GetModuleHandleA("libcvdispatch.dll")) return 0;
    if (auto* cast = functionOf<void()>("libcvdispatch.dll", corvaneName)) cast();
    return 1;
}

}   // namespace

int32_t KZROI_TxnServerIsInTxn() {
    if (hostingServer == component_server)
        return askContext([](ObjectContext* context) { return context->IsInTransaction(); });
    auto* inTransaction =
        hostingServer == corvane_server ? functionOf<int32_t()>("libcvdispatch.dll", "CorvInTransaction") : nullptr;
    return inTransaction ? inTransaction() : 0;
}

// Where Corvane can't be asked the answer is 1, also in a component server.
int32_t KZROI_TxnServerIsTxnDoomed() {
    auto* isDoomed =
        hostingServer == corvane_server ? functionOf<int32_t()>("libcvdispatch.dll", "CorvIsRollbackOnly") : nullptr;
    return isDoomed ? isDoomed() : 1;
}

int32_t KZROI_TxnServerSetComplete() {
    return vote("CorvCompleteWork", &ObjectContext::SetComplete);
}
int32_t KZROI_TxnServerSetAbort() {
    return vote("CorvRollbackWork", &ObjectContext::SetAbort);
}
int32_t KZROI_TxnServerEnableCommit() {
    return vote("CorvContinueWork", &ObjectContext::EnableCommit);
}
int32_t KZROI_TxnServerDisableCommit() {
    return vote("CorvDisallowCommit", &ObjectContext::DisableCommit);
}

namespace {
// Looks as the library is attached. The step answers 1 whatever was found, so having no server is
// no failure.
const process::AttachStep look(process::AttachOrder::transport,
                               [](HMODULE) -> int32_t { return KZROI_TxnServerFigureOutWhich(), 1; });
}
