/*
 * Puts a procedure of its own in front of a control's, to draw raised edges and shadows that the
 * control doesn't know. KZC_SubClass3D stores the former procedure and the border as window
 * properties, and from then on messages reach one of the KZC procedures. These wrap them in a
 * Message, whose `pass` calls the former procedure, and paint around that call. KZC_SetBorder
 * changes the border later and adapts the window styles to it. Border and kind share one property,
 * so whoever writes one must write the other back with it.
 */
#include "controls/look/control_look.h"

#include "controls/classes.h"
#include "controls/drawing_helpers.h"
#include "controls/look/subclassed.h"
#include "platform/near.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/list_controls.h"
#include "toolkit/look.h"

using namespace control_look;
using platform::styleOf;

namespace {

// The highest border that KZC_Style and KZC_StyleEx act on; above it they return the styles as
// they came.
constexpr uint32_t last_border = border_raised;

// Windows works out the frame again only with SWP_FRAMECHANGED, so changed style bits need this
// call to take effect. It doesn't redraw by itself here; the second call invalidates frame and
// client area together.
void showFrameAnew(HWND window) {
    SetWindowPos(window, 0, 0, 0, 0, 0,
                 SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOREDRAW | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    RedrawWindow(window, nullptr, 0, RDW_FRAME | RDW_ERASE | RDW_INVALIDATE);
}

struct Subclass {
    const char* name;
    Kind kind;
    WNDPROC procedure;
};
// The first entry whose class name fits wins, and letter case doesn't count. A window of any other
// class gets KZC_NormalProc3D.
constexpr Subclass subclasses[] = {
    {"edit", Kind::edit, KZC_EditProc3D},
    {control_classes::masked_edit, Kind::edit, KZC_EditProc3D},
    {"listbox", Kind::list, KZC_ListBoxProc3D},
    {"combobox", Kind::combo, KZC_ComboBoxProc3D},
    {"combolbox", Kind::dropDownList, KZC_ComboLBoxProc3D},
    {"button", Kind::button, KZC_ButtonProc3D},
};

Subclass subclassFor(HWND window) {
    for (const Subclass& each : subclasses) {
        if (!hasClass(window, each.name)) continue;
        // An owner-drawn button is recorded as `other`, so that KZC_SetBorder changes its window
        // styles, which it leaves alone for other buttons. The procedure stays that of buttons,
        // which sends such a window on to KZC_NormalProc3D.
        const bool drawsItself = each.kind == Kind::button && (styleOf(window) & 0xF) == BS_OWNERDRAW;
        return drawsItself ? Subclass{each.name, Kind::other, each.procedure} : each;
    }
    return {nullptr, Kind::other, KZC_NormalProc3D};
}

// The procedure that stood there before. One that is not known any more is that of the system's class.
WNDPROC procedureBefore(HWND window, const char* systemClass) {
    if (const uint32_t known = GetPropA(window, ownProcedure()))
        return nearPointer<std::remove_pointer_t<WNDPROC>>(known);
    WNDCLASSA found{};
    if (!systemClass || !GetClassInfoA(nullptr, systemClass, &found)) return nullptr;
    // Stored, so that the next message finds it without asking for the class, and `subclass` takes
    // the window for one that is already done.
    SetPropA(window, ownProcedure(), nearAddress(found.procedure));
    return found.procedure;
}

struct Message {
    HWND window;
    uint32_t number;
    uintptr_t word;
    intptr_t value;

    intptr_t pass(const char* systemClass) const {
        const WNDPROC before = procedureBefore(window, systemClass);
        const intptr_t answer = before ? CallWindowProcA(before, window, number, word, value) : 0;
        // The last message a window gets, and its properties have to be removed before it is gone.
        // They go after the call, since messages sent during it still look them up.
        if (number == WM_NCDESTROY) {
            RemovePropA(window, ownProcedure());
            RemovePropA(window, border);
        }
        return answer;
    }
    // WM_WINDOWPOSCHANGING comes while the window still stands at its old place, the other two
    // when it has reached the new one, so a shadow is invalidated at both.
    bool isMove() const { return number == WM_MOVE || number == WM_WINDOWPOSCHANGING || number == WM_WINDOWPOSCHANGED; }
};

// While the platform's own edge says nothing that matters more, such as the focus.
bool mayShowRaisedEdge(HWND window) {
    return borderOf(window) == border_raised && IsWindowEnabled(window) &&
           platform::edgeLookOf(window) == platform::EdgeLook::usual;
}

// The context covers the whole window with its origin at the window's top left corner, so `place`
// is counted from there and not from the screen or the client area.
void drawRaisedEdge(HWND window, RECT place) {
    const HDC context = GetWindowDC(window);
    osDrawEdge3D(context, &place, EDGE_RAISED, BF_RECT | BF_SOFT);
    ReleaseDC(window, context);
}

// The shadow is invalidated before the message is passed on, the raised edge drawn after it,
// because the former procedure's own WM_NCPAINT would otherwise paint over it.
intptr_t answerFramed(const Message& message, const char* systemClass) {
    if (message.isMove() && borderOf(message.window) == border_shadow) invalidateShadow(message.window);
    const intptr_t answer = message.pass(systemClass);
    if (message.number == WM_NCPAINT && mayShowRaisedEdge(message.window)) {
        const RECT box = platform::windowPlace(message.window);
        drawRaisedEdge(message.window, {0, 0, box.width(), box.height()});
    }
    return answer;
}

// Returns the former procedure, or 0 when there is none to tell. A window that has one stored
// keeps its border, whatever `border` says. Without `force` a new window is only redrawn.
intptr_t subclass(HWND window, int32_t force, uint32_t border) {
    if (!IsWindow(window)) return 0;
    if (const uint32_t before = GetPropA(window, ownProcedure())) return static_cast<intptr_t>(before);
    intptr_t before = 0;
    if (force) {
        const Subclass wanted = subclassFor(window);
        before = GetWindowLongA(window, GWL_WNDPROC);
        // Both properties must stand before the procedure is exchanged: from that moment messages
        // arrive at the new one, which reads them.
        SetPropA(window, ownProcedure(), nearAddress(reinterpret_cast<WNDPROC>(before)));
        // The border takes the lower four bits, the kind the next four: an edit control with
        // border 3 is stored as 0x13, from which borderOf reads 3 and kindOf 0x10.
        SetPropA(window, control_look::border, static_cast<uint32_t>(wanted.kind) | (border & 0xF));
        SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(wanted.procedure));
        // Only a simple combo box has its list as a visible child all the time, so the list gets
        // the same border here.
        if (wanted.kind == Kind::combo && (styleOf(window) & 3) == CBS_SIMPLE)
            for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
                if (!hasClass(child, "combolbox")) continue;
                // This order matters, since KZC_SetBorder reads the kind that `subclass` has
                // stored and writes it back.
                subclass(child, force, border);
                KZC_SetBorder(child, border);
                break;
            }
    }
    showFrameAnew(window);
    return before;
}

// ---- combo boxes: they draw their own edge, around the field --------------------------------------------------------

bool changesField(uint32_t message) {
    // After these the edge is painted again, because the combo box may have drawn its field anew
    // over it.
    switch (message) {
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
    case WM_SETTEXT:
    case WM_PAINT:
    case WM_NCPAINT:
    case WM_KEYDOWN:
    case WM_KEYUP:
    case CB_ADDSTRING:
    case CB_INSERTSTRING:
    case CB_RESETCONTENT:
    case CB_SELECTSTRING:
    case CB_SETCURSEL:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_MBUTTONDOWN:
    case WM_MBUTTONUP: return true;
    default: return false;
    }
}

void paintComboBorder(HWND window) {
    if (!IsWindowVisible(window)) return;
    const RECT field = fieldOf(window);
    // In a combo box with an edit field the focus lies in that child, not in the combo box itself.
    const bool hasFocus = GetFocus() == window || IsChild(window, GetFocus());
    if (mayShowRaisedEdge(window) && !hasFocus) drawRaisedEdge(window, field);
    const RECT client = platform::clientArea(window);
    if (borderOf(window) != border_shadow || client.bottom <= field.bottom || (styleOf(window) & 3) == CBS_SIMPLE)
        return;
    // At most 4 pixels high, and cut off at the client area: with the field ending at 22, a client
    // area of 30 gives 22 to 26, one of 24 gives 22 to 24.
    const RECT strip{4, field.bottom, client.right, std::min(field.bottom + 4, client.bottom)};
    FillRect(platform::WindowContext(window), &strip, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
}

// ---- buttons --------------------------------------------------------------------------------------------------------

bool hasMark(uint32_t kind) {
    // BS_CHECKBOX to BS_AUTO3STATE are 2 to 6, but BS_AUTORADIOBUTTON is 9, behind the group box
    // with 7, and needs its own test.
    return (kind >= BS_CHECKBOX && kind <= BS_AUTO3STATE) || kind == BS_AUTORADIOBUTTON;
}

intptr_t answerButton(const Message& message) {
    const HWND window = message.window;
    const uint32_t kind = styleOf(window) & 0xF;
    const bool isGroup = kind == BS_GROUPBOX, isRaised = borderOf(window) == border_raised;
    switch (message.number) {
    case WM_PAINT:
        // A raised group or mark is painted entirely here, and the former procedure never sees
        // this WM_PAINT. Everything else it paints itself.
        if (isRaised && (isGroup || hasMark(kind))) {
            const platform::controls::Painting context(window, static_cast<HDC>(message.word),
                                                       static_cast<HFONT>(SendMessageA(window, WM_GETFONT, 0, 0)));
            isGroup ? paintRaisedGroup(window, context) : paintRaisedMark(window, context);
        } else {
            message.pass("button");
        }
        // Comes last, as either way of painting the group box would cover it.
        if (isGroup) drawShadowOn(window);
        return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
    case WM_ENABLE:
    case BM_SETCHECK:
    case BM_SETSTATE: {   // seen at once
        const intptr_t answer = message.pass("button");
        // Sends WM_PAINT at once if something is invalid, which leads back to the branch above and
        // puts the raised mark over what the former procedure has drawn directly.
        if (isRaised && hasMark(kind)) UpdateWindow(window);
        return answer;
    }
    default:
        if (isGroup && message.isMove()) invalidateShadowsAround(window);
        return message.pass("button");
    }
}

}   // namespace

uint32_t KZC_Style(uint32_t style, uint32_t border) {
    if (border > last_border) return style;
    uint32_t changed = style & ~(WS_BORDER | WS_THICKFRAME);
    if (border >= border_shadow && border <= border_sizing) changed |= WS_BORDER;
    if (border == border_sizing) changed |= WS_THICKFRAME;
    // WS_CAPTION consists of WS_BORDER and WS_DLGFRAME, so clearing WS_BORDER above would take the
    // title bar from a window that has one.
    return (style & WS_CAPTION) == WS_CAPTION ? changed | WS_CAPTION : changed;
}

uint32_t KZC_StyleEx(uint32_t extendedStyle, uint32_t border) {
    if (border > last_border) return extendedStyle;
    return border >= border_sunken ? extendedStyle | WS_EX_CLIENTEDGE : extendedStyle & ~WS_EX_CLIENTEDGE;
}

intptr_t KZC_SubClass3D(HWND window, int32_t force, uint32_t border) {
    return withinMemory(intptr_t{0}, [&] { return subclass(window, force, border); });
}

void KZC_SetBorder(HWND window, uint32_t border) {
    // Asked before the property changes and again after it, so that an old shadow disappears and a
    // new one appears.
    if (borderOf(window) == border_shadow) invalidateShadow(window);
    const Kind kind = kindOf(window);
    SetPropA(window, control_look::border, static_cast<uint32_t>(kind) | (border & 0xF));
    // For a button the border lives in the property alone, and its window styles stay as they are.
    if (kind != Kind::button) {
        const auto change = [&](int32_t word, uint32_t (*changed)(uint32_t, uint32_t)) {
            const auto style = static_cast<uint32_t>(GetWindowLongA(window, word));
            SetWindowLongA(window, word, static_cast<intptr_t>(changed(style, border)));
        };
        change(GWL_STYLE, KZC_Style);
        change(GWL_EXSTYLE, KZC_StyleEx);
    }
    if (borderOf(window) == border_shadow) invalidateShadow(window);
    showFrameAnew(window);
    RedrawWindow(window, nullptr, 0, RDW_ERASE | RDW_INVALIDATE | RDW_ALLCHILDREN);
}

uint32_t KZC_GetBorder(HWND window) {
    return borderOf(window);
}

RECT control_look::fieldOf(HWND combo) {
    constexpr int32_t frame = 6;
    const RECT client = platform::clientArea(combo);
    // With index -1 CB_GETITEMHEIGHT gives the height of the field instead of a list item. A
    // height of 16 makes the field end at 22.
    const auto item = static_cast<uintptr_t>(-1);   // the field's own
    return {0, 0, client.right, static_cast<int32_t>(SendMessageA(combo, CB_GETITEMHEIGHT, item, 0)) + frame};
}

// Without a class name there is nothing to fall back on: if no former procedure is stored, the
// answer is 0.
intptr_t KZC_NormalProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return answerFramed({window, message, word, value}, nullptr);
}
intptr_t KZC_EditProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return answerFramed({window, message, word, value}, "edit");
}
intptr_t KZC_ListBoxProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return answerFramed({window, message, word, value}, "listbox");
}
intptr_t KZC_ComboLBoxProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return answerFramed({window, message, word, value}, "combolbox");
}

intptr_t KZC_ComboBoxProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const Message all{window, message, word, value};
    if (all.isMove() && borderOf(window) == border_shadow) invalidateShadow(window);
    const intptr_t answer = all.pass("combobox");
    // The message may have destroyed the window, so it is checked before painting.
    if (changesField(message) && IsWindow(window)) paintComboBorder(window);
    return answer;
}

intptr_t KZC_ButtonProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // Asked at each message, because a button's style can change during its life.
    if ((styleOf(window) & 0xF) == BS_OWNERDRAW) return KZC_NormalProc3D(window, message, word, value);
    return withinMemory(intptr_t{0}, [&] { return answerButton({window, message, word, value}); });
}
