#include "window/windows/option_groups.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <vector>

#include "objmgr/instances/instance_fields.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_classes/control_class.h"
#include "window/control_data.h"
#include "window/object_fields.h"
#include "window/windows/keyboard.h"

using namespace system_classes;

namespace {

struct Button {
    FN_CTLDATA* control;
    HWND group;
    POINT place;
};

RECT placeOf(obThis* session, ob_obinst* control) {
    const auto side = [&](uint32_t field) { return ob_get_int_field(session, control, field); };
    const int32_t x = side(OptionButton::X), y = side(OptionButton::Y);
    return {x, y, x + side(OptionButton::Width), y + side(OptionButton::Height)};
}

bool isAutomatic(const FN_CTLDATA* control) {
    return control->instance && ob_get_int_field(control->session, control->instance, OptionButton::AutoCheck);
}

// Frames may lie in each other: the one whose left edge is nearest counts.
ob_obinst* frameAround(obThis* session, ob_obinst* button, const std::vector<ob_obinst*>& siblings) {
    const RECT place = placeOf(session, button);
    ob_obinst* nearest = nullptr;
    int32_t shortest = 0x7FFF;
    for (ob_obinst* each : siblings) {
        if (systemClassOf(session, each) != class_group_frame) continue;
        const RECT frame = placeOf(session, each);
        if (!frame.contains({place.left, place.top}) || place.left - frame.left >= shortest) continue;
        shortest = place.left - frame.left;
        nearest = each;
    }
    return nearest;
}

template <class Visit>
void eachOfGroup(HWND button, Visit visit) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(button);
    if (!control || control->type() != class_option_button) return;
    const OptionButtonState group = stateOf<OptionButtonState>(*control);
    if (group.firstId < 0) return;
    for (int32_t id = group.firstId; id <= group.lastId; ++id)
        if (const HWND other = GetDlgItem(GetParent(button), id); FN_CtlFromHwnd(other)) visit(other);
}

std::vector<HWND> groupOf(HWND button) {
    std::vector<HWND> group;
    eachOfGroup(button, [&](HWND other) { group.push_back(other); });
    return group;
}

// The window layer chooses it itself: the platform knows no frames.
void makePlain(const FN_CTLDATA* control) {
    const auto style = platform::styleOf(control->window);
    if ((style & 0xF) == BS_AUTORADIOBUTTON)
        SetWindowLongA(control->window, GWL_STYLE, static_cast<intptr_t>((style & ~0xFu) | BS_RADIOBUTTON));
}

void number(std::vector<Button>& buttons) {
    int32_t id = 1;
    for (auto first = buttons.begin(); first != buttons.end();) {
        const auto end =
            std::find_if(first, buttons.end(), [&](const Button& each) { return each.group != first->group; });
        const int32_t firstId = id, lastId = id + static_cast<int32_t>(end - first) - 1;
        for (; first != end; ++first) {
            stateOf<OptionButtonState>(*first->control).group = first->group;
            stateOf<OptionButtonState>(*first->control).firstId = firstId;
            stateOf<OptionButtonState>(*first->control).lastId = lastId;
            SetWindowLongA(first->control->window, GWL_ID, id++);
        }
    }
}

}   // namespace

void option_groups::chooseWithoutWindow(obThis* session, ob_obinst* button) {
    ob_obinst* const parent = ob_get_parent_obinst(session, button);
    const ControlClass* const around = parent ? control_classes::find(systemClassOf(session, parent)) : nullptr;
    if (!around || !around->controlsField) return;
    const std::vector<ob_obinst*> siblings = objectsIn(session, parent, around->controlsField);
    const ob_obinst* const frame = frameAround(session, button, siblings);
    for (ob_obinst* each : siblings)
        if (each != button && systemClassOf(session, each) == class_option_button &&
            ob_get_int_field(session, each, OptionButton::AutoCheck) && frameAround(session, each, siblings) == frame)
            ob_set_int_field(session, each, OptionButton::Checked, 0);
}

HWND option_groups::next(HWND button, bool forwards) {
    std::vector<HWND> group = groupOf(button);
    if (!forwards) std::ranges::reverse(group);
    const auto own = std::ranges::find(group, button);
    if (own == group.end()) return 0;
    std::rotate(group.begin(), own, group.end());
    const auto found = std::find_if(group.begin() + 1, group.end(), isUsable);
    return found == group.end() ? 0 : *found;
}

inline namespace application {

void FN_RadioGroupsBuild(HWND window) {
    const FN_CTLDATA* parent = FN_CtlFromHwnd(window);
    if (!parent) return;
    obThis* const session = parent->session;
    std::vector<ob_obinst*> siblings;
    for (const FN_CTLDATA* child = parent->firstChild; child; child = child->nextSibling)
        if (child->instance) siblings.push_back(child->instance);
    std::vector<Button> buttons;
    for (FN_CTLDATA* child = parent->firstChild; child; child = child->nextSibling) {
        if (child->type() != class_option_button || !child->window || !child->state) continue;
        const RECT place = placeOf(session, child->instance);
        const FN_CTLDATA* const frame = FN_CtlFromInst(session, frameAround(session, child->instance, siblings));
        buttons.push_back({child, frame ? frame->window : 0, {place.left, place.top}});
    }
    std::ranges::sort(buttons, {}, [](const Button& each) {   // those without a frame come last
        return std::tuple(!each.group, each.group, each.place.x, each.place.y);
    });
    if (!buttons.empty() && buttons[0].group)
        for (const Button& each : buttons)
            if (isAutomatic(each.control)) makePlain(each.control);
    number(buttons);
}

int32_t FN_RadioCheckInGroup(FN_CTLDATA* button, int32_t clicked) {
    if (!clicked || !button->state || stateOf<OptionButtonState>(*button).firstId < 0) return 0;
    const HWND window = button->window;
    eachOfGroup(window, [&](HWND other) {
        if (isAutomatic(FN_CtlFromHwnd(other))) SendMessageA(other, BM_SETCHECK, other == window, 0);
    });
    const FN_CTLDATA* still = FN_CtlFromHwnd(window);
    return still && isAutomatic(still);
}

void FN_GroupBoxFocus(HWND group) {
    const FN_CTLDATA* frame = FN_CtlFromHwnd(group);
    const FN_CTLDATA* parent = frame ? FN_CtlFromHwnd(GetParent(group)) : nullptr;
    const FN_CTLDATA* button = parent ? parent->firstChild : nullptr;
    while (button && (button->type() != class_option_button || !button->state ||
                      stateOf<OptionButtonState>(*button).group != group))
        button = button->nextSibling;
    if (!button) return;
    std::vector<HWND> buttons = groupOf(button->window);
    std::erase_if(buttons, std::not_fn(isUsable));
    const auto checked =
        std::ranges::find_if(buttons, [](HWND each) { return SendMessageA(each, BM_GETCHECK, 0, 0) != 0; });
    if (!buttons.empty()) SetFocus(checked == buttons.end() ? buttons[0] : *checked);
}

}   // namespace application
