// A script that a timer or a server has called may do anything to the rows of a list, while somebody types in it, looks at one of its rows, or
// answers a question about that: he stays in the row with the same key, with what is half typed there and what he has selected. It is no other
// row, so scripts don't hear of one: they would read once more what stands beside the list, where he may be typing, too.
//
// The view notes where he was when such a script takes his row away, and he goes back when the list follows its rows. When his row has gone none
// is current until he or a script goes to one, so that neither letters nor buttons concern another one. After Retrieve and SetFullState he goes
// back at once, and the row in which he types is there also when it isn't in the database, because it is new or a colleague has deleted it: Update
// tells of that.
//
// Whoever changes the rows himself goes on with the next one. When he has read them again he is in the same row, too, but what is half typed has
// gone, and scripts hear of the row. Where it isn't among them the list begins at its first row. Who has the keys there is in no field then,
// unless these are other rows, such as the next order's: the row beside his isn't there either.

#pragma once

#include <set>
#include <string>
#include <vector>

#include "presentation.h"

namespace presentation {

struct KeptPlace {
    std::vector<std::string> key;
    Place place, next;   // of the row, and of those that have come since
    uint32_t row, column, resets;
    int32_t top;
    int32_t waits;   // within which the script works that has taken it away
    std::optional<View::Typed> typed;
    std::string item;                 // over which it is typed: Update is to notice that somebody else has changed it
    bool isNew, isTold;               // scripts know that it is the current one
    bool isByPerson;                  // he has called the script
    View::Choice choice;              // to go back to
    std::shared_ptr<Rows> own = {};   // the row alone, where he types in it
    std::set<std::vector<std::string>> selected = {};
    std::vector<std::string> beside = {};   // the key of the next row, when he has called the script
};
int32_t waitsOf(const Presentation& presentation);   // of its scripts within each other, such as for boxes
std::shared_ptr<KeptPlace> keepPlace(const Presentation& presentation, Place place);
void keepSelected(const Presentation& presentation);   // before a reset: until then they stay selected by themselves
void goBack(Presentation& presentation, bool wereRetrieved = false);   // also in others that share the rows

// A list with these rows one of whose events has a script that runs now, and may be asking about the row whose number it knows. What a timer
// wants to read waits for its end. Null when there is none.
std::shared_ptr<Presentation> listOfScript(Presentation& presentation);

}   // namespace presentation
