// Where somebody is when scripts change the rows of the list in which he works.
//
// He stays in the row with the same key. The view notes his place before that row goes (`keepPlace`), and leads him back when the list follows its
// rows; after Retrieve and SetFullState at once (`goBack`):
//
//     whose script         what has become of his row               where he is then
//     anybody's            it is there again                        in it, with what he was typing
//     his own              it has gone from among the others        in the next row
//                          all were read anew, without it           at the first row, in no field
//                          and the one beside it has gone, too      in the first row: these are others, such as the next order's
//     a timer's            it has gone while he worked in it        in it: it is brought back when all were read anew
//     or a server's        it has gone while he looked at it        in none, until he or a script goes to one
//
// He works in a row when he types there, or is in a new one. The database may not have that, or a colleague has deleted it: Update tells of it. No
// filter takes it away. And where none is current, neither letters nor buttons concern another row than he believes.
//
// A new row gets its key from the database. So it is the one with the same other values that wasn't there before. When there is none, or they can't
// be told apart, no row is current, also after his own script: a button that saves first would work with another one.
//
// Where a timer's script goes to a row or a field while he types, it is there until it ends. What it takes over of what is half typed stays his, and
// what is no value yet is no mistake. The rows that he sees stay where they are on the screen, whatever it does to those above them: he may be just
// about to click on one. A list that fits has nowhere to scroll to: there his click finds the row (toolkit/messages/after_click.h).
//
// Scripts hear of the same row once for each thing that he does, and not after those of a timer or a server: they would read once more what stands
// beside the list, where he may be typing, too, or this list for ever.

#pragma once

#include <set>
#include <string>
#include <vector>

#include "presentation.h"

namespace presentation {

struct KeptRow {                 // leads to a row that has gone, if it is there again
    std::shared_ptr<Rows> was;   // the row as it was, and in a `KeptPlace` also the one beside it and some below
    Place place;                 // where it was
    uint32_t row;
    std::set<std::string> others;    // keys that were there when it had none
    bool isHeld = false;             // somebody works in it
    std::vector<Place> order = {};   // of all rows then, while places are the same

    void idsBeginAnew() {   // all rows have gone
        place = no_place;
        order.clear();
    }
};
std::string nameOfRow(const Presentation& presentation, uint32_t row);   // its key
KeptRow keepRow(const Presentation& presentation, Place place);          // before it goes
// Where it is now. When all were read anew without one that is held, that is brought back.
Place findAgain(const Presentation& presentation, const KeptRow& kept, bool bringsBack = true);

// Follows its row by itself, as long as it lives.
class AskedRow final : public FollowedRow, Watcher {
public:
    AskedRow(const Presentation& presentation, Place at);
    ~AskedRow() { rows_->forget(this); }
    AskedRow& operator=(AskedRow&&) = delete;

private:
    void rowsChanged(const RowsChange& change) override { follow(presentation_, change); }

    const Presentation& presentation_;
    const std::shared_ptr<Rows> rows_;
};

// What is typed there stands over the item that was seen: Update is to notice that somebody else has changed it. But a script that is asked
// about the new value may have saved just that.
void standOver(Presentation& presentation, const KeptRow& kept, Place place, uint32_t column, const View::Typed& typed);

struct KeptPlace : KeptRow {
    uint32_t column;
    int32_t top;
    int32_t waits;   // within which the script works that has taken it away
    View::Choice choice;
    bool isByPerson;   // he has called the script
    std::optional<View::Typed> typed = {};
    std::set<std::string> selected = {};   // keys
};
void keepPlace(Presentation& presentation, Place place);   // of the current row, before it goes
// Also in others that share the rows. All of them may have come anew, and stand in their order.
void goBack(Presentation& presentation, bool wereRetrieved = false);
std::vector<Place> heldRows(Presentation& presentation);   // which stay in the list, whatever it is filtered by
void keepAim(const Presentation& presentation);            // before rows move below the pointer
void keepSeen(Presentation& presentation);                 // the same, and `View::seen`, before the rows change
bool wasRowSeen(const Presentation& presentation);         // the current one
bool bringSeen(Presentation& presentation);                // after a timer's script; false when none of them is there
void goOn(Presentation& presentation);              // somebody goes to a row or a field: nothing leads him back then
bool isTypedOn(const Presentation& presentation);   // the script that runs has interrupted somebody who types there
bool leaveField(Presentation& presentation);   // what is typed is taken over, or typed on when the script has ended
int32_t waitsOf(const Presentation& presentation);   // of its scripts within each other, such as for boxes

// A list with these rows one of whose events has a script that runs now, and may be asking about the row whose number it knows. What a timer
// or a server wants to read waits for its end, also when that script has called the server. Null when there is none.
std::shared_ptr<Presentation> listOfScript(Presentation& presentation);

}   // namespace presentation
