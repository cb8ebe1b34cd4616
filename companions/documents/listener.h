// A window without a picture, by which a thread is told that there is something to do.

#pragma once

#include <unordered_map>

#include "toolkit/message.h"

namespace documents {

class Listener {
public:
    static constexpr uint32_t told = 0x0400;   // the message for `somethingTold`

    HWND listener();   // 0 when there can be none

protected:
    Listener() = default;
    ~Listener();
    Listener& operator=(Listener&&) = delete;

    virtual void somethingTold() = 0;
    virtual void timePassed() = 0;   // for a timer of the window

private:
    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value);

    HWND window_ = 0;
};

// Which object a window of this module belongs to. Windows keep addresses below 4 GB only, and objects here lie anywhere.
template <class Object>
using Owners = std::unordered_map<HWND, Object*>;

}   // namespace documents
