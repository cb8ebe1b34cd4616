// A script that a timer or a server has called reads a list again, while somebody types in it, looks at one of its rows, or answers a question
// about that: he stays in the row with the same key, with what is half typed there and what he has selected. It is no other row, so scripts
// don't hear of one: they would read once more what stands beside the list, where he may be typing, too.
//
// The row in which he types stays also when it isn't in the database, because it is new or a colleague has deleted it: Update tells of that. When
// another one has gone he is in no field, and the next letters change nothing. Whoever reads the list again himself begins at the first row.

#pragma once

#include <set>
#include <string>
#include <vector>

#include "presentation.h"

namespace presentation {

class KeptPlaces {
public:
    explicit KeptPlaces(Presentation& presentation);   // before its rows go; also of others that share them
    void goBack() const;                               // when they are there again

private:
    struct Kept {
        Held presentation;
        std::vector<std::string> key;
        std::optional<View::Typed> typed;
        std::string item;   // over which it is typed: Update is to notice that somebody else has changed it
        uint32_t row;
        int32_t top;
        bool isTold;                 // scripts know that it is the current one
        std::shared_ptr<Rows> own;   // the row alone, where he types in it
        std::set<std::vector<std::string>> selected = {};
    };
    static Place findOrAdd(const Kept& kept);   // `no_place` when it has gone

    std::vector<Kept> all_;
};

// A script of one of the list's events runs, and may be asking about the row whose number it knows. So a timer reads the list when it comes
// the next time.
bool isKeptByScript(Presentation& presentation);

}   // namespace presentation
