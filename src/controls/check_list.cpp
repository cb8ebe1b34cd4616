/*
 * Puts a check box before each item of an owner-drawn list box. checkListProcedure makes a
 * CheckList at WM_CREATE, keeps it in the window's extra bytes and sends messages through its
 * answer, which passes on to ListBox::procedure what it does not handle itself. The list box holds
 * the address of a CheckItem as the data of an item, and items_ owns the CheckItem under that
 * address, so a lookup goes from index to address to item. Clicks and the space bar change the
 * states there, redraw the list and tell the parent.
 */
#include "controls/check_list.h"

#include <algorithm>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/near.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/held_keys.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"

using platform::controls::ListBox;

namespace {

// record_word lies right behind the list box's own extra bytes; check_list_extra_bytes reserves
// the four bytes for it.
constexpr int32_t item_height = 13, box_width = 13, record_word = ListBox::extra_bytes;
// LBS_HASSTRINGS makes the list box keep the texts although the items are owner drawn, and
// LBS_EXTENDEDSEL lets it answer the questions about several selected items that selected() asks.
constexpr uint32_t needed_styles = LBS_OWNERDRAWFIXED | LBS_HASSTRINGS | LBS_EXTENDEDSEL;

struct CheckItem {       // its address is the list box's value for the item
    int32_t state = 0;   // 0: not checked
    int32_t width = 0;   // of the text, with some air
    intptr_t data = 0;   // the caller's
};

class CheckList {
public:
    explicit CheckList(HWND window) : window_(window) {}

    // The window's word has 32 bits, so begin stores the handle by nearAddress and this turns it
    // back into a pointer.
    static std::shared_ptr<CheckList>* handleOf(HWND window) {
        return nearPointer<std::shared_ptr<CheckList>>(static_cast<uint32_t>(GetWindowLongA(window, record_word)));
    }

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);

private:
    intptr_t pass(uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {   // to the list box
        return ListBox::procedure(window_, message, word, value);
    }
    // With LBS_NOSEL, clicks and the space bar go to the list box as usual and change no state,
    // and drawText shows no selection.
    bool changesByPerson() const { return !(platform::styleOf(window_) & LBS_NOSEL); }
    CheckItem* itemAt(uintptr_t index) const;
    std::vector<int32_t> selected() const;

    intptr_t add(uint32_t message, uintptr_t word, intptr_t value);
    void showWidth(int32_t widest);   // so that the items can be scrolled to their ends
    void findWidest();
    int32_t widthOf(const char* text) const;
    void draw(const DRAWITEMSTRUCT& drawn) const;
    void drawText(const DRAWITEMSTRUCT& drawn, const RECT& place) const;
    bool click(POINT point);
    void pressSpace();
    void changed();

    const HWND window_;
    int32_t widest_ = 0;
    // The list box holds the same numbers as these keys, so a CheckItem must stay at its address
    // for as long as it is listed.
    std::unordered_map<uintptr_t, std::unique_ptr<CheckItem>> items_;   // by address
};

// What the list box answers is looked up before it is used as a pointer. For an index without an
// item that is LB_ERR, which is no key, and the result is nullptr.
CheckItem* CheckList::itemAt(uintptr_t index) const {
    const auto found = items_.find(static_cast<uintptr_t>(pass(LB_GETITEMDATA, index)));
    return found == items_.end() ? nullptr : found->second.get();
}

std::vector<int32_t> CheckList::selected() const {
    // An answer of LB_ERR is raised to 0, as -1 would become an enormous size.
    std::vector<int32_t> items(static_cast<size_t>(std::max<intptr_t>(pass(LB_GETSELCOUNT), 0)));
    pass(LB_GETSELITEMS, items.size(), reinterpret_cast<intptr_t>(items.data()));
    return items;
}

int32_t CheckList::widthOf(const char* text) const {
    const platform::Measuring context(window_, static_cast<HFONT>(pass(WM_GETFONT)));
    // One average character is the air after the text.
    return platform::sizeOfLine(context, text).cx + platform::metricsOf(context).averageWidth;
}

intptr_t CheckList::add(uint32_t message, uintptr_t word, intptr_t value) {
    // The CheckItem is made and stored before the list box gets its entry, so running out of
    // memory here leaves no entry without one.
    auto item = std::make_unique<CheckItem>();
    item->width = value ? widthOf(reinterpret_cast<const char*>(value)) : 0;
    const auto address = reinterpret_cast<uintptr_t>(item.get());
    // Copied now, because the move below leaves item empty.
    const int32_t width = item->width;
    items_.emplace(address, std::move(item));
    const intptr_t index = pass(message, word, value);
    // LB_ERR and LB_ERRSPACE are both negative: the new CheckItem goes again and the caller gets
    // the code.
    if (index < 0) {
        items_.erase(address);
        return index;
    }
    pass(LB_SETITEMDATA, static_cast<uintptr_t>(index), static_cast<intptr_t>(address));
    if (width > widest_) showWidth(width);
    return index;
}

void CheckList::showWidth(int32_t widest) {
    widest_ = widest;
    // A text width of 80 gives 93 with the box; without items the extent is 0, and there is
    // nothing to scroll.
    pass(LB_SETHORIZONTALEXTENT, static_cast<uintptr_t>(widest ? widest + box_width : 0));
}

void CheckList::findWidest() {
    int32_t widest = 0;
    for (const auto& [address, item] : items_) widest = std::max(widest, item->width);
    showWidth(widest);
}

// ---- drawing: as in every list, with a box before the text ----------------------------------------------------------

void CheckList::draw(const DRAWITEMSTRUCT& drawn) const {
    // An empty list that has the focus is drawn with an itemId of -1; then only the focus
    // rectangle is wanted.
    const bool isItem = static_cast<int32_t>(drawn.itemId) >= 0;
    RECT text = drawn.place;
    if (isItem) {
        // Data that is no key of items_ is drawn as not checked. This covers a drawing that comes
        // before add has set the address.
        const auto found = items_.find(drawn.itemData);
        const bool isChecked = found != items_.end() && found->second->state;
        const RECT box{text.left, text.top, text.left + box_width, text.top + item_height};
        DrawFrameControl(
            drawn.context, &box, DFC_BUTTON,
            DFCS_BUTTONCHECK | (isChecked ? DFCS_CHECKED : 0) | (drawn.state & ODS_DISABLED ? DFCS_INACTIVE : 0));
        text.left += box_width;
        drawText(drawn, text);
    }
    // DrawFocusRect inverts what is there, so it has to follow the filling in drawText. For an
    // item it surrounds only the text, as the box has been cut off.
    if (drawn.state & ODS_FOCUS) DrawFocusRect(drawn.context, &text);
}

void CheckList::drawText(const DRAWITEMSTRUCT& drawn, const RECT& place) const {
    // A disabled list shows no selection. In an enabled one, a selected item keeps the ink of the
    // window but gets the ground of an inactive caption while the focus is elsewhere.
    const bool isEnabled = !(drawn.state & ODS_DISABLED),
               isSelected = drawn.state & ODS_SELECTED && isEnabled && changesByPerson(),
               isBright = isSelected && GetFocus() == window_;
    const int32_t ground = isBright     ? COLOR_HIGHLIGHT
                           : isSelected ? COLOR_INACTIVECAPTION
                           : isEnabled  ? COLOR_WINDOW
                                        : COLOR_BTNFACE,
                  ink = isBright    ? COLOR_HIGHLIGHTTEXT
                        : isEnabled ? COLOR_WINDOWTEXT
                                    : COLOR_GRAYTEXT;
    const int32_t saved = SaveDC(drawn.context);
    FillRect(drawn.context, &place, GetSysColorBrush(ground));
    SetBkMode(drawn.context, TRANSPARENT);
    SetTextColor(drawn.context, GetSysColor(ink));
    RECT line = place.grownBy(-3, 0);
    const std::string text = platform::controls::textOfItem(window_, drawn.itemId);
    DrawTextA(drawn.context, text.c_str(), static_cast<int32_t>(text.size()), &line,
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    RestoreDC(drawn.context, saved);
}

// ---- what a person does ---------------------------------------------------------------------------------------------

void CheckList::changed() {
    // The new boxes are painted before the parent hears of them, since SendMessageA returns only
    // when its handler is done. For the same reason told may live on the stack.
    InvalidateRect(window_, nullptr, 0);
    UpdateWindow(window_);
    const auto id = static_cast<uint32_t>(GetDlgCtrlID(window_));
    const NMHDR told{window_, id, check_list_changed};
    SendMessageA(GetParent(window_), WM_NOTIFY, id, reinterpret_cast<intptr_t>(&told));
}

// False hands the click on to the list box, which selects as usual; true keeps it away, so a click
// on a box leaves the selection alone.
bool CheckList::click(POINT point) {
    if (!changesByPerson()) return false;
    const intptr_t hit = pass(LB_ITEMFROMPOINT, 0, platform::halves(point.x, point.y));
    const uint16_t index = platform::lowHalf(hit);
    RECT place{};
    // The high half is not 0 when the point lies outside the items; the low half then names only
    // the nearest one.
    if (platform::highHalf(hit) || pass(LB_GETITEMRECT, index, reinterpret_cast<intptr_t>(&place)) == LB_ERR)
        return false;
    CheckItem* item = point.x - place.left <= box_width ? itemAt(index) : nullptr;
    if (!item) return false;
    item->state = !item->state;
    const std::vector<int32_t> all = selected();
    // Selected items take the new state of the clicked one instead of each changing its own: with
    // 1 and 0, a click on the second gives 1 and 1. An item outside the selection changes alone.
    if (std::ranges::find(all, index) != all.end())
        for (const int32_t each : all)
            if (CheckItem* other = itemAt(static_cast<uintptr_t>(each))) other->state = item->state;
    changed();
    return true;
}

void CheckList::pressSpace() {
    std::vector<CheckItem*> items;
    for (const int32_t each : selected())
        if (CheckItem* item = itemAt(static_cast<uintptr_t>(each))) items.push_back(item);
    if (items.empty()) return;
    // One checked item is enough to clear them all: 1, 0, 0 becomes 0, 0, 0, and only 0, 0, 0
    // becomes 1, 1, 1.
    const bool isChecked = std::ranges::none_of(items, &CheckItem::state);
    for (CheckItem* item : items) item->state = isChecked;
    changed();
}

// ---- messages -------------------------------------------------------------------------------------------------------

intptr_t CheckList::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case LB_ADDSTRING:
    case LB_INSERTSTRING: return add(message, word, value);
    case LB_DELETESTRING: {
        // Address and width are read before the deletion, after which the index may name another
        // item. The parent may hand WM_DELETEITEM back during pass and so end the CheckItem; from
        // there on only the number is used, and erasing a missing key does nothing.
        const CheckItem* item = itemAt(word);
        const auto address = reinterpret_cast<uintptr_t>(item);
        const int32_t width = item ? item->width : 0;
        const intptr_t left = pass(message, word, value);
        if (left >= 0) items_.erase(address);
        // The other widths matter only when an item as wide as the widest has gone.
        if (left >= 0 && width == widest_) findWidest();
        return left;
    }
    case LB_RESETCONTENT: {
        const intptr_t answer = pass(message, word, value);
        // The items go after the list box has dropped their addresses; findWidest then finds none
        // and sets the extent to 0.
        items_.clear();
        findWidest();
        return answer;
    }
    // The caller reads and writes CheckItem::data here; the address in the list box must never be
    // overwritten, or itemAt would lose the item.
    case LB_GETITEMDATA: {
        const CheckItem* item = itemAt(word);
        return item ? item->data : LB_ERR;
    }
    case LB_SETITEMDATA: {
        CheckItem* item = itemAt(word);
        if (item) item->data = value;
        return item ? 0 : LB_ERR;
    }
    case check_list_get: {
        const CheckItem* item = itemAt(word);
        return item ? item->state : LB_ERR;
    }
    case check_list_set: {
        CheckItem* item = itemAt(word);
        if (!item) return LB_ERR;
        item->state = static_cast<int32_t>(value);
        // Redrawn without changed(), so the parent gets no WM_NOTIFY for a state set by message.
        InvalidateRect(window_, nullptr, 0);
        UpdateWindow(window_);
        return 0;
    }

    case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(value)->height = item_height; return 1;
    case WM_DRAWITEM: draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(value)); return 1;
    case WM_DELETEITEM: items_.erase(reinterpret_cast<const DELETEITEMSTRUCT*>(value)->itemData); return 1;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return click(platform::pointOf(value)) ? 0 : pass(message, word, value);
    case WM_KEYDOWN:
        if (word != VK_SPACE || !changesByPerson()) return pass(message, word, value);
        // While platform::isKeyHeld() says yes, the space is swallowed but changes nothing.
        // WM_CHAR swallows it too, so that the list box does not act on it.
        if (!platform::isKeyHeld()) pressSpace();
        return 0;
    case WM_CHAR: return word == ' ' && changesByPerson() ? 0 : pass(message, word, value);
    default: return pass(message, word, value);
    }
}

bool begin(HWND window) {
    // This runs before the list box sees WM_CREATE, so it finds the needed styles already set.
    SetWindowLongA(window, GWL_STYLE, static_cast<intptr_t>(platform::styleOf(window) | needed_styles));
    return withinMemory(false, [&] {
        auto* handle = new std::shared_ptr<CheckList>(std::make_shared<CheckList>(window));
        SetWindowLongA(window, record_word, nearAddress(handle));
        return true;
    });
}

}   // namespace

intptr_t checkListProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_CREATE && !begin(window)) return -1;
    std::shared_ptr<CheckList>* handle = CheckList::handleOf(window);
    // Messages such as WM_NCCREATE arrive before WM_CREATE, when there is no record yet.
    if (!handle) return ListBox::procedure(window, message, word, value);
    const std::shared_ptr<CheckList> list = *handle;   // the window may end meanwhile
    const intptr_t answer = withinMemory(intptr_t{LB_ERRSPACE}, [&] { return list->answer(message, word, value); });
    if (message == WM_CREATE) ListBox::procedure(window, LB_SETITEMHEIGHT, 0, item_height);
    // After answer, handle is touched only for WM_NCDESTROY itself; a message during which the
    // window ended must not use it again.
    if (message == WM_NCDESTROY) delete handle;
    return answer;
}
