// What a control (ActiveX) has besides an object: events that run scripts, and properties that tell of their changes.

#pragma once

#include <string>
#include <vector>

#include "velmorandine/embedding.h"

namespace ole {

inline constexpr uint16_t no_routine = 0xFFFF;

struct ControlEvents {
    struct Event {
        DISPID id;
        std::string name;   // of the script's event
        uint16_t routine;   // of the script's class
    };
    struct Property {
        DISPID id;
        std::string name;
    };
    GUID interface = IID_NULL;   // the one that is implemented for the control
    std::vector<Event> events;   // those that have a script
    std::vector<Property> properties;
    uint16_t propertyChanged = no_routine, propertyRequestEdit = no_routine;
    int32_t freezes = 0;
    uint32_t eventConnection = 0, propertyConnection = 0;
};

}   // namespace ole
