// What an edit control shows: where its lines stand, scrolling, the caret, painting.
//
// Lines stand one below the other in the format rectangle, from the first visible one on. All that is painted is cut to it.

#include "toolkit/controls/edit.h"
#include "toolkit/font.h"
#include "toolkit/input.h"
#include "toolkit/look.h"

namespace platform::controls {

namespace {

constexpr int32_t side_gap = 2, most_top_gap = 2;   // between the frame and the text
constexpr int32_t wheel_lines = 3;

}   // namespace

// Sets the rectangle, by default from the whole client area, then renews what depends on it: the
// layout if lines wrap, else scrolling, bars and caret.
void Edit::useFormat(const RECT* part) {
    RECT room = platform::clientArea(window_);
    if (part) room = part->within(room);
    // A line stands in the middle of a field that is made for one.
    const int32_t top = std::clamp((room.height() - lineHeight_) / 2, 0, most_top_gap);
    format_ = {room.left + side_gap + leftMargin_, room.top + top, room.right - side_gap - rightMargin_, room.bottom};
    const bool wraps = hasLines() && !scrollsSideways();
    if (wraps || is(ES_RIGHT | ES_CENTER)) InvalidateRect(window_, nullptr, 1);
    if (wraps) return useRules();
    // Asks for the old place, which the new size may no longer allow. It returns early when
    // nothing changes, so bars and caret are renewed here as well.
    scrollTo(static_cast<ptrdiff_t>(firstLine_), scrolledX_);
    updateBars();
    placeCaret();
}

size_t Edit::visibleLines() const {
    // A line that is cut off at the bottom isn't counted. There is at least 1, as paging and
    // scrolling reckon with it.
    return static_cast<size_t>(std::max(1, format_.height() / lineHeight_));
}

size_t Edit::caretLine() const {
    // Where a wrapped line ends, lineOf gives the later line; the flag takes that back to the
    // earlier one. moveCaret doesn't set it at position 0, which has no line before.
    return text_.lineOf(caret_) - (caretAtLineEnd_ ? 1 : 0);
}

int32_t Edit::lineX(size_t line) const {
    // A line wider than the rectangle has no room to share and starts at the left, also when it is
    // centred.
    const int32_t room = std::max(0, format_.width() - text_.width(line));
    return format_.left - scrolledX_ + (is(ES_CENTER) ? room / 2 : is(ES_RIGHT) ? room : 0);
}

POINT Edit::pointOf(size_t line, size_t position) const {
    const auto below = static_cast<int32_t>(static_cast<ptrdiff_t>(line) - static_cast<ptrdiff_t>(firstLine_));
    return {lineX(line) + text_.xOf(line, position), format_.top + below * lineHeight_};
}

size_t Edit::positionAt(POINT point, bool* atLineEnd) const {
    const int32_t y = point.y - format_.top;
    // Division would give 0 for a point just above. -1 is the line before the first visible one,
    // so a drag upwards gets on.
    const ptrdiff_t below = y < 0 ? -1 : y / lineHeight_;
    const auto last = static_cast<ptrdiff_t>(text_.lineCount()) - 1;
    const auto line = static_cast<size_t>(std::clamp<ptrdiff_t>(static_cast<ptrdiff_t>(firstLine_) + below, 0, last));
    const size_t position = text_.positionAt(line, point.x - lineX(line));
    if (atLineEnd) *atLineEnd = position == text_.lineEnd(line);
    return position;
}

// ---- scrolling ---------------------------------------------------------------------------------------------------------

void Edit::scrollTo(ptrdiff_t line, ptrdiff_t wantedX) {
    const auto lines = static_cast<ptrdiff_t>(text_.lineCount()), page = static_cast<ptrdiff_t>(visibleLines());
    // The last page stays full: with 100 lines and 10 visible, the first is at most 90.
    const auto first =
        static_cast<size_t>(hasLines() ? std::clamp<ptrdiff_t>(line, 0, std::max<ptrdiff_t>(0, lines - page)) : 0);
    const int32_t caret_room = 1;   // after the last character
    const int32_t farthest = scrollsSideways() ? std::max(0, text_.widest() + caret_room - format_.width()) : 0;
    const auto x = static_cast<int32_t>(std::clamp<ptrdiff_t>(wantedX, 0, farthest));
    if (first == firstLine_ && x == scrolledX_) return;
    const bool isDown = first != firstLine_, isSideways = x != scrolledX_;
    // Set before bars and caret are renewed, since both read them. The parent is told last, when
    // all of it agrees.
    firstLine_ = first;
    scrolledX_ = x;
    InvalidateRect(window_, nullptr, 0);
    updateBars();
    placeCaret();
    if (isDown) notifyParent(window_, EN_VSCROLL);
    if (isSideways) notifyParent(window_, EN_HSCROLL);
}

void Edit::scrollToCaret() {
    const auto line = static_cast<ptrdiff_t>(caretLine()), page = static_cast<ptrdiff_t>(visibleLines());
    const ptrdiff_t first = std::clamp<ptrdiff_t>(static_cast<ptrdiff_t>(firstLine_), line - page + 1, line);
    const int32_t x = pointOf(caretLine(), caret_).x - format_.left + scrolledX_;   // on the whole text
    // Sideways a part of the text comes into view at once, so that it does not move with each letter.
    int32_t scrolled = scrolledX_;
    // With a width of 200 and nothing scrolled, a caret at 250 scrolls to 100 and stands at three
    // quarters; back at 90 it scrolls to 40 and stands at a quarter.
    if (x < scrolled) scrolled = x - format_.width() / 4;
    if (x >= scrolled + format_.width()) scrolled = x - format_.width() * 3 / 4;
    scrollTo(first, scrolled);
    // scrollTo returns early when the view stays, but the caret may have moved within it.
    placeCaret();
}

// Changes one direction and passes the other on as it is. Requests beyond the text are cut by
// scrollTo, so the places are compared afterwards to tell whether the view really moved.
bool Edit::scrollByBar(int32_t bar, uintptr_t request) {
    const bool down = bar == SB_VERT;
    const auto at = down ? static_cast<ptrdiff_t>(firstLine_) : scrolledX_;
    const auto page = down ? static_cast<ptrdiff_t>(visibleLines()) : format_.width();
    const ptrdiff_t step = down ? 1 : averageWidth_;
    ptrdiff_t to = at;
    switch (lowHalf(static_cast<intptr_t>(request))) {
    case SB_LINEUP: to -= step; break;
    case SB_LINEDOWN: to += step; break;
    case SB_PAGEUP: to -= page; break;
    case SB_PAGEDOWN: to += page; break;
    case SB_TOP: to = 0; break;
    case SB_BOTTOM: to = INT32_MAX; break;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: to = requestedPosition(window_, bar, request); break;
    default: return false;
    }
    if (down)
        scrollTo(to, scrolledX_);
    else
        scrollTo(static_cast<ptrdiff_t>(firstLine_), to);
    return at != (down ? static_cast<ptrdiff_t>(firstLine_) : scrolledX_);
}

// Who comes to the end of the text and turns on doesn't mean what is around it.
bool Edit::turnWheel(int32_t delta) {
    constexpr uint32_t one_turn = 500;   // milliseconds
    const bool hasMore = delta > 0 ? firstLine_ > 0 : firstLine_ + visibleLines() < text_.lineCount();
    const auto now = static_cast<uint32_t>(GetMessageTime());
    // At the end of the text a turn is still taken, without effect, within 500 ms of the last one
    // taken; a later one is refused. Unsigned subtraction stays right when the message time starts
    // again from 0.
    if (!hasLines() || (!hasMore && now - wheelTurned_ > one_turn)) return false;
    wheelTurned_ = now;
    // Fine wheels send parts of a step: three turns of 40 add up to 120, which is one step and 3
    // lines up. What is left over is kept with its sign.
    wheelRest_ += delta;
    const int32_t steps = wheelRest_ / WHEEL_DELTA;
    wheelRest_ -= steps * WHEEL_DELTA;
    scrollTo(static_cast<ptrdiff_t>(firstLine_) - steps * wheel_lines, scrolledX_);
    return true;
}

void Edit::updateBars() {
    SCROLLINFO info{};
    info.mask = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL;
    if (is(WS_VSCROLL) && hasLines()) {
        // The maximum is the last line itself: with 100 lines and a page of 10 the bar ends at 99
        // - 10 + 1 = 90, as scrollTo does.
        info.maximum = static_cast<int32_t>(text_.lineCount()) - 1;
        info.page = static_cast<uint32_t>(visibleLines());
        info.position = static_cast<int32_t>(firstLine_);
        SetScrollInfo(window_, SB_VERT, &info, 1);
    }
    if (is(WS_HSCROLL) && hasLines()) {
        // Without the 1 taken off as for lines: it is the pixel that scrollTo leaves for the
        // caret.
        info.maximum = text_.widest();
        info.page = static_cast<uint32_t>(std::max(0, format_.width()));
        info.position = scrolledX_;
        SetScrollInfo(window_, SB_HORZ, &info, 1);
    }
}

// ---- caret and painting ---------------------------------------------------------------------------------------------------

void Edit::makeCaret() {
    // A new caret is hidden, so it is placed first and then shown.
    CreateCaret(window_, 1, lineHeight_);
    placeCaret();
    ShowCaret(window_);
}

void Edit::placeCaret() {
    if (!hasFocus_) return;
    const POINT point = pointOf(caretLine(), caret_);
    // Out of view the caret is put far outside instead of hidden, so no HideCaret has to be
    // matched by a ShowCaret. The right edge counts as inside, for a caret behind a full line.
    const bool isSeen =
        format_.top <= point.y && point.y < format_.bottom && format_.left <= point.x && point.x <= format_.right;
    constexpr int32_t far_away = -10000;
    SetCaretPos(isSeen ? point.x : far_away, isSeen ? point.y : far_away);
}

// The last line is repainted too, and SIZE_MAX means down to the bottom. Lines above the view are
// left out first, so that the subtractions below don't wrap around.
void Edit::repaintLines(size_t first, size_t last) {
    first = std::max(first, firstLine_);
    if (last < first) return;
    const auto top = static_cast<int64_t>(first - firstLine_) * lineHeight_ + format_.top;
    const auto bottom =
        static_cast<int64_t>(std::min(last - firstLine_, visibleLines() + 1) + 1) * lineHeight_ + format_.top;
    if (top >= format_.bottom) return;
    const RECT part{
        0, static_cast<int32_t>(top), INT16_MAX,
        last == SIZE_MAX ? format_.bottom : static_cast<int32_t>(std::min<int64_t>(bottom, format_.bottom))};
    InvalidateRect(window_, &part, 0);
}

void Edit::repaintBetween(size_t one, size_t other) {
    if (one != other) repaintLines(text_.lineOf(std::min(one, other)), text_.lineOf(std::max(one, other)));
}

void Edit::paint(HDC context, const RECT& part) {
    const int32_t saved = SaveDC(context);
    const bool isEnabled = IsWindowEnabled(window_);
    const uint32_t message = isEnabled && !is(ES_READONLY) ? WM_CTLCOLOREDIT : WM_CTLCOLORSTATIC;
    const HBRUSH brush = groundFromParent(window_, context, message);
    // Comes after the parent was asked, as it may have set a text colour of its own.
    if (!isEnabled) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    // Comes before the clip, so that the margins get their ground as well.
    fillGround(window_, context, part, brush);
    IntersectClipRect(context, format_.left, format_.top, format_.right, format_.bottom);
    SetBkMode(context, TRANSPARENT);
    const int32_t above = std::max(0, part.top - format_.top) / lineHeight_;
    int32_t top = format_.top + above * lineHeight_;
    for (size_t line = firstLine_ + static_cast<size_t>(above); line < text_.lineCount(); ++line, top += lineHeight_) {
        if (top >= std::min(part.bottom, format_.bottom)) break;
        paintLine(context, line, top);
    }
    RestoreDC(context, saved);
}

// Each letter by itself, on the grounds of all: a selection may lie in several parts.
void Edit::paintLetters(HDC context, const std::vector<EditText::Seen>& letters, int32_t left, int32_t top) {
    const bool showsSelection = hasFocus_ || is(ES_NOHIDESEL);
    const COLORREF plain = GetTextColor(context);
    const auto isSelected = [&](const EditText::Seen& letter) {
        // One letter can stand for several characters; it is shown as selected as soon as a part
        // of it is.
        return showsSelection && from() < letter.end && letter.position < to();
    };
    for (const auto& letter : letters)
        if (isSelected(letter))
            fillInSystemColor(context, {left + letter.left, top, left + letter.right, top + lineHeight_},
                              COLOR_HIGHLIGHT);
    for (const auto& letter : letters) {
        if (letter.code == '\t' || left + letter.right < format_.left || left + letter.left > format_.right) continue;
        char bytes[4];
        const auto size = static_cast<int32_t>(putCharacter(bytes, letter.code) - bytes);
        SetTextColor(context, isSelected(letter) ? GetSysColor(COLOR_HIGHLIGHTTEXT) : plain);
        TextOutA(context, left + letter.left, top, bytes, size);
    }
    SetTextColor(context, plain);
}

// In pieces that have one colour and no tab. What lies beside the format rectangle is only measured.
void Edit::paintLine(HDC context, size_t line, int32_t top) {
    const bool showsSelection = hasFocus_ || is(ES_NOHIDESEL);
    // When the selection isn't shown both are 0, so that no comparison below finds anything
    // selected.
    const size_t end = text_.lineEnd(line), from = showsSelection ? this->from() : 0,
                 to = showsSelection ? this->to() : 0;
    const COLORREF plain = GetTextColor(context);
    const std::string_view all = text_.text();
    std::string hidden;
    int32_t x = lineX(line), relative = 0;
    const auto letters = text_.lettersSeen(line);
    if (!letters.empty()) {
        paintLetters(context, letters, x, top);
        // The loop is skipped for such a line; x goes behind the letters for the blank of a
        // selected line end.
        x += letters.back().right;
    }
    for (size_t i = letters.empty() ? text_.lineStart(line) : end; i < end && x < format_.right;) {
        const bool isSelected = from <= i && i < to;
        // A line from 0 to 10 with 3 to 6 selected is painted in the pieces 0 to 3, 3 to 6 and 6
        // to 10.
        const size_t pieceEnd = std::min(end, isSelected ? to : i < from ? from : end);
        const size_t start = i;
        const int32_t left = x;
        size_t shown = i;   // the first character that is seen
        int32_t shownX = x;
        while (i < pieceEnd && x < format_.right) {
            const bool isTab = all[i] == '\t' && hasLines();
            // A tab is a piece by itself: the piece before it ends here, and its own ends right
            // after it below.
            if (isTab && i > start) break;
            for (const size_t next = text_.next(i); i < next; i += characterAt(all.data() + i).size) {   // \r\n are two
                // Tab stops count from the line's beginning, so the width is asked with relative
                // and not with x, which is a place in the window.
                const int32_t width = text_.widthAt(i, relative);
                x += width;
                relative += width;
            }
            // Characters that end left of the rectangle are passed over, so that drawing begins
            // with the first one that reaches into it.
            if (x <= format_.left) {
                shown = i;
                shownX = x;
            }
            if (isTab) break;
        }
        if (isSelected) fillInSystemColor(context, {left, top, x, top + lineHeight_}, COLOR_HIGHLIGHT);
        if (all[start] == '\t' && hasLines()) continue;
        std::string_view piece = all.substr(shown, i - shown);
        if (text_.rules().hiddenBy) {
            char sign[4];
            const std::string_view one(sign, putCharacter(sign, text_.rules().hiddenBy));
            hidden.clear();
            for (size_t each = shown; each < i; each = text_.next(each)) hidden += one;
            piece = hidden;
        }
        SetTextColor(context, isSelected ? GetSysColor(COLOR_HIGHLIGHTTEXT) : plain);
        TextOutA(context, shownX, top, piece.data(), static_cast<int32_t>(piece.size()));
    }
    // A selected line end is shown as a blank.
    if (from <= end && end < to && !text_.isWrapped(line) && x < format_.right)
        fillInSystemColor(context, {x, top, x + averageWidth_, top + lineHeight_}, COLOR_HIGHLIGHT);
    // The next line takes its plain colour from the context.
    SetTextColor(context, plain);
}

}   // namespace platform::controls
