// What stands behind a script's `TransportListener`. The application's run starts it (window/serving.h) once the event Open is through.

#pragma once

#include "distrib/transport/listener.h"
#include "platform/counted.h"
#include "sessions/session_object.h"

struct DKZ_LISTENER : IUnknown {   // counted
    virtual const transport::SharedSettings& settings() = 0;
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
