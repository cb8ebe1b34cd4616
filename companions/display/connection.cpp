/*
 * Opens the connection to the X server, picks the screen and wraps the requests that the rest of
 * the display shares. Names go through `atom`, which keeps what it has learned, so a name costs a
 * round trip only until it is known. The methods that return an `Answer` block until the server
 * has replied.
 */
#include "connection.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace display {

// `preferred` has to be declared before `server`: its initial 0 is set first, and `xcb_connect`
// then writes the real number over it. When the connection fails, `screen` stays null.
Connection::Connection() : server(xcb_connect(nullptr, &preferred)) {
    if (xcb_connection_has_error(server)) return;
    auto screens = xcb_setup_roots_iterator(xcb_get_setup(server));
    for (int32_t i = 0; i < preferred && screens.rem > 1; ++i) xcb_screen_next(&screens);
    screen = screens.data;
}

Connection::~Connection() {
    xcb_disconnect(server);
}

xcb_atom_t Connection::atom(const char* name) {
    xcb_atom_t& known = atoms_[name];
    // A lookup that failed stays 0 in the map and is tried again the next time.
    if (!known) {
        const auto cookie = xcb_intern_atom(server, 0, static_cast<uint16_t>(std::strlen(name)), name);
        if (const auto reply = answer(xcb_intern_atom_reply(server, cookie, nullptr))) known = reply->atom;
    }
    return known;
}

void Connection::setProperty(xcb_window_t window, const char* name, xcb_atom_t type, uint8_t bits, const void* items,
                             size_t count) {
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, atom(name), type, bits, static_cast<uint32_t>(count),
                        items);
}

Answer<xcb_get_property_reply_t> Connection::property(xcb_window_t window, const char* name, uint32_t words) {
    const auto cookie = xcb_get_property(server, 0, window, atom(name), XCB_ATOM_ANY, 0, words);
    return answer(xcb_get_property_reply(server, cookie, nullptr));
}

void Connection::tellManager(xcb_window_t window, const char* type, uint32_t first, uint32_t second, uint32_t third,
                             uint32_t fourth) {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = atom(type);
    // The event has room for five words; the last one stays 0.
    const uint32_t words[] = {first, second, third, fourth};
    std::copy(std::begin(words), std::end(words), event.data.data32);
    tellManager(event);
}

Answer<xcb_translate_coordinates_reply_t> Connection::placeIn(xcb_window_t other, xcb_window_t window, int32_t x,
                                                              int32_t y) const {
    const auto cookie =
        xcb_translate_coordinates(server, window, other, static_cast<int16_t>(x), static_cast<int16_t>(y));
    return answer(xcb_translate_coordinates_reply(server, cookie, nullptr));
}

int32_t Connection::scaleOfDisplay() {
    const auto settings = property(screen->root, "RESOURCE_MANAGER", 1 << 16);
    if (!settings) return 1;
    const std::string text(static_cast<const char*>(xcb_get_property_value(settings.get())),
                           static_cast<size_t>(xcb_get_property_value_length(settings.get())));
    const size_t found = text.find("Xft.dpi:");
    if (found == std::string::npos) return 1;
    // 144 dots give 1.5, which is rounded to 2; 120 give 1.25 and so 1. Text that isn't a number
    // is read as 0, and the lower limit makes that 1, too.
    const double dots = std::strtod(text.c_str() + found + std::strlen("Xft.dpi:"), nullptr);
    return static_cast<int32_t>(std::clamp(std::round(dots / 96), 1.0, 8.0));
}

}   // namespace display
