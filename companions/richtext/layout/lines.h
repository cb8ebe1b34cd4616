// Paragraphs as lines.
//
// A line keeps only where it begins and ends, and its measures. What stands where within it is found again by `walk`, which drawing, the
// caret and the mouse need for the lines on the screen alone. All measures are those of the fonts: pixels or twips.
//
// Where letters run from right to left, lines are broken first and ordered then. Arabic letters are joined within one format.

#pragma once

#include <functional>
#include <vector>

#include "document/document.h"
#include "layout/fonts.h"

namespace richtext {

struct LayoutRules {
    int32_t width = 0;             // where lines are wrapped; 0: only at their ends
    bool showsNames = false;       // of input fields, in place of their data
    bool marksFields = false;      // also an empty one can be seen
    int32_t page = 0, pages = 0;   // the one that is drawn, and how many there are; 0 where text isn't shown as pages
    bool operator==(const LayoutRules&) const = default;
};

struct Line {
    uint32_t from = 0, to = 0;   // bytes of the paragraph
    uint32_t shownFrom = 0;      // of an input field that began in the line before: what has been shown of it
    int32_t top = 0, height = 0, ascent = 0;
    int32_t left = 0, width = 0;   // without blanks at its end
    int32_t spread = 0;            // what a justified line distributes among its blanks
};

struct Laid {
    std::vector<Line> lines;   // never empty
    int32_t height = 0;
};

struct Piece {   // of a line, in one format
    enum Kind : uint8_t { text, tab, picture } kind;
    const Run* run;
    std::string_view shown;
    uint32_t from, to;   // what it stands for in the paragraph
    int32_t x, width;
    bool runsLeft = false;   // its first character stands at its right end
};

class Layouter {
public:
    explicit Layouter(int32_t perInch) : fonts(perInch) {}

    Fonts fonts;
    LayoutRules rules;

    Laid lay(const Paragraph& paragraph);

    // The pieces of a line from left to right; with `words` each blank ends one.
    void walk(const Paragraph& paragraph, const Line& line, bool words, const std::function<void(const Piece&)>& visit);
    int32_t xOf(const Paragraph& paragraph, const Line& line, uint32_t offset);
    uint32_t offsetAt(const Paragraph& paragraph, const Line& line,
                      int32_t x);                                         // the nearest place between characters
    uint32_t endOf(const Paragraph& paragraph, const Line& line) const;   // where the caret stands at its end
    // The object at x, or null.
    std::shared_ptr<const Object> objectAt(const Paragraph& paragraph, const Line& line, int32_t x);

private:
    using Visit = std::function<void(const Piece&)>;
    bool isOrdered(const Paragraph& paragraph, const Line& line) const;   // not seen as it was typed
    void walkTyped(const Paragraph& paragraph, const Line& line, bool words, const Visit& visit);
    void walkOrdered(const Paragraph& paragraph, const Line& line, bool words, const Visit& visit);
    void placeOrdered(const Paragraph& paragraph, Line& line);   // by the widths that its letters have together
    std::string_view shownText(const Object& object);
    int32_t nextTab(const ParagraphFormat& format, int32_t x) const;

    std::string shown_;
};

size_t lineOf(const Laid& laid, uint32_t offset);

}   // namespace richtext
