// How the run time reaches the transaction server in whose process it runs: functions of the server's modules, and the context in which it
// runs its components.

#pragma once

#include "appserver/server_libraries.h"
#include "platform/module.h"
#include "velmorandine/export.h"

inline constexpr int32_t no_server = 0, corvane_server = 1, component_server = 2;   // `KZROI_TxnServerWhich`

KZ_API void KZROI_TxnServerFigureOutWhich();   // what was found stays
KZ_API HRESULT KZROI_TxnServerObjectContext(IUnknown** context);

namespace hosting_server {

// Null when the module isn't loaded, or hasn't got it.
template <class Function>
Function* functionOf(const char* module, const char* name) {
    const HMODULE loaded = GetModuleHandleA(module);
    return loaded ? reinterpret_cast<Function*>(GetProcAddress(loaded, name)) : nullptr;
}

// What `ask` returns of the context; 0 without one.
template <class Ask>
int32_t askContext(Ask ask) {
    IUnknown* context = nullptr;
    if (KZROI_TxnServerObjectContext(&context) < 0 || !context) return 0;
    const int32_t answer = ask(static_cast<ObjectContext*>(context));
    context->Release();
    return answer;
}

}   // namespace hosting_server
