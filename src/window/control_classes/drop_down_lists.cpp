// Drop-down lists, also with a picture beside each item. The field and the list in them have procedures of their own.

#include "toolkit/input.h"
#include "toolkit/input_method.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "window/control_classes/control_class.h"
#include "window/control_classes/item_pictures.h"
#include "window/controls/control_messages.h"
#include "window/controls/filling.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using namespace item_pictures;
using namespace updates;
using filling::Fields;
using system_classes::DropDownList;
using system_classes::PictureDropDownList;

namespace {

void fill(Fields& fields) {
    fields.begin("combobox", CBS_NOINTEGRALHEIGHT);
    fields.appearance<DropDownList>();
    fields.control().text = fields.text(DropDownList::Text);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(DropDownList::Accelerator));
    if (fields.isSet(DropDownList::ListShown))
        fields.style(CBS_SIMPLE);
    else
        fields.style(fields.isSet(DropDownList::AllowEditing) ? CBS_DROPDOWN : CBS_DROPDOWNLIST);
    fields.style(CBS_AUTOHSCROLL, fields.isSet(DropDownList::AutoHScroll));
    fields.style(CBS_SORT, fields.isSet(DropDownList::Sorted));
    fields.style(WS_HSCROLL, fields.isSet(DropDownList::HScrollBar));
    fields.style(WS_VSCROLL, fields.isSet(DropDownList::VScrollBar));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(DropDownList::RightToLeft));
    fields.border(static_cast<uint32_t>(fields.number(DropDownList::BorderStyle)));
    auto& data = fields.data<ListData>();
    data.limit = fields.number(DropDownList::TextLimit);
    data.items = fields.texts(DropDownList::Items);
    if (fields.control().type() == class_picture_drop_down_list) {
        fields.style(CBS_OWNERDRAWFIXED | CBS_HASSTRINGS);
        data.pictureOfItem = fields.numbers(PictureDropDownList::PictureIndexes);
        data.pictures = fields.texts(PictureDropDownList::PictureNames);
    }
    fields.state<ListState>();
}

void setUp(obThis* session, FN_CTLDATA& control) {
    const auto& data = dataOf<ListData>(control);
    tell(control, CB_LIMITTEXT, static_cast<uintptr_t>(data.limit));
    addItems(control, data);
    if (!data.items.empty() && control.text && *control.text) {
        if (const HWND field = FN_FindChildByClass(control.window, "edit"))
            SetWindowTextA(field, control.text);
        else
            chooseItem(control.window, control.text);
    }
    if (control.type() == class_picture_drop_down_list) addListPictures(session, control, data);
    if (data.items.empty()) return;
    stateOf<ListState>(control).needsExtent = control.style & WS_HSCROLL;
    showRightEnd(control);
}

constexpr ChangedFields changes[] = {
    {DropDownList::InputMode, read_when_needed},
    {DropDownList::FontHeight, DropDownList::Enabled, appearance<DropDownList>},
    {DropDownList::Text, FN_UpdText},
    {DropDownList::AllowEditing, DropDownList::AutoHScroll, recreate},
    {DropDownList::Sorted, DropDownList::VScrollBar, recreate},
    {DropDownList::TextLimit, FN_UpdLimit},
    {DropDownList::Accelerator, accelerator},
    {DropDownList::BorderStyle, DropDownList::RightToLeft, recreate},
    {DropDownList::Reserved27, read_when_needed},
    {DropDownList::Items, read_when_needed},
    {PictureDropDownList::PictureIndexes, PictureDropDownList::PictureMaskColor, read_when_needed},
};
static_assert(control_classes::haveRows<DropDownList, changes>() &&
              control_classes::haveRows<PictureDropDownList, changes>());

bool isDroppedDown(HWND dropDown) {
    return SendMessageA(dropDown, CB_GETDROPPEDSTATE, 0, 0) != 0;
}

// Alt with these opens and closes the list.
bool isArrow(uintptr_t key) {
    return key == VK_UP || key == VK_DOWN;
}

void measureAnew(FN_CTLDATA* control) {   // with the next painting
    if (!control || !(control->style & WS_HSCROLL) || !control->state) return;
    stateOf<ListState>(*control).needsExtent = true;
}

// A press on the field counts as one on the drop-down list: it may begin a drag.
bool takesPress(const Message& message) {
    const uint16_t pressed = platform::lowHalf(static_cast<intptr_t>(message.word));
    if (pressed < WM_LBUTTONDOWN || pressed > WM_MBUTTONDBLCLK) return false;
    return FN_CtlDefaultProc(message.window, pressed, 0, message.value) != 0;
}

intptr_t byDropDown(const Message& message) {
    return message.byEvent(FN_CbToToken);
}

}   // namespace

CONTROL_PROCEDURE(FN_DropDownMainWnd) {
    const HWND window = message.window;
    if (const HBRUSH brush = colorsAskedFor(message)) return brush;
    FN_CTLDATA* control = message.control();
    switch (message.number) {
    case WM_SIZE: {   // it sizes itself; its fields have the height with the open list
        thread_local bool isSizing = false;
        if (isSizing) return message.toControl();
        isSizing = true;
        const intptr_t answer = message.byEvent(tokenOf("size"));
        isSizing = false;
        return answer;
    }
    case WM_SETFOCUS:
    case WM_CHAR: return byDropDown(message);
    case WM_PAINT: FN_ListPainted(control); break;
    case WM_ERASEBKGND:
        if (FN_CtlEraseBkgnd(window, static_cast<HDC>(message.word))) return 1;
        break;
    case WM_NCDESTROY:
        message.toControl();
        FN_CtlDefaultProc(window, message.number, message.word, message.value);
        return 0;
    case WM_KEYDOWN:
    case WM_KEYUP:
        if ((message.word == VK_RETURN || message.word == VK_ESCAPE) && isDroppedDown(window))
            return byDropDown(message);
        break;
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        if (isArrow(message.word)) return byDropDown(message);
        break;
    case CB_ADDSTRING:
    case CB_DELETESTRING:
    case CB_INSERTSTRING:
        measureAnew(control);
        InvalidateRect(window, nullptr, 1);
        break;
    case CB_SELECTSTRING: {
        const intptr_t item = byDropDown(message);   // the text sought may be only its beginning
        if (item >= 0)
            FN_CtlSetTextField(window, textOfItem(window, drop_down_messages, static_cast<int32_t>(item)).c_str());
        return item;
    }
    case CB_SETCURSEL:
        if (const auto item = static_cast<int32_t>(message.word); item != -1)
            FN_CtlSetTextField(window, textOfItem(window, drop_down_messages, item).c_str());
        break;
    case WM_PARENTNOTIFY:
        if (takesPress(message)) return 0;
        break;
    default: break;
    }
    return answerUsual(message, FN_CbToToken);
}

CONTROL_PROCEDURE(FN_DropDownEditWnd) {
    const HWND window = message.window, dropDown = GetParent(window);
    const auto isForDropDown = [&] {
        return FN_CtlDefaultProc(dropDown, message.number, message.word, message.value) != 0;
    };
    switch (message.number) {
    case WM_SETFOCUS:
    case WM_IME_NOTIFY: keepInputMode(dropDown, message.number, message.word); break;
    case WM_KILLFOCUS: FN_EditNotifyModified(dropDown, window, drop_down_modified); break;
    case WM_SYSCOLORCHANGE: break;
    case WM_KEYDOWN: {
        const bool isEnter = message.word == VK_RETURN;
        if (isEnter) FN_EditNotifyModified(dropDown, window, drop_down_modified);
        const bool isForList = (isEnter || message.word == VK_ESCAPE) && isDroppedDown(dropDown) &&
                               (GetWindowLongA(dropDown, GWL_STYLE) & CBS_DROPDOWNLIST) == CBS_DROPDOWN;
        if (!isForList && FN_CtlKeyDown(dropDown, message.number, message.word, message.value)) return 0;
        break;
    }
    case WM_CHAR:
        if (message.word == VK_TAB || message.word == VK_RETURN) return 0;
        break;
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        if (!isArrow(message.word) && isForDropDown()) return 0;
        break;
    case WM_MOUSEMOVE: message.toWindow(dropDown); break;
    case WM_NCDESTROY: break;   // the drop-down list lives on for a moment
    default:
        if (isForDropDown()) return 0;
    }
    return message.toControl();
}

CONTROL_PROCEDURE(FN_DropDownListWnd) {
    const HWND dropDown = GetParent(message.window);
    if (message.number == WM_MOUSEMOVE) message.toWindow(dropDown);
    if (message.number == WM_LBUTTONDOWN && FN_CtlDefaultProc(dropDown, message.number, message.word, message.value))
        return 0;
    return message.toControl();
}

namespace control_classes {

extern constexpr ControlClass drop_down_list{
    .kind = kind_drop_down,
    .fill = fill,
    .procedure = FN_DropDownMainWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .draw = drawItem,
    .inputMethodField = DropDownList::InputMode,
    .hasFont = true,
    .hasBackground = true,
    .isGreyed = true,
};

}   // namespace control_classes
