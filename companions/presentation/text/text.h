// The text of a presentation: reading it, changing it, asking it, writing it down again.
//
//     text = {item}     item = path "(" {item} ")" | path "=" value     path = name {"." name}
//
// A value is a number, a bare word, or a text in "…" or '…', in which ~ stands before a quote. Commas between items may be left out,
// `//` begins a comment, and case doesn't matter in names. `#3` is the third column.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "text/description.h"

namespace presentation {

// A mistake, for people: "line 3, place 12: …".
struct Mistake {
    std::string message;
    explicit operator bool() const { return !message.empty(); }
};

Mistake read(std::string_view text, Description& out);
std::string written(const Description& description);   // reads back as the same description

// Items with full paths: `total.format="0.00" rowscape.selected.mouse=no`. A text with a mistake changes nothing.
Mistake modify(Description& description, std::string_view text);
// One attribute of the whole: `setAttribute(description, "sort.by", "due")`. False for what it can't be.
bool setAttribute(Description& description, std::string_view name, std::string_view value);
// The value of a path. Nothing for what isn't there.
std::optional<std::string> describe(const Description& description, std::string_view path);

// Whether more can follow a path: "total" and "total.edit" lead to attributes.
bool isPath(const Description& description, std::string_view path);

// Fills in what the text has left out. After each reading and change; `modify` does it itself.
void arrange(Description& description);

// The visible columns and other parts of the rows, by their places; and each of them where the one before ends.
std::vector<Part*> columnsFromLeft(Description& description);
void placeSideBySide(Description& description, const std::vector<Part*>& columns);
// Once a person has moved a column of a grid, each has a place of its own. When a script then changes a width, or shows or hides a column,
// they still stand side by side.
void makeRoom(Description& before, Description& changed);

}   // namespace presentation
