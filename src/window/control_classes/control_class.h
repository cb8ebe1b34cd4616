// What the window layer asks of a class of controls, in one record. Two classes that differ in a few fields share theirs.
//
// Each class has a file in this folder, or shares it with one that differs in a few lines. It reads from top to bottom: from the
// object's fields to the descriptor, what only an existing window can be told, what happens when a script changes a field, the
// procedure; and ends with the record. What several classes do alike stands in headers beside them, and in controls/.
//
// A new class needs its file, its name in system_classes.h, and a line in control_classes.def.

#pragma once

#include <span>
#include <utility>

#include "toolkit/message.h"
#include "window/system_classes.h"

struct DRAWITEMSTRUCT;
struct FN_CTLDATA;
struct obThis;
namespace filling {
class Fields;
}

// What a control does when a script has changed a field of its object. It reads the new value from there, and may run scripts, by the
// messages that it sends: then the control may be gone, or have another window.
using FieldAction = void (*)(obThis* session, FN_CTLDATA* control, uint32_t field);
inline constexpr FieldAction read_when_needed = nullptr;

struct ChangedFields {   // one, or those from `first` to `last`
    constexpr ChangedFields(uint32_t field, FieldAction action) : first(field), last(field), act(action) {}
    constexpr ChangedFields(uint32_t begin, uint32_t end, FieldAction action) : first(begin), last(end), act(action) {}

    uint32_t first, last;
    FieldAction act;
};

struct ControlClass {
    FN_CTLKIND kind = kind_other;
    void (*fill)(filling::Fields& fields) = nullptr;   // the descriptor from the object's fields (controls/filling.h)
    WNDPROC procedure = nullptr;                       // is put before the control's own (controls/procedures.h)
    std::span<const ChangedFields> changes = {};       // the first row that has a field counts
    const ControlClass* ancestor = nullptr;            // whose rows come after them

    HWND (*create)(obThis* session, FN_CTLDATA& control, HWND parent) = nullptr;   // null: as the descriptor says
    void (*setUp)(obThis* session, FN_CTLDATA& control) = nullptr;                 // when its window is there
    void (*release)(obThis* session, FN_CTLDATA& control) = nullptr;               // what setting up has made
    bool (*draw)(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) = nullptr;   // for WM_DRAWITEM; false: not painted
    void (*tellColors)(const FN_CTLDATA& control) = nullptr;                   // to one that has no brush

    // Fields, or 0 for a class without such a one.
    uint32_t letterField = 0;   // the text with the letter that stands for the control
    uint32_t inputMethodField = 0;
    uint32_t controlsField = 0;   // those within it

    bool hasFont = false, hasBackground = false;
    bool isGreyed = false;   // while it is disabled its colours are the system's
};

namespace control_classes {

const ControlClass* find(FN_SYSCLASS type);   // null for one that isn't shown
extern const ControlClass draggable_object;   // the ancestor of nearly all

template <const auto& rows>
consteval bool isIn(uint32_t field) {
    for (const ChangedFields& row : rows)
        if (field >= row.first && field <= row.last) return true;
    return false;
}

// The compiler's message names the field, as in `field = system_classes::PushButton::CancelButton`.
template <auto field, const auto& rows>
consteval void hasRow() {
    static_assert(isIn<rows>(field), "a field without a row: what does the control do when a script changes it?");
}

// Whether each field that the class declares itself has a row.
template <class Class, const auto& rows>
consteval bool haveRows() {
    []<uint32_t... place>(std::integer_sequence<uint32_t, place...>) {
        (hasRow<typename Class::Field{Class::first_own + place}, rows>(), ...);
    }
    (std::make_integer_sequence<uint32_t, Class::field_count - Class::first_own>());
    return true;
}

}   // namespace control_classes
