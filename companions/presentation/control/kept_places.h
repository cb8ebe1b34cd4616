// A script that a timer or a server has called reads a list again, while somebody types in it, looks at one of its rows, or answers a question
// about that: he stays in the row with the same key, with what is half typed there. When that has gone he is in no field, and the next letters
// change nothing. Whoever reads the list again himself begins at the first row.

#pragma once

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
        bool isSelected;
    };
    std::vector<Kept> all_;
};

}   // namespace presentation
