// Items and rows as the description wants them: new rows with initial values, values in their column's type, required ones.

#pragma once

#include <string>

#include "conversion.h"
#include "presentation.h"

namespace presentation {

// What the item of a new row begins with. "today" is the date, and the time with it, when the row is made.
Value initialValue(const Part& part);
std::string checkInitialValues(const Description& description);   // what is wrong: such a one is null
// Its number. The new row has its initial values, and is new but not changed. When the text of the presentation couldn't be read, 0, and the
// person or a script hears why.
uint32_t insertRow(Presentation& presentation, uint32_t before);

// Which reads and saves them, and so knows their key: itself, or the one that shares them with it.
const Presentation& ownerOfRows(const Presentation& presentation);

// Of the texts in its rows: the database may keep numbers there.
WrittenBy writerOf(const Presentation& presentation);

// A script's value is converted. False for what its column can't hold, and for no such item.
bool setItem(Presentation& presentation, Place place, uint32_t column, const Value& value);

// A required item without a value: row and column are 0 for none.
struct Missing {
    uint32_t row = 0, column = 0;
};
Missing findMissing(const Presentation& presentation, Buffer buffer, uint32_t row, uint32_t column, bool onlyChanged);

// The other one has these rows from now on. False when its columns aren't of the same types.
bool shareRows(const Held& from, const Held& with);
void endSharing(Presentation& presentation);   // also for all that have its rows

}   // namespace presentation
