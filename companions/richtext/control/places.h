// Places as scripts and outside code count them: lines as they are shown, and positions in them, both from 1. Positions are bytes, as `Len`
// counts, but a picture or an input field is one.

#pragma once

#include <optional>

#include "editor.h"

namespace richtext {

struct LinePosition {
    int32_t line = 0, position = 0;
    auto operator<=>(const LinePosition&) const = default;
};

bool isLine(Editor& editor, int32_t line);
int32_t lengthOfLine(Editor& editor, int32_t line);   // in characters, without its end
std::string textOfLine(Editor& editor, int32_t line);

LinePosition placeOf(Editor& editor, Position position);           // of the character behind it
std::optional<Position> before(Editor& editor, LinePosition at);   // before that character; its line's end is one, too
std::optional<Position> behind(Editor& editor, LinePosition at);   // behind it

uint32_t positionsIn(std::string_view text);   // of a paragraph

LinePosition firstSelected(Editor& editor);   // or where the caret stands
LinePosition lastSelected(Editor& editor);    // the last character; 0 and 0 without a selection

}   // namespace richtext
