// What the libraries of an application server offer to the components that run in it (companions/corvane). The run time finds them by
// name, and only in a server's process.

#pragma once

#include <cstdint>

#include "platform/com.h"
#include "velmorandine/export.h"

// ---- libcvdispatch.dll: the server

KZ_API void CorvLog(int32_t kind /* 1 */, const char* line);   // with its line end
KZ_API int32_t CorvInCorvane();                                // 1 when the calling thread is in a server

// The component's votes on the transaction that it works in.
KZ_API void CorvCompleteWork();
KZ_API void CorvRollbackWork();
KZ_API void CorvContinueWork();
KZ_API void CorvDisallowCommit();
KZ_API int32_t CorvInTransaction();
KZ_API int32_t CorvIsRollbackOnly();

// The context in which a component server runs its components. Other servers have the same.
class ObjectContext : public IUnknown {
public:
    virtual HRESULT SetComplete() = 0;
    virtual HRESULT SetAbort() = 0;
    virtual HRESULT EnableCommit() = 0;
    virtual HRESULT DisableCommit() = 0;
    virtual int32_t IsInTransaction() = 0;
    virtual int32_t IsSecurityEnabled() = 0;
    virtual HRESULT IsCallerInRole(const char16_t* role, int32_t* out) = 0;

protected:
    ~ObjectContext() = default;
};
KZ_API HRESULT GetObjectContext(IUnknown** out);   // an ObjectContext; counted

// Of the client whose call runs: 1000, or another number for a failure. The password is a word that is valid once, within the server.
inline constexpr int32_t corv_user_given = 1000;
KZ_API int32_t CorvGetUserName(char* buffer, uint32_t size /* 256 */, uint32_t* length);
KZ_API int32_t CorvGetPassword(char* buffer, uint32_t size, uint32_t* length);

// ---- kzcorv80.dll: the server's repository, and its debugger

struct CorvProperty {
    char *name, *value;
};
// What is set for a component, as "Sales/Cart". Negative when there is none. The array and its texts are the caller's (`KzHeap_free`).
KZ_API int32_t obGetCorvRepPropertyInfo(const char* component, CorvProperty** out, uint32_t* count);
struct ob_session_object;
struct ob_obinst;
// Before and after each call of a component whose property "debug" is set.
KZ_API void DebugNotify(const char* package, const char* component, ob_session_object* session, ob_obinst* instance);
KZ_API void DebugNotifyEvent(ob_session_object* session, ob_obinst* instance, int32_t isLast);

// ---- libcvcm.dll: connections to databases that transactions and components share (transactions/connection_cache.h)
