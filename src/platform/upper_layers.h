// What the platform layer asks of the toolkit, which lies above it and defines these.

#pragma once

#include <string>

namespace platform {

void closeQueue();   // at a thread's end: its messages, timers and windows go; whoever waits for an answer gets 0

// What the profile says where it has no lines of its own: "driver,port" of a device, as the usual device all three, and
// without a key the names of all devices, each with a NUL. Empty when it says nothing.
std::string printerSetting(const char* section, const char* key);

}   // namespace platform
