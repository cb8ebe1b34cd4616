// Rows of a presentation that fill the input fields: a letter for each customer.
//
// The presentation engine is another module and is asked by the number of its presentation. A field gets the item of the column with its name, as
// the presentation shows it; other fields keep what they have.

#pragma once

#include "editor.h"

namespace richtext {

bool makeLetterOf(uint32_t object);   // of a presentation with rich text: it has an editor then, with its current row
bool shareRows(Editor& editor, uint32_t source);   // the window or object of a presentation; false for none
int32_t sharedRowCount(const Editor& editor);
int32_t showRow(Editor& editor, int32_t row);   // the nearest that there is; 0 without rows
void showRowAgain(Editor& editor);              // after text with fields has come
// Before somebody looks: fields get what has changed in their row. What was typed into others stays.
void followRow(Editor& editor);

}   // namespace richtext
