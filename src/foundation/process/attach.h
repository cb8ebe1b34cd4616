// What the library does when it is loaded and unloaded.
//
// A subsystem that has something to do at these times says so with an object at file level:
//
//     const AttachStep windows(AttachOrder::window, FN_ProcessAttach, FN_ProcessDetach);

#pragma once

#include "foundation/export.h"
#include "platform/types.h"

// Runs by itself when the library is loaded and unloaded. Returns 1, whatever the steps return.
inline constexpr uint32_t DLL_PROCESS_DETACH = 0, DLL_PROCESS_ATTACH = 1;
KZ_API int32_t DllMain(HMODULE module, uint32_t reason, void* reserved);
KZ_API void WEP(int32_t unused);

namespace process {

HMODULE libraryModule();   // this library, as the system knows it

// When the window or the OLE step fails, no later step runs; when the controls fail, the transport is left out.
// Unloading runs every step in the opposite order.
enum class AttachOrder { window, ole, controls, transport, settings };

class AttachStep {
public:
    AttachStep(AttachOrder order, int32_t (*attach)(HMODULE module), void (*detach)() = nullptr);
};

}   // namespace process
