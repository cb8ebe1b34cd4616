// Drawing scroll bars, and scrolling with the mouse.
//
// While the button is down the window has the mouse. An arrow or the track repeats as long as the pointer is over it; the
// thumb follows the pointer, and the window hears each new position.

#include "toolkit/controls.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/input.h"
#include "toolkit/windows/mouse_loop.h"
#include "toolkit/windows/scroll_bars.h"
#include "toolkit/windows/window_contexts.h"

namespace platform::windows {

namespace {

constexpr int32_t shortest_thumb = 12;
constexpr uint32_t repeat_timer = 0xFFFFFF5C, first_repeat = 300, next_repeats = 50;   // milliseconds

struct Place {   // of a bar in its window
    RECT box;
    bool vertical;
    ScrollBar state;
    POINT corner;   // the window's, on the screen

    int32_t length() const { return vertical ? box.height() : box.width(); }
};

// A snapshot: the lock is gone when it returns, so repeat and drag take a new one each time. For a
// handle without a window the length is 0, and no part can be hit.
Place placeOf(HWND handle, int32_t bar) {
    const Frame frame = frameOf(handle);
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window) return {};
    const RECT screen = placeOnScreen(*window);
    const bool vertical = bar == SB_VERT || (bar == SB_CTL && window->style & SBS_VERT);
    const RECT& box = bar == SB_CTL ? frame.client : vertical ? frame.vertical : frame.horizontal;
    const ScrollBar state = window->paint ? window->paint->bars[static_cast<size_t>(bar)] : ScrollBar{};
    return {box, vertical, state, {screen.left, screen.top}};
}

// Writes what the mouse is doing into the window's own state, where partsOf, drawScrollBar and
// GetScrollInfo read it. The position that the program has set isn't touched.
void setState(HWND handle, int32_t bar, BarPart pressed, int32_t trackPosition) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window || !window->paint) return;
    ScrollBar& state = window->paint->bars[static_cast<size_t>(bar)];
    state.pressed = static_cast<uint8_t>(pressed);
    state.trackPosition = trackPosition;
}

int32_t along(const Place& place, POINT screen) {   // how far along the bar a point is
    return place.vertical ? screen.y - place.corner.y - place.box.top : screen.x - place.corner.x - place.box.left;
}

bool isOver(const Place& place, POINT screen) {
    return place.box.contains({screen.x - place.corner.x, screen.y - place.corner.y});
}

class Tracking {
public:
    Tracking(HWND window, int32_t bar, POINT point) : window_(window), bar_(bar), pointer_(point) {
        const Place place = placeOf(window, bar);
        const BarParts parts = partsOf(place.state, place.length());
        part_ = parts.at(along(place, point));
        vertical_ = place.vertical;
        position_ = place.state.position;
        // If the thumb begins at 66 and the mouse went down at 71, the grip is 5. drag takes it
        // off again, so the thumb doesn't jump to the pointer.
        grip_ = along(place, point) - parts.thumb;
    }

    void run() {
        if (part_ == BarPart::none) return;
        setState(window_, bar_, part_, position_);
        paintScrollBar(window_, bar_);
        SetCapture(window_);
        if (part_ != BarPart::thumb) {
            // The first step comes at once, the second after 300 ms and further ones 50 ms apart.
            scroll();
            // A box that a script has shown got the release, or the script has yielded.
            if (GetCapture() != window_ || GetKeyState(VK_LBUTTON) >= 0) return finish();
            SetTimer(window_, repeat_timer, first_repeat, nullptr);
        }
        withMouse(window_, [&](const MSG& message, POINT pointer) {
            pointer_ = pointer;
            if (message.message == WM_TIMER && message.word == repeat_timer) repeat();
            if (message.message == WM_MOUSEMOVE && part_ == BarPart::thumb) drag();
            return message.message != WM_LBUTTONUP;
        });
        finish();
    }

private:
    void repeat() {
        // Taken anew, as the last step may have moved the thumb: once it has come under the
        // pointer, the part there is no longer the track, and paging stops.
        const Place place = placeOf(window_, bar_);
        const BarParts parts = partsOf(place.state, place.length());
        if (isOver(place, pointer_) && parts.at(along(place, pointer_)) == part_) scroll();
        // Set again even when nothing was scrolled, so that scrolling goes on when the pointer
        // comes back. The same id replaces the slower first timer.
        SetTimer(window_, repeat_timer, next_repeats, nullptr);
    }

    void drag() {
        const Place place = placeOf(window_, bar_);
        const BarParts parts = partsOf(place.state, place.length());
        const int32_t free = parts.length - 2 * parts.arrow - (parts.thumbEnd - parts.thumb);
        // Keeps out a division by zero and a clamp whose upper end lies below its lower one.
        if (free <= 0) return;
        const int64_t range = int64_t{lastPosition(place.state)} - place.state.minimum;
        const int32_t at = std::clamp(along(place, pointer_) - grip_ - parts.arrow, 0, free);
        // Rounded to the nearest position. For a length of 200, arrows of 16, a thumb of 42 and
        // positions 0 to 75, `free` is 126; with the pointer at 100 and a grip of 5, `at` is 79
        // and the position (79 * 75 + 63) / 126 = 47.
        const auto position = static_cast<int32_t>(place.state.minimum + (at * range + free / 2) / free);
        if (position == position_) return;
        position_ = position;
        // While the thumb is pressed it is drawn at this position, so it follows the pointer even
        // if the window ignores the message.
        setState(window_, bar_, part_, position);
        paintScrollBar(window_, bar_);
        send(SB_THUMBTRACK, position);
    }

    void scroll() {
        // Indexed by BarPart in its order. There is no entry for the thumb, so scroll must not be
        // called for it.
        constexpr uint16_t codes[] = {SB_ENDSCROLL, SB_LINEUP, SB_LINEDOWN, SB_PAGEUP, SB_PAGEDOWN};
        send(codes[static_cast<size_t>(part_)], 0);
    }

    // A control tells its parent and names itself in the last parameter; a frame's bar tells its
    // own window, with 0 there. The receiver runs inside this call and may change the bar or
    // destroy the window.
    void send(uint16_t code, int32_t position) {
        const uint32_t message = vertical_ ? WM_VSCROLL : WM_HSCROLL;
        const bool control = bar_ == SB_CTL;
        SendMessageA(control ? GetParent(window_) : window_, message, halves(code, position), control ? window_ : 0);
    }

    void finish() {
        KillTimer(window_, repeat_timer);
        if (GetCapture() == window_) ReleaseCapture();
        if (!IsWindow(window_)) return;
        // Ends the pressed state before the last messages; the painting at the end then shows the
        // position that their handlers have set.
        setState(window_, bar_, BarPart::none, 0);
        if (part_ == BarPart::thumb) send(SB_THUMBPOSITION, position_);
        send(SB_ENDSCROLL, 0);
        paintScrollBar(window_, bar_);
    }

    const HWND window_;
    const int32_t bar_;
    POINT pointer_;
    BarPart part_;
    bool vertical_;
    int32_t position_, grip_;   // of the thumb: where it is, and where in it the mouse went down
};

}   // namespace

// Each part includes its beginning but not its end. With a length of 200, arrows of 16 and a thumb
// from 66 to 108, 15 is the first arrow, 65 the track before the thumb, 66 and 107 the thumb, 108
// the track after it and 184 the last arrow.
BarPart BarParts::at(int32_t position) const {
    if (position < 0 || position >= length) return BarPart::none;
    if (position < arrow) return BarPart::back;
    if (position >= length - arrow) return BarPart::forward;
    if (thumb == thumbEnd) return BarPart::none;
    return position < thumb ? BarPart::pageBack : position < thumbEnd ? BarPart::thumb : BarPart::pageForward;
}

BarParts partsOf(const ScrollBar& bar, int32_t length) {
    BarParts parts{.length = length, .arrow = std::min(GetSystemMetrics(SM_CYVSCROLL), length / 2)};
    const int64_t track = length - 2 * parts.arrow, range = int64_t{lastPosition(bar)} - bar.minimum;
    // Returning here leaves thumb and thumbEnd equal, which `at` and drawScrollBar take as no
    // thumb.
    if (track < shortest_thumb || range <= 0 || bar.disabledArrows == ESB_DISABLE_BOTH) return parts;
    const int64_t whole = int64_t{bar.maximum} - bar.minimum + 1;
    // For 0 to 99 with a page of 25 and a track of 168, the thumb is 168 * 25 / 100 = 42 long.
    // With arrows of 16, position 30 of 75 puts it at 16 + 126 * 30 / 75 = 66. The products are 64
    // bits wide, as large ranges would overflow 32.
    const int64_t size = std::max<int64_t>(shortest_thumb, bar.page ? track * bar.page / whole : parts.arrow);
    const int32_t position = bar.pressed == static_cast<uint8_t>(BarPart::thumb) ? bar.trackPosition : bar.position;
    parts.thumb = static_cast<int32_t>(parts.arrow + (track - size) * (int64_t{position} - bar.minimum) / range);
    parts.thumbEnd = static_cast<int32_t>(parts.thumb + size);
    return parts;
}

void drawScrollBar(HDC context, const RECT& box, bool vertical, const ScrollBar& bar) {
    const int32_t length = vertical ? box.height() : box.width();
    const BarParts parts = partsOf(bar, length);
    const auto pressed = static_cast<BarPart>(bar.pressed);
    const auto part = [&](int32_t from, int32_t to) {
        return vertical ? RECT{box.left, box.top + from, box.right, box.top + to}
                        : RECT{box.left + from, box.top, box.left + to, box.bottom};
    };
    const auto arrow = [&](const RECT& place, uint32_t sign, bool isPressed, bool disabled) {
        DrawFrameControl(context, &place, DFC_SCROLL,
                         sign | (isPressed ? DFCS_PUSHED : 0) | (disabled ? DFCS_INACTIVE : 0));
    };
    // Nothing to scroll: both arrows are drawn inactive, whatever disabledArrows says.
    const bool still = lastPosition(bar) <= bar.minimum;
    arrow(part(0, parts.arrow), vertical ? DFCS_SCROLLUP : DFCS_SCROLLLEFT, pressed == BarPart::back,
          still || bar.disabledArrows & 1);
    arrow(part(length - parts.arrow, length), vertical ? DFCS_SCROLLDOWN : DFCS_SCROLLRIGHT,
          pressed == BarPart::forward, still || bar.disabledArrows & 2);
    const RECT track = part(parts.arrow, length - parts.arrow);
    FillRect(context, &track, GetSysColorBrush(COLOR_SCROLLBAR));
    if (parts.thumb == parts.thumbEnd) return;
    RECT thumb = part(parts.thumb, parts.thumbEnd);
    // Three pixels narrower on each side, across the bar only: along it the drawn thumb must match
    // the part that the mouse hits.
    thumb = vertical ? thumb.grownBy(-3, 0) : thumb.grownBy(0, -3);
    const bool isDark = pressed == BarPart::thumb || bar.thumbIsUnderPointer;
    FillRect(context, &thumb, GetSysColorBrush(isDark ? COLOR_WINDOWFRAME : COLOR_BTNSHADOW));
}

void paintScrollBar(HWND window, int32_t bar) {
    const Place place = placeOf(window, bar);
    if (place.box.isEmpty() || !IsWindowVisible(window)) return;
    if (const HDC context = openWindowContext(window, {.frame = true})) {
        drawScrollBar(context, place.box, place.vertical, place.state);
        closeWindowContext(context);
    }
}

void trackScrollBar(HWND window, int32_t bar, POINT point) {
    Tracking(window, bar, point).run();
}

namespace {

void setThumbUnderPointer(HWND handle, int32_t bar, bool isUnder) {
    {
        Locked guard(tables_lock);
        Window* window = find(handle);
        if (!window || !window->paint) return;
        // Many moves stay over the same part; only a change of this flag is painted, after the
        // lock is released.
        if (std::exchange(window->paint->bars[static_cast<size_t>(bar)].thumbIsUnderPointer, isUnder) == isUnder)
            return;
    }
    paintScrollBar(handle, bar);
}

}   // namespace

void pointAtScrollBar(HWND window, int32_t bar, POINT point) {
    const Place place = placeOf(window, bar);
    setThumbUnderPointer(window, bar, partsOf(place.state, place.length()).at(along(place, point)) == BarPart::thumb);
    tellWhenLeft(window, bar == SB_CTL ? HTCLIENT : bar == SB_VERT ? HTVSCROLL : HTHSCROLL);
}

void leaveScrollBar(HWND window, int32_t bar) {
    setThumbUnderPointer(window, bar, false);
}

}   // namespace platform::windows
