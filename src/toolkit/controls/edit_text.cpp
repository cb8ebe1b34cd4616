/*
 * Breaks a text into lines and answers where its characters stand and where words begin and end.
 * setRules lays out the whole text, replace the lines near a change; both go through layOut and
 * breakLine, which read rules_ and text_, so these are set before. lines_ is ordered by start,
 * begins at 0 and is never empty, and the searches depend on that. Questions about places in a
 * line first try lettersSeen and, when that is empty, add up widths in the order of the text.
 */
#include "toolkit/controls/edit_text.h"

#include <algorithm>

#include "toolkit/fonts/letter_order.h"

namespace platform::controls {

namespace {

constexpr size_t none = std::string::npos;

bool isBlank(char byte) {
    return byte == ' ' || byte == '\t';
}

}   // namespace

void EditText::setRules(EditRules rules) {
    rules_ = std::move(rules);
    otherWidths_.clear();
    lines_.clear();
    // Runs at least once, so an empty text has one line too.
    for (size_t start = 0; start != none;) {
        lines_.push_back({start, 0});
        start = layOut(start, lines_.back().width);
    }
    findWidest();
}

void EditText::findWidest() {
    widest_ = 0;
    for (const Line& line : lines_) widest_ = std::max(widest_, line.width);
}

size_t EditText::layOut(size_t start, int32_t& width) const {
    const size_t next = breakLine(start, width);
    size_t end = std::min(next, text_.size());
    while (rules_.hasLines && end > start && (text_[end - 1] == '\n' || text_[end - 1] == '\r')) --end;
    // Where letters run from the right, the width of the letters as they are drawn replaces the
    // one that breakLine added up.
    if (const auto letters = lettersSeen(start, end); !letters.empty()) width = letters.back().right;
    return next;
}

// Remembers the last place where the line may be broken and goes back to it when a character
// reaches beyond wrapAt. With 10 pixels for each character and wrapAt 50, "one two" has breakAt 4
// and breakWidth 30 after the blank; the w reaches 60, so the line ends at 4 and is 30 wide.
size_t EditText::breakLine(size_t start, int32_t& width) const {
    const size_t size = text_.size();
    size_t breakAt = none;   // after the last blanks
    int32_t breakWidth = 0, x = 0, inkEnd = 0;
    // More than any line has that is wrapped: a long paragraph isn't joined anew for each.
    constexpr size_t most_joined = 2000;
    // Indexed by the byte from the line's start; a 0 there adds no width. Without wrapping it is
    // empty, and characters are measured by their own codes.
    const auto joined = drawing::joinedCodes(std::string_view(text_).substr(start, rules_.wrapAt ? most_joined : 0));
    for (size_t i = start; i < size;) {
        const char byte = text_[i];
        if (rules_.hasLines && (byte == '\n' || (byte == '\r' && i + 1 < size && text_[i + 1] == '\n'))) {
            width = x;
            return i + (byte == '\r' ? 2 : 1);
        }
        const auto [code, bytes] = characterAt(i);
        const int32_t right = x + (rules_.hiddenBy || byte == '\t' ? widthAt(i, x)
                                   : i - start < joined.size() ? (joined[i - start] ? widthOf(joined[i - start]) : 0)
                                                               : widthOf(code));
        const bool blank = isBlank(byte), square = code >= 0x80 && isSquare(code);
        // Blanks may stand beyond the edge. At least one character stays in a line, else one that
        // is wider than wrapAt would give the same start again and again.
        if (rules_.wrapAt && right > rules_.wrapAt && !blank && i > start) {
            if (square || breakAt == none) {   // also within a word that fills the line
                width = inkEnd;
                return i;
            }
            width = breakWidth;
            return breakAt;
        }
        x = right;
        i += bytes;
        if (!blank) inkEnd = x;
        if (blank || square) {
            breakAt = i;
            breakWidth = inkEnd;
        }
    }
    width = x;
    return none;
}

// Needs from <= to. Lays out lines from the first that may change until a new start meets an old
// one behind the change. With lines at 0, 3 and 6, each ended by a line feed, a letter put in at 1
// lays out one line: the next start, 4, is the old 3 moved by 1, so the other two only get 1
// added.
EditText::Changed EditText::replace(size_t from, size_t to, std::string_view with) {
    // A word that became shorter may now fit on the line before. That line may consist of the beginning of a long word,
    // which then fits beside the blanks on the one before.
    size_t first = lineOf(from);
    for (int32_t lines = 0; lines < 2 && first && isWrapped(first - 1); ++lines) --first;
    text_.replace(from, to - from, with);
    const size_t changedEnd = from + with.size(), shift = with.size() - (to - from);   // may wrap around, and back
    std::vector<Line> fresh;
    size_t old = first + 1, start = lines_[first].start;
    while (start != none) {
        while (old < lines_.size() && (lines_[old].start < to || lines_[old].start + shift < start)) ++old;
        // Before changedEnd an equal start proves nothing, as new text still follows. The second
        // test has the first line laid out in any case, so there is at least one fresh line below.
        if (start >= changedEnd && start > lines_[first].start && old < lines_.size() &&
            lines_[old].start + shift == start)
            break;
        fresh.push_back({start, 0});
        start = layOut(start, fresh.back().width);
    }
    // The new lines reached the end of the text, so no old line is kept.
    if (start == none) old = lines_.size();
    const size_t before = old - first;
    if (shift)
        for (size_t i = old; i < lines_.size(); ++i) lines_[i].start += shift;
    const auto place = lines_.begin() + static_cast<ptrdiff_t>(first);
    const auto wider = [](const Line& a, const Line& b) { return a.width < b.width; };
    // Has to be found before the old lines are written over.
    const int32_t gone = std::max_element(place, place + static_cast<ptrdiff_t>(before), wider)->width,
                  come = std::max_element(fresh.begin(), fresh.end(), wider)->width;
    const size_t common = std::min(before, fresh.size());
    std::copy_n(fresh.begin(), common, place);
    if (fresh.size() > common)
        lines_.insert(place + static_cast<ptrdiff_t>(common), fresh.begin() + static_cast<ptrdiff_t>(common),
                      fresh.end());
    else
        lines_.erase(place + static_cast<ptrdiff_t>(common), place + static_cast<ptrdiff_t>(before));
    // All lines are searched only if one as wide as the widest was replaced and none as wide came.
    if (come >= widest_)
        widest_ = come;
    else if (gone == widest_)
        findWidest();
    return {first, fresh.size(), fresh.size() != before};
}

// A position where one line ends and the next begins belongs to the later one. The first line
// starts at 0, so there is one to step back to.
size_t EditText::lineOf(size_t position) const {
    const auto after = std::upper_bound(lines_.begin(), lines_.end(), position,
                                        [](size_t position, const Line& line) { return position < line.start; });
    return static_cast<size_t>(after - lines_.begin()) - 1;
}

bool EditText::isWrapped(size_t line) const {
    return line + 1 < lines_.size() && text_[lines_[line + 1].start - 1] != '\n';
}

size_t EditText::lineEnd(size_t line) const {
    if (line + 1 == lines_.size()) return text_.size();
    size_t end = lines_[line + 1].start;
    if (isWrapped(line)) return end;
    --end;
    // The comparison with the start keeps an empty line from taking a byte of the line before.
    return end > lines_[line].start && text_[end - 1] == '\r' ? end - 1 : end;
}

int32_t EditText::widthAt(size_t position, int32_t x) const {
    if (rules_.hiddenBy) return widthOf(rules_.hiddenBy);
    if (text_[position] == '\t' && rules_.hasLines) {
        // With stops at 30 and 60 and a tabWidth of 20, a tab at 40 is 20 wide and one at 65 is
        // 15, up to 80.
        for (int32_t stop : rules_.tabStops)
            if (stop > x) return stop - x;
        return rules_.tabWidth - x % rules_.tabWidth;
    }
    return widthOf(characterAt(position).code);
}

int32_t EditText::widthOfOther(uint32_t code) const {
    // A new entry is 0 wide, and stays so when there is no function to ask.
    const auto [place, isNew] = otherWidths_.try_emplace(code);
    if (isNew && rules_.widthOfOther) place->second = rules_.widthOfOther(code);
    return place->second;
}

std::vector<EditText::Seen> EditText::lettersSeen(size_t start, size_t end) const {
    const std::string_view text = std::string_view(text_).substr(start, end - start);
    std::vector<Seen> seen;
    if (rules_.hiddenBy || !drawing::runsFromRight(text)) return seen;
    const auto reading = isReadFromRight(start) ? drawing::Reading::from_right : drawing::Reading::from_left;
    int32_t x = 0;
    for (const auto& letter : drawing::lettersOf(text, drawing::LetterOrder::seen, reading)) {
        const size_t position = start + letter.at;
        // A tab's width depends on where it begins, so x has to grow in the order seen.
        const int32_t width = letter.code == '\t' ? widthAt(position, x) : widthOf(letter.code);
        seen.push_back({letter.code, position, position + letter.size, x, x + width, letter.runsLeft});
        x += width;
    }
    return seen;
}

std::vector<EditText::Seen> EditText::lettersSeen(size_t line) const {
    return lettersSeen(lineStart(line), lineEnd(line));
}

// Its paragraph's first letter decides for all lines.
bool EditText::isReadFromRight(size_t position) const {
    if (rules_.hiddenBy) return false;
    // Searched from the byte before, so that a position right behind a line feed belongs to the
    // paragraph that begins there.
    const size_t before = position && rules_.hasLines ? text_.rfind('\n', position - 1) : none;
    const size_t start = before == none ? 0 : before + 1;
    // Without a further line feed the length is more than what is left, and substr stops at the
    // text's end.
    const std::string_view text = std::string_view(text_).substr(start, text_.find('\n', start) - start);
    return rules_.isReadFromRight ? drawing::runsFromRight(text) : drawing::beginsAtRight(text);
}

int32_t EditText::Seen::xOf(size_t place) const {
    // The width is shared out by bytes: 2 bytes into a letter of 4 that is 10 wide gives 5,
    // counted from the right edge if it runs left. The letter must have at least one byte.
    const auto passed = static_cast<int32_t>((right - left) * static_cast<ptrdiff_t>(place - position) /
                                             static_cast<ptrdiff_t>(end - position));
    return runsLeft ? right - passed : left + passed;
}

int32_t EditText::xOf(size_t line, size_t position) const {
    if (const auto letters = lettersSeen(line); !letters.empty()) {
        // Before the letter that is there; at the line's end behind the last one.
        const bool isAtEnd = position >= lineEnd(line);
        for (const Seen& letter : letters)
            if (letter.position <= position && (position < letter.end || (isAtEnd && letter.end == position)))
                return letter.xOf(position);
    }
    int32_t x = 0;
    for (size_t i = lines_[line].start; i < position; i += characterAt(i).size) x += widthAt(i, x);
    return x;
}

size_t EditText::positionAt(size_t line, int32_t wanted) const {
    if (const auto letters = lettersSeen(line); !letters.empty()) {
        const auto reaches = [&](const Seen& letter) { return wanted < letter.right; };
        const auto found = std::ranges::find_if(letters, reaches);
        const Seen& letter = found == letters.end() ? letters.back() : *found;
        // The left half stands for the letter's beginning, or for its end if it runs left. For a
        // letter from 10 to 20 the left half goes up to 14.
        const bool isInLeftHalf = wanted < letter.left + (letter.right - letter.left + 1) / 2;
        return isInLeftHalf == letter.runsLeft ? letter.end : letter.position;
    }
    const size_t end = lineEnd(line);
    int32_t x = 0;
    size_t i = lines_[line].start;
    while (i < end) {
        const int32_t width = widthAt(i, x);
        if (wanted < x + (width + 1) / 2) break;
        x += width;
        i += characterAt(i).size;
    }
    return i;
}

size_t EditText::next(size_t position) const {
    if (position >= text_.size()) return text_.size();
    return position + (text_.compare(position, 2, "\r\n") == 0 ? 2 : characterAt(position).size);
}

size_t EditText::previous(size_t position) const {
    // The byte before may be the last of a longer character or the LF of a CR LF; within goes to
    // where that begins.
    return position ? within(position - 1) : 0;
}

size_t EditText::within(size_t position) const {
    if (position >= text_.size()) return text_.size();
    if (position && text_[position] == '\n' && text_[position - 1] == '\r') return position - 1;
    return characterStart(text_.c_str(), static_cast<uint32_t>(position));
}

TextKind EditText::kindAt(size_t position) const {
    return position < text_.size() ? textKindAt(text_, position) : TextKind::blank;
}

size_t EditText::nextWord(size_t position) const {
    // From 1 in "one two" this passes the rest of the word and then the blank, to 4. At the text's
    // end kindAt gives blank, which ends the first loop.
    const TextKind kind = kindAt(position);
    while (kind != TextKind::blank && kindAt(position) == kind) position = next(position);
    while (position < text_.size() && kindAt(position) == TextKind::blank) position = next(position);
    return position;
}

size_t EditText::previousWord(size_t position) const {
    while (position && kindAt(previous(position)) == TextKind::blank) position = previous(position);
    // The blanks were passed first, so from behind "one two " this goes to 4.
    const TextKind kind = position ? kindAt(previous(position)) : TextKind::blank;
    while (position && kindAt(previous(position)) == kind) position = previous(position);
    return position;
}

void EditText::wordAround(size_t position, size_t& from, size_t& to) const {
    const size_t line = lineOf(position), start = lineStart(line), end = lineEnd(line);
    // Behind a line's last character the one before is taken, so that its word is found from there
    // too.
    if (position >= end && position > start) position = previous(position);
    const TextKind kind = kindAt(position);
    for (from = position; from > start && kindAt(previous(from)) == kind;) from = previous(from);
    for (to = position; to < end && kindAt(to) == kind;) to = next(to);
}

}   // namespace platform::controls
