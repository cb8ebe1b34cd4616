// The person's input method (XIM), by which scripts are typed that have more characters than a keyboard has keys. It gets each key
// first, and answers with text or gives the key back. All that the person does meanwhile waits, so that it stays in its order.
//
// Only people whose language needs one have it here: for others each key would go a way round for nothing. The library that speaks
// with it is loaded for them alone. All runs in the display's thread.

#pragma once

#include <deque>
#include <functional>
#include <string_view>

#include <xcb-imdkit/imclient.h>

#include "connection.h"

namespace display {

class InputMethod {
public:
    using Handle = std::function<void(const xcb_generic_event_t& event)>;   // what it gives back, and what has waited
    using Write = std::function<void(xcb_window_t window, std::string_view text)>;
    InputMethod(Connection& connection, Handle handle, Write write);
    InputMethod& operator=(InputMethod&&) = delete;

    bool takes(const xcb_generic_event_t& event);   // then nobody else handles it now
    void focus(xcb_window_t window);                // 0: another program has the keyboard
    int32_t settle();   // goes on without an answer that doesn't come; how long to sleep, -1 for ever

private:
    void makeContext();
    void use(xcb_xic_t context);
    void lose();
    void wait();
    void goOn();
    void takeBack(const xcb_key_press_event_t& key);
    void write(std::string_view text);

    const Handle handle_;
    const Write write_;
    xcb_xim_t* method_ = nullptr;   // null for people without one
    bool isOpen_ = false;
    xcb_window_t window_ = 0;   // with the keyboard
    xcb_xic_t context_ = 0;     // for it; 0: keys go their usual way
    bool isWaiting_ = false, isGone_ = false, isGivingBack_ = false;
    uint64_t waitsSince_ = 0;
    xcb_key_press_event_t asked_{};          // the key that it has; type 0 when it has answered
    std::deque<xcb_generic_event_t> held_;   // what waits
};

}   // namespace display
