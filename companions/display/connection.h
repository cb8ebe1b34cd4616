// The connection to the X server, with the names that both sides know.
//
// Only the display's own thread uses it, but for requests that wait for nothing.

#pragma once

#include <cstdint>
#include <cstdlib>
#include <map>
#include <memory>
#include <string>

#include <xcb/xcb.h>

namespace display {

struct FreeReply {
    void operator()(void* reply) const { std::free(reply); }
};
template <class Reply>
using Answer = std::unique_ptr<Reply, FreeReply>;   // what the server answered; null when it refused
template <class Reply>
Answer<Reply> answer(Reply* reply) {
    return Answer<Reply>(reply);
}

class Connection {
public:
    Connection();   // `isOpen` tells whether there is a display
    ~Connection();
    Connection& operator=(Connection&&) = delete;

    bool isOpen() const { return screen != nullptr; }
    xcb_atom_t atom(const char* name);
    void setProperty(xcb_window_t window, const char* name, xcb_atom_t type, uint8_t bits, const void* items,
                     size_t count);
    Answer<xcb_get_property_reply_t> property(xcb_window_t window, const char* name, uint32_t words);
    void tellManager(xcb_window_t window, const char* type, uint32_t first, uint32_t second = 0, uint32_t third = 0,
                     uint32_t fourth = 0);
    template <class Event>
    void tellManager(const Event& event) {
        xcb_send_event(server, 0, screen->root,
                       XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                       reinterpret_cast<const char*>(&event));
    }
    // The place in another window, and which of its windows is seen there.
    Answer<xcb_translate_coordinates_reply_t> placeIn(xcb_window_t other, xcb_window_t window, int32_t x = 0,
                                                      int32_t y = 0) const;
    int32_t scaleOfDisplay();   // its dots per inch / 96, rounded; 1 when it doesn't say

    int preferred = 0;   // the number of the screen that the display's name has at its end
    xcb_connection_t* const server;
    xcb_screen_t* screen = nullptr;
    xcb_timestamp_t time = 0;   // of the person's last action, which the server and the window manager ask for

private:
    std::map<std::string, xcb_atom_t> atoms_;
};

}   // namespace display
