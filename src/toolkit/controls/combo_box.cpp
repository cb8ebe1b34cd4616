#include "toolkit/controls/combo_box.h"

#include <algorithm>
#include <cstring>

#include "platform/hand_out.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/edit.h"
#include "toolkit/controls/list_box.h"
#include "toolkit/font.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/message.h"
#include "toolkit/windows/classes.h"

namespace platform::controls {

namespace {

constexpr uint32_t list_id = 1000, edit_id = 1001;
constexpr char combo_property[] = "#Combo";   // of the edit: whose it is

const windows::SystemClasses combo_class([] {
    registerControl("combobox", ComboBox::procedure, ComboBox::extra_bytes, 0);
});

struct StylePair {
    uint32_t combo, list;
};
constexpr StylePair shared_styles[] = {{CBS_SORT, LBS_SORT},
                                       {CBS_HASSTRINGS, LBS_HASSTRINGS},
                                       {CBS_OWNERDRAWFIXED, LBS_OWNERDRAWFIXED},
                                       {CBS_OWNERDRAWVARIABLE, LBS_OWNERDRAWVARIABLE},
                                       {CBS_DISABLENOSCROLL, LBS_DISABLENOSCROLL},
                                       {CBS_AUTOHSCROLL, 0},
                                       {WS_HSCROLL, WS_HSCROLL}};

}   // namespace

// The edit's keys that mean the list come here first.
intptr_t ComboBox::editProcedure(HWND edit, uint32_t message, uintptr_t word, intptr_t value) {
    const bool isKey = message == WM_KEYDOWN || message == WM_SYSKEYDOWN;
    // A program may have given the edit another parent.
    ComboBox* combo = isKey || message == WM_GETDLGCODE ? of(GetPropA(edit, combo_property)) : nullptr;
    const intptr_t done = !combo ? 0 : use(*combo, [&]() -> intptr_t {
        if (!isKey) return combo->wantedKeys(value);
        return withinMemory(false, [&] { return combo->pressKey(message, static_cast<int32_t>(word)); });
    });
    if (done) return isKey ? 0 : done;
    return Edit::procedure(edit, message, word, value);
}

intptr_t ComboBox::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_CREATE: return make(*reinterpret_cast<const CREATESTRUCTA*>(value)) ? 0 : -1;
    case WM_DESTROY:
        close(false);
        if (IsWindow(list_)) DestroyWindow(list_);
        return 0;

    // All of it is the control's own, whatever edge and bars the styles ask for: these mean the list.
    case WM_NCCALCSIZE: return 0;
    case WM_NCPAINT: return 0;
    case WM_NCHITTEST: return HTCLIENT;
    case WM_WINDOWPOSCHANGING: takeHeight(*reinterpret_cast<WINDOWPOS*>(value)); return 0;
    case WM_SIZE:
        close(false);
        layOut();
        return 0;
    case WM_MOVE:
        if (isOpen_) placeList(SWP_NOZORDER);
        return 0;
    case WM_STYLECHANGED:
        if (word == static_cast<uintptr_t>(GWL_STYLE)) style_ = reinterpret_cast<const STYLESTRUCT*>(value)->after;
        return 0;

    case WM_SETFONT: setFont(static_cast<HFONT>(word), value & 1); return 0;
    case WM_GETFONT: return font_;
    case WM_SETTEXT: return setText(reinterpret_cast<const char*>(value));
    case WM_GETTEXT: return handOutCut(text(), reinterpret_cast<char*>(value), static_cast<uint32_t>(word));
    case WM_GETTEXTLENGTH: return static_cast<intptr_t>(text().size());
    case WM_CUT:
    case WM_COPY:
    case WM_PASTE:
    case WM_CLEAR:
    case WM_UNDO: return edit_ ? toEdit(message, word, value) : 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS | wantedKeys(value);
    case WM_ENABLE:
        close(false);
        if (edit_) EnableWindow(edit_, static_cast<int32_t>(word));
        if (kind() == CBS_SIMPLE) EnableWindow(list_, static_cast<int32_t>(word));
        redrawField();
        return 0;

    case WM_ERASEBKGND: return 1;   // painting covers everything
    case WM_PAINT: {
        const Painting context(window_, static_cast<HDC>(word), font_);
        paint(context);
        return 0;
    }
    // The parent colours the parts as it colours the whole.
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORSTATIC:
    case WM_CTLCOLORLISTBOX: return SendMessageA(GetParent(window_), message, word, value);
    case WM_COMMAND: return hear(static_cast<HWND>(value), highHalf(static_cast<intptr_t>(word)));

    case WM_SETFOCUS: {
        if (!edit_) return focusChanged(true), 0;
        const bool isBack = static_cast<HWND>(word) == edit_ || isComingBack();
        SetFocus(edit_);
        // Who comes here by a key writes a new text, or goes on. Who comes back from a look elsewhere goes on writing.
        if (!isBack) toEdit(EM_SETSEL, 0, -1);
        return 0;
    }
    case WM_KILLFOCUS:
        if (!edit_) focusChanged(false);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: press(platform::pointOf(value)); return 0;
    case WM_MOUSEMOVE:
        tellWhenLeft(window_);
        pointAt(platform::pointOf(value));
        return 0;
    case WM_MOUSELEAVE: pointAt({-1, -1}); return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        return pressKey(message, static_cast<int32_t>(word)) ? 0 : DefWindowProcA(window_, message, word, value);
    case WM_CHAR:
        if (!edit_) passToList(message, word, value);
        return 0;
    default:
        return message >= CB_GETEDITSEL && message <= CB_SETDROPPEDWIDTH
                   ? answerCombo(message, word, value)
                   : DefWindowProcA(window_, message, word, value);
    }
}

intptr_t ComboBox::answerCombo(uint32_t message, uintptr_t word, intptr_t value) {
    const auto index = static_cast<int32_t>(word);   // -1 in callers with 32 bits as well
    switch (message) {
    case CB_ADDSTRING:
    case CB_INSERTSTRING: {
        const intptr_t added = toList(message == CB_ADDSTRING ? LB_ADDSTRING : LB_INSERTSTRING, word, value);
        if (added >= 0 && added == shownItem()) redrawField();   // it has come back
        if (isOpen_) placeList(SWP_NOZORDER);
        return added;
    }
    case CB_DELETESTRING: {
        const intptr_t left = toList(LB_DELETESTRING, word, value);
        if (isOpen_) placeList(SWP_NOZORDER);
        redrawField();
        return left;
    }
    case CB_RESETCONTENT:
        toList(LB_RESETCONTENT);
        if (!edit_ || !isUnprompted()) showSelected();   // else somebody may be typing there
        return CB_OKAY;
    case CB_GETCOUNT: return toList(LB_GETCOUNT);
    case CB_GETLBTEXT: return toList(LB_GETTEXT, word, value);
    case CB_GETLBTEXTLEN: return toList(LB_GETTEXTLEN, word, value);
    case CB_GETITEMDATA: return toList(LB_GETITEMDATA, word, value);
    case CB_SETITEMDATA: {
        const intptr_t done = toList(LB_SETITEMDATA, word, value);
        redrawField();
        return done;
    }
    case CB_FINDSTRING: return toList(LB_FINDSTRING, word, value);
    case CB_FINDSTRINGEXACT: return toList(LB_FINDSTRINGEXACT, word, value);
    case CB_GETCURSEL: return toList(LB_GETCURSEL);
    case CB_SETCURSEL:
    case CB_SELECTSTRING: {
        // What a timer selects is seen in the field, and somebody goes on with what he has marked in the open list.
        const intptr_t marked = toList(LB_GETCURSEL);
        const bool isHis = isOpen_ && marked >= 0 && marked != selectedBefore_ && platform::isUnprompted();
        const intptr_t selected = toList(message == CB_SETCURSEL ? LB_SETCURSEL : LB_SELECTSTRING, word, value);
        selectedBefore_ = static_cast<int32_t>(toList(LB_GETCURSEL));   // an open list stays with it
        if (selected != LB_ERR || message == CB_SETCURSEL) showSelected();
        if (isHis) toList(LB_SETCURSEL, static_cast<uintptr_t>(marked));
        return selected;
    }
    case CB_GETTOPINDEX: return toList(LB_GETTOPINDEX);
    case CB_SETTOPINDEX: return toList(LB_SETTOPINDEX, word, value);
    case CB_GETHORIZONTALEXTENT: return toList(LB_GETHORIZONTALEXTENT);
    case CB_SETHORIZONTALEXTENT: return toList(LB_SETHORIZONTALEXTENT, word, value);

    case CB_LIMITTEXT: toEdit(EM_LIMITTEXT, word, value); return 1;
    case CB_GETEDITSEL: return toEdit(EM_GETSEL, word, value);
    case CB_SETEDITSEL: {
        const int32_t from = static_cast<int16_t>(lowHalf(value)), to = static_cast<int16_t>(highHalf(value));
        return toEdit(EM_SETSEL, static_cast<uintptr_t>(from), to);
    }

    case CB_GETITEMHEIGHT: return index == -1 ? itemHeight_ : toList(LB_GETITEMHEIGHT, word, value);
    case CB_SETITEMHEIGHT:
        if (index != -1) return toList(LB_SETITEMHEIGHT, word, value);
        if (!lowHalf(value)) return CB_ERR;
        hasOwnHeight_ = true;
        itemHeight_ = lowHalf(value);
        fitField();
        return CB_OKAY;
    case CB_SHOWDROPDOWN:
        if (word)
            open();
        else
            close(false);
        return 1;
    case CB_GETDROPPEDSTATE: return isOpen_;
    case CB_GETDROPPEDCONTROLRECT: {   // with the list open
        const RECT field = platform::windowPlace(window_);
        *reinterpret_cast<RECT*>(value) = field.with(placeOfList());
        return 1;
    }
    case CB_SETDROPPEDWIDTH: listWidth_ = index; return std::max(listWidth_, placeOfList().width());
    case CB_GETDROPPEDWIDTH: return placeOfList().width();
    default: return DefWindowProcA(window_, message, word, value);
    }
}

// ---- the parts ---------------------------------------------------------------------------------------------------------

bool ComboBox::make(const CREATESTRUCTA& creation) {
    const bool isSimple = kind() == CBS_SIMPLE;
    const uint32_t sides = static_cast<uint32_t>(GetWindowLongA(window_, GWL_EXSTYLE)) &
                           (WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR);
    openHeight_ = creation.height;
    measure();
    if (kind() != CBS_DROPDOWNLIST) {
        const uint32_t style = WS_CHILD | WS_VISIBLE | (is(CBS_AUTOHSCROLL) ? ES_AUTOHSCROLL : 0) |
                               (is(CBS_UPPERCASE) ? ES_UPPERCASE : 0) | (is(CBS_LOWERCASE) ? ES_LOWERCASE : 0) |
                               (sides & WS_EX_RIGHT ? ES_RIGHT : 0) | (is(WS_DISABLED) ? WS_DISABLED : 0);
        edit_ = CreateWindowExA(sides & WS_EX_RTLREADING, "edit", "", style, 0, 0, 0, 0, window_, edit_id,
                                creation.instance, nullptr);
        if (!edit_) return false;
        SetPropA(edit_, combo_property, window_);
        SetWindowLongA(edit_, GWL_WNDPROC, reinterpret_cast<intptr_t>(editProcedure));
    }
    uint32_t style = LBS_NOTIFY | LBS_NOINTEGRALHEIGHT | WS_BORDER | WS_VSCROLL | WS_CLIPSIBLINGS;
    for (const auto& [own, ofList] : shared_styles)
        if (is(own)) style |= ofList;
    const uint32_t extended = sides | (isSimple ? 0 : WS_EX_TOOLWINDOW | WS_EX_TOPMOST);
    list_ = CreateWindowExA(extended, "ComboLBox", "", style | (isSimple ? WS_CHILD | WS_VISIBLE : WS_POPUP), 0, 0, 0,
                            0, isSimple ? window_ : 0, isSimple ? list_id : 0, creation.instance,
                            reinterpret_cast<void*>(static_cast<uintptr_t>(window_)));
    if (!list_) return false;
    for (int32_t* each : {&selectedBefore_, &keyed_}) ListBox::of(list_)->follow(*each);
    setFont(0, false);
    fitField();
    layOut();
    if (creation.title && *creation.title) setText(creation.title);
    return true;
}

// The parent tells the height of the field when it draws the items.
void ComboBox::measure() {
    if (!ownsDrawing()) return;
    const auto id = static_cast<uint32_t>(GetDlgCtrlID(window_));
    MEASUREITEMSTRUCT measured{ODT_COMBOBOX, id, UINT32_MAX, 0, static_cast<uint32_t>(itemHeight_), 0};
    SendMessageA(GetParent(window_), WM_MEASUREITEM, id, reinterpret_cast<intptr_t>(&measured));
    itemHeight_ = static_cast<int32_t>(std::clamp<uint32_t>(measured.height, 1, UINT16_MAX));
    hasOwnHeight_ = true;
}

void ComboBox::setFont(HFONT font, bool redraw) {
    font_ = font;
    if (!hasOwnHeight_) itemHeight_ = metricsOf(Measuring(window_, font)).height + 2;
    toEdit(WM_SETFONT, font, redraw);
    toList(WM_SETFONT, font, redraw);
    fitField();
    if (redraw) redrawField();
}

void ComboBox::takeHeight(WINDOWPOS& position) {
    if (position.flags & SWP_NOSIZE || kind() == CBS_SIMPLE) return;
    if (position.height != fieldHeight()) openHeight_ = position.height;
    position.height = fieldHeight();
}

void ComboBox::fitField() {   // to the height of its item
    if (kind() == CBS_SIMPLE) return layOut();
    const RECT place = platform::windowPlace(window_);
    if (place.height() != fieldHeight())
        SetWindowPos(window_, 0, 0, 0, place.width(), fieldHeight(), SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ComboBox::layOut() {
    const RECT client = platform::clientArea(window_);
    if (edit_) {
        const RECT place = itemPlace();
        MoveWindow(edit_, place.left, place.top, std::max(0, place.width()), place.height(), 1);
    }
    if (kind() == CBS_SIMPLE)
        MoveWindow(list_, 0, fieldHeight(), client.right, std::max(0, client.bottom - fieldHeight()), 1);
    redrawField();
}

// ---- text and selection -------------------------------------------------------------------------------------------------

std::string ComboBox::text() const {
    if (edit_) return textOf(edit_);
    return hasTexts() ? textOfItem(list_, shownItem()) : "";
}

intptr_t ComboBox::setText(const char* text) {
    return edit_ ? toEdit(WM_SETTEXT, 0, reinterpret_cast<intptr_t>(text)) : CB_ERR;
}

void ComboBox::showSelected() {
    if (!edit_) return redrawField();
    const intptr_t selected = toList(LB_GETCURSEL);
    if (selected != LB_ERR && !hasTexts()) return;   // there is no text to show
    takesOver_ = true;
    SetWindowTextA(edit_, textOfItem(list_, selected).c_str());
    takesOver_ = false;
    if (hasFocus_ || comesBack_) toEdit(EM_SETSEL, 0, -1);   // who comes back goes on typing here
}

intptr_t ComboBox::hear(HWND from, uint16_t notification) {
    if (from == edit_ && edit_) {
        switch (notification) {
        case EN_SETFOCUS: focusChanged(true); break;
        case EN_KILLFOCUS: focusChanged(false); break;
        case EN_UPDATE:
            if (!takesOver_) tell(CBN_EDITUPDATE);
            break;
        case EN_CHANGE:
            if (takesOver_) break;
            toList(LB_SETCURSEL, static_cast<uintptr_t>(-1));   // no item is chosen any more
            selectedBefore_ = keyed_ = -1;
            tell(CBN_EDITCHANGE);
            break;
        case EN_ERRSPACE: tell(CBN_ERRSPACE); break;
        default: break;
        }
    } else if (from == list_ && kind() == CBS_SIMPLE) {
        if (notification == LBN_SELCHANGE) {
            showSelected();
            tell(CBN_SELENDOK);
            tell(CBN_SELCHANGE);
        }
        if (notification == LBN_DBLCLK) tell(CBN_DBLCLK);
    } else if (from == list_) {
        if (notification == LBN_SELCHANGE) close(true);
        if (notification == LBN_SELCANCEL) leave();
    }
    if (from == list_ && notification == LBN_ERRSPACE) tell(CBN_ERRSPACE);
    return 0;
}

}   // namespace platform::controls
