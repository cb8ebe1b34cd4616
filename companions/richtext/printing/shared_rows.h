// Rows of a presentation that fill the input fields: a letter for each customer.
//
// The presentation engine is another module and is asked by the number of its presentation. A field gets the item of the column with its name, as
// the presentation shows it; other fields keep what they have.

#pragma once

#include "editor.h"

namespace richtext {

bool makeLetterOf(uint32_t object);   // of a presentation with rich text: it has an editor then, with its current row
bool shareRows(Editor& editor, uint32_t source);   // the window or object of a presentation; false for none
int32_t sharedRowCount(const Editor& editor);      // -1 where none are shared, or their presentation has gone
// Letters that are printed have the rows that were there when this was made: between two pages, a timer may read them again, and one customer
// would get two letters, another none. Afterwards the letter is as it was.
class KeptRows {
public:
    explicit KeptRows(Editor& editor);
    ~KeptRows();
    KeptRows& operator=(KeptRows&&) = delete;

    const int32_t shown;   // before that, and what fields got from it
    const SharedRows::Items items;

private:
    Editor& editor_;
    Editor::RestingHistory history_;
    std::vector<SharedRows::Items> before_;
};
int32_t showRow(Editor& editor, int32_t row);   // the nearest that there is; 0 without rows, where fields are empty
int32_t rowAfter(const Editor& editor, int32_t steps);   // that in the place of one that has gone is the next one
bool showRowAgain(Editor& editor);   // after new fields have come; false when it has gone, and another one is shown
// In place of the selection. Fields in it show what others of their name do.
void insertWithRow(Editor& editor, Fragment text);
void replaceAllWithRow(Editor& editor, const Document& document);
// Of fields that aren't selected, or of the row.
std::optional<std::string> dataShown(const Editor& editor, std::string_view name);
// Before somebody looks: fields get what has changed in their row. What was typed into others stays.
void followRow(Editor& editor);

}   // namespace richtext
