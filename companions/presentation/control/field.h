// The control over the current field: an edit control, one with a mask, or a drop-down list. It is there as long as the keys are, so a person
// types at once.
//
// What stands there belongs to the person, with the caret and all that can be taken back. So it stays while something is saved or a script
// runs, and is only hidden while the person looks into another window: they go on as if nothing had been. Who has gone to another field or
// control has left it, and it ends.
//
// What is typed stays in `View::typed` until it is accepted (`acceptText`). Keys that lead out of the field go to the presentation's window,
// whose procedure also lets the application's scripts hear of them.
//
//     field.cpp            the control's life, and its text          field_mask.cpp   the item in a field with a mask
//     field_messages.cpp   what it gets, before itself

#pragma once

#include "control/field_mask.h"
#include "presentation.h"
#include "toolkit/held_keys.h"
#include "toolkit/window.h"

namespace presentation {

class Field final : public PresentationPart {   // `Presentation::control`
public:
    explicit Field(Presentation& presentation) : presentation_(presentation) {}
    ~Field() override { end(); }
    void descriptionChanged() override;

    // The control is over the current field when that can be edited and the keys are here; else there is none.
    void follow();
    void end();
    void comesAlong(Place row) { row_ = row; }   // the same one, after the rows were read again
    void keysGoTo(HWND other);
    bool comesBack() const { return comesBack_; }

    void showItem();   // after it may have changed
    void showAnew();   // in place of what is typed
    void takeBack();   // what is typed, as the person wishes
    // Selected, so that what is typed next replaces it. After a click, only what a click there selects.
    void offer(bool isByClick = false);
    void typeOn();   // not selected, so that it doesn't
    // A script has taken it over. Who has called that by a command or a button has finished a number or a date, and types the next one. Else he is
    // in the middle of it.
    void offerTaken();
    void hearInput() { lastInput_ = platform::lastInput(); }   // a key or a press for the text, and no command
    HWND window() const { return window_; }
    HWND textWindow() const { return isList() ? GetWindow(window_, GW_CHILD) : window_; }
    bool isSeen() const;
    bool isChoosing() const;   // its list is open
    bool openList() const;     // false when it has none
    void leaveList() const;
    std::string textSeen(uint32_t row, uint32_t column) const;   // of a field that is typed in

    void hear(uint16_t code);                                                             // its notifications
    intptr_t passChange(HWND window, uint32_t message, uintptr_t word, intptr_t value);   // by the person
    // In the presentation's window. The caret comes to the character that was pressed in the text that was seen then, but the first press on
    // an amount chooses all of it.
    void clickAt(POINT point, uint32_t message, const std::string& seen);
    void endPress();

private:
    struct Caret {
        int32_t from = 0, to = 0;
        bool operator==(const Caret&) const = default;
    };

    const Part* partToEdit() const;
    void begin(uint32_t row, uint32_t column);
    HWND makeControl(const Part& part);
    void place(const RECT& field);
    bool fillList();   // with the choices as they are now; whether these are others
    bool isList() const { return edit_.style == EditStyle::list; }
    // Up to the end: the next letter replaces a value, and goes on with a long text.
    int32_t firstSelected() const { return edit_.multiline ? INT32_MAX : 0; }
    bool showsItem() const;
    View::Typed typed() const;                // what stands there now
    void keepTyped();                         // as the person's, to be accepted
    void tellText(const std::string& text);   // EditChange
    Caret caretNow() const;
    void select(int32_t from, int32_t to) const;   // to -1: to the end
    void write(const std::string& text);
    void getKeys(int32_t from, int32_t to);   // with this selected

    Presentation& presentation_;
    HWND window_ = 0;
    Place row_ = no_place;   // for which the control was made, as the next two
    uint32_t column_ = 0;
    Edit edit_;
    std::unique_ptr<FieldMask> mask_;
    std::vector<Choice> choices_;   // in the list: scripts may have got others since
    std::string shown_;             // the item in the field, while something else may be marked in the open list
    bool comesBack_ = false;        // the person, who has left it for another window
    bool isEnding_ = false;         // the presentation's window gets the keys from it, but not to hand them on
    int32_t writing_ = 0;           // above 0, what changes there comes from here, and is nobody's typing
    bool showsSeen_ = false;        // until the button is up: the text with its unit and thousands, which was pressed
    bool wasPressed_ = false;       // since the keys came here
    uint64_t lastInput_ = 0;        // that was for the text
};
Field& fieldOf(Presentation& presentation);

// ---- field_messages.cpp

void listenTo(HWND control);   // and to the one within a list
// As if there were no presentation around the control.
intptr_t passOn(HWND control, uint32_t message, uintptr_t word, intptr_t value);

}   // namespace presentation
