// The "msctls_trackbar32" control: a thumb that a person moves along a channel, with ticks beside it.
//
// `Bar` has the numbers; where things are is worked out from them and the size whenever it is asked for. An upright bar has
// its minimum above. The filled part of the channel is the selection, or, without one, the way from the minimum to the thumb.

#include <algorithm>
#include <utility>
#include <vector>

#include "toolkit/bars.h"
#include "toolkit/controls/recorded.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/windows/classes.h"

namespace platform::controls {

namespace {

// Lets a person pick a number from a range by mouse or keys and tells the parent about each move.
// `answer` takes the window's messages and hands the bar's own to `answerBar`; both change the
// position through `moveTo`, which clamps and redraws. A press starts either a drag or repeated
// paging, and losing the mouse capture, by letting go or otherwise, ends both in `release`.
// `placeOf` and `positionAt` convert between positions and pixels, and painting, hit tests and
// ticks all build on them.
constexpr int32_t end_room = 8;   // from the edge to the thumb's middle
// The width is odd so that the thumb has a middle pixel, with four on either side.
constexpr int32_t thumb_width = 9, usual_thumb_length = 17, channel_height = 3;
// The room for ticks is 2 + 3 + 2 = 7: the gap, the tick and two pixels to the edge.
constexpr int32_t tick_gap = 2, tick_length = 3, tick_room = tick_gap + tick_length + 2;
// A press shorter than the first pause pages once; after that the pages follow quickly.
constexpr uint32_t repeat_timer = 1, first_repeat = 300, next_repeats = 50;   // milliseconds

// Made by `Recorded` on WM_NCCREATE, which needs the friendship to reach the private constructor
// and `answer`. Each `tell` runs the parent's code, which may end the window; the base keeps the
// record until the outermost answer is done, so members can still be used after a `tell`.
class Bar : public Recorded<Bar> {
    friend Recorded;
    Bar(HWND window, const CREATESTRUCTA&) : window_(window) {}

    bool is(uint32_t style) const { return styleOf(window_) & style; }
    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerBar(uint32_t message, uintptr_t word, intptr_t value);

    bool moveTo(int64_t position);   // true when it has changed
    void setRange(int32_t minimum, int32_t maximum);
    void tell(int32_t request, int32_t position = 0) const;
    // A `page_` of 0 means that none was set: the page is then a fifth of the range, 20 for 0 to
    // 100, and at least 1 for short ranges such as 0 to 3.
    int32_t pageSize() const { return page_ ? page_ : static_cast<int32_t>(std::max<int64_t>(1, range() / 5)); }
    // In 64 bits, as the distance between two 32-bit limits may not fit in 32.
    int64_t range() const { return int64_t{maximum_} - minimum_; }

    void pressKey(uintptr_t key);
    void press(POINT point);
    void drag(POINT point);
    void page();                   // towards the mouse
    void pageOn(uint32_t pause);   // and again after that, while the button is down
    void release();

    int32_t length() const;                    // of the client area, along the bar
    int32_t placeOf(int64_t position) const;   // along the bar
    int32_t positionAt(int32_t place) const;
    RECT part(int32_t from, int32_t to, int32_t top, int32_t bottom) const;   // along and across
    int32_t thumbTop() const;
    int32_t thumbLength() const;
    RECT thumb() const;
    RECT channel() const;
    std::vector<int32_t> ticks() const;   // their positions
    void paint(HDC context) const;

    const HWND window_;
    // `minimum_` never exceeds `maximum_`; `setRange` sees to it, and the clamps elsewhere depend
    // on it.
    int32_t minimum_ = 0, maximum_ = 100, position_ = 0;
    int32_t line_ = 1, page_ = 0, frequency_ = 1, thumbLength_ = 0;
    int32_t selectedFrom_ = 0, selectedTo_ = 0;
    // In the order they were added, and used only without TBS_AUTOTICKS.
    std::vector<int32_t> ownTicks_;
    bool hasFocus_ = false, isUnderPointer_ = false, isDragged_ = false;
    int32_t grip_ = 0;           // where in the thumb the mouse went down
    int32_t pagesTowards_ = 0;   // while the mouse is down beside the thumb: -1 or 1
    POINT pointer_;
};

intptr_t Bar::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_PAINT: {
        const Painting context(window_, static_cast<HDC>(word), 0);
        paint(context);
        return 0;
    }
    case WM_ERASEBKGND: return 1;
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_ENABLE:
    case WM_STYLECHANGED: redraw(window_); return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        hasFocus_ = message == WM_SETFOCUS;
        redraw(window_);
        return 0;
    case WM_KEYDOWN: pressKey(word); return DefWindowProcA(window_, message, word, value);
    case WM_KEYUP:
        // The codes from VK_PRIOR to VK_DOWN are consecutive and are just the paging, end, home
        // and arrow keys that `pressKey` handles.
        if (word >= VK_PRIOR && word <= VK_DOWN) tell(SB_ENDSCROLL);
        return DefWindowProcA(window_, message, word, value);
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: press(pointOf(value)); return 0;
    case WM_MOUSEMOVE: drag(pointOf(value)); return 0;
    case WM_MOUSELEAVE:
        if (std::exchange(isUnderPointer_, false)) redraw(window_);
        return 0;
    // Setting the timer again under the same number replaces the long first pause with the short
    // one.
    case WM_TIMER: pageOn(next_repeats); return 0;
    case WM_LBUTTONUP:
        // Letting go of the capture brings WM_CAPTURECHANGED, and the press is finished there, so
        // that it also ends properly when another window takes the mouse.
        if (GetCapture() == window_) ReleaseCapture();
        return 0;
    case WM_CAPTURECHANGED: release(); return 0;
    default:
        return message >= TBM_GETPOS && message <= TBM_GETTHUMBLENGTH ? answerBar(message, word, value)
                                                                      : DefWindowProcA(window_, message, word, value);
    }
}

intptr_t Bar::answerBar(uint32_t message, uintptr_t word, intptr_t value) {
    const auto number = static_cast<int32_t>(value), index = static_cast<int32_t>(word);
    // The halves are signed here: 0xFFF6 is -10.
    const int32_t low = static_cast<int16_t>(lowHalf(value)), high = static_cast<int16_t>(highHalf(value));
    switch (message) {
    case TBM_GETPOS: return position_;
    case TBM_GETRANGEMIN: return minimum_;
    case TBM_GETRANGEMAX: return maximum_;
    case TBM_GETSELSTART: return selectedFrom_;
    case TBM_GETSELEND: return selectedTo_;
    case TBM_GETPAGESIZE: return pageSize();
    case TBM_GETLINESIZE: return line_;
    case TBM_GETTHUMBLENGTH: return thumbLength();
    case TBM_GETTHUMBRECT: *reinterpret_cast<RECT*>(value) = thumb(); return 0;
    case TBM_GETCHANNELRECT: *reinterpret_cast<RECT*>(value) = channel(); return 0;
    case TBM_GETNUMTICS: return static_cast<intptr_t>(ticks().size());
    case TBM_GETTIC:
    case TBM_GETTICPOS: {
        const std::vector<int32_t> all = ticks();
        // Index 0 is the minimum, since `ticks` puts it first; an index outside the list gets -1.
        if (index < 0 || static_cast<size_t>(index) >= all.size()) return -1;
        return message == TBM_GETTIC ? all[word] : placeOf(all[word]);
    }
    // A negative size becomes 0, which for the page brings back the fifth of the range. The answer
    // is the stored old value, so 0 if none was set.
    case TBM_SETPAGESIZE: return std::exchange(page_, std::max(0, number));
    case TBM_SETLINESIZE: return std::exchange(line_, std::max(0, number));
    // A position set by the program is not told to the parent, and `moveTo` has already redrawn if
    // it changed.
    case TBM_SETPOS: moveTo(number); return 0;
    case TBM_SETRANGE: setRange(low, high); break;
    // A limit that passes the other pushes it along: a minimum of 150 over a maximum of 100 gives
    // 150 to 150. The next case does the same downwards.
    case TBM_SETRANGEMIN: setRange(number, std::max(number, maximum_)); break;
    case TBM_SETRANGEMAX: setRange(std::min(number, minimum_), number); break;
    case TBM_SETSEL:
    case TBM_SETSELSTART:
    case TBM_SETSELEND:
    case TBM_CLEARSEL:
        // Both ends at the minimum make an empty selection, which `paint` treats as none.
        if (message == TBM_CLEARSEL) selectedFrom_ = selectedTo_ = minimum_;
        if (message == TBM_SETSEL || message == TBM_SETSELSTART) selectedFrom_ = message == TBM_SETSEL ? low : number;
        if (message == TBM_SETSEL || message == TBM_SETSELEND) selectedTo_ = message == TBM_SETSEL ? high : number;
        selectedFrom_ = std::clamp(selectedFrom_, minimum_, maximum_);
        selectedTo_ = std::clamp(selectedTo_, minimum_, maximum_);
        break;
    // At least 1, because `ticks` divides by it.
    case TBM_SETTICFREQ: frequency_ = std::max(1, index); break;
    case TBM_SETTIC:
        // The ends are refused as well as what lies outside, since `ticks` adds both ends itself.
        if (number <= minimum_ || number >= maximum_) return 0;
        ownTicks_.push_back(number);
        redraw(window_);
        return 1;
    case TBM_CLEARTICS: ownTicks_.clear(); break;
    case TBM_SETTHUMBLENGTH: thumbLength_ = std::max(0, index); break;
    default: return 0;
    }
    redraw(window_);
    return 0;
}

bool Bar::moveTo(int64_t position) {
    // Callers add steps in 64 bits, so a sum past the 32-bit limits is clamped and does not wrap.
    const auto next = static_cast<int32_t>(std::clamp<int64_t>(position, minimum_, maximum_));
    if (std::exchange(position_, next) == next) return false;
    redraw(window_);
    return true;
}

void Bar::setRange(int32_t minimum, int32_t maximum) {
    minimum_ = minimum;
    maximum_ = std::max(minimum, maximum);
    // Brings the position within the new limits. It redraws only if the position moves, so
    // `answerBar` redraws after a new range in any case.
    moveTo(position_);
}

// The parent reads the position when it hears of a step, so it has changed before.
void Bar::tell(int32_t request, int32_t position) const {
    // The position shares one 32-bit word with the request, so a parent with a wide range has to
    // ask for it with TBM_GETPOS.
    SendMessageA(GetParent(window_), is(TBS_VERT) ? WM_VSCROLL : WM_HSCROLL, halves(request, position),
                 static_cast<intptr_t>(window_));
}

// ---- keys and mouse ----------------------------------------------------------------------------------------------------

void Bar::pressKey(uintptr_t key) {
    // The parent is told even if the position was already at its end and did not move.
    const auto move = [&](int64_t position, int32_t request) {
        moveTo(position);
        tell(request);
    };
    switch (key) {
    case VK_LEFT:
    case VK_UP: return move(int64_t{position_} - line_, SB_LINEUP);
    case VK_RIGHT:
    case VK_DOWN: return move(int64_t{position_} + line_, SB_LINEDOWN);
    case VK_PRIOR: return move(int64_t{position_} - pageSize(), SB_PAGEUP);
    case VK_NEXT: return move(int64_t{position_} + pageSize(), SB_PAGEDOWN);
    case VK_HOME: return move(minimum_, SB_TOP);
    case VK_END: return move(maximum_, SB_BOTTOM);
    default: break;
    }
}

void Bar::press(POINT point) {
    if (!takeFocus(window_)) return;
    // With the capture, moves and the release reach the bar even when the mouse is outside it.
    SetCapture(window_);
    // Has to be set before `pageOn` below, as `page` reads it to find its target.
    pointer_ = point;
    const RECT grabbed = thumb();
    const int32_t place = is(TBS_VERT) ? point.y : point.x, middle = placeOf(position_);
    if (!is(TBS_NOTHUMB) && grabbed.contains(point)) {
        isDragged_ = true;
        // Pressed at 53 with the middle at 50, the grip is 3. `drag` takes it off again, so the
        // thumb does not jump to put its middle under the mouse.
        grip_ = place - middle;
        redraw(window_);
        return;
    }
    pagesTowards_ = place < middle ? -1 : 1;
    pageOn(first_repeat);
}

void Bar::pageOn(uint32_t pause) {
    page();
    if (pagesTowards_) SetTimer(window_, repeat_timer, pause, nullptr);   // else a script has taken the mouse away
}

void Bar::page() {
    const int32_t place = is(TBS_VERT) ? pointer_.y : pointer_.x;
    const int32_t target = positionAt(place);
    // Stops once the thumb has reached or passed the mouse: from 50 towards 75 in pages of 20 it
    // goes to 70, then 90, and rests. The timer keeps running, so paging goes on if the mouse
    // moves farther the same way, but it never turns back.
    if (pagesTowards_ < 0 ? target >= position_ : target <= position_) return;
    moveTo(int64_t{position_} + pagesTowards_ * pageSize());
    tell(pagesTowards_ < 0 ? SB_PAGEUP : SB_PAGEDOWN);
}

void Bar::drag(POINT point) {
    pointer_ = point;
    tellWhenLeft(window_);
    const bool isOver = thumb().contains(point);
    if (std::exchange(isUnderPointer_, isOver) != isOver) redraw(window_);
    // The parent hears only of moves that change the position, not of every pixel.
    if (isDragged_ && moveTo(positionAt((is(TBS_VERT) ? point.y : point.x) - grip_))) tell(SB_THUMBTRACK, position_);
}

void Bar::release() {
    // Both flags are cleared before the parent is told, so a second call that comes meanwhile
    // finds nothing to do and the end is told once.
    const bool wasDragged = std::exchange(isDragged_, false), paged = std::exchange(pagesTowards_, 0) != 0;
    if (!wasDragged && !paged) return;
    KillTimer(window_, repeat_timer);
    redraw(window_);
    if (wasDragged) tell(SB_THUMBPOSITION, position_);
    tell(SB_ENDSCROLL);
}

// ---- where everything is --------------------------------------------------------------------------------------------------

int32_t Bar::length() const {
    const RECT client = platform::clientArea(window_);
    return is(TBS_VERT) ? client.height() : client.width();
}

int32_t Bar::placeOf(int64_t position) const {
    // The last pixel's index is one less than the length, hence the 1: a length of 117 leaves a
    // way of 100, and position 25 of 0 to 100 lies at 33. A window too small for both end rooms
    // has a way of 0, which puts everything at the first end.
    const int64_t way = std::max(0, length() - 2 * end_room - 1);
    return end_room + static_cast<int32_t>(range() ? way * (position - minimum_) / range() : 0);
}

int32_t Bar::positionAt(int32_t place) const {
    const int64_t way = std::max(1, length() - 2 * end_room - 1), at = std::clamp<int64_t>(place - end_room, 0, way);
    // Half the way is added to round to the nearest position: 26 pixels along a way of 100, in a
    // range of 0 to 10, give 3 and not 2. The way is at least 1 here because it is the divisor.
    return static_cast<int32_t>(minimum_ + (at * range() + way / 2) / way);
}

// The rest of the layout is reckoned as for a lying bar; this swaps the axes for an upright one,
// where top means left.
RECT Bar::part(int32_t from, int32_t to, int32_t top, int32_t bottom) const {
    return is(TBS_VERT) ? RECT{top, from, bottom, to} : RECT{from, top, to, bottom};
}

int32_t Bar::thumbTop() const {   // below it are the ticks, unless they are above
    // `is` holds if any of the given bits is set, so either style puts ticks on this side.
    return !is(TBS_NOTICKS) && is(TBS_TOP | TBS_BOTH) ? tick_room : 2;
}

int32_t Bar::thumbLength() const {
    // A fixed length is taken as it is, even if the window is too small for it.
    if (thumbLength_ && is(TBS_FIXEDLENGTH)) return thumbLength_;
    const RECT client = platform::clientArea(window_);
    // The far side gets room for ticks only if it has them: a lying bar 20 high with ticks below
    // leaves 20 - 2 - 7 = 11 for the thumb.
    const int32_t across = is(TBS_VERT) ? client.width() : client.height(),
                  below = is(TBS_NOTICKS) || (is(TBS_TOP) && !is(TBS_BOTH)) ? 2 : tick_room;
    return std::clamp(across - thumbTop() - below, 5, thumbLength_ ? thumbLength_ : usual_thumb_length);
}

RECT Bar::thumb() const {
    const int32_t from = placeOf(position_) - thumb_width / 2;
    return part(from, from + thumb_width, thumbTop(), thumbTop() + thumbLength());
}

RECT Bar::channel() const {
    // Centered across the thumb: with a length of 17, it begins (17 - 3) / 2 = 7 below the thumb's
    // top.
    const int32_t top = thumbTop() + (thumbLength() - channel_height) / 2;
    // For a length of 117 it runs from 6 to 110, a little past the outermost thumb middles at 8
    // and 108.
    return part(end_room - 2, length() - end_room + 1, top, top + channel_height);
}

std::vector<int32_t> Bar::ticks() const {
    std::vector<int32_t> all{minimum_};
    if (is(TBS_AUTOTICKS)) {
        // So many that one can still tell them apart.
        const int64_t way = std::max(1, length() - 2 * end_room - 1),
                      closest = std::max<int64_t>(1, (3 * range() + way - 1) / way),
                      step = (closest + frequency_ - 1) / frequency_ * frequency_;
        // Ends early enough that the last of these does not crowd the tick at the maximum. The
        // 64-bit counter cannot wrap near the largest limits.
        for (int64_t each = minimum_ + step; each <= maximum_ - closest; each += step)
            all.push_back(static_cast<int32_t>(each));
    } else {
        all.insert(all.end(), ownTicks_.begin(), ownTicks_.end());
    }
    // A range of a single position has one tick, not two at the same place.
    if (maximum_ > minimum_) all.push_back(maximum_);
    return all;
}

void Bar::paint(HDC context) const {
    RECT client = platform::clientArea(window_);
    const auto fill = [&](const RECT& box, int32_t color) { fillInSystemColor(context, box, color); };
    HBRUSH ground = colorsFromParent(window_, context, WM_CTLCOLORSTATIC);
    // Used if the parent names no brush.
    if (!ground) ground = GetSysColorBrush(COLOR_BTNFACE);
    fillGround(window_, context, client, ground);

    const bool isEnabled = IsWindowEnabled(window_),
               hasSelection = is(TBS_ENABLESELRANGE) && selectedTo_ > selectedFrom_;
    const RECT whole = channel();
    fill(whole, isEnabled ? COLOR_BTNSHADOW : COLOR_3DLIGHT);
    RECT filled = whole;
    // Without a selection the fill starts at the channel's own edge, not at the middle of the
    // thumb's first place. Only the ends along the bar are replaced below; across, it keeps the
    // channel's.
    const int32_t from = hasSelection ? placeOf(selectedFrom_) : end_room - 2,
                  to = placeOf(hasSelection ? selectedTo_ : position_);
    (is(TBS_VERT) ? filled.top : filled.left) = from;
    (is(TBS_VERT) ? filled.bottom : filled.right) = to;
    if (isEnabled) fill(filled, COLOR_HIGHLIGHT);

    const int32_t top = thumbTop(), bottom = top + thumbLength();
    if (!is(TBS_NOTICKS))
        for (const int32_t tick : ticks()) {
            const int32_t at = placeOf(tick);
            if (is(TBS_TOP | TBS_BOTH))
                fill(part(at, at + 1, top - tick_gap - tick_length, top - tick_gap), COLOR_BTNSHADOW);
            if (!is(TBS_TOP) || is(TBS_BOTH))
                fill(part(at, at + 1, bottom + tick_gap, bottom + tick_gap + tick_length), COLOR_BTNSHADOW);
        }
    const bool isDark = isDragged_ || isUnderPointer_;
    // Drawn after channel and ticks so that the thumb lies on top of them.
    if (!is(TBS_NOTHUMB)) fill(thumb(), !isEnabled ? COLOR_BTNSHADOW : isDark ? dark_shade : COLOR_HIGHLIGHT);
    // DrawFocusRect inverts what is there, so it comes last, over a finished picture.
    if (hasFocus_) DrawFocusRect(context, &client);
}

const windows::SystemClasses track_bar_class([] {
    registerControl("msctls_trackbar32", Bar::procedure, Bar::extra_bytes);
});

}   // namespace

}   // namespace platform::controls
