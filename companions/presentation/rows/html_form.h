// Rows as a form on a web page, and what comes back from it.
//
// Each field is named by its row and column, "3.total". The form is posted by a button of the presentation, whose action comes as "action":
// "DeleteRow", or "3.DeleteRow" from a button that stands in the rows.

#pragma once

#include <string>

#include "presentation.h"

namespace presentation {

struct FormRange {
    uint32_t firstRow = 1, lastRow = UINT32_MAX, firstColumn = 1, lastColumn = UINT32_MAX;
    Buffer buffer = Buffer::main;
};
std::string htmlForm(Presentation& presentation, const std::string& address, const FormRange& range);
std::string htmlStyle();

// What the page has posted: "3.=1234&3.total=12&3.state=P". "3." tells what the row was: by that it is found, or refused when it has
// changed. Each value is checked as if it were typed, and fields that a person can't change are refused. False for anything else; the
// rest is taken, and the next form tells what was wrong. The row whose button was pressed, unless it is 0, becomes the current one; what is
// wrong in it doesn't count when the button's action deletes it.
bool takeForm(Presentation& presentation, std::string_view posted, uint32_t pressed, std::string_view action);
// Whether the item is what the last page has sent, and no script has changed it since.
bool isAsSent(const Presentation& presentation, Place place, uint32_t column);
uint32_t takeRowOf(std::string_view& action);   // 3 from "3.DeleteRow", 0 from "DeleteRow"
bool isActionOfButton(Presentation& presentation, std::string_view action);

}   // namespace presentation
