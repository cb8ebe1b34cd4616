// For what is made from settings and needed by the hundred thousand: tells when to read them again.
//
// Reading a setting takes microseconds, since it looks whether another process has changed the file. Whoever
// can bear to learn of that a moment late keeps what was read, and a mark with it:
//
//     thread_local SettingsMark mark;
//     thread_local int32_t order;
//     if (mark.isOld()) order = GetProfileIntA("intl", "iDate", 0);
//
// Changes by this process count at once, those of others within 50 milliseconds. A mark belongs to one thread.

#pragma once

#include <cstdint>

namespace platform {

class SettingsMark {
public:
    bool isOld();   // true the first time; then the mark is new again

private:
    uint32_t changes_ = 0;    // when the settings were read
    int64_t goodUntil_ = 0;   // milliseconds of the machine's clock
};

// Makes every mark old: this process has changed a setting, or has heard that another one did.
void settingsChanged();

}   // namespace platform
