// What each thread keeps that uses automation: how often it was begun, the time-out of calls, and what is still in use.
//
// The layer begins with the first object that needs it, and a program without automation has none of this. Beginning it registers the
// thread's message filter (message_filter.h), and enters the classes that are delivered into the registry.

#pragma once

#include <utility>
#include <vector>

#include "platform/components.h"
#include "platform/types.h"
#include "velmorandine/export.h"

// 0, or a status (status.h). Each `KZROI_Init` needs its `KZROI_Term`, which tells in the high half how many uses are left.
KZ_API int32_t KZROI_Init();
KZ_API int32_t KZROI_Term();

// Objects, storages and controls that are connected: while there are any, the library is in use.
KZ_API uint32_t KZROI_GetActiveObjectCount();
KZ_API void KZROI_ActiveObjectAdded();
KZ_API void KZROI_ActiveObjectRemoved();

// Within a transaction server, shows the text of a status. 1 for a failure, else 0.
KZ_API int32_t KZROI_ErrorMessage(HWND parent, int32_t status);

namespace ole {

inline constexpr uint32_t usual_time_out = 300000;   // milliseconds

struct Application {
    int32_t uses = 0;
    uint32_t timeOut = usual_time_out;
    uint32_t activeObjects = 0;
    uint32_t serverObjects = 0, serverLocks = 0;              // of the automation server
    bool isBegunByServer = false;                             // and ends with it
    std::vector<std::pair<GUID, IClassFactory*>> factories;   // of the server, while somebody has them

    void setTimeOut(int32_t milliseconds) {
        timeOut = milliseconds > 0 ? static_cast<uint32_t>(milliseconds) : usual_time_out;
    }
    bool canUnload() const { return !activeObjects && !serverObjects && !serverLocks; }
};

// The thread's own, begun if need be. Null when that fails.
Application* application();
// The same without beginning it: null when the thread has none.
Application* currentApplication();

}   // namespace ole
