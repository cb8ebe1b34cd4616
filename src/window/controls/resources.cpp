// The fonts, colours, pointers and icons of controls: taken from the session's cache, and given to the control or to whoever paints.

#include <utility>

#include "controls/choices/colors.h"
#include "controls/masks/edit_mask.h"
#include "toolkit/controls.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/controls/creation.h"
#include "window/pictures/resource_cache.h"
#include "window/windows/window_data.h"

namespace {

constexpr uintptr_t big = 1, small = 0;   // words of WM_SETICON

bool isPushButton(FN_SYSCLASS type) {
    return type == class_push_button || type == class_picture_button;
}

// Fields and lists show that nobody can type or choose there. A colour that the script has chosen stays where it could before.
bool isQuiet(const FN_CTLDATA& control) {
    const bool isEnabled = IsWindowEnabled(control.window);
    if (!isEnabled && control.controlClass->isGreyed) return true;
    if (control.backColor != color_window) return false;
    if (control.kind() == kind_list) return !isEnabled;
    return control.kind() == kind_edit && GetWindowLongA(control.window, GWL_STYLE) & ES_READONLY;
}

template <class Handle>
void release(obThis* session, Handle& handle) {
    if (handle) FN_ResRelease(session, handle);
    handle = 0;
}

}   // namespace

inline namespace application {

void FN_CtlResCreate(obThis* session, FN_CTLDATA* control) {
    const bool hasBackground = control->controlClass->hasBackground;
    if (hasBackground) FN_CtlResBrush(session, control);
    if (control->pointer) FN_CtlResCursor(session, control);
    if (control->controlClass->hasFont) FN_CtlResFont(session, control, !hasBackground);
    const bool canBeIcon = control->type() == class_rowscape && control->style & WS_MINIMIZEBOX;
    if (control->type() == class_window || canBeIcon) FN_CtlResIcons(session, control);
    if (!control->window || (!hasBackground && !IsIconic(control->window))) return;
    InvalidateRect(control->window, nullptr, 1);
    UpdateWindow(control->window);
}

void FN_CtlResBrush(obThis* session, FN_CTLDATA* control) {
    constexpr uint32_t pattern_shift = 24;
    release(session, control->background);
    if (const auto tellColors = control->controlClass->tellColors) return tellColors(*control);
    const bool isLabel = control->type() == class_label || control->type() == class_link_label;
    if (control->backColor & (control->type() == class_sheet_area ? color_workspace : color_transparent)) return;
    uint32_t word = FN_ColorFromWord(control->backColor);
    if (const uint32_t pattern = isLabel ? dataOf<LabelData>(*control).fillPattern : 0) {
        if (control->textColor & color_transparent) return;
        word = FN_ColorFromWord(control->textColor) | pattern << pattern_shift;
    }
    control->background = FN_ResGetBrush(session, word);
}

void FN_CtlResCursor(obThis* session, FN_CTLDATA* control) {
    release(session, control->cursor);
    if (control->pointer) control->cursor = FN_ResGetCursor(session, control->window, control->pointer);
}

void FN_CtlResFont(obThis* session, FN_CTLDATA* control, int32_t redraw) {
    constexpr int32_t none = -1;
    release(session, control->font);
    if (control->fontWanted.height != none || *control->fontWanted.face)
        control->font = FN_ResGetFont(session, &control->fontWanted);
    if (!control->window) return;
    const intptr_t style = GetWindowLongA(control->window, GWL_EXSTYLE);   // margins may change it
    SendMessageA(control->window, WM_SETFONT, control->font, redraw);
    constexpr uintptr_t both = EC_LEFTMARGIN | EC_RIGHTMARGIN;
    if (control->kind() == kind_drop_down && (control->style & CBS_DROPDOWNLIST) != CBS_DROPDOWNLIST)
        SendMessageA(GetWindow(control->window, GW_CHILD), EM_SETMARGINS, both, 0);
    if (control->kind() == kind_edit) SendMessageA(control->window, EM_SETMARGINS, both, 0);
    if (GetWindowLongA(control->window, GWL_EXSTYLE) != style) SetWindowLongA(control->window, GWL_EXSTYLE, style);
}

void FN_CtlResIcons(obThis* session, FN_CTLDATA* control) {
    release(session, control->icon);
    release(session, control->smallIcon);
    const char* name = control->type() == class_window     ? dataOf<WindowData>(*control).icon
                       : control->type() == class_rowscape ? dataOf<RowscapeData>(*control).icon
                                                           : nullptr;
    if (!name) return;
    control->icon = FN_ResGetIcon(session, control->window, name);
    control->smallIcon = FN_ResGetSmallIcon(session, control->window, name);
    SendMessageA(control->window, WM_SETICON, big, control->icon);
    SendMessageA(control->window, WM_SETICON, small, control->smallIcon);
}

void FN_CtlResFree(obThis* session, FN_CTLDATA* control) {
    release(session, control->background);
    release(session, control->cursor);
    release(session, control->font);
    release(session, control->icon);
    release(session, control->smallIcon);
}

HBRUSH FN_CtlColorMsg(HWND window, HWND fallback, HDC context) {
    if (!window) window = fallback;
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    if (!control) {   // the list of a drop-down list is a window of its own, right below it
        RECT place;
        if (!GetWindowRect(window, &place)) return 0;
        control = FN_CtlFromHwnd(WindowFromPoint({place.left, place.top - 1}));
        if (!control || control->kind() != kind_drop_down) return 0;
    }
    if (!isPushButton(control->type())) return FN_CtlColor(control->session, control, context);
    const FN_CTLDATA* parent = FN_CtlFromHwnd(GetParent(control->window));   // around the button its ground is seen
    if (!parent) return FN_CtlColor(control->session, control, context);
    const HBRUSH brush = std::exchange(control->background, parent->background);
    const uint32_t color = std::exchange(control->backColor, parent->backColor);
    const HBRUSH result = FN_CtlColor(control->session, control, context);
    control->background = brush;
    control->backColor = color;
    return result;
}

}   // namespace application

HBRUSH FN_CtlColor(obThis*, FN_CTLDATA* control, HDC context) {
    if (!control->controlClass->hasFont) return 0;
    const auto setTextColor = [&] {
        if (isPushButton(control->type())) return;
        SetTextColor(context, control->textColor & color_transparent ? GetSysColor(COLOR_WINDOWTEXT)
                                                                     : FN_ColorFromWord(control->textColor));
    };
    if (isQuiet(*control)) {
        setTextColor();
        return 0;
    }
    HBRUSH brush = 0;
    if (control->backColor & color_transparent) {
        brush = GetStockObject(NULL_BRUSH);
    } else {
        const COLORREF background = FN_ColorFromWord(control->backColor);
        SetBkColor(context, background);
        if (control->type() == class_masked_field) KZE_SetSpinBkColor(control->window, background);
        if (control->background) {
            POINT origin;
            ClientToScreen(control->window, &origin);
            UnrealizeObject(control->background);
            SetBrushOrgEx(context, origin.x, origin.y, nullptr);
            brush = control->background;
        }
    }
    setTextColor();
    return brush;
}
