// What all controls share of their looks, beside the system's colours, `DrawEdge` and `DrawFrameControl`.
//
// One rule carries the look: only selection, focus and the default button are bright. Nothing is embossed. An edge of 3 to 1
// says that something can be used, a soft line only divides.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

namespace platform {

// Shades of the selection's colour. They continue the numbers of the system's colours, so `GetSysColor` and
// `GetSysColorBrush` know them: the pointer is over it, pressed or switched on, a dark one below white text, and the colour
// of a value that was refused.
inline constexpr int32_t over_shade = 25, pressed_shade = 26, dark_shade = 27, wrong_shade = 28;

// Where a text begins: in a field, and in a column of a list or in its heading. Numbers end so far from the right.
inline constexpr int32_t field_text_inset = 4, column_text_inset = 6;   // from the outer edge

// The edge of a child window follows the focus by itself. A control may choose another one: that of a field which can only
// be read, of a value that was refused, or of a window that has the focus in one of its parts. `around_windows` is that of an
// area which only holds windows: it never shows the focus.
enum class EdgeLook : uint8_t { usual, quiet, wrong, focused, around_windows };
void setEdgeLook(HWND window, EdgeLook look);
EdgeLook edgeLookOf(HWND window);   // as it is shown now, with the focus

// Lines around a field, from outside inwards, as windows with an edge have them: 1 or 2 pixels.
void drawFieldEdge(HDC context, const RECT& box, int32_t width, EdgeLook look, bool enabled);

// Fills a box, unless it is empty: with any colour, or with one of the system's, which its number tells.
void fill(HDC context, const RECT& box, COLORREF color);
void fillInSystemColor(HDC context, const RECT& box, int32_t index);

// The picture of a disabled button: grey, and near to the ground. A new bitmap; pixels of the colour `ground` stay as they are.
HBITMAP fadedPicture(HBITMAP picture, COLORREF ground);

// Asks for one WM_MOUSELEAVE when the pointer leaves the client area of this window, after a WM_MOUSEMOVE there.
void tellWhenLeft(HWND window);

}   // namespace platform

inline constexpr uint32_t WM_MOUSELEAVE = 0x02A3;

#pragma GCC visibility pop
