// A small program of X11 that speaks the protocol of dragging by itself: partner FILE.
//
// Pressing the mouse in its window drags the file's name away. What is dropped there as a document is written to standard output as the
// number of its bytes and the name of its kind. That it is done it says only for the first one.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include <xcb/xcb.h>

namespace {

// atom() interns this whole string, the quoted parameter included, so it has to match the name the
// source offers character by character.
constexpr char document_type[] =
    "application/x-openoffice-embed-source-xml;windows_formatname=\"Star Embed Source (XML)\"";

xcb_connection_t* server;
// Zero in other means that there is no partner. While a drop comes in it holds the source instead,
// so that XdndFinished can go back to it.
xcb_window_t root, own, other;   // the last: over which the file is
std::string file;
// isSilent turns true with the first drop received and stays so. Later drops are reported on
// standard output but not to their source.
bool isDragging = false, isSilent = false;

// Asks the server and waits for the answer. The 0 lets the server create a name it does not know
// yet, so asking first is as good as asking last.
xcb_atom_t atom(const char* name) {
    auto* const reply = xcb_intern_atom_reply(
        server, xcb_intern_atom(server, 0, static_cast<uint16_t>(std::strlen(name)), name), nullptr);
    const xcb_atom_t found = reply->atom;
    std::free(reply);
    return found;
}

// A missing property and a failed request both give an empty string, which follow() takes as "does
// not speak the protocol". The length counts units of four bytes, so at most 4 MB are read.
std::string property(xcb_window_t window, const char* name) {
    auto* const reply = xcb_get_property_reply(
        server, xcb_get_property(server, 0, window, atom(name), XCB_ATOM_ANY, 0, 1 << 20), nullptr);
    std::string bytes;
    if (reply)
        bytes.assign(static_cast<char*>(xcb_get_property_value(reply)),
                     static_cast<size_t>(xcb_get_property_value_length(reply)));
    std::free(reply);
    return bytes;
}

// Takes at most five words, as many as the event holds. Those not given stay 0.
void send(xcb_window_t to, const char* type, std::vector<uint32_t> words) {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = to;
    event.type = atom(type);
    std::copy(words.begin(), words.end(), event.data.data32);
    // With an empty event mask the server hands the event to the client that created the window.
    xcb_send_event(server, 0, to, 0, reinterpret_cast<const char*>(&event));
}

void say(const std::string& text) {
    std::puts(text.c_str());
    // Without this a reader at the other end of a pipe would wait until the buffer is full.
    std::fflush(stdout);
}

// Descends from the root through the windows under the pointer until one bears XdndAware, since a
// top-level window may be only the frame around it.
void follow(const xcb_motion_notify_event_t& move) {
    xcb_window_t window = root, found = 0;
    while (!found) {
        auto* const under = xcb_translate_coordinates_reply(
            server, xcb_translate_coordinates(server, root, window, move.root_x, move.root_y), nullptr);
        window = under->child;
        std::free(under);
        // There is no deeper window, or it is our own. Then found stays 0, and the file is not
        // offered to ourselves.
        if (!window || window == own) break;
        if (!property(window, "XdndAware").empty()) found = window;
    }
    // Both comparisons need the former target, so other changes only after the leaving and the
    // entering are sent.
    if (found != other && other) send(other, "XdndLeave", {own});
    // The top byte is the version of the protocol. The clear lowest bit says that all types
    // offered stand in this message.
    if (found != other && found) send(found, "XdndEnter", {own, 5u << 24, atom("text/uri-list")});
    other = found;
    // x goes into the upper half and y into the lower, so 100, 50 becomes 0x00640032. The cast
    // keeps the sign of a negative y out of the half of x.
    const uint32_t place = static_cast<uint32_t>(move.root_x) << 16 | static_cast<uint16_t>(move.root_y);
    if (other) send(other, "XdndPosition", {own, 0, place, move.time, atom("XdndActionMove")});
}

void give(const xcb_selection_request_event_t& request) {
    const std::string list = "file://" + file + "\r\n";
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, request.requestor, request.property, request.target, 8,
                        static_cast<uint32_t>(list.size()), list.data());
    xcb_selection_notify_event_t reply{};
    reply.response_type = XCB_SELECTION_NOTIFY;
    reply.requestor = request.requestor;
    reply.selection = request.selection;
    reply.target = request.target;
    reply.property = request.property;
    xcb_send_event(server, 0, request.requestor, 0, reinterpret_cast<const char*>(&reply));
}

// Plays both sides: target for XdndPosition and XdndDrop, source for XdndFinished. Other messages
// are passed over.
void handle(const xcb_client_message_event_t& event) {
    const uint32_t* const words = event.data.data32;
    if (event.type == atom("XdndPosition")) {
        send(words[0], "XdndStatus", {own, 1, 0, 0, atom("XdndActionCopy")});
    } else if (event.type == atom("XdndDrop")) {
        other = words[0];
        // The data come later as XCB_SELECTION_NOTIFY, and main answers the source only then. The
        // third word is the time of the drop.
        xcb_convert_selection(server, own, atom("XdndSelection"), atom(document_type), atom("DATA"), words[2]);
    } else if (event.type == atom("XdndFinished")) {
        const bool isCopied = words[1] & 1 && words[2] == atom("XdndActionCopy");
        say(isCopied ? "taken as a copy" : "not taken as a copy");
        other = 0;
    }
}

}   // namespace

int main(int, char** arguments) {
    file = arguments[1];
    server = xcb_connect(nullptr, nullptr);
    const xcb_screen_t* const screen = xcb_setup_roots_iterator(xcb_get_setup(server)).data;
    root = screen->root;
    own = xcb_generate_id(server);
    // The values must stand in the order of their mask bits, the background before the events.
    // Motion is reported only while a button is held.
    const uint32_t values[] = {screen->white_pixel, XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE |
                                                        XCB_EVENT_MASK_BUTTON_MOTION};
    xcb_create_window(server, XCB_COPY_FROM_PARENT, own, root, 0, 0, 200, 200, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      screen->root_visual, XCB_CW_BACK_PIXEL | XCB_CW_EVENT_MASK, values);
    const uint32_t version = 5;
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, own, atom("XdndAware"), XCB_ATOM_ATOM, 32, 1, &version);
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, own, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 7, "Partner");
    xcb_map_window(server, own);
    xcb_flush(server);
    while (xcb_generic_event_t* const event = xcb_wait_for_event(server)) {
        // The top bit marks events sent by another client. The messages of the protocol carry it
        // and would match no case without the mask.
        switch (event->response_type & 0x7F) {
        case XCB_BUTTON_PRESS:
            isDragging = true;
            xcb_set_selection_owner(server, own, atom("XdndSelection"), XCB_CURRENT_TIME);
            break;
        case XCB_MOTION_NOTIFY:
            if (isDragging) follow(*reinterpret_cast<xcb_motion_notify_event_t*>(event));
            break;
        case XCB_BUTTON_RELEASE:
            isDragging = false;
            // other is kept after the drop until XdndFinished arrives.
            if (other) send(other, "XdndDrop", {own, 0, reinterpret_cast<xcb_button_release_event_t*>(event)->time});
            break;
        case XCB_SELECTION_REQUEST: give(*reinterpret_cast<xcb_selection_request_event_t*>(event)); break;
        case XCB_SELECTION_NOTIFY: {
            const std::string document = property(own, "DATA");
            // The name is cut from bytes 38 to 83, so a text of fewer than 84 bytes cannot hold it
            // whole.
            say("got " + std::to_string(document.size()) + " bytes, " +
                (document.size() >= 84 ? document.substr(38, 46) : "no document"));
            if (!std::exchange(isSilent, true)) send(other, "XdndFinished", {own, 1, atom("XdndActionCopy")});
            other = 0;
            break;
        }
        case XCB_CLIENT_MESSAGE: handle(*reinterpret_cast<xcb_client_message_event_t*>(event)); break;
        default: break;
        }
        std::free(event);
        // Requests only gather in a buffer. They must go out before the loop sleeps again.
        xcb_flush(server);
    }
}
