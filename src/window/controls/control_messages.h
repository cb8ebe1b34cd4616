// What the procedures of all controls have in common (procedures.h).
//
// A procedure handles what belongs to its class, and leaves the rest to `answerUsual`: the object's fields follow the window, keys,
// mouse and colours are the window layer's (windows/keyboard.h), and what is still left becomes an event. When the script
// doesn't deal with it, it goes on to the control's own procedure.

#pragma once

#include "platform/within_memory.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/procedures.h"
#include "window/events/dispatch.h"
#include "window/events/message_events.h"

namespace control_messages {

// Tokens of the messages that a class of controls has beside those of all windows, by their number from WM_USER on.
using OwnMessages = uint32_t (*)(uint32_t index);

struct Message {
    HWND window;
    uint32_t number;
    uintptr_t word;
    intptr_t value;

    FN_CTLDATA* control() const { return FN_CtlFromHwnd(window); }   // null while its window ends
    intptr_t byEvent(OwnMessages own = nullptr) const;               // the default path: the event, then the control
    intptr_t byEvent(uint32_t token) const;
    intptr_t toControl() const;             // without an event
    intptr_t toWindow(HWND other) const {   // the same message
        return SendMessageA(other, number, word, value);
    }
};

// Moved, sized, shown or hidden: the fields follow.
void keepFields(const Message& message);
intptr_t answerUsual(const Message& message, OwnMessages own = nullptr);
// For a control within that asks for its colours (WM_CTLCOLOR…); 0 for the usual ones, and for any other message.
HBRUSH colorsAskedFor(const Message& message);

// At WM_SETFOCUS and WM_IME_NOTIFY: texts are composed of keys as the object's field says.
void keepInputMode(HWND control, uint32_t message, uintptr_t word);
bool mayAnswer(HWND window, uint32_t message, uintptr_t word);   // not when entering it has led on to another window

// Procedures are exported, so nothing may leave them.
template <class Answer>
intptr_t answered(HWND window, uint32_t message, uintptr_t word, intptr_t value, Answer answer) {
    return withinMemory(intptr_t{0}, [&] {
        return mayAnswer(window, message, word) ? answer(Message{window, message, word, value}) : intptr_t{0};
    });
}

}   // namespace control_messages

// A control's procedure. Its body answers the `Message` that is called `message`.
#define CONTROL_PROCEDURE(name)                                                       \
    static intptr_t name##Answer(const control_messages::Message& message);           \
    intptr_t name(HWND window, uint32_t number, uintptr_t word, intptr_t value) {     \
        return control_messages::answered(window, number, word, value, name##Answer); \
    }                                                                                 \
    intptr_t name##Answer(const control_messages::Message& message)

inline namespace application {   // within the library

// Fields of the object, by number. Nothing happens for a window without an object.
void FN_CtlMoved(HWND window, uint32_t fieldX, uint32_t fieldY);
void FN_CtlSized(HWND window, uint32_t fieldWidth, uint32_t fieldHeight);
void FN_CtlShown(HWND window, uint32_t field, int32_t shown);
void FN_CtlSetIntField(HWND window, uint32_t field, int32_t value);
void FN_CtlSetTextField(HWND window, const char* text, uint32_t field = system_classes::TextField::Text);

void FN_CtlNotifyParent(HWND window, uint32_t code);   // by WM_COMMAND; dispatch.h has the codes

}   // namespace application
