// A text that somebody has typed, or that came with a form, becomes an item: checked, and told to the scripts.

#pragma once

#include <string>

#include "conversion.h"
#include "presentation.h"

namespace presentation {

enum class Entered : uint8_t {
    taken,      // also when nothing has changed
    refused,    // the person stays in the field; `message` is to be shown unless it is empty
    left_out,   // the old value comes back
    gone,       // a script has ended the presentation or taken the row away
};

// Sends ItemChanged, and ItemValidationError for what can't be. A text that stands for one of the column's values becomes its data.
// `typed` is a copy, since scripts may change what stands in the field.
Entered enterText(Presentation& presentation, Place place, uint32_t column, View::Typed typed, std::string& message);

// The text by which the field begins: the shown one of its values, or as people type it, on a web page without the column's mask.
std::string textToEdit(Presentation& presentation, Place place, uint32_t column);
std::string textToEdit(Presentation& presentation, uint32_t column,
                       const Value& value);   // where a mask doesn't help, as on a web page

// What a file or the clipboard has for the column: data, or what people see, as spreadsheets copy it. Nothing for what can't be its value. A new text
// lies in `text`.
std::optional<Value> importedValue(Presentation& presentation, const Part& part, std::string& text);

// Whether this would be the value that the item has: 7.5 for 7.50, or 8:3 for 08:03.
bool isValueOf(Presentation& presentation, Place place, uint32_t column, const View::Typed& typed);

}   // namespace presentation
