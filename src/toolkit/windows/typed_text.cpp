#include "toolkit/typed_text.h"

#include <utility>

#include "platform/clock.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/controls.h"
#include "toolkit/held_keys.h"
#include "toolkit/input.h"
#include "toolkit/messages/after_click.h"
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

// He hasn't paused since a timer has opened it.
bool isUnseen(const Window* question, uint32_t time) {
    return question && question->unseenUntil && isInputBefore(time, question->unseenUntil);
}

bool isStillUnseen(HWND question, uint32_t time) {
    Locked guard(tables_lock);
    return isUnseen(find(activatedWith(question)), time);
}

bool comesUnseen(const MSG& message) {   // and so does what follows at once
    Locked guard(tables_lock);
    Window* const top = find(activatedWith(message.window));
    if (!isUnseen(top, message.time)) return false;
    top->unseenUntil = message.time + time_between_letters;
    return true;
}

// Where he was before a question that nobody could have seen yet. 0 for any other window.
HWND justBefore(const MSG& message) {
    Locked guard(tables_lock);
    const Window* const top = find(activatedWith(message.window));
    const bool isNew = top && top->askedAt && isInputBefore(message.time, top->askedAt + time_to_see);
    return isNew ? top->interrupted : 0;
}

// The window where this question has interrupted somebody, perhaps one over the other, and the control where he was last. Zeros for any other
// window, and when somebody has used this one.
std::pair<HWND, HWND> behind(HWND window) {
    Locked guard(tables_lock);
    const Window *top = find(window), *waiting = nullptr;
    while (top && top->unseenUntil && !top->isUsed) top = waiting = find(top->interrupted);
    if (!waiting) return {};
    const Window* last = waiting;
    while (const Window* const child = last->lastFocus ? find(last->lastFocus) : nullptr) last = child;
    return {waiting->handle, last->handle};
}

bool presses(int32_t key, bool takesText) {
    return takesText ? key == VK_RETURN : key != VK_TAB;
}

bool isForWhatHasGone(const MSG& message) {
    TypedText& typed = thread_state.typed;
    const uint32_t answered = std::exchange(typed.answeredAt, 0);
    if (typed.missedUntil && isInputBefore(message.time, typed.missedUntil)) {
        typed.missedUntil = message.time + time_to_hear;
        return true;
    }
    // Nothing had happened for a moment, and he has pressed the letter once more, perhaps just before the answer.
    const bool isNear = message.time - answered + time_between_letters < 2 * time_between_letters;
    return answered && isKeyAgain() && isNear && canType(message.window);
}

void giveLastKeyBack(HWND window, bool mayBeAnswer) {
    InputEvent key = lastKey();
    key.window = window;
    key.isReturned = true;
    key.mayBeAnswer = mayBeAnswer;
    returnInput(key);
}

bool isLostKey(const MSG& message) {
    TypedText& typed = thread_state.typed;
    const auto key = static_cast<int32_t>(message.word);
    const KeyText* const kept = keptText(key, message.time);
    if (!kept || key == VK_CONTROL) return false;
    const bool writes = static_cast<uint8_t>(kept->text[0]) > ' ';
    const bool mayEdit = key < VK_SHIFT || (VK_ESCAPE <= key && key <= VK_DELETE);
    if (!writes && !mayEdit) return false;   // Shift, F5
    if (isForWhatHasGone(message)) return true;
    const bool isUnseen = comesUnseen(message), goesOn = isTyping(message.time);
    if (isKeyHeld() && !goesOn) return typed.isLost |= isUnseen;
    // Behind a letter on a check box Tab leads on as always, unless the text belongs to a window that waits.
    if (key == VK_TAB && typed.isLost && goesOn && !isUnseen && !isUnusedDialog(message.window)) {
        typed.goOn(message.time);
        return false;
    }
    const bool takesText = canType(message.window);
    if (isUnseen || (!takesText && goesOn && (writes || typed.isLost))) {
        // What presses something there was meant for the question, unless it belongs to a text.
        const auto [waiting, control] = behind(activatedWith(message.window));
        const bool mayBegin = writes || !(key == VK_ESCAPE || presses(key, canType(control)));
        if (goesOn || mayBegin)
            typed.goOn(message.time);
        else if (const HWND before = typed.isBrokenOff ? 0 : justBefore(message))
            withinMemory(false, [&] { return giveLastKeyBack(before, false), true; });
        else if (isUnseen)
            returnKey(message.window);   // a text may follow at once
        typed.isLost = waiting || key != VK_RETURN;
        return true;
    }
    typed.end();
    if (!presses(key, takesText) && (writes || goesOn)) typed.goOn(message.time);
    if (!takesText) return false;
    typed.isBrokenOff = false;
    Locked guard(tables_lock);
    if (Window* const found = find(activatedWith(message.window))) found->isUsed = true;
    return false;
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

}   // namespace

void platform::returnKey(HWND question) {
    TypedText& typed = thread_state.typed;
    const HWND window = typed.isBrokenOff ? 0 : behind(activatedWith(question)).first;
    if (!window) return;
    withinMemory(false, [&] {
        const InputEvent key = lastKey();
        if (!isKeyQuick()) typed.characters = 0, settleKeys(true);
        if (static_cast<uint8_t>(key.text[0]) > ' ' || edits(key.number)) ++typed.characters;
        const bool isText = typed.characters > 1 || (isTyping(key.time) && isStillUnseen(question, key.time));
        if (isText) settleKeys(false);
        giveLastKeyBack(window, !isText);
        return true;
    });
}

bool platform::isUnasked(HWND question) {
    return behind(question).first;
}

bool platform::isTyping(uint32_t time) {
    const uint32_t until = thread_state.typed.until;   // a held key goes on with what it began
    return until && (isKeyHeld() || isInputBefore(time, until));
}

bool platform::edits(int32_t key) {
    return key == VK_BACK || key == VK_HOME || key == VK_END || key == VK_DELETE;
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
    if (isClick || isCommand(message)) {
        typed.isBrokenOff = true;
        typed.missedUntil = 0;
        if (message.message != WM_KEYDOWN) typed.end();
        return comesUnseen(message);
    }
    if (message.message != WM_KEYDOWN || !isLostKey(message)) return false;
    if (isTyping(message.time)) returnKey(message.window);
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
    const HWND owner = GetWindow(window, GW_OWNER);
    if (!isUnprompted()) return dropReturned(owner);
    if (!isUnasked(owner)) thread_state.typed.isBrokenOff = false;   // it has led where he is
    Locked guard(tables_lock);
    Window* const found = find(window);
    if (!found) return;
    found->askedAt = GetTickCount();
    found->unseenUntil = found->askedAt + time_between_letters;
    if (!found->interrupted && thread_state.active != window) found->interrupted = thread_state.active;
}

void platform::noteAnswerByLetter() {
    thread_state.typed.answeredAt = GetTickCount();
}

void platform::noteAnswered() {
    thread_state.typed.end();
    withinMemory(false, [] { return settleKeys(true), true; });
}
