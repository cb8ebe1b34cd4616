// The procedures of fields for text, and of drop-down lists with the field and the list in them.
//
// A field has its characters itself: none of them stands for another control. Tab, Enter and Escape belong to the window, unless
// a field with several lines takes them.

#include <string>

#include "objmgr/instances/instance_fields.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/input_method.h"
#include "toolkit/list_controls.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "window/controls/control_messages.h"
#include "window/controls/creation.h"
#include "window/events/believed_values.h"
#include "window/lists/lists.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using system_classes::MaskedField;
using system_classes::RichTextControl;
using system_classes::TextField;

namespace {

bool isDown(int32_t key) {
    return GetKeyState(key) < 0;
}

const FieldData* dataOfField(const Message& message) {
    const FN_CTLDATA* control = message.control();
    return control ? static_cast<const FieldData*>(control->data.get()) : nullptr;
}

// What would change the text while nobody may. Ctrl+Insert only copies.
bool refusesKey(const Message& message) {
    const FieldData* data = dataOfField(message);
    if (!data || !data->isDisplayOnly) return false;
    return message.word == VK_BACK || message.word == VK_DELETE || (message.word == VK_INSERT && !isDown(VK_CONTROL));
}
bool refusesCharacter(const Message& message) {
    const FieldData* data = dataOfField(message);
    if (data && data->isDisplayOnly) MessageBeep(MB_OK);
    return data && data->isDisplayOnly;
}

bool isForWindow(const Message& message) {
    return FN_CtlKeyDown(message.window, message.number, message.word, message.value) != 0;
}

intptr_t answerLine(const Message& message) {
    switch (message.number) {
    case WM_SETFOCUS: FN_CtlSetImeMode(message.window, TextField::InputMode); break;
    case WM_KEYDOWN:
        if (message.word == VK_RETURN) FN_EditNotifyModified(message.window, message.window, edit_modified);
        return isForWindow(message) || refusesKey(message) ? 0 : message.byEvent(FN_EmToToken);
    case WM_CHAR:
        if (message.word == VK_TAB || message.word == VK_RETURN || message.word == VK_ESCAPE) return 0;
        return refusesCharacter(message) ? 0 : message.byEvent(FN_EmToToken);
    case WM_IME_NOTIFY: FN_CtlImeNotify(message.window, TextField::InputMode, message.word); break;
    default: break;
    }
    return answerUsual(message, FN_EmToToken);
}

intptr_t endField(const Message& message) {   // the field still finds its descriptor while it ends
    const intptr_t answer = message.byEvent(FN_EmToToken);
    FN_CtlDefaultProc(message.window, message.number, message.word, message.value);
    return answer;
}

}   // namespace

CONTROL_PROCEDURE(FN_SingleLineEditWnd) {
    return answerLine(message);
}

CONTROL_PROCEDURE(FN_EditMaskWnd) {
    if (message.number == WM_NCDESTROY) return endField(message);
    if (message.number != WM_SETTEXT || !believed_values::canBePassedOn(message.number, message.value))
        return answerLine(message);
    FN_CtlSetTextCopy(message.window, reinterpret_cast<const char*>(message.value), MaskedField::Text);
    const intptr_t answer = message.byEvent(FN_EmToToken);
    SendMessageA(message.window, EM_SETMODIFY, 1, 0);
    return answer;
}

CONTROL_PROCEDURE(FN_MultiLineEditWnd) {
    const FN_CTLDATA* control = message.control();
    const bool takesEnter = control && static_cast<const TextAreaData&>(*control->data).takesEnter;
    const auto hasDefault = [&] { return FN_WndHasDefaultButton(message.window) != 0; };
    switch (message.number) {
    case WM_SETFOCUS: FN_CtlSetImeMode(message.window, TextField::InputMode); break;
    case WM_NCDESTROY: return endField(message);
    case WM_KEYDOWN: {
        const bool isItsEnter = message.word == VK_RETURN && (takesEnter || !hasDefault());
        return refusesKey(message) || (!isItsEnter && isForWindow(message)) ? 0 : message.byEvent(FN_EmToToken);
    }
    case WM_KEYUP:
        if (message.word == VK_RETURN && !(takesEnter && !hasDefault())) return 0;
        break;
    case WM_CHAR:
        if (message.word == VK_TAB && !isDown(VK_CONTROL)) return 0;
        if (message.word == VK_RETURN && !takesEnter && hasDefault()) return 0;
        return refusesCharacter(message) ? 0 : message.byEvent(FN_EmToToken);
    case WM_IME_NOTIFY: FN_CtlImeNotify(message.window, TextField::InputMode, message.word); break;
    default: break;
    }
    return answerUsual(message, FN_EmToToken);
}

CONTROL_PROCEDURE(FN_RichTextEditWnd) {
    constexpr uint32_t field_id = 3232, field_focused = 35;   // of the engine's own field
    const HWND window = message.window;
    const bool isEnter = message.word == VK_RETURN;
    switch (message.number) {
    case WM_KILLFOCUS: FN_EditNotifyModified(window, window, rich_text_modified); break;
    case WM_SETFOCUS: FN_CtlSetImeMode(window, RichTextControl::InputMode); break;
    case WM_COMMAND:
        if (message.word == platform::halves(field_id, field_focused))
            FN_CtlSetImeMode(window, RichTextControl::InputMode);
        break;
    case WM_KEYDOWN: return isForWindow(message) ? 0 : message.byEvent();
    case WM_KEYUP:
        if (isEnter && FN_WndHasDefaultButton(window)) return 0;
        break;
    case WM_CHAR:
        if (message.word == VK_TAB && !isDown(VK_CONTROL)) return 0;
        return isEnter && FN_WndHasDefaultButton(window) ? 0 : message.byEvent();
    case WM_IME_NOTIFY: FN_CtlImeNotify(window, RichTextControl::InputMode, message.word); break;
    default: break;
    }
    return answerUsual(message);
}

// ---- drop-down lists

namespace {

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
    case WM_PAINT:
        if (control && control->state && stateOf<ListState>(*control).needsExtent) {
            stateOf<ListState>(*control).needsExtent = false;
            FN_ComboSetExtent(control->session, control);
        }
        break;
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
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
        if (const HBRUSH brush =
                FN_CtlColorMsg(static_cast<HWND>(message.value), window, static_cast<HDC>(message.word)))
            return brush;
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
    case WM_SETFOCUS: FN_CtlSetImeMode(dropDown, TextField::InputMode); break;
    case WM_KILLFOCUS: FN_EditNotifyModified(dropDown, window, drop_down_modified); break;
    case WM_SYSCOLORCHANGE: break;
    case WM_KEYDOWN: {
        const bool isEnter = message.word == VK_RETURN;
        if (isEnter) FN_EditNotifyModified(dropDown, window, drop_down_modified);
        const bool isForList = isEnter && isDroppedDown(dropDown) &&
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
    case WM_IME_NOTIFY: FN_CtlImeNotify(dropDown, TextField::InputMode, message.word); break;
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
