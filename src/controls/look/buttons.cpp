// Check boxes, radio buttons and group boxes with a raised border. They have the system's signs and lines, at places of their
// own.

#include <string>

#include "controls/look/subclassed.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/input.h"

using namespace platform::controls;
using platform::metricsOf;
using platform::styleOf;

namespace {

constexpr int32_t mark_size = 13, line = 1;   // SM_CXBORDER
constexpr uint32_t right_to_left = BS_RIGHT;

// The low four bits of the style hold the kind of button. A state between on and off also gets
// DFCS_CHECKED, together with the sign for three states. The sign is hot only while the pointer is
// over this very button, so it has to be painted again when the pointer enters or leaves.
uint32_t signOf(HWND button, uint32_t state) {
    const uint32_t kind = styleOf(button) & 0xF;
    const uint32_t sign = kind == BS_RADIOBUTTON || kind == BS_AUTORADIOBUTTON ? DFCS_BUTTONRADIO
                          : state & BST_INDETERMINATE                          ? DFCS_BUTTON3STATE
                                                                               : DFCS_BUTTONCHECK;
    const POINT pointer = platform::pointerPlace();
    return sign | (state & (BST_CHECKED | BST_INDETERMINATE) ? DFCS_CHECKED : 0) |
           (state & BST_PUSHED ? DFCS_PUSHED : 0) | (IsWindowEnabled(button) ? 0 : DFCS_INACTIVE) |
           (WindowFromPoint(pointer) == button ? DFCS_HOT : 0);
}

}   // namespace

void control_look::paintRaisedMark(HWND button, HDC context) {
    const RECT client = platform::clientArea(button);
    const HBRUSH ground = colorsFromParent(button, context, WM_CTLCOLORBTN);
    // A parent that gives no brush leaves the button on the system's face colour.
    fillGround(button, context, client, ground ? ground : GetSysColorBrush(COLOR_BTNFACE));

    const uint32_t style = styleOf(button), state = static_cast<uint32_t>(SendMessageA(button, BM_GETSTATE, 0, 0));
    const bool markIsRight = style & BS_LEFTTEXT;
    // In a client area 20 high the mark reaches from 3 to 16.
    const int32_t left = markIsRight ? client.right - mark_size : 0, top = client.bottom / 2 - 7;
    const RECT mark{left, top, left + mark_size, top + mark_size};
    DrawFrameControl(context, &mark, DFC_BUTTON, signOf(button, state));

    const TEXTMETRICA font = metricsOf(context);
    const int32_t gap = font.averageWidth;
    RECT text = client;
    // With an average character width of 6, text after a mark on the left begins at 13 + 6 - 1 =
    // 18. With the mark on the right it begins at 1 and ends 15 before the edge.
    text.left = markIsRight ? line : mark_size + gap - line;
    if (markIsRight) text.right -= mark_size + 2 * line;
    uint32_t format = DT_SINGLELINE | DT_VCENTER;
    if (style & right_to_left) {
        text.right -= mark_size + gap + line;
        format |= DT_RIGHT | DT_RTLREADING;
    }
    const std::string caption = textOf(button);
    drawLabel(button, context, caption, text, format);
    if (!(state & BST_FOCUS) || caption.empty()) return;

    // DT_CALCRECT draws nothing; it only fits the rectangle to the caption, from which the focus
    // frame gets its width.
    RECT extent = text;
    DrawTextA(context, caption.c_str(), -1, &extent, DT_SINGLELINE | DT_CALCRECT);
    const int32_t width = extent.width(), height = font.height + 2 * line;
    // A caption 40 wide that begins at 18 gets a frame from 17 to 61. With a font 13 high in an
    // area of 20, the frame is 15 high and reaches from 2 to 17.
    RECT focus{text.left - line, (client.bottom - height) / 2, text.left + width + 3 * line, 0};
    // The measured extent starts at the left edge of the text, so for text aligned to the right
    // the frame moves by the space that the caption leaves free.
    if (format & DT_RIGHT) focus = focus.movedBy(text.right - text.left - width, 0);
    focus.top = (client.bottom - height) / 2;
    focus.bottom = focus.top + height;
    // A long caption would otherwise push the frame out of the button.
    focus = focus.within(client);
    DrawFocusRect(context, &focus);
}

void control_look::paintRaisedGroup(HWND groupBox, HDC context) {
    constexpr int32_t inset = 9;
    const RECT client = platform::clientArea(groupBox);
    const TEXTMETRICA font = metricsOf(context);
    // The upper line runs through the middle of the caption's height. It is drawn whole, and the
    // ground behind the caption then covers part of it, so the frame has to come before the
    // caption.
    RECT frame{0, font.height / 2, client.right, client.bottom};
    DrawEdge(context, &frame, EDGE_BUMP, BF_RECT);
    const std::string caption = textOf(groupBox);
    if (caption.empty()) return;

    const bool isRightToLeft = styleOf(groupBox) & right_to_left;
    RECT text{inset, 0, client.right - inset, font.height}, extent = text;
    DrawTextA(context, caption.c_str(), -1, &extent, DT_SINGLELINE | DT_CALCRECT);
    // A caption wider than the box clears the line only as far as the text may reach.
    extent.right = std::min(extent.right, text.right);
    if (isRightToLeft) extent = extent.movedBy(text.right - extent.right, 0);
    // Two pixels on either side keep the line from touching the letters.
    const RECT behind = extent.grownBy(2, 0).within(client);
    FillRect(context, &behind, GetSysColorBrush(COLOR_BTNFACE));
    SetTextColor(context, GetSysColor(COLOR_BTNTEXT));
    drawLabel(groupBox, context, caption, text, DT_SINGLELINE | (isRightToLeft ? DT_RIGHT | DT_RTLREADING : 0));
}
