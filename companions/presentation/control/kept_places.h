// Somebody stays in his row, which is the one with the same key, whatever scripts do to the rows of the list, and so does what he is typing there or
// ItemChanged asks about. The view notes where he was before the row goes, and he is there again when the list follows its rows; after Retrieve and
// SetFullState at once. No filter takes the row in which he types. Scripts hear of the same row once for each thing that he does, and not after those
// of a timer or a server: they would read once more what stands beside the list, where he may be typing, too, or this list for ever.
//
// Who has called the script counts where the row isn't there any more. One of a timer or a server comes while he types, looks at the row, or
// answers a question about it. So the row in which he works comes back when the database doesn't have it, because it is new or a colleague has
// deleted it: Update tells of that. When another one has gone none is current until he or a script goes to one, so that neither letters nor buttons
// concern another one. Where such a script goes to a row or a field while he types, it is there until it ends; what it takes over of what is half
// typed stays his, and what is no value yet is no mistake.
//
// When a script that he has called himself takes his row out, he goes on with the next one. When it fills the list anew without his row, that begins
// at its first one, and he is in no field there, unless these are other rows, such as the next order's: then the row beside his isn't there either.
//
// The rows that he sees stay where they are on the screen, whatever such a script does to those above them: he may be just about to click on one.
//
// A new row gets its key from the database. So it is the one with the same other values that wasn't there before. When there is none, or they can't
// be told apart, no row is current, also after his own script: a button that saves first would work with another one.

#pragma once

#include <set>
#include <string>
#include <vector>

#include "presentation.h"

namespace presentation {

struct KeptRow {
    std::shared_ptr<Rows> was;   // the row as it was, and the one beside it
    Place place, next;           // of the row, and of those that have come since; `no_place` and 0 when ids began anew
    uint32_t row;
    bool isHeld = false;                              // somebody works in it
    std::set<std::vector<std::string>> others = {};   // keys that were there when it had none
    std::vector<Place> order = {};                    // of all rows then; none when ids began anew
};
KeptRow keepRow(const Presentation& presentation, Place place, bool isHeld, bool areReset = true);   // before it goes
Place findAgain(const Presentation& presentation, const KeptRow& kept, bool wereRetrieved = true);   // where it is now

// That somebody has pressed, or a script is asked about, while scripts may read all rows again: `place` follows it, and is `no_place` when it has gone.
class AskedRow final : public Watcher {
public:
    AskedRow(const Presentation& presentation, Place& place);
    ~AskedRow() { rows_->forget(this); }
    AskedRow& operator=(AskedRow&&) = delete;
    void rowsChanged(const RowsChange& change) override;
    bool wereReset = false;
    std::optional<KeptRow> kept;   // since then

private:
    const Presentation& presentation_;
    const std::shared_ptr<Rows> rows_;
    Place& place_;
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
    bool wasClicked;   // the row, by the last click
    std::optional<View::Typed> typed = {};
    std::set<std::vector<std::string>> selected = {};   // keys
};
void keepPlace(Presentation& presentation, Place place, bool areReset);   // of the current row, before it goes
void goBack(Presentation& presentation, bool wereRetrieved = false);      // also in others that share the rows
void rowsHaveCome(Presentation& presentation);                            // the rows that were read, in their order
std::vector<Place> heldRows(Presentation& presentation);    // which stay in the list, whatever it is filtered by
void keepSeen(Presentation& presentation, bool areReset);   // `View::seen`, before the rows change
bool bringSeen(Presentation& presentation);                 // false when none of them is there, or nothing was kept
void goOn(Presentation& presentation);              // somebody goes to a row or a field: nothing leads him back then
bool isTypedOn(const Presentation& presentation);   // the script that runs has interrupted somebody who types there
bool leaveField(Presentation& presentation);   // what is typed is taken over, or typed on when the script has ended
int32_t waitsOf(const Presentation& presentation);   // of its scripts within each other, such as for boxes

// A list with these rows one of whose events has a script that runs now, and may be asking about the row whose number it knows. What a timer
// or a server wants to read waits for its end, also when that script has called the server. Null when there is none.
std::shared_ptr<Presentation> listOfScript(Presentation& presentation);

}   // namespace presentation
