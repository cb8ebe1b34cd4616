/*
 * Hands keys to an XIM server and queues later input until the answer is there. `takes` sees an
 * event before its caller handles it: the library's own messages go through `filter`, which runs
 * the callbacks set up here, and these change `isWaiting_`, `context_` and `asked_`. `goOn` then
 * sends the queue through `handle_`, which comes round to `takes` again, so that a queued key can
 * be asked about and stop the queue anew. `settle` has to be called regularly, or a method that
 * doesn't answer would hold up the input.
 */
#include "input_method.h"

#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>

#include <dlfcn.h>
#include <xcb-imdkit/encoding.h>

#include "keyboard.h"
#include "shown_window.h"

namespace display {

namespace {

constexpr uint64_t answer_time = 1000;   // milliseconds, then what is typed goes on without the method

// The header gives only the types; the functions are looked up by name at run time, so the program
// also starts where the library isn't installed.
struct Library {
    decltype(&xcb_xim_create) create;
    decltype(&xcb_xim_set_im_callback) setCallbacks;
    decltype(&xcb_xim_set_use_compound_text) useCompoundText;
    decltype(&xcb_xim_set_use_utf8_string) useUtf8;
    decltype(&xcb_xim_get_encoding) encodingOf;
    decltype(&xcb_xim_open) open;
    decltype(&xcb_xim_filter_event) filter;
    decltype(&xcb_xim_forward_event) forward;
    decltype(&xcb_xim_create_ic) createContext;
    decltype(&xcb_xim_destroy_ic) destroyContext;
    decltype(&xcb_xim_set_ic_focus) setFocus;
    decltype(&xcb_xim_get_ic_values) getValues;
    decltype(&xcb_compound_text_init) initialise;
    decltype(&xcb_compound_text_to_utf8) utf8Of;

    bool load() {
        void* const library = dlopen("libxcb-imdkit.so.1", RTLD_NOW);
        const auto find = [library](const char* name, auto& function) {
            // Without the library the first name already fails and the chain below stops there.
            // None of the pointers may be called unless `load` has returned true.
            function =
                library ? reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name)) : nullptr;
            return function != nullptr;
        };
        return find("xcb_xim_create", create) && find("xcb_xim_set_im_callback", setCallbacks) &&
               find("xcb_xim_set_use_compound_text", useCompoundText) && find("xcb_xim_set_use_utf8_string", useUtf8) &&
               find("xcb_xim_get_encoding", encodingOf) && find("xcb_xim_open", open) &&
               find("xcb_xim_filter_event", filter) && find("xcb_xim_forward_event", forward) &&
               find("xcb_xim_create_ic", createContext) && find("xcb_xim_destroy_ic", destroyContext) &&
               find("xcb_xim_set_ic_focus", setFocus) && find("xcb_xim_get_ic_values", getValues) &&
               find("xcb_compound_text_init", initialise) && find("xcb_compound_text_to_utf8", utf8Of);
    }
};
Library library;

bool isWanted() {
    // The first two letters are enough: `ja_JP.UTF-8` gives `ja`.
    const std::string language = std::string(localeOfLetters()).substr(0, 2);
    const char* const method = std::getenv("XMODIFIERS");   // names it
    return method && std::strstr(method, "@im=") && !std::strstr(method, "@im=none") &&
           (language == "zh" || language == "ja" || language == "ko" || language == "vi");
}

// What waits: all that the person does, and what it makes of the keyboard's state.
bool isInput(const xcb_generic_event_t& event) {
    constexpr uint8_t first_of_extensions = 64;
    const uint8_t kind = event.response_type & 0x7F;
    // From 2 (key press) to 10 (focus out), and extensions' events such as XKB's. An expose (12)
    // doesn't wait. The mask removes the bit that marks events sent by clients.
    return (kind >= XCB_KEY_PRESS && kind <= XCB_FOCUS_OUT) || kind >= first_of_extensions;
}

InputMethod& of(void* data) {
    return *static_cast<InputMethod*>(data);
}

}   // namespace

InputMethod::InputMethod(Connection& connection, Handle handle, Write write)
    : handle_(std::move(handle)), write_(std::move(write)) {
    // `method_` stays null then, which makes `takes` and `focus` do nothing.
    if (!isWanted() || !library.load()) return;
    library.initialise();
    method_ = library.create(connection.server, 0, nullptr);
    if (!method_) return;
    xcb_xim_im_callback callbacks{};
    callbacks.forward_event = [](xcb_xim_t*, xcb_xic_t, xcb_key_press_event_t* key, void* data) {
        of(data).takeBack(*key);
    };
    callbacks.commit_string = [](xcb_xim_t*, xcb_xic_t, uint32_t, char* text, uint32_t length, uint32_t*, size_t,
                                 void* data) {
        of(data).write({text, length});
    };
    callbacks.disconnected = [](xcb_xim_t*, void* data) { of(data).lose(); };
    // The callbacks get `this` back as `data`, so the object must stay at its address.
    library.setCallbacks(method_, &callbacks, this);
    library.useCompoundText(method_, true);
    library.useUtf8(method_, true);
    const auto opened = [](xcb_xim_t*, void* data) {
        of(data).isOpen_ = true;
        // A window may have got the keyboard before the connection was open; `makeContext` did
        // nothing for it then.
        of(data).makeContext();
    };
    library.open(method_, opened, true, this);
}

// ---- contexts

void InputMethod::focus(xcb_window_t window) {
    if (!method_ || window == window_) return;
    window_ = window;
    if (!context_) return makeContext();
    const auto gone = [](xcb_xim_t*, xcb_xic_t, void* data) { of(data).isGone_ = true; };
    // The next context is made in `takes`, once this one is reported gone. Until then input waits,
    // so that the first keys for the new window aren't handled without it.
    if (library.destroyContext(method_, std::exchange(context_, 0), gone, this)) wait();
}

void InputMethod::makeContext() {
    if (!isOpen_ || !window_) return;
    const uint32_t style = XCB_IM_PreeditNothing | XCB_IM_StatusNothing;   // it shows by itself what is being composed
    const auto made = [](xcb_xim_t*, xcb_xic_t context, void* data) { of(data).use(context); };
    if (library.createContext(method_, made, this, XCB_XIM_XNInputStyle, &style, XCB_XIM_XNClientWindow, &window_,
                              XCB_XIM_XNFocusWindow, &window_, nullptr))
        wait();
}

void InputMethod::use(xcb_xic_t context) {
    context_ = context;
    if (context) library.setFocus(method_, context);
    // A refusal (0) ends the wait too.
    isWaiting_ = false;
}

void InputMethod::lose() {
    isOpen_ = isWaiting_ = false;
    context_ = 0;
}

// ---- keys

bool InputMethod::takes(const xcb_generic_event_t& event) {
    if (!method_ || isGivingBack_) return false;
    if (library.filter(method_, const_cast<xcb_generic_event_t*>(&event))) {
        if (std::exchange(isGone_, false)) {   // the library forgets requests that were made before that answer
            isWaiting_ = false;
            makeContext();
        }
        goOn();
        return true;
    }
    // This comes before the key is forwarded: a second key must not overtake the first, nor
    // overwrite `asked_`.
    if (isWaiting_ && isInput(event)) {
        held_.push_back(event);
        return true;
    }
    const uint8_t kind = event.response_type & 0x7F;
    if (!context_ || (kind != XCB_KEY_PRESS && kind != XCB_KEY_RELEASE)) return false;
    std::memcpy(&asked_, &event, sizeof asked_);
    // It answers a question when it is through with the key before.
    const auto answered = [](xcb_xim_t*, xcb_xic_t, xcb_im_get_ic_values_reply_fr_t*, void* data) {
        of(data).isWaiting_ = false;
    };
    // The value asked for doesn't matter, only that its reply comes after the key has been dealt
    // with. If a request can't be made, the caller handles the key as usual.
    if (!library.forward(method_, context_, &asked_) ||
        !library.getValues(method_, context_, answered, this, XCB_XIM_XNInputStyle, nullptr))
        return false;
    wait();
    return true;
}

void InputMethod::wait() {
    isWaiting_ = true;
    waitsSince_ = now();
}

void InputMethod::goOn() {
    // Checked anew each time, as handling one event may start another wait; the rest then stays
    // queued.
    while (!isWaiting_ && !held_.empty()) {
        const xcb_generic_event_t event = held_.front();
        held_.pop_front();
        handle_(event);
    }
}

void InputMethod::takeBack(const xcb_key_press_event_t& key) {
    xcb_generic_event_t event{};
    std::memcpy(&event, &key, sizeof key);
    // Only after the copy, since `settle` passes `asked_` itself. Cleared before handling, so that
    // the key isn't given back twice.
    asked_.response_type = 0;
    // `handle_` leads to `takes` again, which would otherwise forward the same key once more.
    isGivingBack_ = true;
    handle_(event);
    isGivingBack_ = false;
}

void InputMethod::write(std::string_view text) {
    asked_.response_type = 0;
    if (library.encodingOf(method_) == XCB_XIM_UTF8_STRING) return write_(window_, text);
    size_t length = 0;
    // Compound text has to be converted. The result belongs to us and is null on failure; nothing
    // is written then.
    char* const utf8 = library.utf8Of(text.data(), text.size(), &length);
    if (utf8) write_(window_, {utf8, length});
    std::free(utf8);
}

int32_t InputMethod::settle() {
    if (!isWaiting_) return -1;
    const uint64_t waited = now() - waitsSince_;
    // After 300 ms, for example, 700 are left. Each call of `wait` starts the time anew.
    if (waited < answer_time) return static_cast<int32_t>(answer_time - waited);
    isWaiting_ = false;
    context_ = 0;   // until another window has the keyboard
    // The unanswered key goes before those typed after it. With `context_` already 0, queued keys
    // aren't forwarded to the silent method either.
    if (asked_.response_type) takeBack(asked_);
    goOn();
    return -1;
}

}   // namespace display
