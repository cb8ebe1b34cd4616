// Keys: their state, their messages, and the characters that they make.
//
// A thread sees the keys as they were at the last message that it took. What a key writes comes with it from the person's
// keyboard layout, and is kept until `TranslateMessage` asks for it.

#include <algorithm>
#include <cstring>

#include "platform/hand_out.h"
#include "toolkit/held_keys.h"
#include "toolkit/input.h"
#include "toolkit/messages/message_queue.h"
#include "toolkit/windows/input.h"

namespace platform::windows {

using namespace presenting;

namespace {

constexpr Keys::Bit held = Keys::held, on = Keys::on;

struct Modifier {
    uint32_t flag;
    int32_t key;
    Keys::Bit bit;
};
constexpr Modifier modifier_keys[] = {
    {shift_held, VK_SHIFT, held},  {control_held, VK_CONTROL, held}, {alt_held, VK_MENU, held},
    {left_held, VK_LBUTTON, held}, {middle_held, VK_MBUTTON, held},  {right_held, VK_RBUTTON, held},
    {lock_held, VK_CAPITAL, on},   {num_lock_on, VK_NUMLOCK, on},
};

bool isExtended(int32_t key) {   // the keys beside the letters, which the number block has too
    constexpr int32_t keys[] = {VK_PRIOR, VK_NEXT, VK_END,    VK_HOME,   VK_LEFT,   VK_UP,
                                VK_RIGHT, VK_DOWN, VK_INSERT, VK_DELETE, VK_DIVIDE, VK_APPS};
    return std::ranges::find(keys, key) != std::end(keys);
}

// What keys write on every keyboard, and 0 for the others.
char controlCharacter(int32_t key, bool control) {
    switch (key) {
    case VK_BACK: return control ? 127 : 8;
    case VK_RETURN: return control ? 10 : 13;
    case VK_TAB: return 9;
    case VK_ESCAPE: return 27;
    default: return control && 'A' <= key && key <= 'Z' ? static_cast<char>(key - 'A' + 1) : 0;
    }
}

char plainCharacter(int32_t key) {   // for messages that a program made up
    const bool shift = thread_state.keys.is(VK_SHIFT, held), capitals = thread_state.keys.is(VK_CAPITAL, on);
    if ('A' <= key && key <= 'Z') return static_cast<char>(shift != capitals ? key : key - 'A' + 'a');
    if ('0' <= key && key <= '9' && !shift) return static_cast<char>(key);
    if (VK_NUMPAD0 <= key && key <= VK_NUMPAD0 + 9) return static_cast<char>(key - VK_NUMPAD0 + '0');
    return 0;
}

// After these nobody goes on with the name of an item, also where they have changed nothing.
bool endsName(int32_t key) {
    return key == VK_RETURN || key == VK_ESCAPE || key == VK_DELETE || leadsOn(key) || (key >= VK_F1 && key <= VK_F24);
}

}   // namespace

const KeyText* keptText(int32_t key, uint32_t time) {   // the newest one, since a key may come twice at a time
    const auto& texts = thread_state.texts;
    for (size_t back = 1; back <= texts.size(); ++back) {
        const KeyText& each = texts[(thread_state.nextText - back) % texts.size()];
        if (each.key == key && each.time == time) return &each;
    }
    return nullptr;
}

// Only what differs from the last event: a program may have changed its own state of the keys.
void setModifiers(uint32_t modifiers) {
    const uint32_t changed = modifiers ^ thread_state.modifiers;
    thread_state.modifiers = modifiers;
    for (const auto& [flag, key, bit] : modifier_keys)
        if (changed & flag) thread_state.keys.set(key, bit, modifiers & flag);
}

void pressed(int32_t key, bool down) {
    thread_state.keys.set(key, held, down);
    for (const Modifier& each : modifier_keys)
        if (each.key == key && each.bit == held)
            thread_state.modifiers = down ? thread_state.modifiers | each.flag : thread_state.modifiers & ~each.flag;
}

MSG keyMessage(const InputEvent& event, HWND window) {
    const int32_t key = event.number;
    const bool isAlt = key == VK_MENU, wasDown = thread_state.keys.is(key, held);
    const bool altIsHeld = event.modifiers & alt_held || (isAlt && event.down);
    bool isSystem = (altIsHeld && !(event.modifiers & control_held)) || key == VK_F10 || !thread_state.focus;
    if (isAlt && !event.down) isSystem = thread_state.altAlone;
    const uint32_t flags = 1u | (isExtended(key) ? 1u << 24 : 0) | (altIsHeld ? 1u << 29 : 0) |
                           (wasDown ? 1u << 30 : 0) | (event.down ? 0 : 1u << 31);
    const uint32_t message =
        isSystem ? (event.down ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (event.down ? WM_KEYDOWN : WM_KEYUP);
    return {window, message, static_cast<uintptr_t>(key), static_cast<int32_t>(flags), event.time, pointer()};
}

void forgetHeldKeys() {
    for (int32_t key = VK_BACK; key < 256; ++key) {
        const bool isModifier = std::ranges::find(modifier_keys, key, &Modifier::key) != std::end(modifier_keys);
        if (!isModifier) thread_state.keys.set(key, held, false);   // events tell how those are
    }
}

void noteDeparture() {
    if (!isUnasked(thread_state.active)) ++thread_state.departures;   // an answer to a timer interrupts nothing
}

void noteKey(const InputEvent& event) {
    setModifiers(event.modifiers);
    const bool isHeld = thread_state.keys.is(event.number, held);
    thread_state.keyRepeats = event.down && isHeld && !event.isReturned;   // the answer had the same key
    pressed(event.number, event.down);
    if (event.down && (event.number == VK_CAPITAL || event.number == VK_NUMLOCK))
        thread_state.keys.set(event.number, on, !thread_state.keys.is(event.number, on));
    if (!event.down) return;
    if (endsName(event.number)) noteDeparture();
    if (leadsOn(event.number)) forgetMoved();
    thread_state.altAlone = false;                // until a window says that it was Alt
    for (KeyText& earlier : thread_state.texts)   // the same key again, within a millisecond
        if (earlier.key == event.number && earlier.time == event.time) earlier.key = 0;
    KeyText& kept = thread_state.texts[thread_state.nextText++ % thread_state.texts.size()];
    kept = {.key = event.number, .time = event.time};
    platform::handOutCut(event.text, kept.text, sizeof kept.text);
}

uintptr_t mouseKeys(uint32_t modifiers) {
    struct Pair {
        uint32_t modifier, key;
    };
    constexpr Pair pairs[] = {{left_held, MK_LBUTTON},
                              {right_held, MK_RBUTTON},
                              {middle_held, MK_MBUTTON},
                              {shift_held, MK_SHIFT},
                              {control_held, MK_CONTROL}};
    uintptr_t keys = 0;
    for (const auto& [modifier, key] : pairs)
        if (modifiers & modifier) keys |= key;
    return keys;
}

}   // namespace platform::windows

using namespace platform::windows;

int16_t GetKeyState(int32_t key) {
    return static_cast<int16_t>((thread_state.keys.is(key, held) ? 0xFF80 : 0) | thread_state.keys.is(key, on));
}

int32_t GetKeyboardState(uint8_t* state) {
    for (int32_t key = 0; key < 256; ++key)
        state[key] = static_cast<uint8_t>(thread_state.keys.is(key, held) * held | thread_state.keys.is(key, on));
    return 1;
}

int32_t SetKeyboardState(const uint8_t* state) {
    for (int32_t key = 0; key < 256; ++key)
        for (const Keys::Bit bit : {held, on}) thread_state.keys.set(key, bit, state[key] & bit);
    return 1;
}

bool platform::leadsOn(int32_t key) {
    return key >= VK_PRIOR && key <= VK_DOWN;
}

bool platform::isKeyHeld() {
    return thread_state.keyRepeats;
}

bool platform::isKeyAgain() {
    const auto keyBefore = [](size_t back) {
        return thread_state.texts[(thread_state.nextText - back) % thread_state.texts.size()].key;
    };
    return keyBefore(1) == keyBefore(2);
}

bool platform::isKeyQuick() {
    const auto& texts = thread_state.texts;
    const KeyText& last = texts[(thread_state.nextText - 1) % texts.size()];
    for (size_t back = 2; back <= texts.size(); ++back) {
        const KeyText& before = texts[(thread_state.nextText - back) % texts.size()];
        if (before.key < VK_SHIFT || before.key > VK_MENU) return last.time - before.time < time_between_letters;
    }
    return false;
}

platform::InputEvent platform::windows::lastKey(int32_t key) {
    const auto& texts = thread_state.texts;
    size_t back = 1;
    while (key && back < texts.size() && texts[(thread_state.nextText - back) % texts.size()].key != key) ++back;
    const KeyText& last = texts[(thread_state.nextText - back) % texts.size()];
    return {.kind = InputEvent::key,
            .window = 0,
            .number = last.key,
            .down = true,
            .modifiers = thread_state.modifiers,
            .text = last.text,
            .time = last.time,
            .serial = thread_state.lastInput};
}

uint64_t platform::lastInput() {
    return thread_state.lastInput;
}
uint8_t platform::departures() {
    return thread_state.departures;
}

int32_t TranslateMessage(const MSG* message) {
    const bool isSystem = message->message == WM_SYSKEYDOWN;
    if (message->message != WM_KEYDOWN && !isSystem) return 0;
    const auto key = static_cast<int32_t>(message->word);
    const bool control = thread_state.keys.is(VK_CONTROL, held);
    char text[sizeof(KeyText::text)] = {controlCharacter(key, control)};
    const KeyText* kept = text[0] ? nullptr : keptText(key, message->time);
    if (kept)
        std::memcpy(text, kept->text, sizeof text);
    else if (!text[0])
        text[0] = plainCharacter(key);
    if (!text[0] && key == VK_SPACE) text[0] = ' ';   // also with Ctrl. Behind a dead key it writes the accent
    for (const char* each = text; *each; each += platform::characterAt(each).size)
        platform::postWithTime(message->time, message->window, isSystem ? WM_SYSCHAR : WM_CHAR,
                               platform::characterAt(each).code, message->value);
    return text[0] != 0;
}

uint32_t GetDoubleClickTime() {
    return 500;
}

uint32_t GetCaretBlinkTime() {
    return 530;
}

uint32_t GetMessagePos() {
    const POINT point = asDropped(thread_state.messagePoint);
    return platform::halves(point.x, point.y);
}

int32_t GetMessageTime() {
    return static_cast<int32_t>(thread_state.messageTime);
}
