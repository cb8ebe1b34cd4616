// Scroll bars as they are drawn and pressed, for frames and for the "scrollbar" control.
//
// A bar has an arrow at each end and between them the track, with a thumb as long as the part of the whole that is seen.

#pragma once

#include "toolkit/windows/paint_state.h"

namespace platform::windows {

enum class BarPart : uint8_t { none, back, forward, pageBack, pageForward, thumb };

struct BarParts {                                             // along the bar, from its beginning
    int32_t length = 0, arrow = 0, thumb = 0, thumbEnd = 0;   // no thumb: both equal

    BarPart at(int32_t position) const;
};
int32_t lastPosition(const ScrollBar& bar);   // where its end is reached
BarParts partsOf(const ScrollBar& bar, int32_t length);
void drawScrollBar(HDC context, const RECT& box, bool vertical, const ScrollBar& bar);

// Draws the bar again, where the window is seen. SB_CTL: the window is one itself.
void paintScrollBar(HWND window, int32_t bar);
// The mouse went down at a point of the screen: scrolls until it is released. A control's messages go to its parent.
void trackScrollBar(HWND window, int32_t bar, POINT point);
void pointAtScrollBar(HWND window, int32_t bar, POINT point);   // the mouse moved there
void leaveScrollBar(HWND window, int32_t bar);

}   // namespace platform::windows
