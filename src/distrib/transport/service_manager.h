// What a process has once for all its connections: drivers by name, services by number, and the connections and listeners themselves.
//
// Drivers are made under its lock. It lives as long as the process.

#pragma once

#include "distrib/transport/connection.h"
#include "distrib/transport/listener.h"

inline constexpr uint8_t session_service = 0, error_service = 255;

struct SMI_SERVICE_FACTORY : IUnknown {   // counted
    virtual void deleteThis(int32_t flags) = 0;
    virtual HRESULT CreateService(SMI_CONNECTION* connection, SMI_SERVICE** out) = 0;   // counted

protected:
    ~SMI_SERVICE_FACTORY() = default;
};

struct SMI_SERVICE_MANAGER : IUnknown {
    virtual void deleteThis(int32_t flags) = 0;
    virtual void Lock() = 0;
    virtual void Unlock() = 0;
    // `smi_driver_replaced` when one of that name was there.
    virtual HRESULT RegisterDriver(const char* name, SMI_GET_CONNECTION* getConnection,
                                   SMI_GET_LISTENER* getListener) = 0;
    virtual HRESULT RegisterDriverLibrary(const char* name, const char* library) = 0;
    virtual HRESULT SetServiceFactory(uint8_t id, SMI_SERVICE_FACTORY* factory) = 0;
    virtual HRESULT GetServiceFactory(uint8_t id, SMI_SERVICE_FACTORY** out) = 0;   // not counted; null for none
    virtual HRESULT CreateConnection(SMI_CONNECTION** out) = 0;   // counted; with a service of each factory
    virtual HRESULT CreateListener(SMI_LISTENER** out) = 0;       // its reference is the manager's
    virtual HRESULT RemoveListener(SMI_LISTENER* listener) = 0;
    virtual uint32_t GetTime() = 0;   // in ms, for the headers of messages
    virtual HRESULT RemoveConnection(SMI_CONNECTION* connection) = 0;
    virtual HRESULT GetDriverConnection(const char* name, SMI_CONNECTION* owner, SMI_DRIVER_CONNECTION** out) = 0;
    virtual HRESULT GetDriverListener(const char* name, SMI_LISTENER* owner, SMI_DRIVER_LISTENER** out) = 0;

protected:
    ~SMI_SERVICE_MANAGER() = default;
};

KZ_API HRESULT smi_get_service_manager(SMI_SERVICE_MANAGER** out);   // not counted

// The drivers that the run time has itself. They stand under "Local", "Inproc" and "Loopback", "Winsock", "NamedPipes".
SMI_GET_CONNECTION GetConnection_Local, GetConnection_Inproc, GetConnection_Winsock, GetConnection_NPdriv;
SMI_GET_LISTENER GetListener_Inproc, GetListener_Winsock, GetListener_NPdriv;
