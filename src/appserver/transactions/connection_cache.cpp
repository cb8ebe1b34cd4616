/*
 * Hands a driver's words to the server's connection manager and returns its answer unchanged. Each
 * function looks up its counterpart by name at every call, and answers 0 when the process is no
 * Corvane server, or when the manager or the function can't be found. No state is kept here except
 * that the manager's library remains loaded.
 */
#include "appserver/transactions/connection_cache.h"

#include "objmgr/upper_layers.h"
#include "platform/module.h"

namespace {

// The function of that name when this process is a Corvane server.
template <class Function>
Function* managerFunction(const char* name) {
    if (KZROI_TxnServerWhich() != 1) return nullptr;
    HMODULE manager = GetModuleHandleA("libcvcm.dll");
    if (!manager) manager = LoadLibraryA("libcvcm.dll");   // stays
    return manager ? reinterpret_cast<Function*>(GetProcAddress(manager, name)) : nullptr;
}
// Takes type and name from one declaration in the header, so the pointer's signature can't drift
// from the name that is looked up.
#define MANAGER(name) managerFunction<decltype(name)>(#name)

}   // namespace

CacheWord KZROI_TxnServerGetCachebyUser(CacheWord a, CacheWord b, CacheWord c, CacheWord d, CacheWord e) {
    auto* ask = MANAGER(CorvCmGetCachebyUser);
    return ask ? ask(a, b, c, d, e) : 0;
}

CacheWord KZROI_TxnServerGetCachebyName(CacheWord a, CacheWord b) {
    auto* ask = MANAGER(CorvCmGetCachebyName);
    return ask ? ask(a, b) : 0;
}

CacheWord KZROI_TxnServerGetConnection(CacheWord a, CacheWord b, CacheWord c, CacheWord d, CacheWord e, CacheWord f,
                                       CacheWord g, CacheWord h) {
    // A manager without the Ex function gets the first seven words through the older one; `h` is
    // dropped then.
    if (auto* ask = MANAGER(CorvCmGetConnectionEx)) return ask(a, b, c, d, e, f, g, h);
    auto* older = MANAGER(CorvCmGetConnection);
    return older ? older(a, b, c, d, e, f, g) : 0;
}

CacheWord KZROI_TxnServerGetProxyConnection(CacheWord a, CacheWord b, CacheWord c, CacheWord d, CacheWord e,
                                            CacheWord f, CacheWord g, CacheWord h) {
    auto* ask = MANAGER(CorvCmGetProxyConnection);
    return ask ? ask(a, b, c, d, e, f, g, h) : 0;
}

CacheWord KZROI_TxnServerReleaseConnection(CacheWord a, CacheWord b, CacheWord c, CacheWord d, CacheWord e, CacheWord f,
                                           CacheWord g) {
    auto* release = MANAGER(CorvCmReleaseConnection);
    return release ? release(a, b, c, d, e, f, g) : 0;
}
