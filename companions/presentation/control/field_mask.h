// The item in a field with a mask: how it is shown there, and what a person has made of it.
//
// The control has a value, it has a text, which is what the person sees, and it knows the keys that have made this text. Where one of them
// found no place, which is heard in a window, too, the whole is refused when the person leaves the field: nothing is cut, and nothing read as
// something else. Nothing of what is typed is kept here, so whatever interrupts a person changes nothing.

#pragma once

#include <memory>
#include <string>

#include "controls/masks/edit_mask.h"
#include "foundation/files/whole_file.h"
#include "presentation.h"

namespace presentation {

std::string windowText(HWND window);

class FieldMask {
public:
    HWND make(const Part& part, uint32_t extendedStyle, uint32_t style, HWND parent, uint32_t id);
    void show(const Value& item, const std::string& text);   // the text is that of an item without a type of its own
    View::Typed typed(const Value& item) const;

    KZE_TYPED keys() const;

private:
    View::Typed asShown(const Value& item) const;
    void showText(const std::string& text);
    std::string text(const char* data) const;
    std::string shown(const void* value) const;
    SH_TIME withUnseen(const SH_TIME& typed, const SH_TIME& item) const;

    ShortMemory memory_;   // of the control
    HWND field_ = 0;
    bool hasLiterals_ = false;   // the item, as its mask shows them
};

}   // namespace presentation
