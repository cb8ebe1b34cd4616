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

// Spreadsheets copy numbers as they show them: "7.50 €", "7.5 %" and "(7.50)", if the column shows them so, too.
std::optional<Value> importedNumber(Presentation& presentation, const Part& part, const std::string& text);

// Files have the data of a column's values, and spreadsheets what people see: "Still open" becomes O, and AB-1234 loses what only its mask shows.
std::string importedData(Presentation& presentation, const Part& part, const std::string& text);

// Of a date in a file: 05.04.2026 is written as a column with dd.mm.yyyy shows dates, also where the settings have 04/05/2026.
DateOrder importedOrder(Presentation& presentation, const Part& part, const std::string& text);

// Whether the column keeps all of the number. 1.234 isn't 1.23: it may have been meant as 1,234. Nor may the last of twenty digits be rounded off.
bool hasRoomFor(const Part& part, const Value& value, const std::string& typed);

// Whether this would be the value that the item has: 7.5 for 7.50, or 8:3 for 08:03.
bool isValueOf(Presentation& presentation, Place place, uint32_t column, const View::Typed& typed);

}   // namespace presentation
