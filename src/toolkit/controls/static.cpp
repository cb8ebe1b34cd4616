// The "static" control: labels, frames, filled rectangles, icons and bitmaps, which nobody can operate.

#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/font.h"
#include "toolkit/windows/classes.h"

using namespace platform;
using namespace platform::controls;

namespace {

// Shows text, a plain shape or an image, chosen by the kind in the window's style, with the
// image's handle as the only state of its own. `staticProcedure` sends painting to `paint`, which
// fills the ground and then branches on the kind, and sends new images to `setImage`, which stores
// the handle before measuring it. Text colors come from the parent, and clicks are passed on to
// it.
enum ExtraWord : int32_t { image_word = first_own_word, extra_bytes = first_own_word + 4 };

uint32_t kindOf(HWND window) {
    // The low five bits hold one number, not flags, so kinds are compared with == while the other
    // styles are tested bit by bit.
    return styleOf(window) & 0x1F;
}
HGDIOBJ imageOf(HWND window) {
    return static_cast<HGDIOBJ>(GetWindowLongA(window, image_word));
}

SIZE sizeOf(HWND window) {   // of its icon or bitmap
    if (kindOf(window) == SS_ICON) return {GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)};
    // Starts at zero so that a failed GetObjectA gives a size of 0 by 0.
    BITMAP bitmap{};
    GetObjectA(imageOf(window), sizeof bitmap, &bitmap);
    return {bitmap.width, bitmap.height};
}

void drawImage(HWND window, HDC context, const RECT& place) {
    const HGDIOBJ image = imageOf(window);
    if (!image) return;
    POINT at{place.left, place.top};
    const SIZE size = sizeOf(window);
    if (styleOf(window) & SS_CENTERIMAGE)
        at = {place.left + (place.width() - size.cx) / 2, place.top + (place.height() - size.cy) / 2};
    if (kindOf(window) == SS_ICON) {
        DrawIcon(context, at.x, at.y, image);
        return;
    }
    // The temporary `OnBitmap` lives until the end of this whole statement, and so through the
    // copying.
    BitBlt(context, at.x, at.y, size.cx, size.cy, OnBitmap(image), 0, 0, SRCCOPY);
}

void drawText(HWND window, HDC context, const RECT& place) {
    const uint32_t style = styleOf(window), kind = kindOf(window);
    uint32_t format = kind == SS_CENTER ? DT_CENTER : kind == SS_RIGHT ? DT_RIGHT : DT_LEFT;
    format |= kind == SS_SIMPLE || kind == SS_LEFTNOWORDWRAP ? DT_SINGLELINE : DT_WORDBREAK;
    format |= DT_EXPANDTABS | (style & SS_NOPREFIX ? DT_NOPREFIX : 0);
    if (style & SS_EDITCONTROL) format |= DT_EDITCONTROL | DT_END_ELLIPSIS;
    // DT_VCENTER works only with DT_SINGLELINE, so wrapping has to go.
    if (style & SS_CENTERIMAGE) format = (format & ~DT_WORDBREAK) | DT_SINGLELINE | DT_VCENTER;
    drawLabel(window, context, textOf(window), place, format);
}

void paint(HWND window, HDC given) {
    withinMemory(0, [&] {
        const Painting context(window, given, fontOf(window));
        RECT place = clientArea(window);
        fillGround(window, context, place, colorsFromParent(window, context, WM_CTLCOLORSTATIC));
        constexpr int32_t colors[] = {COLOR_WINDOWFRAME, COLOR_BTNSHADOW, COLOR_WINDOW};   // black, grey and white ones
        const uint32_t kind = kindOf(window);
        switch (kind) {
        case SS_ICON:
        case SS_BITMAP: drawImage(window, context, place); break;
        case SS_BLACKRECT:
        case SS_GRAYRECT:
        // Relies on the black, grey and white kinds having consecutive values: SS_GRAYRECT less
        // SS_BLACKRECT is 1, the second color. The frames below do the same from their own first
        // value.
        case SS_WHITERECT: FillRect(context, &place, GetSysColorBrush(colors[kind - SS_BLACKRECT])); break;
        case SS_BLACKFRAME:
        case SS_GRAYFRAME:
        case SS_WHITEFRAME: FrameRect(context, &place, GetSysColorBrush(colors[kind - SS_BLACKFRAME])); break;
        case SS_ETCHEDHORZ: DrawEdge(context, &place, EDGE_ETCHED, BF_TOP); break;
        case SS_ETCHEDVERT: DrawEdge(context, &place, EDGE_ETCHED, BF_LEFT); break;
        case SS_ETCHEDFRAME: DrawEdge(context, &place, EDGE_ETCHED, BF_RECT); break;
        case SS_OWNERDRAW:
            drawByParent(window, context, place, ODT_STATIC, IsWindowEnabled(window) ? 0 : ODS_DISABLED);
            break;
        default: drawText(window, context, place); break;
        }
        return 0;
    });
}

intptr_t setImage(HWND window, HGDIOBJ image) {   // returns the old one
    // Stored first, because `sizeOf` reads the handle back from the window. The old image is not
    // deleted here but returned to the sender.
    const intptr_t before = SetWindowLongA(window, image_word, static_cast<intptr_t>(image));
    if (image && !(styleOf(window) & SS_CENTERIMAGE)) {   // the control takes its size
        const SIZE size = sizeOf(window);
        // The zeros for the place are ignored because of SWP_NOMOVE. A null image skips this and
        // leaves the size as it was.
        SetWindowPos(window, 0, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    redraw(window);
    return before;
}

intptr_t staticProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_PAINT: paint(window, static_cast<HDC>(word)); return 0;
    case WM_ERASEBKGND: return 1;
    // Without SS_NOTIFY the mouse goes through to the window beneath, so the click cases below get
    // no mouse clicks.
    case WM_NCHITTEST: return styleOf(window) & SS_NOTIFY ? HTCLIENT : HTTRANSPARENT;
    case WM_LBUTTONDOWN: notifyParent(window, BN_CLICKED); return 0;
    case WM_LBUTTONDBLCLK: notifyParent(window, BN_DOUBLECLICKED); return 0;
    case WM_GETDLGCODE: return DLGC_STATIC;
    case STM_SETICON: return setImage(window, static_cast<HGDIOBJ>(word));
    // STM_SETIMAGE has the handle in `value`, STM_SETICON in `word`. The image type sent along is
    // not looked at; the style decides how the handle is drawn.
    case STM_SETIMAGE: return setImage(window, static_cast<HGDIOBJ>(value));
    case STM_GETICON:
    case STM_GETIMAGE: return static_cast<intptr_t>(imageOf(window));
    default: return labelProcedure(window, message, word, value);
    }
}

const windows::SystemClasses static_class([] { registerControl("static", staticProcedure, extra_bytes); });

}   // namespace
