// What stands behind a script's `TransportListener`. The application's run starts it (window/…) once the event Open is through.

#pragma once

#include "distrib/transport/listener.h"
#include "platform/counted.h"
#include "sessions/session_object.h"

struct DKZ_LISTENER : IUnknown {   // counted
    virtual HRESULT SetProperty(const char* name, const char* value) = 0;
    virtual HRESULT SetOptionsProperty(const char* name, const char* value) = 0;
    virtual HRESULT GetProperty(const char* name, const char** out) = 0;
    virtual HRESULT GetLongProperty(const char* name, int32_t* out) = 0;
    virtual HRESULT GetLongPropertyDefault(const char* name, int32_t otherwise, int32_t* out) = 0;
    virtual HRESULT BuildOrbArgs(int32_t* count, char*** out) = 0;
    virtual HRESULT FreeOrbArgs(char** vector) = 0;
    virtual HRESULT SetTraceOptionText(const char* text) = 0;
    virtual HRESULT GetTraceOptionText(const char** out) = 0;
    virtual HRESULT GetErrorNumber(int32_t* out) = 0;
    virtual HRESULT GetErrorText(const char** out) = 0;
    virtual HRESULT SetError(HRESULT code, ...) = 0;
    virtual HRESULT SetErrorV(HRESULT code, va_list arguments) = 0;
    virtual int32_t GetTimeOut() = 0;   // of idle clients, in ms
    virtual void SetTimeOut(int32_t milliseconds) = 0;
    virtual int32_t IsListening() = 0;
    virtual HRESULT StartListening() = 0;
    virtual HRESULT StopListening() = 0;

protected:
    ~DKZ_LISTENER() = default;
};

// Who listens by a transport listener; empty when it doesn't listen. From any thread.
platform::Counted<DKZ_LISTENER> listenerBehind(SMI_LISTENER* transport);

DKZ_LISTENER* makeDistributedListener(ob_session_object* session);   // without a reference
