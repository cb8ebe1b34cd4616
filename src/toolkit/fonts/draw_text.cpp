// Text in a rectangle: lines, word wrap, tabs, marked letters, cut text.
//
// The text is first freed of its "&" signs and measured once; what lies between two places of it is then as wide as the
// difference of theirs. Everything is in pixels until the answer.

#include <cstring>
#include <string>

#include "platform/within_memory.h"
#include "toolkit/drawing/fill.h"
#include "toolkit/fonts/writing.h"

namespace platform::drawing {

namespace {

constexpr std::string_view dots = "...";
constexpr size_t none = std::string::npos;

class TextBox {
public:
    TextBox(Selected& selected, std::string_view text, const RECT& box, int32_t units, uint32_t format,
            int32_t tabLength)
        : selected_(selected),
          font_(*selected.font),
          line_(*selected.context, font_),
          box_(box),
          units_(std::abs(units)),
          format_(format),
          tabWidth_(std::max(1, tabLength * font_.averageWidth)),
          lineHeight_(font_.height() + (format & DT_EXTERNALLEADING ? font_.externalLeading : 0)) {
        takeText(text);
    }

    // Writes the text, or only measures it with DT_CALCRECT.
    void run() {
        const bool measures = format_ & DT_CALCRECT, single = format_ & DT_SINGLELINE;
        int32_t top = box_.top;
        if (single && !measures && format_ & DT_VCENTER) top += (box_.height() - font_.height()) / 2;
        if (single && !measures && format_ & DT_BOTTOM) top = box_.bottom - font_.height();
        for (size_t from = 0; from < text_.size(); top += lineHeight_) {
            const Part part = nextLine(from);
            const bool isLast = part.next >= text_.size();
            const auto isCut = [&](int32_t place) {
                return format_ & DT_EDITCONTROL && place + font_.height() > box_.bottom;
            };
            const bool goesOn = !measures && !isLast && format_ & DT_END_ELLIPSIS && isCut(top + lineHeight_);
            widest = std::max(widest, writePart(part, top, isLast, goesOn, !measures && !isCut(top)));
            from = part.next;
        }
        bottom = top;
    }

    int32_t widest = 0, bottom = 0;

private:
    struct Part {
        size_t from, to, next;   // without the blanks or the line end before the next one
    };

    void takeText(std::string_view text) {
        text_.reserve(text.size());
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] == '&' && !(format_ & DT_NOPREFIX)) {
                if (++i == text.size()) break;
                if (text[i] != '&') marked_ = text_.size();
            }
            text_ += text[i];
        }
        places_.assign(text_.size() + 1, 0);
        size_t byte = 0;
        line_.walk(text_, LetterOrder::typed, [&](uint32_t, std::string_view typed, int32_t left, int32_t right) {
            for (size_t i = 1; i < typed.size(); ++i) places_[byte + i] = left;
            places_[byte += typed.size()] = right;
        });
    }

    int32_t width(size_t from, size_t to) const {
        if (!(format_ & DT_EXPANDTABS)) return places_[to] - places_[from];
        int32_t width = 0;
        for (;;) {
            const size_t tab = std::min(text_.find('\t', from), to);
            width += places_[tab] - places_[from];
            if (tab == to) return width;
            width = (width / tabWidth_ + 1) * tabWidth_;
            from = tab + 1;
        }
    }

    // What was measured in whole units fits into as many of them, though on paper it may be some pixels wider.
    bool fits(int32_t width) const {
        return width <= box_.width() || widthInUnits(*selected_.context, width) <= units_;
    }

    size_t afterLineEnd(size_t place) const { return place + (text_.compare(place, 2, "\r\n") ? 1 : 2); }

    Part nextLine(size_t from) const {
        if (format_ & DT_SINGLELINE) return {from, text_.size(), text_.size()};
        const size_t end = std::min(text_.find_first_of("\r\n", from), text_.size());
        const size_t next = end == text_.size() ? end : afterLineEnd(end);
        if (!(format_ & DT_WORDBREAK) || fits(width(from, end))) return {from, end, next};
        return wrapped({from, end, next});
    }

    // As many words as fit. A word that is too long has a line of its own; edit controls break it.
    Part wrapped(const Part& whole) const {
        size_t end = whole.from;
        while (end < whole.to) {
            const size_t wordEnd = endOfWord(end, whole.to);
            if (!fits(width(whole.from, wordEnd))) {
                if (end > whole.from) break;
                if (format_ & DT_EDITCONTROL) {
                    end = std::max(endThatFits(whole, 0), whole.from + sizeAt(whole.from));
                    return {whole.from, end, end};
                }
            }
            end = wordEnd;
        }
        const size_t next = std::min(text_.find_first_not_of(' ', end), whole.to);
        return {whole.from, end, next == whole.to ? whole.next : next};
    }

    // With the blanks before the word. Scripts that have none between words wrap after any character.
    size_t endOfWord(size_t place, size_t end) const {
        while (place < end && text_[place] == ' ') ++place;
        const size_t first = place;
        while (place < end && text_[place] != ' ' && !isSquare(characterAt(text_.c_str() + place).code))
            place += sizeAt(place);
        return place == first && place < end ? place + sizeAt(place) : place;
    }

    size_t sizeAt(size_t place) const { return characterAt(text_.c_str() + place).size; }

    // The longest beginning of the part that leaves room for `rest` pixels.
    size_t endThatFits(const Part& part, int32_t rest) const {
        size_t end = part.from;
        while (end < part.to && fits(width(part.from, end + sizeAt(end)) + rest)) end += sizeAt(end);
        return end;
    }

    // The text that goes on below the rectangle ends in dots, too.
    int32_t writePart(const Part& part, int32_t top, bool isLast, bool goesOn, bool writes) {
        const int32_t whole = width(part.from, part.to);
        const bool cuts = format_ & DT_WORD_ELLIPSIS || (isLast && format_ & (DT_END_ELLIPSIS | DT_PATH_ELLIPSIS));
        if (!goesOn && (fits(whole) || !cuts)) {
            if (writes) write(part.from, part.to, startOf(whole), top);
            return whole;
        }
        const int32_t dotsWidth = line_.width(dots);
        size_t tail = part.to;   // what stays after the dots: a path's last name
        if (format_ & DT_PATH_ELLIPSIS) {
            const size_t slash = text_.find_last_of("\\/", part.to - 1);
            if (slash != none && slash > part.from && fits(dotsWidth + width(slash, part.to))) tail = slash;
        }
        const size_t end = endThatFits(part, dotsWidth + width(tail, part.to));
        const int32_t before = width(part.from, end), cut = before + dotsWidth + width(tail, part.to);
        if (writes) {
            const int32_t left = startOf(cut);
            if (runsFromRight(text_)) {   // the dots stand where the text goes on
                const std::string seen =
                    text_.substr(part.from, end - part.from).append(dots).append(text_, tail, part.to - tail);
                writeText(seen, left, top);
                return cut;
            }
            write(part.from, end, left, top);
            writeText(dots, left + before, top);
            write(tail, part.to, left + before + dotsWidth, top);
        }
        return cut;
    }

    int32_t startOf(int32_t width) const {
        if (format_ & DT_CENTER) return box_.left + (box_.width() - width) / 2;
        return format_ & DT_RIGHT ? box_.right - width : box_.left;
    }

    void write(size_t from, size_t to, int32_t left, int32_t top) {
        const bool tabs = format_ & DT_EXPANDTABS;
        for (size_t begin = from; begin < to;) {
            const size_t end = tabs ? std::min(text_.find('\t', begin), to) : to;
            const std::string_view piece = std::string_view(text_).substr(begin, end - begin);
            const int32_t start = left + width(from, begin);
            writeText(piece, start, top);
            if (marked_ >= begin && marked_ < end) underline(piece, marked_ - begin, start, top);
            begin = end + 1;
        }
    }

    void underline(std::string_view piece, size_t letter, int32_t start, int32_t top) {
        const char* const marked = piece.data() + letter;
        const int32_t y = top + font_.ascent + 1;
        line_.walk(piece, LetterOrder::seen, [&](uint32_t, std::string_view typed, int32_t left, int32_t right) {
            if (marked < typed.data() || marked >= typed.data() + typed.size()) return;
            const RECT line{start + left, y, start + right, y + 1};
            fillBox(*selected_.context, format_ & DT_NOCLIP ? line : line.within(box_),
                    paintOf(*selected_.context, selected_.context->textColor), just_paint);
        });
    }

    void writeText(std::string_view text, int32_t left, int32_t top) {
        const bool clips = !(format_ & DT_NOCLIP);
        if (clips && (top >= box_.bottom || top + font_.height() <= box_.top)) return;
        writeLine(selected_, {left, top}, {text, nullptr, clips ? &box_ : nullptr});
    }

    Selected& selected_;
    const SizedFont& font_;
    const Line line_;
    const RECT box_;
    const int32_t units_;   // its width, as the caller gave it
    const uint32_t format_;
    const int32_t tabWidth_, lineHeight_;
    std::string text_;              // as it is shown
    std::vector<int32_t> places_;   // where each byte begins when all stood in one line
    size_t marked_ = none;          // the letter after "&"
};

int32_t draw(HDC handle, std::string_view text, RECT& rectangle, uint32_t format, int32_t tabLength) {
    Selected selected(handle);
    if (!selected) return 0;
    Context& context = *selected.context;
    const RECT box = context.toPixels(rectangle);
    const bool isReadFromRight = format & DT_RTLREADING || beginsAtRight(text);             // all its lines
    const uint32_t alignment = SetTextAlign(handle, isReadFromRight ? TA_RTLREADING : 0);   // the format says it all
    TextBox lines(selected, text, box, rectangle.width(), format, tabLength);
    lines.run();
    SetTextAlign(handle, alignment);
    const int32_t least = text.empty() && format & DT_SINGLELINE ? selected.font->height() : 0;
    const int32_t height = heightInUnits(context, std::max(lines.bottom - box.top, least));
    if (format & DT_CALCRECT) {
        const bool upward = (context.viewportExtent.cy < 0) != (context.windowExtent.cy < 0);
        rectangle.right = rectangle.left + widthInUnits(context, lines.widest);
        rectangle.bottom = rectangle.top + (upward ? -height : height);
    }
    return text.empty() ? heightInUnits(context, selected.font->height()) : height;
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t DrawTextA(HDC context, const char* text, int32_t length, RECT* rectangle, uint32_t format) {
    if (!text || !rectangle || length < -1) return 0;
    const std::string_view whole(text, length < 0 ? std::strlen(text) : static_cast<size_t>(length));
    constexpr int32_t usual_tab = 8;
    int32_t tabLength = usual_tab;
    if (format & DT_TABSTOP) {   // it stands in the format, in place of other bits
        tabLength = static_cast<int32_t>(format >> 8 & 0xFF);
        format &= ~0xFF00u;
    }
    return withinMemory(0, [&] { return draw(context, whole, *rectangle, format, tabLength); });
}
