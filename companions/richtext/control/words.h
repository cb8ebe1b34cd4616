// Where words begin and end, for the caret, double clicks and searching.

#pragma once

#include "document/document.h"

namespace richtext {

Position nextWord(const Story& story, Position from);       // where the next one begins
Position previousWord(const Story& story, Position from);   // where this one begins, or the one before
Range wordAround(const Story& story, Position position);    // without blanks after it

struct Search {
    std::string text;
    bool isBackward = false, matchesCase = false, wholeWords = false;
};
// The next place from there on; empty when there is none up to the end of the story. No end of a paragraph lies within it.
Range find(const Story& story, const Search& search, Position from);

}   // namespace richtext
