// The service context: where the parts of a session find shared services by interface id.
//
// A context returns the services that it holds and passes every other request to its parent. Objects can ask to be
// told when it clears its services. Its operations take no lock; `Lock` and `Unlock` guard a sequence of them.

#pragma once

#include "foundation/export.h"
#include "platform/com.h"

inline constexpr GUID IID_IServiceContext = {
    0x7c1f4a60, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x06}};
inline constexpr GUID IID_IServiceObserver = {
    0x7c1f4a61, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x06}};

// What an object in a context's list has as its first operation of its own.
class IServiceObserver : public IUnknown {
public:
    static constexpr GUID id = IID_IServiceObserver;
    virtual HRESULT ServicesCleared() = 0;
};

class IServiceContext : public IUnknown {
public:
    static constexpr GUID id = IID_IServiceContext;
    virtual HRESULT GetService(const GUID& service, IUnknown** out) = 0;   // E_FAIL and null when nobody has it
    virtual HRESULT SetService(const GUID& service, IUnknown* object) = 0;
    virtual HRESULT RemoveService(const GUID& service) = 0;   // never the parent's
    virtual HRESULT ClearServices() = 0;                      // the listed objects stay listed
    virtual HRESULT AddObject(IServiceObserver* object) = 0;
    virtual HRESULT RemoveObject(IServiceObserver* object) = 0;
    virtual HRESULT Lock() = 0;
    virtual HRESULT Unlock() = 0;
    virtual HRESULT GetParent(IServiceContext** out) = 0;   // E_FAIL and null when there is none
};

KZ_API HRESULT KZ_CreateContext(IServiceContext** out);
KZ_API HRESULT KZ_CreateNestedContext(IServiceContext* parent, IServiceContext** out);   // the parent may be null
