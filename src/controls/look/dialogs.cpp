// Dialogs and controls as other modules show them, and the pens that they draw with.

#include <atomic>
#include <utility>

#include "controls/drawing_helpers.h"
#include "controls/look/control_look.h"
#include "controls/look/subclassed.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/look.h"

using namespace control_look;

namespace {

// Guards `starts` and `pens`; `enable_modeless` is atomic and needs no lock.
CRITICAL_SECTION pens_lock;
int32_t starts = 0;
constexpr int32_t pen_colors[] = {COLOR_BTNFACE, COLOR_WINDOWFRAME, COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT};
// Runs parallel to `pen_colors`. A pen is made when it is first asked for, and 0 means that there
// is none yet.
HPEN pens[std::size(pen_colors)];   // the first one stands for all other colours

std::atomic<EnableModelessProc> enable_modeless = nullptr;

// The caller holds `pens_lock`. Each place is set to 0, so that `KZC_Get3DPen` makes a new pen in
// the current colour. Pens handed out earlier have to be asked for again.
void deletePens() {
    for (HPEN& pen : pens)
        if (const HPEN old = std::exchange(pen, 0)) DeleteObject(old);
}

// What is drawn around a control vanishes with it.
int32_t hide(HWND window) {
    constexpr const char* with_frames[] = {"button", "combobox",   "edit",     "listbox",
                                           "kzrs80", "kzdrawtb80", "kzedit80", "static"};
    const HWND parent = GetParent(window);
    for (const char* name : with_frames) {
        if (!parent || !hasClass(window, name)) continue;
        RECT box = platform::windowPlace(window);
        POINT shift;
        MapWindowPoints(0, parent, &shift, 1);
        // The place on the screen becomes one in the parent's client area, grown by two border
        // widths on each side: with borders of 1, a box from 10 to 110 becomes 8 to 112. This also
        // erases a frame painted just outside the control.
        box =
            box.movedBy(shift.x, shift.y).grownBy(2 * GetSystemMetrics(SM_CXBORDER), 2 * GetSystemMetrics(SM_CYBORDER));
        InvalidateRect(parent, &box, 1);
    }
    return ShowWindow(window, SW_HIDE);
}

}   // namespace

int32_t KZC_Initialize(HMODULE) {
    Locked guard(pens_lock);
    ++starts;
    return 1;
}

int32_t KZC_Terminate() {
    Locked guard(pens_lock);
    // After two starts the first call returns 1 and keeps the pens; the second deletes them and
    // returns 0. Further calls return 0 and never take the count below it.
    if (starts == 0 || --starts > 0) return starts;
    deletePens();
    return 0;
}

void KZC_SysColorChange() {   // they are made anew when they are asked for
    Locked guard(pens_lock);
    deletePens();
}

HPEN KZC_Get3DPen(int32_t systemColor) {
    Locked guard(pens_lock);
    // Stays 0 for a colour that isn't in the table, which then gets the pen of COLOR_BTNFACE.
    size_t index = 0;
    for (size_t i = 0; i < std::size(pen_colors); ++i)
        if (pen_colors[i] == systemColor) index = i;
    if (!pens[index]) pens[index] = CreatePen(PS_SOLID, 1, GetSysColor(pen_colors[index]));
    return pens[index];
}

int32_t KZC_ShowWindow(HWND window, int32_t command) {
    if (command == SW_HIDE) return withinMemory(0, [&] { return hide(window); });
    if (command != SW_SHOWNORMAL && command != SW_SHOW) return ShowWindow(window, command);
    // The whole client area is marked, so that UpdateWindow has it painted before this returns.
    // The answer is then that of UpdateWindow, whereas the other commands answer whether the
    // window was visible before.
    InvalidateRect(window, nullptr, 1);
    ShowWindow(window, command);
    return UpdateWindow(window);
}

EnableModelessProc KZC_SetAppEnableModelessProc(EnableModelessProc procedure) {
    return enable_modeless = procedure;
}

intptr_t KZC_DialogBoxParam(HMODULE module, uint16_t dialog, HWND owner, DLGPROC procedure, intptr_t value) {
    // Read once, so that the same procedure is asked before the dialog and told after it, even if
    // another one is set while the dialog is open. The second call gets the caller's owner, not
    // the window that the first one answered.
    const EnableModelessProc ask = enable_modeless;
    const intptr_t answer =
        DialogBoxParamA(module, platform::atomName(dialog), ask ? ask(0, owner) : owner, procedure, value);
    if (ask) ask(1, owner);
    return answer;
}

intptr_t KZC_DialogBox(HMODULE module, uint16_t dialog, HWND owner, DLGPROC procedure) {
    return KZC_DialogBoxParam(module, dialog, owner, procedure, 0);
}

int32_t KZC_ChooseColor(CHOOSECOLORA* dialog) {
    return ChooseColorA(dialog);
}
int32_t KZC_ChooseFont(CHOOSEFONTA* dialog) {
    return ChooseFontA(dialog);
}

uint32_t KZC_DialogPaintBorder(HWND window) {
    const auto look = static_cast<uint32_t>(GetWindowLongA(window, GWL_EXSTYLE)), style = platform::styleOf(window);
    if (!(look & WS_EX_DLGMODALFRAME)) return look;
    RECT box = platform::windowPlace(window);
    // A context from GetWindowDC has its origin at the window's upper left corner, so the box has
    // to start at 0, 0.
    box = box.movedBy(-box.left, -box.top);
    const bool hasBorder = style & WS_BORDER;
    // The raised edge takes the outer 2 pixels, and this is what remains of the frame. A dialog
    // frame of 3 and a border of 1 leave a band of 2.
    const int32_t across = GetSystemMetrics(SM_CXDLGFRAME) + (hasBorder ? GetSystemMetrics(SM_CXBORDER) : 0) - 2,
                  along = GetSystemMetrics(SM_CYDLGFRAME) + (hasBorder ? GetSystemMetrics(SM_CYBORDER) : 0) - 2;

    const HDC context = GetWindowDC(window);
    osDrawEdge3D(context, &box, EDGE_RAISED, BF_RECT);
    const RECT outside = box.grownBy(-2, -2), inside = outside.grownBy(-across, -along);
    // The upper and lower bands take the full width, and those at the sides only fill the height
    // between them.
    const RECT bands[] = {{outside.left, outside.top, outside.right, inside.top},
                          {outside.left, inside.bottom, outside.right, outside.bottom},
                          {outside.left, inside.top, inside.left, inside.bottom},
                          {inside.right, inside.top, outside.right, inside.bottom}};
    for (const RECT& band : bands) platform::fillInSystemColor(context, band, COLOR_BTNFACE);
    // WS_CAPTION consists of two bits, one of them WS_BORDER, so a test for any of them would also
    // find windows without a caption.
    if ((style & WS_CAPTION) == WS_CAPTION) {
        const RECT caption{inside.left, inside.top, inside.right, inside.top + GetSystemMetrics(SM_CYCAPTION) - 1};
        osDrawEdge3D(context, &caption, BDR_SUNKENOUTER, BF_RECT);
    }
    ReleaseDC(window, context);
    return look;
}

intptr_t KZC_CallWndProcHook3D(int32_t, uintptr_t, intptr_t) {
    return 0;
}
intptr_t KZC_CBTHook3D(int32_t, uintptr_t, intptr_t) {
    return 0;
}
