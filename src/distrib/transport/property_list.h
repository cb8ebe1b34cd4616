// The settings of a connection or listener, by name: its driver, where to connect, the driver's options. Names are compared without
// regard to case.

#pragma once

#include <cstdint>
#include <list>
#include <string>
#include <vector>

#include "platform/com.h"

struct SMI_TRACE_OPTIONS;

inline constexpr char property_driver[] = "__DriverName", property_location[] = "__Location",
                      property_application[] = "__ApplicationName", property_options[] = "__Options",
                      property_user[] = "__UserId", property_password[] = "__Password",
                      property_connect_string[] = "__ConnectString";

class SMI_PROPERTY_LIST {
public:
    const char* GetProperty(const char* name, const char* otherwise);   // the list's, until it is set anew
    int32_t GetLongProperty(const char* name, int32_t otherwise);
    HRESULT SetProperty(const char* name, const char* value);   // null removes it
    // The value lists further settings, as "BufSize=4096,TimeOut=10": these are set too, and those of the old value removed.
    HRESULT SetOptionsProperty(const char* name, const char* value);
    void TraceProperties(SMI_TRACE_OPTIONS* trace) const;   // passwords masked
    // Settings whose names begin with "ORB", as arguments of a broker: "-ORBhost", "x". Throws without memory.
    std::vector<std::string> brokerArguments() const;

private:
    struct Entry {
        std::string name, value;
    };

    Entry* find(const char* name);
    HRESULT set(const char* name, const char* value);

    std::list<Entry> entries_;   // texts that were handed out stay where they are
};
