#include "toolkit/typed_text.h"

#include <utility>

#include "platform/clock.h"
#include "platform/text.h"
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

bool isUnusedDialog(HWND window) {   // for which another one waits, or a timer's popup
    Locked guard(tables_lock);
    const Window* const top = find(activatedWith(window));
    return top && !top->isUsed && (top->askedAt || (top->owner && top->owner->style & WS_DISABLED));
}

bool canType(HWND control) {
    const intptr_t code = SendMessageA(control, WM_GETDLGCODE, 0, 0);
    return !code || code & (DLGC_WANTCHARS | DLGC_WANTALLKEYS);   // others' windows may not tell
}

// The window where a timer's question has interrupted somebody, perhaps one over the other. 0 for any other one, and once he has typed there.
HWND behind(HWND question) {
    Locked guard(tables_lock);
    const Window *top = find(activatedWith(question)), *waiting = nullptr;
    while (top && top->askedAt) top = waiting = find(top->interrupted);
    return waiting ? waiting->handle : 0;
}

enum class Seen : uint8_t { no, perhaps, yes };

Seen isSeen(const MSG& message) {   // the question over which a key or click has come
    Locked guard(tables_lock);
    Window* const top = find(activatedWith(message.window));
    if (!top || !top->askedAt || !isInputBefore(message.time, top->unseenUntil)) return Seen::yes;
    top->unseenUntil = message.time + time_between_letters;   // he hasn't paused
    if (!isInputBefore(message.time, top->askedAt + time_to_see)) return Seen::perhaps;
    const Window* const below = find(top->interrupted);
    return below && below->askedAt ? Seen::perhaps : Seen::no;   // an earlier question may have the answer
}

bool isLetter(const char* written) {
    return static_cast<uint8_t>(*written) > ' ';
}

bool lose() {
    if (!isKeyHeld()) MessageBeep(0);
    return true;
}

// Up to the key that ends it, or one that leads to another item.
bool isRestOfName(const MSG& message) {
    const HWND renaming = std::exchange(thread_state.typed.renaming, 0);
    const auto key = static_cast<int32_t>(message.word);
    const bool leadsOn = key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT;
    if (!renaming || renaming != message.window || leadsOn) return false;
    const bool isEnd = key == VK_RETURN || key == VK_ESCAPE || key == VK_TAB;
    if (!isEnd) thread_state.typed.renaming = renaming;
    return true;
}

bool isForWhatHasGone(const MSG& message) {
    TypedText& typed = thread_state.typed;
    const uint32_t answered = std::exchange(typed.answeredAt, 0);
    if (typed.missedUntil && isInputBefore(message.time, typed.missedUntil)) {
        typed.missedUntil = message.time + time_to_hear;
        return true;
    }
    if (isRestOfName(message)) return true;
    // Nothing had happened for a moment, and he has pressed the letter once more, perhaps just before the answer.
    const bool isNear = message.time - answered + time_between_letters < 2 * time_between_letters;
    return answered && isKeyAgain() && isNear && canType(message.window);
}

void settleKeys(bool areAnswer) {   // that may have been one
    InputEvent event{};
    while (inputAfter(event.serial, &event)) {
        if (!event.mayBeAnswer) continue;
        dropInput(event.serial);
        event.mayBeAnswer = false;
        if (!areAnswer) returnInput(event);
    }
}

void pressIn(HWND window, InputEvent key) {   // once it has the keys
    key.window = window;
    key.isReturned = true;
    returnInput(key);
    ++key.serial;   // right behind it
    key.down = false;
    returnInput(key);
}

bool answer() {   // the letter comes to the question as if it was pressed only now
    TypedText& typed = thread_state.typed;
    typed.isAnswer = true;
    return withinMemory(true, [&] {
        pressIn(typed.question, lastKey(typed.letter));
        return true;
    });
}

intptr_t letterIn(HWND window, const KeyText& key) {   // as `message_has_letter` answers
    if (!isLetter(key.text)) return key.key == VK_SPACE;
    const bool isHeld = std::exchange(thread_state.keyRepeats, true);
    const intptr_t answer = SendMessageA(window, message_has_letter, characterAt(key.text).code, 0);
    thread_state.keyRepeats = isHeld;
    return answer;
}

bool waitForMore(const MSG& message, const KeyText& key) {
    TypedText& typed = thread_state.typed;
    typed.question = activatedWith(message.window);
    typed.letter = letterIn(typed.question, key) ? static_cast<uint8_t>(key.key) : 0;
    typed.isAnswer = false;
    const bool isNumber = !typed.letter && *key.text >= '0' && *key.text <= '9';
    if (!returnKey(message.window, isNumber) && !typed.letter) MessageBeep(0);
    expectLostText(message.time);
    if (!typed.letter) return true;
    SetTimer(0, 0, time_between_letters, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        KillTimer(0, timer);
        const TypedText& now = thread_state.typed;
        if (now.waits() && !(now.until && isInputBefore(GetTickCount(), now.until))) answer();
    });
    return true;
}

// Over the question where a letter waits. It is an answer with Enter, or when it is pressed again.
bool confirmsAnswer(const MSG& message) {
    const TypedText& typed = thread_state.typed;
    return typed.waits() && typed.question == activatedWith(message.window) &&
           (message.word == typed.letter || (message.word == VK_RETURN && isUnasked(typed.question)));
}

bool isAnswer(const MSG& message) {
    TypedText& typed = thread_state.typed;
    if (!typed.isAnswer || message.word != typed.letter || typed.question != activatedWith(message.window))
        return false;
    typed.letter = 0;
    typed.isAnswer = false;
    typed.answeredAt = GetTickCount();
    typed.end();
    return true;
}

bool comesUnseen(const MSG& message) {
    const Seen seen = isSeen(message);
    if (seen == Seen::yes) return false;
    TypedText& typed = thread_state.typed;
    const bool mayAnswer = message.word == VK_RETURN || message.word == VK_ESCAPE || message.word == VK_SPACE;
    const bool isText = isTyping(message.time) || !(mayAnswer || isKeyHeld());
    isText ? typed.goOn(message.time) : typed.end();
    typed.isLost = true;
    const bool comes = isText || !isKeyHeld();
    return (comes && returnKey(message.window, isText || seen == Seen::no)) || lose();
}

bool isLostOnButton(const MSG& message, const KeyText& key, bool isUnread) {
    TypedText& typed = thread_state.typed;
    const bool goesOn = isTyping(message.time), isLetter = ::isLetter(key.text);
    if (isKeyHeld() && !goesOn) return typed.isLost;
    // Behind a letter on a check box Tab leads on as always, unless the text belongs to a window that waits.
    if (message.word == VK_TAB && typed.isLost && goesOn && !isUnusedDialog(message.window)) {
        typed.goOn(message.time);
        return false;
    }
    const bool takesText = canType(message.window);
    if (!takesText && goesOn && (isLetter || typed.isLost)) {
        typed.goOn(message.time);
        typed.isLost = message.word != VK_RETURN || isUnasked(message.window);
        typed.letter = 0;
        return returnKey(message.window) || lose();
    }
    const bool isUnasked = platform::isUnasked(message.window),
               mayBeginText = isLetter || edits(key.key) || (isUnasked && key.key == VK_SPACE);
    if (!takesText && mayBeginText &&
        (isUnread || isUnasked || letterIn(activatedWith(message.window), key) == letter_waits))
        return waitForMore(message, key);
    typed.end();
    if (takesText ? message.word != VK_RETURN && (isLetter || goesOn) : message.word == VK_TAB && goesOn)
        typed.goOn(message.time);
    if (takesText) noteUsed(message.window);
    return false;
}

// One of them has brought up a question: what follows it is lost, as over any question.
void dropReturned(HWND waiting) {
    InputEvent event{};
    while (inputAfter(event.serial, &event))
        if (event.isReturned && event.window == waiting) dropInput(event.serial);
}

}   // namespace

bool platform::returnKey(HWND question, bool isText) {
    TypedText& typed = thread_state.typed;
    const HWND window = typed.isBrokenOff ? 0 : behind(question);
    return withinMemory(false, [&] {
        InputEvent key = lastKey();
        if (!window || (key.number == VK_RETURN && isKeyHeld())) return false;   // which presses only once
        if (!isKeyQuick()) typed.characters = 0, settleKeys(true);
        if (typed.characters < 2) typed.characters += isText ? 2 : isLetter(key.text.c_str()) || edits(key.number);
        key.mayBeAnswer = typed.characters < 2;
        if (!key.mayBeAnswer) settleKeys(false);
        pressIn(window, key);
        return true;
    });
}

bool platform::isUnasked(HWND question) {
    return behind(question);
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

bool platform::windows::isBehindAnswer(const InputEvent& next) {
    const TypedText& typed = thread_state.typed;
    if (!typed.waits() || next.kind != InputEvent::key || !next.down || next.isReturned) return false;
    const MSG key = keyMessage(next, typed.question);
    if (key.word != VK_CONTROL && !isCommand(key) && isInputBefore(next.time, typed.until)) return false;
    return answer();
}

bool platform::loseText(const MSG& message, bool isUnread) {
    TypedText& typed = thread_state.typed;
    const bool isClick = message.message == WM_LBUTTONDOWN || message.message == WM_LBUTTONDBLCLK;
    if (isClick || isCommand(message)) {
        typed.isBrokenOff = true;
        typed.missedUntil = typed.renaming = 0;
        if (message.message != WM_KEYDOWN) typed.end();
        return isSeen(message) != Seen::yes && lose();
    }
    const auto key = static_cast<int32_t>(message.word);
    const KeyText* const kept = message.message == WM_KEYDOWN ? keptText(key, message.time) : nullptr;
    const bool mayEdit = key < VK_SHIFT || (VK_ESCAPE <= key && key <= VK_DELETE),
               writes = kept && isLetter(kept->text);
    if (!kept || !(mayEdit || writes)) return false;
    if (isAnswer(message)) return canType(message.window) && lose();   // a script may have led there
    if (confirmsAnswer(message)) return answer();
    return (isForWhatHasGone(message) && lose()) || comesUnseen(message) || isLostOnButton(message, *kept, isUnread);
}

void platform::expectLostText(uint32_t from) {
    thread_state.typed.goOn(from);
    thread_state.typed.isLost = true;
}

void platform::loseRest(HWND field) {
    if (thread_state.focus != field) return;
    thread_state.typed.renaming = GetParent(field);
    MessageBeep(MB_OK);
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

void platform::noteUsed(HWND window) {
    thread_state.typed.isBrokenOff = false;
    Locked guard(tables_lock);
    if (Window* const top = find(activatedWith(window))) top->isUsed = true, top->askedAt = 0;
}

void platform::noteAnswered() {
    thread_state.typed.end();
}
