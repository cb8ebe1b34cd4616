// The buttons of a window that Enter and Escape press, and how the first one looks. Controls of other programs may be such buttons, too.
//
// Several may have the field, such as one on each page of a tab control: the one that is seen counts. Of two that are seen it is the one that
// a script has chosen, and else the one nearest to the keys. While a push button has the keyboard, Enter presses that one.

#include <utility>

#include "objmgr/instances/instance_fields.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/updates.h"
#include "window/embedding/ole_controls.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"
#include "window/windows/window_data.h"

using namespace system_classes;

namespace {

bool isPushButton(const FN_CTLDATA* control) {
    return control && (control->type() == class_push_button || control->type() == class_picture_button);
}

uint32_t fieldFor(const FN_CTLDATA& button, uintptr_t key) {
    static_assert(ActiveXControl::DefaultButton == +PushButton::DefaultButton);
    if (key == VK_RETURN) return PushButton::DefaultButton;
    return isPushButton(&button) ? uint32_t{PushButton::CancelButton} : ActiveXControl::CancelButton;
}

struct Sought {
    uintptr_t key;
    HWND chosen;   // comes before the others
    bool isSeen;
    HWND other = 0;   // isn't meant

    HWND in(const FN_CTLDATA& parent) const {
        HWND found = 0;
        for (const FN_CTLDATA* child = parent.firstChild; child; child = child->nextSibling) {
            if (child->kind() == kind_shape || (isSeen && !(platform::styleOf(child->window) & WS_VISIBLE))) continue;
            const bool isButton = isPushButton(child) || child->type() == class_ole_control;
            const bool isMeant = isButton && child->window != other &&
                                 ob_get_int_field(child->session, child->instance, fieldFor(*child, key));
            const HWND each = isMeant ? child->window : in(*child);
            if (each && (!found || each == chosen)) found = each;
        }
        return found;
    }

    HWND on(const FN_CTLDATA& window) const {
        const HWND first = in(window), focus = GetFocus();
        if (!first || first == chosen || FN_FindFrameWindow(focus) != window.window) return first;
        return nearestTo(focus, [this](const FN_CTLDATA& around) { return in(around); });
    }
};

void showAsDefault(WindowState& window, HWND button) {
    const HWND before = std::exchange(window.shownDefaultButton, button);
    if (before == button) return;
    FN_ButtonDrawDefault(before, 0);
    FN_ButtonDrawDefault(button, 1);
}

// A script has set the field. The button that it takes the place of no longer has it.
void choose(obThis* session, const FN_CTLDATA& window, const FN_CTLDATA& button, uintptr_t key) {
    if (buttonFor(window, key) != button.window) return;
    const HWND before = Sought{key, 0, true, button.window}.on(window);
    if (const FN_CTLDATA* old = FN_CtlFromHwnd(before))
        ob_set_int_field(session, old->instance, fieldFor(*old, key), 0);
}

}   // namespace

inline namespace application {

HWND buttonFor(const FN_CTLDATA& window, uintptr_t key) {
    const auto& state = stateOf<WindowState>(window);
    const HWND chosen = key == VK_RETURN ? state.defaultButton : state.cancelButton;
    const HWND seen = Sought{key, chosen, true}.on(window);
    return seen ? seen : Sought{key, chosen, false}.in(window);
}

void showDefaultButton(HWND window, HWND focus) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    WindowState* state = windowStateOf(control);
    if (!state) return;
    const HWND shown = state->shownDefaultButton;
    const bool isWithin = focus && FN_FindFrameWindow(focus) == window;
    if (isWithin ? isPushButton(FN_CtlFromHwnd(focus)) : IsWindowEnabled(shown) && IsWindowVisible(shown)) return;
    showAsDefault(*state, buttonFor(*control, VK_RETURN));
}

void FN_ButtonFocused(HWND button) {
    FN_CTLDATA* window = FN_CtlFromHwnd(FN_FindFrameWindow(button));
    WindowState* state = windowStateOf(window);
    if (state && buttonFor(*window, VK_RETURN)) showAsDefault(*state, button);
}

void FN_WndSetCancel(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CTLDATA* window = FN_CtlFromHwnd(control->parent);
    WindowState* state = windowStateOf(window);
    if (!state || !updates::isSet(session, control, field)) return;
    state->cancelButton = control->window;
    choose(session, *window, *control, VK_ESCAPE);
}

void FN_WndSetDefault(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CTLDATA* window = FN_CtlFromHwnd(control->parent);
    WindowState* state = windowStateOf(window);
    if (!state) return;
    const bool isDefault = updates::isSet(session, control, field);
    if (!isDefault && state->shownDefaultButton != control->window) return;   // another one is
    if (isDefault) {
        state->defaultButton = control->window;
        choose(session, *window, *control, VK_RETURN);
    }
    showAsDefault(*state, buttonFor(*window, VK_RETURN));
}

void FN_ButtonDrawDefault(HWND button, int32_t on) {
    constexpr uint32_t low_byte = 0xFF;
    FN_CTLDATA* control = FN_CtlFromHwnd(button);
    if (!control) return;
    if (control->type() == class_picture_button) {
        stateOf<PictureState>(*control).showsDefault = on;
    } else if (control->type() == class_push_button) {
        const auto style = platform::styleOf(button);
        SendMessageA(button, BM_SETSTYLE, (on ? style | BS_DEFPUSHBUTTON : style & ~BS_DEFPUSHBUTTON) & low_byte, 0);
    } else if (control->type() == class_ole_control) {
        KZROI_ControlDisplayAsDefault(FN_OleObjectOf(control), on);
        if (!IsWindow(button)) return;
    }
    InvalidateRect(button, nullptr, 1);
    UpdateWindow(button);
}

}   // namespace application
