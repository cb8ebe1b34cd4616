// The keyboard with the person's layout: from a key's place to its VK_ number and the text that it makes.

#pragma once

#include <optional>
#include <string>

#include "connection.h"

struct xkb_compose_state;
struct xkb_context;
struct xkb_keymap;
struct xkb_state;

namespace display {

const char* localeOfLetters();   // as the environment says

class Keyboard {
public:
    explicit Keyboard(Connection& connection);

    struct Key {
        int32_t number;     // VK_, 0 for one without
        std::string text;   // UTF-8
    };
    // Nothing while a dead key waits for the character that it changes. One that it can't change comes behind the accent.
    std::optional<Key> take(uint8_t code, bool down, uint16_t modifiers);   // the event's
    bool handleEvent(
        const xcb_generic_event_t& event);   // a new layout or state; false when it is about something else

private:
    void loadLayout();
    int32_t numberOf(uint8_t code) const;
    std::string accent() const;
    bool isHeld(const char* modifier) const;
    bool isCommand(int32_t number, char character) const;

    Connection& connection_;
    xkb_context* context_;
    xkb_keymap* layout_ = nullptr;
    xkb_state* state_ = nullptr;
    xkb_compose_state* compose_ = nullptr;
    uint32_t dead_ = 0;   // the symbol of the key that waits
    int32_t device_ = 0;
    uint8_t firstEvent_ = 0;
};

}   // namespace display
