// What scripts call: the entries `RS_…`, `rs…` and `fngr…` that the declarations in `classes/` name. An entry reads its arguments, calls
// the folder that does the work, and gives the result:
//
//     PRESENTATION_FUNCTION(RS_DeleteRow, type_long) {
//         const uint32_t row = call.row();
//         return giveDone(session, call->rows->remove(row));
//     }
//
// An entry takes every form that its declarations have: the same with fewer arguments, or with a column's number in place of its name.
// `call.hasMore()` tells whether an argument follows. A null argument makes the result null, and a negative row makes it that of a failure:
// whoever reads one gets no further.
//
// What isn't built is not exported, and a script that calls it gets error 20515 with the entry's name.
// `classes/maker/generate.py classes missing build/release/bin` lists what is missing.
//
//     rows.cpp  items.cpp     rows, their order and states; items       description.cpp  parts.cpp   the text; objects for its parts
//     files.cpp  states.cpp   tables in files; states as blobs           database.cpp                 Retrieve, Update and their kin
//     person.cpp              row and column, selection, scrolling       printing.cpp  graphs.cpp     printing; graphs
//     bound_….cpp             what the run time calls by itself, with numbers of windows or objects (handles.h)

#pragma once

#include "handles.h"
#include "objmgr/handlers/call.h"

namespace presentation {

// Of the object whose function runs: a Rowscape, a DataStore or a child. Empty when it has none.
Held calledPresentation(obThis* session);
Held calledOrNewPresentation(obThis* session);   // for functions that bring one along: a DataStore may have none yet

// A cell of a call as a value, which lies in the cell. Null for types that no column has.
Value valueOf(obThis* session, OB_DATA_NODE* cell);
// As the result of a script's function, in the script's type for it.
int32_t giveValue(obThis* session, const Value& value);
int32_t giveFailure(obThis* session, uint16_t type);   // -1 for a long, else null
inline int32_t giveDone(obThis* session, bool isDone) {
    return sysfunc::giveLong(session, isDone ? 1 : -1);
}

struct NullArgument {};   // thrown for one that must have a value
struct NoRow {};          // for a negative one, such as `Find` answers after a mistake

class Call : public sysfunc::Arguments {
public:
    Call(obThis* session, int32_t count, Held presentation)
        : Arguments(session, count), session_(session), presentation_(std::move(presentation)) {}

    Presentation* operator->() const { return presentation_.get(); }
    Presentation& operator*() const { return *presentation_; }
    const Held& presentation() const { return presentation_; }

    std::string_view text() { return needed(Arguments::text()); }
    std::string_view textOrEmpty() { return Arguments::text(); }   // where null is as good as an empty one
    int32_t number() { return needed(Arguments::number()); }
    int32_t item() { return needed(Arguments::item()); }
    ob_obinst* object() { return needed(Arguments::object()); }
    uint32_t row();                             // that the function is about: 0 may mean the current one
    uint32_t bound();                           // where a search or a range begins or ends; 0 also for negative ones
    uint32_t column();                          // by its number or its name; 0 when there is none
    bool wasZero() const { return wasZero_; }   // its number was 0, which may mean the row
    const Part* partWithItems();                // the same, also a computed one; null when there is none
    Buffer buffer();                            // the main one when none is given
    bool flag() { return item() != 0; }
    // Another presentation: a Rowscape, a DataStore or a child.
    Held other();

private:
    template <class Value>
    Value needed(Value value) const {
        return lastWasNull() ? throw NullArgument() : value;
    }

    obThis* session_;
    Held presentation_;
    bool wasZero_ = false;
};

// Calls the entry's work. `result` is the type of the script's result: an object without a presentation answers -1 for `type_long`, else null.
int32_t answer(obThis* session, int32_t count, int32_t (*work)(obThis* session, Call& call), uint16_t result);

}   // namespace presentation

// What a module's entries have in common with the built-in functions of the run time: objmgr/handlers/call.h.
#define PRESENTATION_FUNCTION(name, result)                                                                 \
    static int32_t name##Call([[maybe_unused]] obThis* session, [[maybe_unused]] presentation::Call& call); \
    SYSTEM_FUNCTION(name) {                                                                                 \
        return presentation::answer(session, count, name##Call, result);                                    \
    }                                                                                                       \
    int32_t name##Call([[maybe_unused]] obThis* session, [[maybe_unused]] presentation::Call& call)
