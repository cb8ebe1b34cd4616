// The messages that a list view answers.

#include "controls/views/list_view.h"

#include <algorithm>
#include <utility>

#include "controls/classes.h"
#include "controls/views/list_view_control.h"
#include "toolkit/leaving.h"
#include "toolkit/look.h"

namespace list_views {

namespace {

constexpr uint32_t search_timer = 1000, edit_timer = 1001, hover_timer = 1002, header_id = 1003;

bool changesItems(uint32_t message) {
    switch (message) {
    case LVM_INSERTITEMA:
    case LVM_DELETEITEM:
    case LVM_DELETEALLITEMS:
    case LVM_INSERTCOLUMNA:
    case LVM_DELETECOLUMN:
    case LVM_SORTITEMS:
    case LVM_SORTBYRECORD:
    case LVM_PLACEITEM: return true;
    default: return false;
    }
}

// Those whose value is the address of something.
bool needsRecord(uint32_t message) {
    switch (message) {
    case LVM_GETITEMA:
    case LVM_SETITEMA:
    case LVM_INSERTITEMA:
    case LVM_FINDITEMA:
    case LVM_GETITEMRECT:
    case LVM_GETITEMPOSITION:
    case LVM_SETITEMPOSITION32:
    case LVM_GETSTRINGWIDTHA:
    case LVM_HITTEST:
    case LVM_GETCOLUMNA:
    case LVM_SETCOLUMNA:
    case LVM_INSERTCOLUMNA:
    case LVM_CREATEDRAGIMAGE:
    case LVM_GETVIEWRECT:
    case LVM_GETORIGIN:
    case LVM_SETITEMSTATE:
    case LVM_GETITEMTEXTA:
    case LVM_SETITEMTEXTA:
    case LVM_SORTBYRECORD:
    case LVM_PLACEITEM: return true;
    default: return false;
    }
}

intptr_t refusalOf(uint32_t message) {
    const bool answersIndex = message == LVM_INSERTITEMA || message == LVM_INSERTCOLUMNA || message == LVM_FINDITEMA ||
                              message == LVM_HITTEST;
    return answersIndex ? -1 : 0;
}

template <class Record>
Record& recordAt(intptr_t value) {
    return *reinterpret_cast<Record*>(value);
}

}   // namespace

ListView::ListView(HWND window, const CREATESTRUCTA& creation)
    : NotifyingControl(window),
      style_(creation.style),
      background_(GetSysColor(COLOR_WINDOW)),
      textColor_(GetSysColor(COLOR_WINDOWTEXT)),
      textBackground_(background_),
      brush_(CreateSolidBrush(background_)),
      ruler_(CreateCompatibleDC(0)),
      isEnabled_(!(creation.style & WS_DISABLED)) {
    measure();
}

ListView::~ListView() {
    DeleteDC(ruler_);
    if (brush_) DeleteObject(brush_);
    if (underlined_) DeleteObject(underlined_);
    if (!is(LVS_SHAREIMAGELISTS))
        for (const Pictures* each : {&icons_, &smallIcons_, &states_})
            if (each->list) KZImageList_Destroy(each->list);
}

// ---- what the parent hears ------------------------------------------------------------------------------------------

intptr_t ListView::notifyItem(int32_t code, int32_t index, intptr_t value) const {
    NMLISTVIEW told{};
    told.item = index;
    told.value = value;
    return notify(told.header, code);
}

// ---- the window -----------------------------------------------------------------------------------------------------

intptr_t ListView::answer(uint32_t message, uintptr_t word, intptr_t value) {
    const POINT point = platform::pointOf(value);
    switch (message) {
    case WM_CREATE:
        SetWindowLongA(window_, GWL_STYLE,
                       static_cast<intptr_t>(platform::styleOf(window_) | WS_CLIPSIBLINGS | WS_CLIPCHILDREN));
        platform::askBeforeLeaving(window_);
        return 0;
    case platform::message_take_over: endEdit(); return 0;
    case WM_DESTROY:
        endEdit();
        deleteAll();
        return DefWindowProcA(window_, message, word, value);
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;

    case WM_SIZE:
        if (word == SIZE_RESTORED || word == SIZE_MAXIMIZED) changeSize(point.x, point.y);
        return 0;
    case WM_SETREDRAW: {
        const bool before = std::exchange(redraws_, word != 0);
        if (!before && redraws_) {
            isAllInvalid_ = false;
            layoutChanged();
            if (focus_ >= 0 && !refill_.isOn()) ensureVisible(focus_, false);
        }
        return 0;
    }
    case WM_SETFONT:
        font_ = word ? static_cast<HFONT>(word) : usualFont();
        if (underlined_) DeleteObject(std::exchange(underlined_, 0));
        forgetSizes();
        layoutChanged();
        return 0;
    case WM_GETFONT: return font_;
    case WM_STYLECHANGED:
        if (word == static_cast<uintptr_t>(GWL_STYLE) && value) changeStyle(recordAt<const STYLESTRUCT>(value).after);
        return 0;
    case WM_WININICHANGE:
        forgetSizes();
        layoutChanged();
        return 0;
    case WM_ENABLE:
        isEnabled_ = word != 0;
        repaintAll();
        return 0;
    case WM_PAINT: paint(); return 0;
    case WM_ERASEBKGND: return eraseGround(static_cast<HDC>(word));
    case WM_CTLCOLOREDIT:
        if (!brush_) break;
        SetBkColor(static_cast<HDC>(word), background_);
        return brush_;

    case WM_HSCROLL: return scrollByBar(SB_HORZ, word);
    case WM_VSCROLL: return scrollByBar(SB_VERT, word);
    case WM_MOUSEWHEEL: turnWheel(word); return 1;

    case WM_SETFOCUS:
    case WM_KILLFOCUS: changeFocus(message == WM_SETFOCUS); return 0;
    case WM_KEYDOWN: pressKey(static_cast<int32_t>(word), value); break;   // F1 asks for help
    case WM_CHAR: typeCharacter(static_cast<uint32_t>(word)); return 0;
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN: pressButton(point, word, message == WM_RBUTTONDOWN); return 0;
    case WM_LBUTTONUP:
    case WM_RBUTTONUP: releaseButton(point, message == WM_RBUTTONUP); return 0;
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDBLCLK: doubleClick(message == WM_RBUTTONDBLCLK); return 0;
    case WM_MOUSEMOVE: moveMouse(point, word); return 0;
    case WM_MOUSELEAVE: repaint(std::exchange(hot_, -1)); return 0;
    case WM_CAPTURECHANGED: letGo(); return 0;
    case WM_CANCELMODE:
        if (!value || static_cast<HWND>(value) == edit_) endEdit(word == forgets_text);
        letGo();
        return 0;
    case WM_TIMER:
        if (word == search_timer) endSearch();
        if (word == edit_timer)
            if (const int32_t index = forgetEdit(); index >= 0 && index == focus_) editLabel(index);
        if (word == hover_timer) {
            KillTimer(window_, hover_timer);
            if (has(LVS_EX_TRACKSELECT) && isItem(hot_) && !(item(hot_).state & LVIS_SELECTED)) selectOnly(hot_);
        }
        return 0;
    case WM_COMMAND: return answerCommand(word, value);
    case WM_NOTIFY: return word == header_id && value ? answerHeader(recordAt<const NMHDR>(value)) : 0;
    default:
        if (message >= LVM_GETBKCOLOR && message <= LVM_COMEBACK) return answerList(message, word, value);
    }
    return DefWindowProcA(window_, message, word, value);
}

void ListView::changeStyle(uint32_t style) {
    const uint32_t before = std::exchange(style_, style), changed = before ^ style;
    if (!(changed & UINT16_MAX)) return;
    if (changed & LVS_TYPEMASK) {
        origin_ = {};
        forgetSizes();
        if (edit_) SetWindowLongA(edit_, GWL_STYLE, static_cast<intptr_t>(editorStyle()));
    }
    if (changed & LVS_NOLABELWRAP) forgetSizes();
    if (changed & style & LVS_SINGLESEL) {
        const uint32_t generation = generation_;
        for (int32_t index = 0; index < count() && generation_ == generation; ++index)
            if (index != focus_ && item(index).state & (LVIS_SELECTED | LVIS_FOCUSED))
                setState(index, 0, LVIS_SELECTED | (item(index).state & LVIS_FOCUSED));
    }
    if (changed & style & LVS_NOSCROLL) {
        const SCROLLINFO none{SIF_ALL, 0, 0, 0, 0, 0};
        origin_ = {};
        SetScrollInfo(window_, SB_VERT, &none, 1);
        SetScrollInfo(window_, SB_HORZ, &none, 1);
    }
    layoutChanged();
}

void ListView::changeExtendedStyle(uint32_t style) {
    const uint32_t changed = std::exchange(extended_, style) ^ style;
    if (!changed) return;
    if (changed & style & LVS_EX_CHECKBOXES)
        for (auto& each : items_)
            if (!(each->state & LVIS_STATEIMAGEMASK)) each->state |= empty_box;
    if (changed & LVS_EX_GRIDLINES) forgetSizes();
    layoutChanged();
}

ListView::Pictures& ListView::pictures(intptr_t kind) {
    return kind == LVSIL_NORMAL ? icons_ : kind == LVSIL_SMALL ? smallIcons_ : states_;
}

// ---- LVM_ -----------------------------------------------------------------------------------------------------------

intptr_t ListView::answerList(uint32_t message, uintptr_t word, intptr_t value) {
    const auto color = static_cast<COLORREF>(value);
    const bool isKind = word <= static_cast<uintptr_t>(LVSIL_STATE);
    if (!value && needsRecord(message)) return refusalOf(message);
    switch (message) {
    case LVM_GETBKCOLOR: return background_;
    case LVM_SETBKCOLOR:
        background_ = color;
        if (brush_) DeleteObject(brush_);
        brush_ = color == CLR_NONE ? 0 : CreateSolidBrush(color);
        repaintAll();
        return 1;
    case LVM_GETTEXTCOLOR: return textColor_;
    case LVM_SETTEXTCOLOR:
        textColor_ = color;
        repaintAll();
        return 1;
    case LVM_GETTEXTBKCOLOR: return textBackground_;
    case LVM_SETTEXTBKCOLOR:
        textBackground_ = color;
        repaintAll();
        return 1;
    case LVM_GETIMAGELIST: return isKind ? reinterpret_cast<intptr_t>(pictures(static_cast<intptr_t>(word)).list) : 0;
    case LVM_SETIMAGELIST: {
        if (!isKind) return 0;
        Pictures& changed = pictures(static_cast<intptr_t>(word));
        KZ_BITMAPLIST* const before = std::exchange(changed.list, reinterpret_cast<KZ_BITMAPLIST*>(value));
        changed.width = changed.height = 0;
        if (changed.list) KZImageList_GetIconSize(changed.list, &changed.width, &changed.height);
        forgetSizes();
        layoutChanged();
        return reinterpret_cast<intptr_t>(before);
    }
    case LVM_GETCALLBACKMASK: return callbackMask_;
    case LVM_SETCALLBACKMASK:
        if (word & ~uintptr_t{LVIF_TEXT | LVIF_IMAGE}) return 0;
        callbackMask_ = static_cast<uint32_t>(word);
        return 1;
    case LVM_EDITLABELA: return editLabel(static_cast<int32_t>(word));
    case LVM_GETEDITCONTROL: return edit_;
    case LVM_COMEBACK: forgetMissingEdit(); return 0;
    case LVM_GETISEARCHSTRINGA:
        if (!isSearching_) return 0;
        if (value) *std::ranges::copy(typed_.text(), reinterpret_cast<char*>(value)).out = '\0';
        return static_cast<intptr_t>(typed_.text().size());
    case LVM_SETEXTENDEDLISTVIEWSTYLE: {
        const uint32_t before = extended_, mask = word ? static_cast<uint32_t>(word) : UINT32_MAX;
        changeExtendedStyle((before & ~mask) | (static_cast<uint32_t>(value) & mask));
        return before;
    }
    case LVM_GETEXTENDEDLISTVIEWSTYLE: return extended_;
    default: return answerItems(message, word, value);
    }
}

intptr_t ListView::answerItems(uint32_t message, uintptr_t word, intptr_t value) {
    const auto index = static_cast<int32_t>(word);
    if (asking_ && changesItems(message)) return refusalOf(message);
    switch (message) {
    case LVM_GETITEMCOUNT: return count();
    case LVM_GETITEMA: return getItem(recordAt<LVITEMA>(value));
    case LVM_SETITEMA: return setItem(recordAt<const LVITEMA>(value));
    case LVM_INSERTITEMA: return insertItem(recordAt<const LVITEMA>(value));
    case LVM_DELETEITEM: return deleteItem(index);
    case LVM_DELETEALLITEMS:
        if (!platform::isUnprompted()) endEdit();   // by a menu, which leaves the keys where they are
        missItems();
        deleteAll();
        return 1;
    case LVM_GETNEXTITEM: return nextItem(index, static_cast<uint32_t>(value));
    case LVM_FINDITEMA: return findItem(index, recordAt<const LVFINDINFOA>(value));
    case LVM_SETITEMSTATE: {
        if (!isItem(index)) return 0;
        const auto& given = recordAt<const LVITEMA>(value);
        storeState(index, (item(index).state & ~given.stateMask) | given.state);
        return 1;
    }
    case LVM_GETITEMSTATE: return isItem(index) ? item(index).state & static_cast<uint32_t>(value) : 0;
    case LVM_GETITEMTEXTA: {
        auto& asked = recordAt<LVITEMA>(value);
        if (!isItem(index) || !isSubItem(asked.subItem)) return 0;
        return copyText(asked.text, asked.textCapacity, textOf(index, asked.subItem));
    }
    case LVM_SETITEMTEXTA: {
        const auto& given = recordAt<const LVITEMA>(value);
        return setText(index, given.subItem, given.text);
    }
    case LVM_SETITEMCOUNT: return 0;   // there is always room
    case LVM_GETSELECTEDCOUNT: return selectedCount_;
    case LVM_SORTITEMS: {
        SortRecord by{reinterpret_cast<LVCOMPARE>(value), static_cast<intptr_t>(word)};
        sort(by);
        return 1;
    }
    case LVM_SORTBYRECORD: {
        auto& given = recordAt<SortRecord>(value);
        SortRecord brief{given.compare, given.sortValue};
        sort(word ? given : brief);
        return 1;
    }
    case LVM_PLACEITEM: return placeItem(index, recordAt<SortRecord>(value));

    case LVM_GETCOLUMNA: return getColumn(index, recordAt<LVCOLUMNA>(value));
    case LVM_SETCOLUMNA: return setColumn(index, recordAt<const LVCOLUMNA>(value));
    case LVM_INSERTCOLUMNA: return insertColumn(index, recordAt<const LVCOLUMNA>(value));
    case LVM_DELETECOLUMN: return deleteColumn(index);
    case LVM_GETCOLUMNWIDTH: return isColumn(index) ? column(index).width : 0;
    case LVM_SETCOLUMNWIDTH: return setColumnWidth(index, static_cast<int16_t>(platform::lowHalf(value)));
    default: return answerPlaces(message, word, value);
    }
}

intptr_t ListView::answerPlaces(uint32_t message, uintptr_t word, intptr_t value) {
    const auto index = static_cast<int32_t>(word);
    switch (message) {
    case LVM_GETITEMRECT: return itemRectangle(index, recordAt<RECT>(value));
    case LVM_SETITEMPOSITION: return moveItem(index, platform::pointOf(value));
    case LVM_SETITEMPOSITION32: return moveItem(index, recordAt<const POINT>(value));
    case LVM_GETITEMPOSITION: {
        if (!isItem(index)) return 0;
        layOut();
        const RECT icon = placesOf(index).icon;
        recordAt<POINT>(value) = {icon.left, icon.top};
        return 1;
    }
    case LVM_GETSTRINGWIDTHA: return textSize(reinterpret_cast<const char*>(value)).cx;
    case LVM_HITTEST: return hitTest(recordAt<LVHITTESTINFO>(value));
    case LVM_ENSUREVISIBLE: return ensureVisible(index, value != 0);
    case LVM_SCROLL:
        if (!scrollBy(index, static_cast<int32_t>(value))) return 0;
        updateBars();
        return 1;
    case LVM_REDRAWITEMS: {
        if (index < 0 || value < index || value >= count()) return 0;
        const auto last = static_cast<int32_t>(value);
        const auto [from, end] = itemsWithin(client_);
        for (int32_t each = std::max(index, from); each <= last && each < end; ++each) repaint(each);
        return 1;
    }
    case LVM_ARRANGE: return arrangeBy(static_cast<uint32_t>(word));
    case LVM_CREATEDRAGIMAGE: return reinterpret_cast<intptr_t>(dragImage(index, recordAt<POINT>(value)));
    case LVM_GETVIEWRECT:
        layOut();
        recordAt<RECT>(value) = content_;
        return 1;
    case LVM_GETTOPINDEX:
        if (!hasRows()) return 0;
        layOut();
        return isReport() ? (origin_.y + rowHeight_ - 1) / rowHeight_
                          : (origin_.x + smallCell().cx - 1) / smallCell().cx * rowsOfList();
    case LVM_GETCOUNTPERPAGE:
        if (!hasRows()) return count();
        layOut();
        return std::max(0, client_.height()) / rowHeight_;
    case LVM_GETORIGIN:
        if (hasRows()) return 0;
        recordAt<POINT>(value) = origin_;
        return 1;
    case LVM_UPDATE:
        if (!isItem(index)) return 0;
        order_ = 0;
        remeasure(index);
        return 1;
    case LVM_GETITEMSPACING: {
        const SIZE size = word ? smallCell() : iconCell();
        return platform::halves(size.cx, size.cy);
    }
    default: return DefWindowProcA(window_, message, word, value);
    }
}

}   // namespace list_views

intptr_t KZListViewProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return list_views::ListView::procedure(window, message, word, value);
}

int32_t KZListView_SortItems(HWND window, LVCOMPARE compare, intptr_t sortValue) {
    list_views::SortRecord record{compare, sortValue};
    return static_cast<int32_t>(SendMessageA(window, LVM_SORTBYRECORD, 0, reinterpret_cast<intptr_t>(&record)));
}
