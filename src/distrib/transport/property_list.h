// The settings of a connection or listener, by name: its driver, where to connect, the driver's options. Names are compared without
// regard to case.

#pragma once

#include <cstdint>

#include "platform/com.h"

struct SMI_TRACE_OPTIONS;

inline constexpr char property_driver[] = "__DriverName", property_location[] = "__Location",
                      property_application[] = "__ApplicationName", property_options[] = "__Options",
                      property_user[] = "__UserId", property_password[] = "__Password",
                      property_connect_string[] = "__ConnectString";

struct SMI_PROPERTY_LIST {
    virtual void deleteThis(int32_t flags) = 0;
    virtual const char* GetProperty(const char* name, const char* otherwise) = 0;   // the list's, until it is set anew
    virtual int32_t GetLongProperty(const char* name, int32_t otherwise) = 0;
    virtual HRESULT SetProperty(const char* name, const char* value) = 0;   // null removes it
    // The value lists further settings, as "BufSize=4096,TimeOut=10": these are set too, and those of the old value removed.
    virtual HRESULT SetOptionsProperty(const char* name, const char* value) = 0;
    virtual HRESULT TraceProperties(SMI_TRACE_OPTIONS* trace) = 0;   // passwords masked
    // Settings whose names begin with "ORB", as arguments of a broker: "-ORBhost", "x". The vector ends with a null.
    virtual HRESULT BuildOrbArgs(int32_t* count, char*** out) = 0;
    virtual HRESULT FreeOrbArgs(char** vector) = 0;

protected:
    ~SMI_PROPERTY_LIST() = default;
};

SMI_PROPERTY_LIST* makePropertyList();   // null when there is no memory
