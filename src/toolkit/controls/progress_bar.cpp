// The "msctls_progress32" control: a bar that fills as a task goes on, from the left or from below.

#include <algorithm>
#include <utility>

#include "toolkit/bars.h"
#include "toolkit/controls/control.h"
#include "toolkit/look.h"
#include "toolkit/windows/classes.h"

using namespace platform;
using namespace platform::controls;

namespace {

// Draws the done share of a range, with limits, position and step kept in the window's extra
// words. Messages arrive in `progressProcedure`; a new place, a step or a new range ends in
// `moveTo`, the one writer of the position, which holds it within the limits. Painting reads the
// words afresh, so no other state has to be kept in step with them. New limits must be stored
// before `moveTo` runs, as it reads them from the window.
enum ExtraWord : int32_t {
    minimum_word = first_own_word,
    maximum_word = first_own_word + 4,
    position_word = first_own_word + 8,
    step_word = first_own_word + 12,
    extra_bytes = first_own_word + 16
};

int32_t wordOf(HWND window, int32_t offset) {
    return static_cast<int32_t>(GetWindowLongA(window, offset));
}

RECT filledPart(HWND window, const RECT& inside) {
    const int64_t minimum = wordOf(window, minimum_word), range = wordOf(window, maximum_word) - minimum;
    const bool isUpright = styleOf(window) & PBS_VERTICAL;
    const int64_t length = isUpright ? inside.height() : inside.width();
    // The product is taken in 64 bits before the division, so wide ranges do not overflow: 200
    // pixels at position 25 of 0 to 100 give 50. An empty range fills nothing instead of dividing
    // by zero.
    const auto filled =
        static_cast<int32_t>(range > 0 ? length * (wordOf(window, position_word) - minimum) / range : 0);
    return isUpright ? RECT{inside.left, inside.bottom - filled, inside.right, inside.bottom}
                     : RECT{inside.left, inside.top, inside.left + filled, inside.bottom};
}

void paint(HWND window, HDC given) {
    const Painting context(window, given, 0);
    RECT place = clientArea(window);
    FillRect(context, &place, GetSysColorBrush(COLOR_WINDOW));
    const bool hasFrame =
        styleOf(window) & WS_BORDER || GetWindowLongA(window, GWL_EXSTYLE) & (WS_EX_CLIENTEDGE | WS_EX_STATICEDGE);
    // Without a border style of its own the control draws a frame here and moves inwards, so that
    // the bar does not cover it.
    if (!hasFrame) {
        FrameRect(context, &place, GetSysColorBrush(COLOR_BTNSHADOW));
        place = place.grownBy(-1, -1);
    }
    fillInSystemColor(context, filledPart(window, place.grownBy(-1, -1)),
                      IsWindowEnabled(window) ? COLOR_HIGHLIGHT : COLOR_BTNSHADOW);
}

intptr_t moveTo(HWND window, int64_t position) {   // the old place
    const int64_t minimum = wordOf(window, minimum_word), maximum = wordOf(window, maximum_word);
    const int32_t before = wordOf(window, position_word);
    // The position comes in 64 bits so that a sum past the 32-bit limits is clamped here and does
    // not wrap around.
    const auto after = static_cast<int32_t>(std::clamp(position, minimum, std::max(minimum, maximum)));
    if (after == before) return before;
    SetWindowLongA(window, position_word, after);
    redraw(window);
    UpdateWindow(window);   // the task that it shows may take no messages
    return before;
}

intptr_t setRange(HWND window, int32_t minimum, int32_t maximum) {   // the old one
    const uint32_t before = halves(wordOf(window, minimum_word), wordOf(window, maximum_word));
    SetWindowLongA(window, minimum_word, minimum);
    SetWindowLongA(window, maximum_word, std::max(minimum, maximum));
    // Pulls the position into the new limits: 80 becomes 50 when the range shrinks to 0 to 50.
    moveTo(window, wordOf(window, position_word));
    // Needed even if the position stays, since its share changes: 80 fills four fifths of 0 to 100
    // but two fifths of 0 to 200.
    redraw(window);
    return before;
}

// The halves have no sign, unless they make no range without one.
intptr_t setRangeByHalves(HWND window, intptr_t value) {
    const int32_t minimum = lowHalf(value), maximum = highHalf(value);
    if (minimum <= maximum) return setRange(window, minimum, maximum);
    // A range of -10 to 10 arrives as 65526 and 10, which is upside down, so both halves are read
    // again with their signs.
    return setRange(window, static_cast<int16_t>(minimum), static_cast<int16_t>(maximum));
}

// Beyond the end it begins again.
intptr_t step(HWND window) {
    const int64_t minimum = wordOf(window, minimum_word), range = wordOf(window, maximum_word) - minimum;
    int64_t next = int64_t{wordOf(window, position_word)} + wordOf(window, step_word);
    // With 0 to 100 and a step of 10, 95 goes on to 5, while 90 stops at 100 exactly. An empty
    // range stays at its minimum.
    if (next > minimum + range) next = range > 0 ? minimum + (next - minimum) % range : minimum;
    return moveTo(window, next);
}

intptr_t progressProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const auto number = static_cast<int32_t>(word);
    switch (message) {
    case WM_NCCREATE:
        // Minimum and position are not set, as extra window bytes start at zero.
        SetWindowLongA(window, maximum_word, 100);
        SetWindowLongA(window, step_word, 10);
        return DefWindowProcA(window, message, word, value);
    case WM_PAINT: paint(window, static_cast<HDC>(word)); return 0;
    case WM_ERASEBKGND: return 1;
    case WM_GETDLGCODE: return DLGC_STATIC;
    case PBM_SETRANGE: return setRangeByHalves(window, value);
    case PBM_SETRANGE32: return setRange(window, number, static_cast<int32_t>(value));
    case PBM_GETRANGE:
        if (value)
            *reinterpret_cast<std::pair<int32_t, int32_t>*>(value) = {wordOf(window, minimum_word),
                                                                      wordOf(window, maximum_word)};
        // A nonzero `word` asks for the minimum, zero for the maximum; the pair above is filled
        // only if the caller gave an address.
        return wordOf(window, number ? minimum_word : maximum_word);
    case PBM_SETPOS: return moveTo(window, number);
    case PBM_DELTAPOS: return moveTo(window, int64_t{wordOf(window, position_word)} + number);
    case PBM_GETPOS: return wordOf(window, position_word);
    // SetWindowLongA gives back the value it replaces, which is the old step that the sender
    // expects.
    case PBM_SETSTEP: return SetWindowLongA(window, step_word, number);
    case PBM_STEPIT: return step(window);
    default: return labelProcedure(window, message, word, value);
    }
}

const windows::SystemClasses progress_class([] {
    registerControl("msctls_progress32", progressProcedure, extra_bytes);
});

}   // namespace
