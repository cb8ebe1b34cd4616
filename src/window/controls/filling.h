// Filling descriptors: what the fields of an object mean for its window.
//
// Each class has a function that reads its fields through `Fields` (control_classes/). The groups of fields that many classes share
// stand here; each begins at a number that differs from class to class.
//
// The object is the truth, with two exceptions: places become whole pixels, and numbers that stand for no choice become 0. Both
// are written back.

#pragma once

#include <memory>
#include <vector>

#include "window/control_data.h"
#include "window/descriptor.h"

namespace filling {

class Fields {
public:
    Fields(obThis* session, FN_CTLDATA& control) : session_(session), control_(control), object_(control.instance) {}

    FN_CTLDATA& control() { return control_; }
    obThis* session() const { return session_; }

    // ---- single fields
    bool isSet(uint32_t field) const;
    int32_t number(uint32_t field) const;   // also an item of an enumeration
    uint32_t word(uint32_t field) const;    // of 32 bits, such as a colour
    double real(uint32_t field) const;
    const char* text(uint32_t field) const;         // the object's own; null for none
    const char* typedText(uint32_t field);          // in the capital or small letters of its field, in the object too
    int32_t choice(uint32_t field, int32_t last);   // from 0 to `last`; others become 0, in the object too
    ob_obinst* object(uint32_t field) const;

    // ---- lists
    std::vector<const char*> texts(uint32_t field) const;   // none for a single empty one
    std::vector<int32_t> numbers(uint32_t field) const;
    std::vector<int32_t> tabStops(uint32_t field) const;   // none for a single 0

    // ---- groups
    // What every control has, apart from shapes: its window class and style, its tag, its place there and in the tab order, whether it is seen,
    // and how it is dragged.
    void begin(const char* windowClass, uint32_t style);
    void place(uint32_t first);
    void font(uint32_t first);
    void colors(uint32_t first);   // of the text, then of what is behind it
    void pointer(uint32_t field);
    void enabled(uint32_t field);
    template <class Class>
    void appearance() {   // of a class with a text (updates::appearance)
        font(Class::FontHeight);
        colors(Class::TextColor);
        pointer(Class::Pointer);
        enabled(Class::Enabled);
    }
    void border(uint32_t type);   // also as styles
    void borderIf(uint32_t flag, uint32_t type, uint32_t isResizable = 0);
    void onlyDrawnBorder(uint32_t type, uint32_t otherwise);   // of buttons, which can be sunken or raised
    void style(uint32_t bits, bool on = true) {
        if (on) control_.style |= bits;
    }
    void extendedStyle(uint32_t bits, bool on = true) {
        if (on) control_.extendedStyle |= bits;
    }

    // The class's own records. What its life has brought stays when it is filled again.
    template <class Data>
    Data& data() {
        auto fresh = std::make_unique<Data>();
        Data& result = *fresh;
        control_.data = std::move(fresh);
        return result;
    }
    template <class State>
    void state() {
        if (!control_.state) control_.state = std::make_unique<State>();
    }

private:
    obThis* session_;
    FN_CTLDATA& control_;
    ob_obinst* object_;
};

struct StyleOfField {   // bits of a style that a field stands for
    uint32_t field, style;
    bool whenNot = false;
};
template <size_t Count>
uint32_t stylesOf(const Fields& fields, const StyleOfField (&table)[Count]) {
    uint32_t style = 0;
    for (const StyleOfField& each : table)
        if (fields.isSet(each.field) != each.whenNot) style |= each.style;
    return style;
}

inline ScrollSteps stepsAt(const Fields& fields, uint32_t first) {
    return {fields.number(first), fields.number(first + 1), fields.number(first + 2), fields.number(first + 3)};
}

}   // namespace filling
