// The numbers by which events are known: tokens of the system's events.
//
// A script's class binds its events to them, and messages and notifications are turned into them.

#pragma once

#include <cstdint>
#include <string_view>

#include "objmgr/classes/system_event_table.h"

inline constexpr uint32_t no_event = 0xFFFF;   // what a message has that is none

inline namespace application {   // within the library

// By the event's name without its beginning: `tokenOf("open")`. A name that isn't there doesn't compile.
consteval uint16_t tokenOf(std::string_view name) {
    for (uint16_t token = 0; token < std::size(system_events::table); ++token) {
        const char* known = system_events::table[token].name;
        if (known && std::string_view(known + 4) == name) return token;
    }
    throw "no such event";
}

}   // namespace application
