#include "toolkit/typed_text.h"

#include <tuple>
#include <utility>

#include "platform/clock.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/controls.h"
#include "toolkit/held_keys.h"
#include "toolkit/input.h"
#include "toolkit/user.h"
#include "toolkit/windows/activation.h"
#include "toolkit/windows/input.h"
#include "toolkit/windows/thread_state.h"
#include "toolkit/windows/window_record.h"

using namespace platform;
using namespace platform::windows;

namespace {

bool isUnusedDialog(HWND window) {   // for which another one waits
    Locked guard(tables_lock);
    const Window* const top = find(activatedWith(window));
    return top && !top->isUsed && top->owner && top->owner->style & WS_DISABLED;
}

bool canType(HWND control) {
    const intptr_t code = SendMessageA(control, WM_GETDLGCODE, 0, 0);
    return !code || code & (DLGC_WANTCHARS | DLGC_WANTALLKEYS);   // others' windows may not tell
}

bool isLostKey(const MSG& message, bool isUnseen) {
    TypedText& typed = thread_state.typed;
    const auto key = static_cast<int32_t>(message.word);
    const KeyText* const kept = keptText(key, message.time);
    if (!kept || key == VK_CONTROL) return false;
    const bool writes = static_cast<uint8_t>(kept->text[0]) > ' ';
    const bool edits = key < VK_SHIFT || (VK_ESCAPE <= key && key <= VK_DELETE);
    if (!writes && !edits) return false;   // Shift, F5
    if (isKeyHeld()) return typed.isLost;
    const bool goesOn = isTyping(message.time);
    // Behind a letter on a check box Tab leads on as always, unless the text belongs to a window that waits.
    if (key == VK_TAB && typed.isLost && goesOn && !isUnseen && !isUnusedDialog(message.window)) {
        typed.goOn(message.time);
        return false;
    }
    const bool takesText = canType(message.window);
    if (isUnseen || (!takesText && goesOn && (writes || typed.isLost))) {
        typed.goOn(message.time);
        typed.isLost = key != VK_RETURN;
        return true;
    }
    const bool presses = takesText ? key == VK_RETURN : key != VK_TAB;
    typed.end();
    if (!presses && (writes || goesOn)) typed.goOn(message.time);
    typed.unasked = 0;
    if (!takesText) return false;
    typed.isBrokenOff = false;
    Locked guard(tables_lock);
    if (Window* const found = find(activatedWith(message.window))) found->isUsed = true;
    return false;
}

// The window that a timer has interrupted by this one, and the control in it where the person was last. Zeros when somebody has used this one.
std::pair<HWND, HWND> behind(HWND window) {
    Locked guard(tables_lock);
    const Window* const top = find(window);
    const Window* const waiting = top && !top->isUsed ? find(top->interrupted) : nullptr;
    if (!waiting || !(waiting->style & WS_DISABLED)) return {};
    const Window* last = waiting;
    while (const Window* const child = last->lastFocus ? find(last->lastFocus) : nullptr) last = child;
    return {waiting->handle, last->handle};
}

void settleKeys(bool areAnswer) {
    InputEvent event{};
    while (inputAfter(event.serial, &event)) {
        if (!event.mayBeAnswer) continue;
        dropInput(event.serial);
        event.mayBeAnswer = false;
        if (!areAnswer) returnInput(event);
    }
}

// One of them has brought up a question: what follows it is lost, as over any question.
void dropReturned(HWND waiting) {
    InputEvent event{};
    while (inputAfter(event.serial, &event))
        if (event.isReturned && event.window == waiting) dropInput(event.serial);
}

// The last key, which this window has just got.
void returnKey(HWND from, bool mayBeAnswer) {
    if (thread_state.typed.isBrokenOff) return;
    auto [window, field] = behind(activatedWith(from));
    while (window && !(SendMessageA(field, WM_GETDLGCODE, 0, 0) & DLGC_WANTCHARS))
        std::tie(window, field) = behind(window);   // one question over the other
    if (!window) return;
    withinMemory(false, [&] {
        if (!mayBeAnswer) settleKeys(false);
        InputEvent key = lastKey();
        key.window = window;
        key.isReturned = true;
        key.mayBeAnswer = mayBeAnswer;
        returnInput(key);
        ++key.serial;   // right behind it
        key.down = false;
        returnInput(key);
        return true;
    });
}

}   // namespace

bool platform::isTyping(uint32_t time) {
    return thread_state.typed.until && isInputBefore(time, thread_state.typed.until);
}

bool platform::isCommand(const MSG& message) {
    const auto key = static_cast<int32_t>(message.word);
    return message.message == WM_SYSKEYDOWN ||
           (message.message == WM_KEYDOWN &&
            ((isDown(VK_CONTROL) && key != VK_CONTROL) || (key >= VK_F1 && key <= VK_F24)));
}

bool platform::loseText(const MSG& message) {
    TypedText& typed = thread_state.typed;
    const bool isClick = message.message == WM_LBUTTONDOWN || message.message == WM_LBUTTONDBLCLK;
    const bool isUnseen = isTyping(message.time) && isInside(message.window, typed.unasked);
    if (isClick || isCommand(message)) {
        typed.isBrokenOff = true;
        if (isUnseen)
            typed.goOn(message.time);
        else if (message.message != WM_KEYDOWN)
            typed.end();
        return isUnseen;
    }
    if (message.message != WM_KEYDOWN || !isLostKey(message, isUnseen)) return false;
    returnKey(message.window, false);
    return true;
}

void platform::expectLostText(uint32_t from) {
    thread_state.typed.goOn(from);
    thread_state.typed.isLost = true;
}

void platform::loseLetter(HWND control) {
    if (thread_state.keyRepeats || canType(control)) return;
    expectLostText(thread_state.messageTime);
    MessageBeep(0);
}

void platform::opensUnasked(HWND window) {
    if (!isUnprompted()) return dropReturned(GetWindow(window, GW_OWNER));
    expectLostText(GetTickCount());
    thread_state.typed.unasked = window;
}

void platform::returnUnlessAnswer(HWND question) {
    returnKey(question, true);
}

void platform::noteAnswered() {
    withinMemory(false, [] { return settleKeys(true), true; });
}
