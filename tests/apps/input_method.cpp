// An input method, as people have them for scripts with more characters than keys: each k is composed, and the space bar writes 漢 for
// each of them. All other keys are given back.

#include <cstdio>
#include <cstdlib>
#include <string>

#include <xcb-imdkit/encoding.h>
#include <xcb-imdkit/imdkit.h>

namespace {

constexpr xcb_keycode_t key_k = 45, key_space = 65;
int32_t composed = 0;

void answer(xcb_im_t* method, xcb_im_client_t*, xcb_im_input_context_t* context,
            const xcb_im_packet_header_fr_t* header, void*, void* argument, void*) {
    // Packets of other kinds come to this callback too. Only for a forwarded event does argument
    // point at a key event, so this check has to precede the cast.
    if (header->major_opcode != XCB_XIM_FORWARD_EVENT) return;
    auto* key = static_cast<xcb_key_press_event_t*>(argument);
    // X sets the top bit of response_type for events that a client sent, so it is masked off
    // before the comparison.
    const bool isPressed = (key->response_type & 0x7F) == XCB_KEY_PRESS;
    if (key->detail == key_k) {
        // Press and release of k are both kept from the client, but only the press adds 1. Holding
        // back just the press would leave the client with a release it cannot match.
        composed += isPressed;
    } else if (isPressed && key->detail == key_space && composed) {
        std::string text;
        // The loop leaves the count at 0, so the next space is an ordinary one again. Three
        // presses of k give three characters, 9 bytes of UTF-8.
        for (; composed; --composed) text += "漢";
        size_t length = 0;
        // Compound text is the one encoding that main offers, so the UTF-8 has to be converted.
        // The result is allocated for the caller, who frees it once it is committed.
        char* sent = xcb_utf8_to_compound_text(text.c_str(), text.size(), &length);
        xcb_im_commit_string(method, context, XCB_XIM_LOOKUP_CHARS, sent, static_cast<uint32_t>(length), 0);
        std::free(sent);
    } else {
        // The release of the space comes here even after a commit, as does a space with nothing
        // composed.
        xcb_im_forward_event(method, context, key);
    }
}

}   // namespace

int main() {
    xcb_connection_t* server = xcb_connect(nullptr, nullptr);
    if (xcb_connection_has_error(server)) return 1;
    const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(server)).data;
    const xcb_window_t window = xcb_generate_id(server);
    // The window is never mapped. It is there because the input method needs one to be found and
    // written to.
    xcb_create_window(server, XCB_COPY_FROM_PARENT, window, screen->root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      screen->root_visual, 0, nullptr);
    xcb_compound_text_init();
    uint32_t style = XCB_IM_PreeditNothing | XCB_IM_StatusNothing;
    const xcb_im_styles_t styles{1, &style};
    char encoding[] = "COMPOUND_TEXT";
    xcb_im_encoding_t name = encoding;
    const xcb_im_encodings_t encodings{1, &name};
    xcb_im_t* method = xcb_im_create(server, 0, window, "tested", XCB_IM_ALL_LOCALES, &styles, nullptr, nullptr,
                                     &encodings, 0, answer, nullptr);
    if (!xcb_im_open_im(method)) return 1;
    // The requests must be with the X server before "ready" is printed, as whoever reads that line
    // may start a client at once.
    xcb_flush(server);
    std::puts("ready");
    std::fflush(stdout);
    while (xcb_generic_event_t* event = xcb_wait_for_event(server)) {
        xcb_im_filter_event(method, event);
        std::free(event);
        // Waiting for an event does not send what is queued, so without this the answers made
        // while filtering could stay in the buffer.
        xcb_flush(server);
    }
}
