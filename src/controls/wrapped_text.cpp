/*
 * Breaks text into lines that fit a width and draws them with GDI, either upright in a box or
 * turned about a point. Both ways take their lines from `lineFrom`, which measures with the font
 * that is selected in the context, so the font has to be in place before a line is cut.
 * `drawWrapped` cuts and draws line by line, while `drawTurned` cuts the whole text first, with
 * smaller and smaller fonts if asked, and draws afterwards. Lines are views into the caller's
 * text, which must outlive them.
 */
#include "controls/wrapped_text.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>
#include <vector>

#include "controls/fonts/fonts.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"

namespace {

// The next word: up to a blank or a line's end. Chinese and Japanese characters are words by themselves.
size_t wordEnd(std::string_view text, size_t at) {
    constexpr uint32_t first_ideograph = 0x2E80, last_ideograph = 0xFFEF;
    // A blank or a line's end right at `at` gives back `at` itself, so the caller skips blanks
    // first.
    for (const size_t begin = at; at < text.size() && !std::strchr(" \r\n", text[at]);) {
        const auto [code, size] = platform::characterIn(text, at);
        // An ideograph ends the word before it and is a word only when it comes first: "ab" and
        // two ideographs make three words.
        if (code >= first_ideograph && code <= last_ideograph) return at == begin ? at + size : at;
        at += size;
    }
    return at;
}

std::string_view withoutBlanksAtEnd(std::string_view line) {
    // With nothing but blanks `find_last_not_of` gives npos, and npos + 1 wraps to 0, which leaves
    // an empty line.
    return line.substr(0, line.find_last_not_of(' ') + 1);
}

size_t skipBreak(std::string_view text, size_t at) {
    if (text.substr(at, 2) == "\r\n") return at + 2;
    return at + 1;
}

struct Line {
    std::string_view text;
    size_t next;   // where the next one begins
    bool endsParagraph;
};

// `end` stays behind the last word that fitted, while `next` runs ahead over blanks and one more
// word to try.
Line lineFrom(HDC context, std::string_view text, size_t begin, int32_t width) {
    size_t end = begin;
    while (end < text.size() && text[end] != '\r' && text[end] != '\n') {
        size_t next = end;
        while (next < text.size() && text[next] == ' ') ++next;
        next = wordEnd(text, next);
        // The first word is taken whatever its width. Otherwise a word wider than the box would
        // never be passed.
        if (end > begin && platform::sizeOfLine(context, text.substr(begin, next - begin)).cx > width) {
            while (end < text.size() && text[end] == ' ') ++end;
            // The blanks at the break belong to neither line: the text ends before them and the
            // next line begins behind them.
            return {withoutBlanksAtEnd(text.substr(begin, end - begin)), end, false};
        }
        end = next;
    }
    return {withoutBlanksAtEnd(text.substr(begin, end - begin)), end < text.size() ? skipBreak(text, end) : end, true};
}

int64_t drawWrapped(HDC context, std::string_view text, const RECT& box, uint32_t flags, HRGN clip) {
    const bool isMeasured = flags & wrapped_measure;
    // An open box has no lower limit, and `clip` isn't applied while its lines are drawn.
    const bool isOpen = isMeasured || flags & wrapped_without_end || box.bottom < 0;
    const TEXTMETRICA metrics = platform::metricsOf(context);
    // For a height of 16 with an internal leading of 3 this is 1.2 * 13 = 15.6, so 16 from line to
    // line.
    const auto pitch = static_cast<int32_t>(std::lround(1.2 * (metrics.height - metrics.internalLeading)));
    const int32_t state = SaveDC(context);
    if (clip && !isOpen) {
        SelectClipRgn(context, clip);
        IntersectClipRect(context, box.left, box.top, box.right, box.bottom);
    }
    int32_t y = box.top;
    // A line that begins above the bottom still counts in full: in a box from 0 to 40, lines of 16
    // go to 0, 16 and 32, and the height returned is 48.
    for (size_t at = 0; at < text.size() && (isOpen || y < box.bottom);) {
        const Line line = lineFrom(context, text, at, box.width());
        at = line.next;
        // An empty line is measured as a blank, so that it takes up height.
        const SIZE size = platform::sizeOfLine(context, line.text.empty() ? " " : line.text);
        const int32_t free = line.text.empty() ? 0 : box.width() - size.cx;
        if (!isMeasured && !line.text.empty()) {
            const auto blanks = static_cast<int32_t>(std::count(line.text.begin(), line.text.end(), ' '));
            // A paragraph's last line isn't spread, nor is one without blanks; these fall back to
            // the alignment flags.
            const bool isSpread = flags & wrapped_justify && !line.endsParagraph && blanks && free > 0;
            if (isSpread) SetTextJustification(context, free, blanks);
            const int32_t shift = isSpread ? 0 : flags & wrapped_right ? free : flags & wrapped_center ? free / 2 : 0;
            // `free` is negative for a word wider than the box; it then starts at the left edge,
            // not before it.
            TextOutA(context, box.left + std::max(shift, 0), y, line.text.data(),
                     static_cast<int32_t>(line.text.size()));
            // The context keeps the extra width until it is reset, and the next line is measured
            // in the same context.
            SetTextJustification(context, 0, 0);
        }
        y += flags & wrapped_even_lines ? pitch : size.cy;
    }
    RestoreDC(context, state);
    // `RestoreDC` has undone the clipping from above, so the region is selected again and stays in
    // force for the caller.
    if (clip) SelectClipRgn(context, clip);
    return (static_cast<int64_t>(box.top) << 32) | static_cast<uint32_t>(y - box.top);
}

// Lines as they fit a width. A blank at which one is broken begins the next one.
std::vector<std::string_view> linesOf(HDC context, std::string_view text, int32_t width) {
    std::vector<std::string_view> lines;
    for (size_t at = 0; at < text.size();) {
        const Line line = lineFrom(context, text, at, width);
        lines.push_back(line.text);
        // Going on by the text's length leaves the blanks in place: "aa bb" broken after "aa" goes
        // on with " bb". This can't stall, as a line broken for its width holds at least one word.
        at = line.endsParagraph ? line.next : at + line.text.size();
    }
    return lines;
}

class Selected {   // a font that is exchanged for smaller ones
public:
    Selected(HDC context, const LOGFONTA& font) : context_(context), font_(shCreateFontIndirect(&font)) {
        before_ = SelectObject(context_, font_);
        GetTextMetricsA(context_, &metrics);
    }
    // The former font goes back first, as GDI objects shouldn't be deleted while they are
    // selected.
    ~Selected() {
        SelectObject(context_, before_);
        DeleteObject(font_);
    }
    Selected& operator=(Selected&&) = delete;
    TEXTMETRICA metrics{};

private:
    HDC context_;
    HFONT font_;
    HGDIOBJ before_;
};

int32_t drawTurned(HDC context, std::string_view text, const RECT& box, LOGFONTA font, uint32_t flags, HDC measuring) {
    constexpr int32_t least_height = 6;
    std::vector<std::string_view> lines;
    int32_t room = 0, height = 0;
    while (true) {
        const Selected selected(measuring, font);
        height = std::max(selected.metrics.height, 1);
        // One line more than fits whole: a height of 50 with lines of 16 gives 3 + 1 = 4.
        room = std::abs(box.height()) / height + 1;
        lines = linesOf(measuring, text, std::abs(box.width()));
        if (static_cast<int32_t>(lines.size()) <= room) break;
        // Without shrinking, or once the font is down to the least height, the lines beyond the
        // room are dropped.
        if (!(flags & turned_shrink) || std::abs(font.height) <= least_height) {
            lines.resize(static_cast<size_t>(room));
            break;
        }
        // Heights may have either sign, so the step goes towards zero: -12 becomes -11, and 12
        // becomes 11. `font` is a copy; the caller's stays as it is.
        font.height += font.height < 0 ? 1 : -1;
    }
    constexpr double per_degree = 0.01745331111111111;   // as ever: with a better one some lines move by a pixel
    // The escapement counts tenths of a degree, so 900 is a quarter turn.
    const double angle = font.escapement * 0.1 * per_degree;
    const int32_t middle = (box.left + box.right) / 2;
    const auto [align, x] = flags & turned_center                            ? std::pair{TA_CENTER, middle}
                            : flags & turned_right && !(flags & turned_left) ? std::pair{TA_RIGHT, box.right}
                                                                             : std::pair{TA_LEFT, box.left};
    // Without a flag the pivot is where the lines are aligned, which makes `fromX` 0.
    const double aboutX = flags & about_center  ? middle
                          : flags & about_left  ? box.left
                          : flags & about_right ? box.right
                                                : x;
    const double aboutY = flags & about_middle   ? (box.top + box.bottom) / 2
                          : flags & about_bottom ? box.bottom
                                                 : box.top;
    const Selected selected(context, font);
    const uint32_t before = SetTextAlign(context, align);
    for (size_t i = 0; i < lines.size(); ++i) {
        const double fromX = x - aboutX, fromY = box.top + static_cast<int32_t>(i) * height - aboutY;
        TextOutA(context, static_cast<int32_t>(aboutX + fromX * std::cos(angle) + fromY * std::sin(angle)),
                 static_cast<int32_t>(aboutY - fromX * std::sin(angle) + fromY * std::cos(angle)), lines[i].data(),
                 static_cast<int32_t>(lines[i].size()));
    }
    SetTextAlign(context, before);
    return std::max(room, static_cast<int32_t>(std::count(text.begin(), text.end(), '\n')) + 1);
}

}   // namespace

int64_t shWinDrawText(HDC context, const char* text, int32_t, const RECT* rectangle, uint32_t flags, HRGN clip) {
    if (!rectangle) return 0;
    return withinMemory(int64_t{0}, [&] { return drawWrapped(context, text ? text : "", *rectangle, flags, clip); });
}

int32_t shDrawText(HDC context, const char* text, const RECT* rectangle, const LOGFONTA* font, uint32_t flags,
                   HDC measuring) {
    // Empty text counts as one line, even without a rectangle or a font.
    if (!text || !*text) return 1;
    if (!rectangle || !font) return 0;
    return withinMemory(
        0, [&] { return drawTurned(context, text, *rectangle, *font, flags, measuring ? measuring : context); });
}
