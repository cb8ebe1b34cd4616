// The item in a field with a mask: how it is shown there, and what a person has made of it.
//
// The control has a value, and it has a text, which is what the person sees. Where the two differ, or where a digit found no place, the
// whole is refused when the person leaves the field: nothing is cut, and nothing read as something else.

#pragma once

#include <memory>
#include <optional>
#include <string>

#include "presentation.h"
#include "rows/file_bytes.h"

namespace presentation {

std::string windowText(HWND window);

class FieldMask {
public:
    HWND make(const Part& part, uint32_t extendedStyle, uint32_t style, HWND parent, uint32_t id);
    void show(const Value& item, const std::string& text);   // the text is that of an item without a type of its own
    View::Typed typed(const Value& item) const;

    // Of each key, before the control gets it. As long as they alone make the item, they are kept beside what the mask makes of them, which
    // may have no place for all. That ends where the person goes elsewhere in the text, or takes something away: what is left was seen.
    void keepKey(uint32_t key);
    void noteErasing();     // before Delete, Backspace or the clipboard take something away
    void noteErased();      // and after it
    bool isBlank() const;   // as for null, with nothing before the caret
    bool looksBlank() const;
    bool hasErasedTime() const;   // as a whole: it looks like midnight then, as null does
    bool hasKeys() const;
    bool isOfTime() const;   // or of a date
    void noteFull();
    bool isFull() const { return isFull_; }   // with a date or a time, by the last key
    bool hasTimeOfDay() const;                // typed, and not only seen: null looks like midnight
    void forgetKeys() {
        keys_.reset();
        isFull_ = false;
        erasedFrom_ = End::none;
    }
    void forgetTyping() {   // something else comes there
        forgetKeys();
        isEmptied_ = false;
    }
    std::optional<View::Typed> typedTooMuch() const;   // in place of a date or a time

private:
    struct Blank {
        std::string text;
        uint32_t begin = 0;   // the first place for input
    };
    Blank blankField() const;
    struct Selection {
        uint32_t from = 0, to = 0;
    };
    Selection selection() const;
    bool isTypedAnew(const Selection& at) const;
    View::Typed asShown(const Value& item) const;
    void showText(const std::string& text);
    std::string text(const char* data) const;
    bool shows(const SH_TIME* time) const;
    bool isOfText() const;
    bool takesLetters() const;
    bool hasLostKeys(const View::Typed& kept) const;

    ShortMemory memory_;   // of the control
    HWND field_ = 0;
    std::string mask_;
    bool isFull_ = false;                                                     // by the last key
    bool hasLiterals_ = false;                                                // the item, as its mask shows them
    bool isEmptied_ = false;                                                  // and nothing was typed since
    enum class End : uint8_t { none, first, last } erasedFrom_ = End::none;   // where Delete or Backspace has begun
    std::optional<std::string> keys_;
};

}   // namespace presentation
