// Rows from a database, and back: through the run time's `DBI_` functions alone.
//
//     access.cpp       the connection for one piece of work, and what becomes of a failure
//     bound_sql.cpp    statements with bound values, and the same with the values written out
//     retrieving.cpp   Retrieve and ReselectRow          updating.cpp   Update
//     new_texts.cpp    the text of a presentation, from what the database says of a SELECT

#pragma once

#include <functional>
#include <span>
#include <string>

struct obThis;
struct ob_obinst;
struct OB_DATA_NODE;

namespace presentation {

struct Presentation;

// The number of rows, or -1 after a failure. Sends RetrieveStart, SqlSending, RetrieveRow, RetrieveEnd and DbError. An argument is a
// cell of the call, and may be an array.
int64_t retrieve(Presentation& presentation, std::span<OB_DATA_NODE* const> arguments);
// When the script of that list has ended (`listOfScript`), and what it has written is saved.
void readLater(Presentation& presentation, const Presentation& asking, std::function<void()> read);
void retrieveLater(Presentation& presentation);   // for `retrieve_message`
// Reads one row again, by its key. 1, or -1 also when it is gone.
int32_t reselect(Presentation& presentation, uint32_t row);
// 1, or -1: then the database and all states are as they were. With `resetStates` all is unchanged afterwards.
int32_t update(Presentation& presentation, bool resetStates);
// To new rows, by the database. It has taken them back with the work of that transaction object, and may give them to others.
void forgetGivenKeys(Presentation& presentation, const ob_obinst* transaction);

// A new child works with its parent's connection, unless a script names another.
void shareConnection(Presentation& parent, Presentation& child);

// The presentation's own statement, as SQL, with `:name` for arguments.
std::string selectOf(Presentation& presentation);

// For a SELECT on the transaction's database. `style` begins the text: "processing=form". Empty, and `mistake` says why.
std::string textFor(obThis* session, ob_obinst* transaction, const std::string& select, const std::string& style,
                    std::string& mistake);

}   // namespace presentation
