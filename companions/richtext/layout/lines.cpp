/*
 * Breaks a paragraph into lines and finds the way back from them to characters and places. lay()
 * measures the runs once and records range, height and position of each line, but not its pieces.
 * walk() rebuilds these whenever a line is drawn or searched, as typed or, where letters run from
 * the right, in the order seen. xOf(), offsetAt() and objectAt() rest on it, so walkTyped() has to
 * measure as lay() does. If a line begins inside a field, shownFrom tells how much of the field's
 * text earlier lines took.
 */
#include "layout/lines.h"

#include <algorithm>
#include <utility>

#include "platform/text.h"
#include "toolkit/fonts/letter_order.h"
#include "toolkit/words.h"

namespace richtext {

using namespace platform::drawing;

namespace {

constexpr std::string_view empty_field = "\xE2\x80\x82\xE2\x80\x82";   // two blanks at which no line ends

bool endsLine(char c) {
    return c == '\v' || c == '\n';
}

std::string_view withoutEnd(std::string_view text) {
    return !text.empty() && endsLine(text.back()) ? text.substr(0, text.size() - 1) : text;
}

}   // namespace

// The result may point into shown_, which a later call can overwrite, so use it before asking for
// another object. A page number of 0 gives the stored text instead.
std::string_view Layouter::shownText(const Object& object) {
    if (object.isNumber()) {
        const int32_t number = object.kind == Object::page_number ? rules.page : rules.pages;
        return number ? shown_ = std::to_string(number) : object.data;
    }
    if (rules.showsNames) return shown_ = "{" + object.name + "}";
    if (object.data.empty() && rules.marksFields) return empty_field;
    return object.data;
}

// Tabs must be in ascending order, as the first one beyond x wins. The result is always greater
// than x: with 1440 per inch and no tabs of its own, a paragraph leads from 720 to 1440.
int32_t Layouter::nextTab(const ParagraphFormat& format, int32_t x) const {
    for (const int32_t tab : format.tabs)
        if (fonts.ofTwips(tab) > x) return fonts.ofTwips(tab);
    if (format.first < 0 && fonts.ofTwips(format.left) > x) return fonts.ofTwips(format.left);   // behind a bullet
    const int32_t usual = fonts.perInch() / 2;
    return (std::max(x, 0) / usual + 1) * usual;
}

// One pass over the characters. Where a line may end is remembered with what had been measured there, so nothing is measured twice.
Laid Layouter::lay(const Paragraph& paragraph) {
    const ParagraphFormat& format = paragraph.format;
    Laid laid;
    const int32_t left = fonts.ofTwips(format.left), right = rules.width - fonts.ofTwips(format.right);
    // Width 0 means no wrapping, and half the greatest number leaves room to add widths without
    // overflow. Otherwise at least a quarter of an inch is kept, however large the indents are.
    const int32_t most = rules.width ? std::max(right, left + fonts.perInch() / 4) : INT32_MAX / 2;

    // `offset` counts bytes of the paragraph and stays at a field's start while `shown` counts
    // those of the field's text.
    struct Place {
        uint32_t offset = 0, shown = 0;
        int32_t x = 0, textEnd = 0;   // the second without blanks
    };
    Line line;
    Place here, breakable;
    bool mayBreak = false;
    uint32_t before = 0;                                                  // the last character
    int32_t ascent = 0, descent = 0, sinceAscent = 0, sinceDescent = 0;   // up to `breakable`, and from there on
    int32_t up = 0, down = 0;                                             // of the font
    int32_t top = fonts.ofTwips(format.before);
    const std::vector<uint32_t> joined = joinedCodes(paragraph.text);

    // Call it after end() has stored the line before, since an empty laid.lines is what grants the
    // indent of the first line. sinceAscent and sinceDescent are left alone, for they belong to
    // what is carried over.
    const auto begin = [&](const Place& place) {
        line = {};
        line.from = place.offset;
        line.shownFrom = place.shown;
        line.left = std::max(left + (laid.lines.empty() ? fonts.ofTwips(format.first) : 0), 0);
        here.x = here.textEnd = line.left;
        mayBreak = false;
        ascent = descent = 0;
    };
    // The width ends at the last character that is no blank, so blanks at the end don't disturb
    // the alignment. Only wrapped lines get a spread; the last one and those ended by a line break
    // stay as they are.
    const auto end = [&](const Place& place, bool isWrapped) {
        line.to = place.offset;
        line.width = place.textEnd - line.left;
        const int32_t room = rules.width ? std::max(most - place.textEnd, 0) : 0;
        if (format.aligned == Aligned::center) line.left += room / 2;
        if (format.aligned == Aligned::right) line.left += room;
        if (format.aligned == Aligned::justified && isWrapped) line.spread = room;
        line.ascent = ascent;
        line.height = std::max(ascent + descent, 1);
        if (!format.isExact && format.spacing != single_spacing) {
            const auto height = static_cast<int32_t>(int64_t{line.height} * format.spacing / single_spacing);
            line.ascent += height - line.height;   // the room is above the characters
            line.height = std::max(height, 1);
        } else if (format.isExact) {
            // A negative spacing is the exact height, a positive one the least. Measured in twips,
            // -300 makes lines of 240 and of 400 both 300 high, while 300 only raises the first.
            const int32_t wanted = fonts.ofTwips(std::abs(format.spacing));
            if (format.spacing < 0 || wanted > line.height) {
                line.ascent += wanted - line.height;
                line.height = std::max(wanted, 1);
            }
        }
        line.top = top;
        top += line.height;
        laid.lines.push_back(line);
    };
    // Heights measured since the last break join the line only here, so a tall word that moves
    // down doesn't raise the line it leaves.
    const auto allowBreak = [&] {
        breakable = here;
        mayBreak = true;
        ascent = std::max(ascent, sinceAscent);
        descent = std::max(descent, sinceDescent);
        sinceAscent = up;
        sinceDescent = down;
    };
    // What stands behind the last place for a break goes to the next line.
    const auto wrap = [&] {
        // A word with no break before it on this line is cut right here, at the character that
        // doesn't fit.
        if (!mayBreak) allowBreak();
        const Place from = breakable;
        // `text` is negative if blanks end the line: a break at x 500 with textEnd 490 gives -10,
        // and the next line begins with no text. The offset in `here` stays, so no character is
        // read twice.
        const int32_t taken = here.x - from.x, text = here.textEnd - from.x;
        end(from, true);
        begin(from);
        here.x += taken;
        here.textEnd += std::max(text, 0);
    };

    begin({});
    for (const Run& run : paragraph.runs) {
        const Font& font = fonts.of(run.format);
        up = font.ascent + std::max(font.shift, 0);
        down = font.descent - std::min(font.shift, 0);
        // Done even for a run without characters, so that its line still gets the height of the
        // font.
        sinceAscent = std::max(sinceAscent, up);
        sinceDescent = std::max(sinceDescent, down);
        if (run.object && run.object->kind == Object::picture) {
            const int32_t width = fonts.ofTwips(run.object->width);
            // A picture too wide for the rest of the line moves down. At the start of a line it
            // stays, or an empty line would come before it.
            if (here.x + width > most && here.x > line.left) {
                allowBreak();
                wrap();
            }
            sinceAscent = std::max(sinceAscent, fonts.ofTwips(run.object->height));
            here.x += width;
            here.textEnd = here.x;
            here.offset += run.length;
            allowBreak();
            continue;
        }
        const std::string_view text =
            run.object ? shownText(*run.object) : std::string_view(paragraph.text).substr(here.offset, run.length);
        const uint32_t start = here.offset;
        for (size_t i = 0; i < text.size();) {
            const auto [code, size] = platform::characterIn(text, i);
            const auto advance = [&, bytes = size] {
                i += bytes;
                if (run.object)
                    here.shown = static_cast<uint32_t>(i);
                else
                    here.offset = start + static_cast<uint32_t>(i);
            };
            if (code == ' ') {
                // x may pass the margin here without a wrap, and textEnd stays, so blanks hang
                // over the end of a line.
                here.x += font.ascii[' '];
                advance();
                allowBreak();
            } else if (code == '\t') {
                const int32_t next = nextTab(format, here.x);
                if (next > most && here.x > line.left) {
                    allowBreak();
                    wrap();
                    here.x = here.textEnd = nextTab(format, here.x);
                } else {
                    here.x = here.textEnd = next;
                }
                advance();
                allowBreak();
            } else if (code == '\v' || code == '\n') {
                // The line break is counted into the line it ends. At the end of the text this
                // leaves an empty last line behind it.
                advance();
                allowBreak();
                end(here, false);
                begin(here);
            } else if (code == '\r') {
                advance();
            } else {
                // `joined` is indexed by bytes of the paragraph, so it can't serve the text of a
                // field. A 0 in it takes no width.
                const uint32_t drawn = run.object || joined.empty() ? code : joined[start + i];
                const int32_t width = drawn ? fonts.widthOf(font, drawn) : 0;
                const bool isSquare = code >= 0x1100 && platform::isSquare(code);
                if (isSquare && here.x > line.left) allowBreak();
                // Wraps before advancing, so the character belongs to the new line. One that
                // stands first on its line stays there even if it is too wide.
                if (here.x + width > most && here.x > line.left) wrap();
                here.x += width;
                here.textEnd = here.x;
                advance();
                // A line may end behind the hyphen of well-known, but not behind that of -5.
                const bool isHyphen = code == '-' && platform::isWordCharacter(before);   // and no minus
                if (isHyphen || isSquare) allowBreak();
            }
            before = code;
        }
        // Only now does the offset pass a field, by the length of its run and not of its shown
        // text.
        here.shown = 0;
        here.offset = start + run.length;
    }
    // Takes in the heights since the last break, which the last line would lack otherwise.
    allowBreak();
    end(here, false);
    laid.height = top + fonts.ofTwips(format.after);
    // Has to wait until the lines are complete, since walking one may read shownFrom of the next.
    for (Line& each : laid.lines)
        if (isOrdered(paragraph, each)) placeOrdered(paragraph, each);
    return laid;
}

bool Layouter::isOrdered(const Paragraph& paragraph, const Line& line) const {
    if (runsFromRight(std::string_view(paragraph.text).substr(line.from, line.to - line.from))) return true;
    return std::ranges::any_of(paragraph.runs,
                               [](const Run& run) { return run.object && runsFromRight(run.object->data); });
}

void Layouter::placeOrdered(const Paragraph& paragraph, Line& line) {
    int32_t right = line.left;
    walk(paragraph, line, false, [&](const Piece& piece) { right = piece.x + piece.width; });
    // How much narrower the pieces are than lay() reckoned: 480 instead of 500 saves 20, which
    // moves a centred line by 10 and one aligned right by 20. A justified line gives it to its
    // blanks instead.
    const int32_t saved = line.width + line.spread - (right - line.left);
    if (line.spread) {
        line.spread = std::max(line.spread + saved, 0);
        return;
    }
    line.width -= saved;
    if (paragraph.format.aligned == Aligned::center) line.left += saved / 2;
    if (paragraph.format.aligned == Aligned::right) line.left += saved;
}

void Layouter::walk(const Paragraph& paragraph, const Line& line, bool words, const Visit& visit) {
    if (isOrdered(paragraph, line))
        walkOrdered(paragraph, line, words, visit);
    else
        walkTyped(paragraph, line, words, visit);
}

// The pieces as typed are cut where the direction changes, and visited in the order in which their letters are seen.
void Layouter::walkOrdered(const Paragraph& paragraph, const Line& line, bool words, const Visit& visit) {
    constexpr std::string_view picture_sign = "\xEF\xBF\xBC";
    // The line is gathered in one text, as the direction of a sign can depend on its neighbours in
    // other pieces. What a text piece shows points into one of these two strings, so a visitor
    // must not keep it.
    std::string text, mirrored;
    std::vector<Piece> typed;
    std::vector<size_t> starts;   // of the pieces in `text`
    walkTyped(paragraph, line, words, [&](const Piece& piece) {
        starts.push_back(text.size());
        typed.push_back(piece);
        text += piece.kind == Piece::picture ? picture_sign : piece.shown;
    });
    starts.push_back(text.size());
    const auto letters =
        lettersOf(text, LetterOrder::seen, beginsAtRight(paragraph.text) ? Reading::from_right : Reading::from_left);
    int32_t x = line.left;
    for (size_t i = 0; i < letters.size();) {
        const bool runsLeft = letters[i].runsLeft;
        // Finds the last piece that doesn't start behind the letter: with starts at 0, 5 and 9, a
        // letter at 5 belongs to piece 1.
        const size_t index = static_cast<size_t>(std::ranges::upper_bound(starts, letters[i].at) - starts.begin()) - 1;
        size_t from = letters[i].at, to = from + letters[i].size;
        mirrored.clear();
        // Gathers letters of one piece and one direction as long as their bytes adjoin. A stretch
        // that runs left comes with falling offsets: letters of two bytes at 4, 2 and 0 become the
        // bytes from 0 to 6.
        do {
            from = std::min<size_t>(from, letters[i].at);
            to = std::max<size_t>(to, letters[i].at + letters[i].size);
            char bytes[4];
            mirrored.append(bytes, platform::putCharacter(bytes, letters[i].code));
            ++i;
        } while (i < letters.size() && letters[i].runsLeft == runsLeft && letters[i].at >= starts[index] &&
                 letters[i].at < starts[index + 1] &&
                 (runsLeft ? letters[i].at + letters[i].size == from : letters[i].at == to));

        Piece piece = typed[index];
        piece.x = x;
        piece.runsLeft = runsLeft;
        if (piece.kind == Piece::text) {
            const Font& font = fonts.of(piece.run->format);
            // What justification added lies behind the last byte of the typed piece, so only the
            // part that reaches this byte gets it.
            const int32_t spread = piece.width - fonts.widthOf(font, withoutEnd(piece.shown));   // after its last blank
            piece.shown = std::string_view(text).substr(from, to - from);
            piece.width = fonts.widthOf(font, withoutEnd(piece.shown)) + (to == starts[index + 1] ? spread : 0);
            if (!piece.run->object) {
                piece.from += static_cast<uint32_t>(from - starts[index]);
                piece.to = piece.from + static_cast<uint32_t>(to - from);
            }
            // Signs without a letter beside them don't tell their direction when they are drawn.
            if (runsLeft && !runsFromRight(piece.shown)) piece.shown = mirrored;
        }
        visit(piece);
        x += piece.width;
    }
}

void Layouter::walkTyped(const Paragraph& paragraph, const Line& line, bool words, const Visit& visit) {
    int32_t x = line.left, spread = line.spread, blanks = 0;
    words |= spread > 0;
    if (spread) {   // the blanks before the last word
        // Only blanks behind the last tab count, as a tab would swallow room given before it, and
        // blanks at the end of the line don't: "a b c  " has 2.
        const std::string_view text = std::string_view(paragraph.text).substr(line.from, line.to - line.from);
        const size_t last = text.find_last_not_of(' ');
        const size_t tab = text.rfind('\t');
        blanks =
            static_cast<int32_t>(std::count(text.begin() + static_cast<ptrdiff_t>(tab == text.npos ? 0 : tab),
                                            text.begin() + static_cast<ptrdiff_t>(last == text.npos ? 0 : last), ' '));
        if (!blanks) spread = 0;
    }
    const uint32_t firstBlank = [&] {
        const size_t tab = paragraph.text.rfind('\t', line.to ? line.to - 1 : 0);
        return tab == std::string::npos || tab < line.from ? line.from : static_cast<uint32_t>(tab);
    }();
    auto [index, start] = runAt(paragraph, line.from);
    for (; index < paragraph.runs.size(); start += paragraph.runs[index++].length) {
        const Run& run = paragraph.runs[index];
        const bool isCut = run.object && start == line.to;   // it may begin here and go on in the next line
        if (start > line.to || (start == line.to && !isCut)) break;
        if (run.object && run.object->kind == Object::picture) {
            if (isCut) break;
            const int32_t width = fonts.ofTwips(run.object->width);
            visit({Piece::picture, &run, {}, start, start + run.length, x, width});
            x += width;
            continue;
        }
        const Font& font = fonts.of(run.format);
        std::string_view text;
        uint32_t from = std::max(start, line.from);
        if (run.object) {
            text = shownText(*run.object);
            const bool goesOn = start == line.from && line.shownFrom;
            // The line must be an element of Laid::lines, as its neighbour tells where the field
            // goes on. If that one's shownFrom is 12, this line shows the field up to byte 12; if
            // it is 0, nothing of it.
            const Line* next = &line + 1;
            size_t end = text.size();
            if (isCut) end = std::min<size_t>(end, next->shownFrom);
            const size_t begin = goesOn ? std::min<size_t>(line.shownFrom, end) : 0;
            text = text.substr(begin, end - begin);
            if (isCut && !end) break;
        } else {
            text = std::string_view(paragraph.text).substr(from, std::min(start + run.length, line.to) - from);
        }
        while (!text.empty()) {
            if (text[0] == '\t') {
                const int32_t next = nextTab(paragraph.format, x);
                visit({Piece::tab, &run, text.substr(0, 1), from, run.object ? start + run.length : from + 1, x,
                       next - x});
                x = next;
                // Pieces of a field all keep the offsets of its run, so only typed text moves on.
                from += !run.object;
                text.remove_prefix(1);
                continue;
            }
            size_t length = text.find('\t');
            if (words) {
                const size_t blank = text.find(' ');
                if (blank < length) length = blank + 1;
            }
            const std::string_view part = text.substr(0, length);
            int32_t width = fonts.widthOf(font, withoutEnd(part));
            if (spread && blanks && part.back() == ' ' && from >= firstBlank) {
                // Dividing what is left each time loses no remainder: 10 over 3 blanks gives 3, 3
                // and 4.
                const int32_t more = spread / blanks--;
                spread -= more;
                width += more;
            }
            const auto bytes = static_cast<uint32_t>(part.size());
            visit({Piece::text, &run, part, from, run.object ? start + run.length : from + bytes, x, width});
            x += width;
            if (!run.object) from += bytes;
            text.remove_prefix(part.size());
        }
        if (isCut) break;
    }
}

int32_t Layouter::xOf(const Paragraph& paragraph, const Line& line, uint32_t offset) {
    int32_t x = line.left;
    // The piece that begins nearest before the offset decides, whatever the order seen, so at a
    // border the caret stands at the end of the earlier piece. Without one it is the line's left
    // edge, or the right edge of a first piece that runs left.
    int64_t last = -1;   // where the nearest piece before the place begins
    walk(paragraph, line, false, [&](const Piece& piece) {
        if (piece.from >= offset) {
            if (last < 0 && piece.from == line.from && piece.runsLeft) x = piece.x + piece.width;
            return;
        }
        if (piece.from < last) return;
        last = piece.from;
        int32_t passed = piece.width;
        if (piece.to > offset && !piece.run->object)
            passed = fonts.widthOf(fonts.of(piece.run->format), piece.shown.substr(0, offset - piece.from));
        x = piece.runsLeft ? piece.x + piece.width - passed : piece.x + passed;
    });
    return x;
}

uint32_t Layouter::offsetAt(const Paragraph& paragraph, const Line& line, int32_t x) {
    uint32_t best = line.from;
    bool isFirst = true;
    walk(paragraph, line, false, [&](const Piece& piece) {
        // Left of the line lies the end of its first piece if that one runs left.
        if (std::exchange(isFirst, false) && piece.runsLeft) best = piece.to;
        if (piece.x > x) return;
        if (x >= piece.x + piece.width) {
            best = piece.runsLeft ? piece.from : piece.to;
            return;
        }
        const int32_t passed = piece.runsLeft ? piece.x + piece.width - x : x - piece.x;
        // Pictures, tabs and fields have no places inside, so the nearer side is taken.
        if (piece.kind != Piece::text || piece.run->object) {
            best = passed * 2 < piece.width ? piece.from : piece.to;
            return;
        }
        const Font& font = fonts.of(piece.run->format);
        int32_t at = 0;
        best = piece.from;
        visitLetters(piece.shown, LetterOrder::typed, Reading::by_first_letter,
                     [&](uint32_t code, size_t place, size_t size) {
                         const int32_t width = fonts.widthOf(font, code);
                         // A letter is passed from its middle on: with letters 10 wide, 14 gives
                         // the place behind the first, 15 that behind the second.
                         if (passed * 2 >= at * 2 + width) best = piece.from + static_cast<uint32_t>(place + size);
                         at += width;
                     });
    });
    return std::min(best, endOf(paragraph, line));
}

// Behind the last character of a wrapped line stands the caret of the next one, and in a field there is no place for it.
uint32_t Layouter::endOf(const Paragraph& paragraph, const Line& line) const {
    const std::string& text = paragraph.text;
    // Text behind this line means that there is a next line, so the size is checked before reading
    // it.
    const bool endsInField = line.to < text.size() && (&line + 1)->shownFrom;
    if (endsInField) return line.to + static_cast<uint32_t>(object_character.size());
    if (line.to > line.from) {
        const uint32_t last = platform::characterStart(text.c_str(), line.to - 1);
        // At the end of the paragraph the caret may stand behind a blank, but never behind a line
        // break.
        if (endsLine(text[last]) || (text[last] == ' ' && line.to < text.size())) return last;
    }
    return line.to;
}

// Null over plain text and beside the line. The right edge of a piece no longer belongs to it.
std::shared_ptr<const Object> Layouter::objectAt(const Paragraph& paragraph, const Line& line, int32_t x) {
    std::shared_ptr<const Object> found;
    walk(paragraph, line, false, [&](const Piece& piece) {
        if (piece.x <= x && x < piece.x + piece.width) found = piece.run->object;
    });
    return found;
}

// Finds the last line that begins at or before the offset. A line that begins inside a field at
// this offset is passed over, since the offset stands before the field, on the line where it
// starts.
size_t lineOf(const Laid& laid, uint32_t offset) {
    size_t line = 0;
    while (line + 1 < laid.lines.size() && (laid.lines[line + 1].from < offset ||
                                            (laid.lines[line + 1].from == offset && !laid.lines[line + 1].shownFrom)))
        ++line;
    return line;
}

}   // namespace richtext
