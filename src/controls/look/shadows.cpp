// Shadows of boxes, and the windows on which they fall.
//
// A window keeps the shadows of all its controls as one region, in its client coordinates. It is found at the first painting
// after something has moved: `to_find` stands in its place meanwhile, and 0 when there is no shadow.

#include "controls/look/control_look.h"
#include "controls/look/subclassed.h"
#include "platform/near.h"
#include "toolkit/controls/control.h"
#include "toolkit/list_controls.h"

using namespace control_look;

namespace {

constexpr int32_t depth = 4;   // pixels to the right and below
// Also the limit for telling handles apart: only a property above it is a region that has to be
// deleted.
constexpr uint32_t to_find = 1;

// A box from 10, 10 to 60, 30 has `below` from 14, 30 to 64, 34 and `beside` from 60, 14 to 64,
// 34. Both cover the corner, which does no harm since they are joined with RGN_OR.
struct Strips {
    RECT below, beside;
};

Strips stripsOf(HWND control, HWND parent) {
    RECT box = platform::windowPlace(control);
    // The two low bits tell the type of a combo box. Unless its list is always shown, the shadow
    // begins under the field, whatever height the window reports.
    if (kindOf(control) == Kind::combo && (platform::styleOf(control) & 3) != CBS_SIMPLE)
        box.bottom = box.top + fieldOf(control).bottom;
    box = platform::mapped(box, 0, parent);
    return {{box.left + depth, box.bottom, box.right + depth, box.bottom + depth},
            {box.right, box.top + depth, box.right + depth, box.bottom + depth}};
}

bool throwsShadow(HWND control) {
    const Kind kind = kindOf(control);
    // Relies on the order of `Kind`: what is listed after `other` throws no shadow.
    return borderOf(control) == border_shadow && kind != Kind::button && kind <= Kind::other;
}

// Does nothing for a window that `KZC_SubClassMain3D` hasn't taken. Whatever makes a known region
// invalid has to go through here, because overwriting the property alone would leak the region.
void forget(HWND parent) {
    if (!GetPropA(parent, mainProcedure())) return;
    if (const uint32_t region = GetPropA(parent, shadow); region > to_find) DeleteObject(static_cast<HGDIOBJ>(region));
    SetPropA(parent, shadow, to_find);
}

template <class Use>
void forEachChild(HWND parent, Use use) {
    for (HWND child = GetWindow(parent, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) use(child);
}

// The region stays the property of the parent: callers must neither change nor delete it. A window
// that was never subclassed has no property and so gets 0 without a search.
HRGN shadowsOn(HWND parent) {   // 0 for none
    const uint32_t known = GetPropA(parent, shadow);
    if (known != to_find) return static_cast<HRGN>(known);
    HRGN all = 0;
    forEachChild(parent, [&](HWND child) {
        if (!throwsShadow(child) || !IsWindowVisible(child)) return;
        // Made only at the first shadow, so that a window without one keeps 0 and isn't searched
        // again at each painting.
        if (!all) all = CreateRectRgn(0, 0, 0, 0);
        const Strips strips = stripsOf(child, parent);
        for (const RECT& strip : {strips.below, strips.beside}) {
            const HRGN region = CreateRectRgnIndirect(&strip);
            CombineRgn(all, all, region, RGN_OR);
            DeleteObject(region);
        }
    });
    SetPropA(parent, shadow, all);
    return all;
}

void fill(HWND window, HRGN region) {
    // DCX_CLIPCHILDREN keeps the black off the controls. It also leaves out group boxes, which is
    // why `drawShadowOn` paints the shadows on those separately.
    const HDC context = GetDCEx(window, DCX_CACHE | DCX_CLIPCHILDREN | DCX_CLIPSIBLINGS);
    FillRgn(context, region, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    ReleaseDC(window, context);
}

bool isGroupBox(HWND window) {
    return kindOf(window) == Kind::button && (platform::styleOf(window) & 0xF) == BS_GROUPBOX;
}

// The property holds the address of the window's first procedure; without it the message gets the
// system's default treatment.
intptr_t pass(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const uint32_t before = GetPropA(window, mainProcedure());
    return before ? CallWindowProcA(nearPointer<std::remove_pointer_t<WNDPROC>>(before), window, message, word, value)
                  : DefWindowProcA(window, message, word, value);
}

// What the window chooses for a control counts; else the control stands on the colour of buttons.
intptr_t chooseColors(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const auto context = static_cast<HDC>(word);
    // The default comes first, to learn its brush and the ground colour that it sets. If the
    // window's own procedure then answers another brush or changes that colour, it has made a
    // choice, and its answer stands.
    const intptr_t usual = DefWindowProcA(window, message, word, value);
    const COLORREF ground = GetBkColor(context);
    const intptr_t answer = pass(window, message, word, value);
    if ((answer && answer != usual) || GetBkColor(context) != ground) return answer;
    SetBkColor(context, GetSysColor(COLOR_BTNFACE));
    return static_cast<intptr_t>(GetSysColorBrush(COLOR_BTNFACE));
}

}   // namespace

// Marks the shadow at the control's present place only, on the parent and on each group box among
// its children, as these paint their share themselves. The region is then forgotten, so the next
// painting finds it from the places that the controls have by then.
void control_look::invalidateShadow(HWND control) {
    const HWND parent = GetParent(control);
    if (!parent) return;
    const Strips strips = stripsOf(control, parent);
    for (const RECT& strip : {strips.below, strips.beside}) {
        InvalidateRect(parent, &strip, 1);
        forEachChild(parent, [&](HWND child) {
            if (!isGroupBox(child)) return;
            POINT shift;
            MapWindowPoints(parent, child, &shift, 1);
            const RECT there = strip.movedBy(shift.x, shift.y);
            InvalidateRect(child, &there, 1);
        });
    }
    forget(parent);
}

void control_look::invalidateShadowsAround(HWND groupBox) {
    const HWND parent = GetParent(groupBox);
    // Goes on only when a region is known. Repeated calls before the next painting therefore
    // invalidate nothing more.
    if (GetPropA(parent, shadow) <= to_find) return;
    forget(parent);
    InvalidateRect(groupBox, nullptr, 1);
}

void control_look::drawShadowOn(HWND groupBox) {
    const HWND parent = GetParent(groupBox);
    const HRGN all = parent ? shadowsOn(parent) : 0;
    if (!all) return;
    // OffsetRgn changes a region in place, so the shift into the group box's coordinates needs a
    // copy; the parent goes on using its own.
    const HRGN here = CreateRectRgn(0, 0, 0, 0);
    CombineRgn(here, all, 0, RGN_COPY);
    POINT shift;
    MapWindowPoints(parent, groupBox, &shift, 1);
    OffsetRgn(here, shift.x, shift.y);
    fill(groupBox, here);
    DeleteObject(here);
}

intptr_t KZC_SubClassMain3D(HWND window) {
    if (!IsWindow(window)) return 0;
    // A second call changes nothing and returns the same procedure. Otherwise `KZC_MainProc3D`
    // would be stored as its own predecessor and call itself without end.
    if (const uint32_t before = GetPropA(window, mainProcedure())) return static_cast<intptr_t>(before);
    const intptr_t before = GetWindowLongA(window, GWL_WNDPROC);
    // Has to be stored before the new procedure is set, which needs it to pass on messages.
    SetPropA(window, mainProcedure(), nearAddress(reinterpret_cast<WNDPROC>(before)));
    SetPropA(window, shadow, to_find);
    SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(KZC_MainProc3D));
    return before;
}

intptr_t KZC_MainProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_PAINT: {
        // The window paints first, since its own ground would cover the shadows.
        const intptr_t answer = pass(window, message, word, value);
        if (const HRGN shadows = shadowsOn(window)) fill(window, shadows);
        return answer;
    }
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSTATIC: return chooseColors(window, message, word, value);
    case WM_NCDESTROY: {
        // The order matters: `pass` and `forget` both need the property with the first procedure,
        // and without it `forget` would return before deleting the region.
        const intptr_t answer = pass(window, message, word, value);
        forget(window);
        RemovePropA(window, mainProcedure());
        RemovePropA(window, shadow);
        return answer;
    }
    default: return pass(window, message, word, value);
    }
}
