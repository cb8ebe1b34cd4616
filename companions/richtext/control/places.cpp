/*
 * Converts between the editor's positions, which are a paragraph and a byte offset, and the
 * numbers of shown lines and places in them that start at 1. The lines come from the editor's
 * layout. Distances within a line are counted step by step by stepAt, in both directions, so the
 * results of placeOf and before agree.
 */
#include "control/places.h"

#include "platform/text.h"

namespace richtext {

namespace {

struct LineText {
    uint32_t paragraph;
    uint32_t from, to;   // without blanks that a wrapped line leaves
};

// The number must have passed isLine: 0 would wrap round to a huge index.
LineText lineNumbered(Editor& editor, int32_t number) {
    StoryLayout& lines = editor.lines();
    const auto [paragraph, index] = lines.lineNumbered(static_cast<size_t>(number) - 1);
    const Line& line = lines[paragraph].lines[index];
    return {static_cast<uint32_t>(paragraph), line.from, line.to};
}

struct Step {
    uint32_t bytes, positions;
};
// An object is several bytes in the text but one position. Any other character counts as many
// positions as it has bytes.
Step stepAt(std::string_view text, size_t offset) {
    const uint32_t size = platform::characterIn(text, offset).size;
    return {size, text.substr(offset).starts_with(object_character) ? 1 : size};
}

}   // namespace

uint32_t positionsIn(std::string_view text) {
    uint32_t count = 0;
    for (size_t i = 0; i < text.size();) {
        const Step step = stepAt(text, i);
        i += step.bytes;
        count += step.positions;
    }
    return count;
}

namespace {

std::string_view textIn(Editor& editor, const LineText& line) {
    return std::string_view(editor.story()[line.paragraph].text).substr(line.from, line.to - line.from);
}

}   // namespace

bool isLine(Editor& editor, int32_t line) {
    return line >= 1 && static_cast<size_t>(line) <= editor.lines().lineCount();
}

int32_t lengthOfLine(Editor& editor, int32_t line) {
    return static_cast<int32_t>(positionsIn(textIn(editor, lineNumbered(editor, line))));
}

std::string textOfLine(Editor& editor, int32_t line) {
    const LineText found = lineNumbered(editor, line);
    return editor.story().text({{found.paragraph, found.from}, {found.paragraph, found.to}});
}

// Counts what lies before the position in its line: behind "ab" and a picture that is 2 + 1, so
// the place is 4.
LinePosition placeOf(Editor& editor, Position position) {
    StoryLayout& lines = editor.lines();
    const Laid& laid = lines[position.paragraph];
    const size_t line = lineOf(laid, position.offset);
    const uint32_t from = laid.lines[line].from;
    const std::string_view before =
        std::string_view(editor.story()[position.paragraph].text).substr(from, position.offset - from);
    return {static_cast<int32_t>(lines.start(position.paragraph).line + line) + 1,
            static_cast<int32_t>(positionsIn(before)) + 1};
}

std::optional<Position> before(Editor& editor, LinePosition at) {
    if (!isLine(editor, at.line) || at.position < 1) return std::nullopt;
    const LineText line = lineNumbered(editor, at.line);
    const std::string_view text = textIn(editor, line);
    uint32_t offset = 0;
    for (int64_t position = 1; position < at.position;) {
        // The place just behind the last character still counts: in "ab" position 3 is the end,
        // and 4 is answered with nothing.
        if (offset >= text.size()) return std::nullopt;
        const Step step = stepAt(text, offset);
        position += step.positions;
        // With "a", a character of two bytes and "b", position 3 is inside the second character.
        // The count goes from 2 to 4, the offset stays 1, and the result is the place before that
        // character.
        if (position <= at.position) offset += step.bytes;   // else it is in the middle of the character
    }
    return Position{line.paragraph, line.from + offset};
}

// Position 0 stands for the start of the line, so that a range of no characters can be expressed.
std::optional<Position> behind(Editor& editor, LinePosition at) {
    if (at.position == 0) return before(editor, {at.line, 1});
    const std::optional<Position> place = before(editor, at);
    if (!place) return std::nullopt;
    return editor.story().next(
        *place);   // behind the last character of a paragraph its end, which leads to the next one
}

LinePosition firstSelected(Editor& editor) {
    return placeOf(editor, editor.selection().range().from);
}

LinePosition lastSelected(Editor& editor) {
    const Range range = editor.selection().range();
    // The range ends behind its last character, hence the step back.
    return range.isEmpty() ? LinePosition{} : placeOf(editor, editor.story().previous(range.to));
}

}   // namespace richtext
