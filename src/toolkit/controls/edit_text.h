// The text of an edit control and the lines that it is shown in.
//
// A line ends at CR LF, at a single LF, or where it is wrapped. The beginning and the width of each line are kept, so that
// any line of a long text is found at once. A change lays out only the lines that it touches: as soon as one begins where
// one began before, the rest is the same and only moves.
//
// Where letters run from right to left, a line is ordered anew whenever somebody asks for a place in it.
//
// Positions are bytes from the beginning, and never lie within a character.

#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/text.h"
#include "toolkit/words.h"

namespace platform::controls {

struct EditRules {                                        // all widths in pixels
    int32_t widths[256] = {};                             // of the first characters of Unicode
    std::function<int32_t(uint32_t code)> widthOfOther;   // is asked once for each of the others
    int32_t tabWidth = 1;                                 // from stop to stop, after the last of `tabStops`
    std::vector<int32_t> tabStops;
    int32_t wrapAt = 0;     // 0: lines are as long as they are
    bool hasLines = true;   // else line ends are characters like others
    bool isReadFromRight = false;
    uint32_t hiddenBy = 0;   // what is shown for each character of a password
};

class EditText {
public:
    const std::string& text() const { return text_; }
    size_t size() const { return text_.size(); }
    const EditRules& rules() const { return rules_; }
    void setRules(EditRules rules);   // lays out all lines

    struct Changed {
        size_t firstLine, lines;   // that look different now
        bool moved;                // the lines after the changed ones are at other places
    };
    Changed replace(size_t from, size_t to, std::string_view with);

    size_t lineCount() const { return lines_.size(); }
    size_t lineOf(size_t position) const;
    size_t lineStart(size_t line) const { return lines_[line].start; }
    size_t lineEnd(size_t line) const;   // before the characters that end it
    bool isWrapped(size_t line) const;   // the next line goes on with the same paragraph
    int32_t width(size_t line) const { return lines_[line].width; }
    int32_t widest() const { return widest_; }

    int32_t xOf(size_t line, size_t position) const;     // from the line's beginning
    size_t positionAt(size_t line, int32_t x) const;     // the place between characters that is nearest
    int32_t widthAt(size_t position, int32_t x) const;   // of the character there, when it begins at x

    struct Seen {
        uint32_t code;   // what is drawn
        size_t position, end;
        int32_t left, right;   // from the line's beginning
        bool runsLeft;
        int32_t xOf(size_t place) const;   // of a place within it
    };
    // From left to right; empty for a line without letters that run from the right.
    std::vector<Seen> lettersSeen(size_t line) const;
    bool isReadFromRight(size_t position) const;   // the paragraph there, which has letters that run so

    size_t next(size_t position) const;   // a line end is one character
    size_t previous(size_t position) const;
    size_t within(size_t position) const;   // the same, or the beginning of the character that it lies in
    // Runs of letters and digits, of signs, and of blanks. Jumps go to where a run that is not blank begins.
    size_t nextWord(size_t position) const;
    size_t previousWord(size_t position) const;
    void wordAround(size_t position, size_t& from, size_t& to) const;

private:
    struct Line {
        size_t start;
        int32_t width;   // without blanks at a wrapped end
    };
    Character characterAt(size_t position) const { return platform::characterAt(text_.c_str() + position); }
    int32_t widthOf(uint32_t code) const { return code < 256 ? rules_.widths[code] : widthOfOther(code); }
    int32_t widthOfOther(uint32_t code) const;
    TextKind kindAt(size_t position) const;
    // Measures the line that begins at `start`; returns where the next one begins, or npos after the last.
    size_t layOut(size_t start, int32_t& width) const;
    size_t breakLine(size_t start, int32_t& width) const;
    std::vector<Seen> lettersSeen(size_t start, size_t end) const;

    void findWidest();

    std::string text_;
    std::vector<Line> lines_{{0, 0}};
    int32_t widest_ = 0;
    EditRules rules_;
    mutable std::unordered_map<uint32_t, int32_t> otherWidths_;
};

}   // namespace platform::controls
