/*
 * Answers the messages of a list box, whether it stands alone or drops down from a combo box.
 * `answer` takes the window messages and passes the list's own to `answerList`, which handles the
 * items and hands on selection and view. Caret, anchor, top and the places in `followed_` are item
 * numbers, so `add` and `remove` shift them along with the items. Owners are asked and told by
 * sent messages, during which they may change the list; item numbers are therefore tested or
 * limited again afterwards.
 */
#include "toolkit/controls/list_box.h"

#include <algorithm>
#include <cstring>

#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/windows/classes.h"
#include "toolkit/windows/input.h"

namespace platform::controls {

namespace {

constexpr char combo_list_class[] = "ComboLBox";

// Both classes share one procedure; the constructor tells them apart by the class name.
const windows::SystemClasses list_classes([] {
    for (const char* name : {"listbox", combo_list_class})
        registerControl(name, ListBox::procedure, ListBox::extra_bytes, 0);
});

// Null counts as an empty text, since a string_view can't be made from a null pointer.
std::string_view textAt(uintptr_t value) {
    const auto* text = reinterpret_cast<const char*>(value);
    return text ? text : std::string_view();
}

// What texts are compared with: a beginning, or a whole text, ignoring case by the letters of all scripts.
class Wanted {
public:
    // `lowered` must be in lower case already, as `fits` changes only the item's side.
    Wanted(std::string lowered, bool whole) : lowered_(std::move(lowered)), whole_(whole) {
        // Bytes past the wanted beginning keep a mask of 0 and so count as equal: for "ab" two of
        // the sixteen bytes are compared. The length is limited to 16, what `mayBeIn` reads; the
        // rest of a longer text is left to `fits`.
        const size_t plain = std::min<size_t>(Item::always_readable, lowered_.size());
        for (size_t i = 0; i < plain && lowered_[i] > 0; ++i) {
            first_[i] = lowered_[i] | letter_case;
            mask_[i] = static_cast<char>(0xFF);
        }
    }

    // The quick test can only rule an item out. Whatever passes it is decided by `fits`, letter by
    // letter.
    bool isIn(const Item& item) const { return mayBeIn(item.text()) && fits(item.text()); }

private:
    static constexpr char letter_case = 'a' - 'A';

    // Most texts differ in their first bytes. These are looked at together, as long as nothing but ASCII is looked for;
    // signs that differ in one bit are taken for equal here.
    bool mayBeIn(const char* text) const {
        uint64_t own[2], first[2], mask[2];
        constexpr uint64_t cases = 0x2020202020202020;
        // Sixteen bytes are read however short the text is, so `text` has to come from an `Item`,
        // which reserves them. A NUL with the case bit set looks like a space: an item "ab" passes
        // here when "ab " is wanted, and `fits` then turns it down at its end.
        std::memcpy(own, text, sizeof own);
        std::memcpy(first, first_, sizeof first);
        std::memcpy(mask, mask_, sizeof mask);
        // XOR leaves bits where the two differ, and the mask drops those nobody asked for. The
        // result is true when nothing is left in either half.
        return !((((own[0] | cases) ^ first[0]) & mask[0]) | (((own[1] | cases) ^ first[1]) & mask[1]));
    }
    bool fits(const char* text) const {
        const char *wanted = lowered_.data(), *const end = wanted + lowered_.size();
        while (wanted < end) {
            // Each text advances by the size of its own character, because a capital and its small
            // letter may take different numbers of bytes.
            const Character own = characterAt(text), other = characterAt(wanted);
            if (!own.code || lowerCode(own.code) != other.code) return false;
            text += own.size;
            wanted += other.size;
        }
        // The wanted text is used up here. "Room" is a beginning of "Room 1", but as a whole text
        // it needs the item to end here too.
        return !whole_ || !*text;
    }

    const std::string lowered_;
    const bool whole_;
    char first_[Item::always_readable] = {}, mask_[Item::always_readable] = {};
};

std::string lowered(std::string_view text) {
    std::string result;
    char character[4];
    // `characterAt` is given no length, and a view needn't end in NUL; the copy does.
    const std::string ended(text);
    for (size_t at = 0; at < ended.size();) {
        const Character next = characterAt(ended.c_str() + at);
        result.append(character, static_cast<size_t>(putCharacter(character, lowerCode(next.code)) - character));
        at += next.size;
    }
    return result;
}

}   // namespace

// For the list of a combo box the creation data is the combo's window handle, not a pointer to
// data. In a list that stands alone `combo_` is 0, and tests of it choose between the two
// behaviours.
ListBox::ListBox(HWND window, const CREATESTRUCTA& creation)
    : window_(window),
      combo_(_stricmp(creation.className, combo_list_class) == 0
                 ? static_cast<HWND>(reinterpret_cast<uintptr_t>(creation.creationData))
                 : 0) {}

intptr_t ListBox::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_CREATE:
        style_ = styleOf(window_);
        wantsDownBar_ = is(WS_VSCROLL);
        wantsSideBar_ = is(WS_HSCROLL);
        GetClientRect(window_, &client_);
        setFont(0, false);
        measure();
        updateBars();
        return 0;
    case WM_DESTROY: removeAll(); return 0;
    case WM_STYLECHANGED:
        if (word == static_cast<uintptr_t>(GWL_STYLE)) {
            const auto& styles = *reinterpret_cast<const STYLESTRUCT*>(value);
            style_ = styles.after;
            // XOR leaves the bits that changed, so a change to some other style doesn't touch the
            // wish for a bar.
            if ((styles.before ^ styles.after) & WS_VSCROLL) wantsDownBar_ = is(WS_VSCROLL);
            if ((styles.before ^ styles.after) & WS_HSCROLL) wantsSideBar_ = is(WS_HSCROLL);
            repaintAll();
        }
        return 0;

    case WM_SETFONT: setFont(static_cast<HFONT>(word), value & 1); return 0;
    case WM_GETFONT: return font_;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_ENABLE: repaintAll(); return 0;
    case WM_SIZE:
        GetClientRect(window_, &client_);
        fitHeight();
        updateBars();
        repaintAll();
        return 0;
    case WM_ERASEBKGND: return 1;   // painting covers everything
    case WM_PAINT: {
        // `add` may have put off the bars while many items came in. They are brought up to date
        // before painting begins, as a bar that appears or goes changes the client area.
        if (barsAreOld_) updateBars();
        const Painting context(window_, static_cast<HDC>(word), font_);
        RECT part;
        GetClipBox(context, &part);
        paint(context, part);
        return 0;
    }

    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        hasFocus_ = message == WM_SETFOCUS;
        if (!hasFocus_) endDrag();
        repaintAll();   // what is selected has another colour now
        notify(hasFocus_ ? LBN_SETFOCUS : LBN_KILLFOCUS);
        return 0;
    // A click into the dropped list must not take activation away from the window that holds the
    // combo box.
    case WM_MOUSEACTIVATE: return combo_ ? MA_NOACTIVATE : DefWindowProcA(window_, message, word, value);
    case windows::message_press_beside: return dropsDown() && leavesPress(platform::pointOf(value));
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED:
        if (dropsDown())
            answerOpen(message, platform::pointOf(value));
        else
            answerMouse(message, platform::pointOf(value));
        return 0;
    case WM_TIMER:   // the mouse rests above or below the items
        // A timer message carries no mouse position, so the pointer's present place is fetched and
        // mapped into this window.
        drag(platform::mapped(platform::pointerPlace(), 0, window_));
        return 0;
    case WM_MOUSEWHEEL: {
        // With nothing to scroll the wheel goes to the default procedure, which offers it to the
        // parent.
        if (lastTop() == 0) return DefWindowProcA(window_, message, word, value);
        constexpr int32_t wheel_items = 3;
        // Fine wheels send less than a notch of 120 at a time, so the rest is kept. Three turns of
        // -50 add up to -150: one step of three items down, and -30 stays for the next turn. The
        // cast to 16 bits keeps the sign.
        wheelRest_ += static_cast<int16_t>(highHalf(static_cast<intptr_t>(word)));
        const int32_t steps = wheelRest_ / WHEEL_DELTA;
        wheelRest_ -= steps * WHEEL_DELTA;
        scrollTo(top_ - steps * wheel_items);
        return 0;
    }
    case WM_KEYDOWN:
        if (is(LBS_WANTKEYBOARDINPUT)) {   // the parent may do it itself, or say which item comes next
            // An answer of -2 means that the owner dealt with the key, and an item number moves
            // the caret there. Anything else, such as -1, leaves the key to the list's usual
            // handling.
            const intptr_t done =
                SendMessageA(GetParent(control()), WM_VKEYTOITEM, halves(static_cast<int32_t>(word), caret_), window_);
            if (done == -2) return 0;
            if (isItem(done)) return moveCaretByPerson(static_cast<int32_t>(done), false, false), 0;
        }
        return pressKey(static_cast<int32_t>(word)) ? 0 : DefWindowProcA(window_, message, word, value);
    case WM_CHAR: typeCharacter(static_cast<uint32_t>(word)); return 0;
    case WM_VSCROLL:
    case WM_HSCROLL: scrollByBar(message == WM_VSCROLL ? SB_VERT : SB_HORZ, word); return 0;
    default:
        return message >= LB_ADDSTRING && message <= LB_ITEMFROMPOINT ? answerList(message, word, value)
                                                                      : DefWindowProcA(window_, message, word, value);
    }
}

intptr_t ListBox::answerList(uint32_t message, uintptr_t word, intptr_t value) {
    const auto index = static_cast<int32_t>(word);   // -1 in callers with 32 bits as well
    const auto given = static_cast<uintptr_t>(value);
    switch (message) {
    case LB_ADDSTRING: return tryToAdd(-1, given);
    case LB_INSERTSTRING:
        // -1 means the end here, even in a sorted list. It is replaced by the count because `add`
        // takes -1 as a request for the sorted place.
        if (index == -1) return tryToAdd(count(), given);
        return index == count() || isItem(index) ? tryToAdd(index, given) : LB_ERR;
    // `remove` also fails if the item had gone by the time the owner returned from being told.
    case LB_DELETESTRING: return isItem(index) && remove(index) ? count() : LB_ERR;
    case LB_RESETCONTENT: removeAll(); return LB_OKAY;
    case LB_GETCOUNT: return count();
    case LB_GETTEXT: return isItem(index) ? copyText(index, reinterpret_cast<char*>(value)) : LB_ERR;
    case LB_GETTEXTLEN:
        // Without texts the answer is 4, the size of the value that `copyText` writes.
        return !isItem(index) ? LB_ERR : hasTexts() ? static_cast<intptr_t>(item(index).length()) : sizeof(uint32_t);
    case LB_GETITEMDATA: return isItem(index) ? static_cast<intptr_t>(item(index).data) : LB_ERR;
    case LB_SETITEMDATA:
        if (!isItem(index)) return LB_ERR;
        item(index).data = given;
        // Once set, this stays set until the list is emptied, even if the data goes back to 0. It
        // spares `removeAll` a walk through lists that never had data set this way.
        hasData_ |= given != 0;
        if (ownsDrawing()) repaint(index);
        return LB_OKAY;
    case LB_FINDSTRING: return find(index, given, false);
    case LB_FINDSTRINGEXACT: return find(index, given, true);
    case LB_SELECTSTRING:
    case LB_SELITEMRANGE:
    case LB_SELITEMRANGEEX:
    case LB_SETSEL:
    case LB_SETCURSEL:
    case LB_GETSEL:
    case LB_GETCURSEL:
    case LB_GETSELCOUNT:
    case LB_GETSELITEMS:
    case LB_SETANCHORINDEX:
    case LB_GETANCHORINDEX:
    case LB_SETCARETINDEX:
    case LB_GETCARETINDEX: return answerSelection(message, word, value);
    default: return answerView(message, word, value);
    }
}

intptr_t ListBox::answerSelection(uint32_t message, uintptr_t word, intptr_t value) {
    const auto index = static_cast<int32_t>(word), other = static_cast<int32_t>(value);
    switch (message) {
    case LB_SELECTSTRING: {
        // Who selects "Room 1" from the top on doesn't mean "Room 10" above it.
        intptr_t found = index < 0 ? find(index, static_cast<uintptr_t>(value), true) : LB_ERR;
        // A beginning is enough when the search starts after a given item, or when no whole text
        // was found.
        if (found == LB_ERR) found = find(index, static_cast<uintptr_t>(value), false);
        if (found == LB_ERR || selectsMany()) return LB_ERR;
        select(static_cast<int32_t>(found));
        return found;
    }
    case LB_SETCURSEL:
        if (selectsMany()) return LB_ERR;
        if (selected_ >= 0 && selected_ != index)
            typed_.clear();   // what was typed is taken back, and not the list filled anew
        select(isItem(index) ? index : -1);
        // Taking the selection away with -1 is answered by LB_ERR as well, though it has worked.
        if (isItem(index)) return index;
        repaint(caret_);
        caret_ = anchor_ = 0;   // keys begin with the first item again
        repaint(caret_);
        return LB_ERR;
    // With multiple selection the caret's item is the answer. The caret is 0 in an empty list too,
    // so the count has to be asked first.
    case LB_GETCURSEL: return selectsMany() ? (count() ? caret_ : LB_ERR) : selected_;
    case LB_GETSEL: return isItem(index) ? item(index).isSelected : LB_ERR;
    case LB_SETSEL:
        if (!selectsMany() || (other != -1 && !isItem(other))) return LB_ERR;
        // In this message `word` says on or off and `value` names the item. -1 means the whole
        // list and leaves caret and anchor where they are; a single item moves them only when it
        // is switched on.
        if (other == -1) {
            selectRange(0, count() - 1, word != 0);
        } else {
            setSelected(other, word != 0);
            if (word) caret_ = anchor_ = other;
            showItem(other);
        }
        return LB_OKAY;
    case LB_SELITEMRANGE:
    case LB_SELITEMRANGEEX: {
        if (!selectsMany()) return LB_ERR;
        const bool isOlder = message == LB_SELITEMRANGE;
        // The older message packs both ends into `value` and says on or off in `word`. The newer
        // one has an end in each, and their order decides: 2 to 5 selects these four items, 5 to 2
        // clears the same four.
        const int32_t from = isOlder ? lowHalf(value) : index, to = isOlder ? highHalf(value) : other;
        selectRange(std::min(from, to), std::max(from, to), isOlder ? word != 0 : from <= to);
        return LB_OKAY;
    }
    case LB_GETSELCOUNT: return selectsMany() ? selectedCount_ : LB_ERR;
    case LB_GETSELITEMS: {
        if (!selectsMany()) return LB_ERR;
        auto* out = reinterpret_cast<int32_t*>(value);
        int32_t written = 0;
        // `index` is the number of entries the caller's buffer can take, so the walk ends when
        // that many are written, even if more items are selected.
        for (int32_t each = 0; each < count() && written < index; ++each)
            if (item(each).isSelected) out[written++] = each;
        return written;
    }
    case LB_SETANCHORINDEX:
    case LB_SETCARETINDEX:
        if (!isItem(index)) return LB_ERR;
        if (message == LB_SETANCHORINDEX) return anchor_ = index, LB_OKAY;
        // Both the old and the new place are repainted, since the caret leaves one and appears at
        // the other. The anchor above needs no repainting.
        repaint(caret_);
        caret_ = index;
        showItem(index);
        repaint(index);
        return LB_OKAY;
    case LB_GETANCHORINDEX: return anchor_;
    default: return caret_;   // LB_GETCARETINDEX
    }
}

// ---- items ------------------------------------------------------------------------------------------------------------

void ListBox::notify(uint16_t notification) const {
    // A combo box hears of everything its list reports, whether or not the list has LBS_NOTIFY;
    // other lists need that style to reach their parent.
    if (combo_)
        SendMessageA(combo_, WM_COMMAND, halves(GetDlgCtrlID(window_), notification), window_);
    else if (is(LBS_NOTIFY))
        notifyParent(window_, notification);
}

uint32_t ListBox::controlType() const {
    return combo_ ? ODT_COMBOBOX : ODT_LISTBOX;
}

intptr_t ListBox::tryToAdd(int32_t index, uintptr_t value) {
    // Running out of memory becomes the answer LB_ERRSPACE, and the owner is notified of it as
    // well.
    const intptr_t added = withinMemory(LB_ERRSPACE, [&] { return add(index, value); });
    if (added == LB_ERRSPACE) notify(LBN_ERRSPACE);
    return added;
}

intptr_t ListBox::add(int32_t index, uintptr_t value) {
    // `value` is a pointer to the text in a list with texts, and otherwise the item's data itself.
    Item::Pointer made = hasTexts() ? Item::make(textAt(value), 0) : Item::make({}, value);
    if (index == -1) index = is(LBS_SORT) ? sortedPlace(value, made->data) : count();
    index = std::min(index, count());   // the owner was asked for the order
    if (is(LBS_OWNERDRAWVARIABLE)) {
        MEASUREITEMSTRUCT measured{controlType(),
                                   static_cast<uint32_t>(GetDlgCtrlID(control())),
                                   static_cast<uint32_t>(index),
                                   0,
                                   static_cast<uint32_t>(textHeight_),
                                   made->data};
        SendMessageA(GetParent(control()), WM_MEASUREITEM, measured.controlId, reinterpret_cast<intptr_t>(&measured));
        // A height of 0 is raised to 1, because the test for items far below counts on at least
        // one pixel for each. The upper limit is what the 16-bit field holds.
        made->height = static_cast<uint16_t>(std::clamp<uint32_t>(measured.height, 1, UINT16_MAX));
        // The owner may have removed items while measuring: place 10 in a list that shrank to 8
        // becomes 8, its end.
        index = std::min(index, count());
    }
    keepSeen(window_);
    // The places are shifted after this step, so if memory runs out in it they still fit the
    // unchanged items.
    items_.insert(static_cast<uint32_t>(index), std::move(made));
    const bool isInUse = selected_ >= 0 || hasFocus_;   // before that the caret stays with the first item
    for (int32_t* place : followed_)
        if (*place >= index) ++*place;
    // The count already includes the new item. More than one is required so that the first item of
    // an empty list doesn't push the caret from 0 to 1, where there is nothing.
    for (int32_t* place : {&caret_, &anchor_})
        if (isInUse && *place >= index && count() > 1) ++*place;
    if (index < top_) ++top_;   // the rows stay under the pointer
    if (refill_.isOn()) bringBack(index);
    const bool isFarBelow = index > top_ + client_.bottom;   // every item is at least a pixel high
    // In a client area 200 pixels high with top 0, items from 201 on can't be seen. Once the bars
    // are marked old, such additions skip the update and leave it to the next painting, which
    // keeps long fillings quick. A bar that is wanted but not yet there still calls for the
    // update.
    if (!isFarBelow || !barsAreOld_ || (wantsDownBar_ && !hasDownBar_)) itemsChanged(index);
    return index;
}

int32_t ListBox::sortedPlace(uintptr_t value, uintptr_t data) {
    if (hasTexts()) {
        const auto* text = reinterpret_cast<const char*>(value);
        if (!text) return 0;
        // Equal texts count as standing before the new one, so it goes behind them: "b" put into
        // a, b, b, c gets place 3.
        return static_cast<int32_t>(
            items_.countBefore([&](const Item& each) { return lstrcmpiA(each.text(), text) <= 0; }));
    }
    int32_t from = 0, to = count();   // while the owner is asked, anything may happen
    // `middle` lies below `to`, so it names an existing item as long as `to` doesn't exceed the
    // count. If the owner shortens the list, the search stops and `add` limits the place it got.
    while (from < to && to <= count()) {
        const int32_t middle = (from + to) / 2;
        if (compare(middle, data) <= 0)
            from = middle + 1;
        else
            to = middle;
    }
    return from;
}

// The owner is asked how the item stands to `value`: below 0 before it, 0 equal, above 0 after it.
// `value` has no item number, hence UINT32_MAX. The index must be valid on entry, but may no
// longer be so on return.
int32_t ListBox::compare(int32_t index, uintptr_t value) {
    const COMPAREITEMSTRUCT compared{.controlType = controlType(),
                                     .controlId = static_cast<uint32_t>(GetDlgCtrlID(control())),
                                     .window = control(),
                                     .itemId1 = static_cast<uint32_t>(index),
                                     .itemData1 = item(index).data,
                                     .itemId2 = UINT32_MAX,
                                     .itemData2 = value};
    return static_cast<int32_t>(
        SendMessageA(GetParent(control()), WM_COMPAREITEM, compared.controlId, reinterpret_cast<intptr_t>(&compared)));
}

void ListBox::tellOfEnd(int32_t index) {
    // The data is read before sending, while the item is sure to exist. Items with neither data
    // nor an owner that draws them end without a message.
    const uintptr_t data = item(index).data;
    if (!data && !ownsDrawing()) return;
    const DELETEITEMSTRUCT gone{controlType(), static_cast<uint32_t>(GetDlgCtrlID(control())),
                                static_cast<uint32_t>(index), control(), data};
    SendMessageA(GetParent(control()), WM_DELETEITEM, gone.controlId, reinterpret_cast<intptr_t>(&gone));
}

bool ListBox::remove(int32_t index) {
    tellOfEnd(index);
    // The owner was just told and may have emptied the list meanwhile, so the index is tested once
    // more.
    if (!isItem(index)) return false;
    keepSeen(window_);
    selectedCount_ -= item(index).isSelected;
    items_.take(static_cast<uint32_t>(index));
    // A followed place loses its item and becomes -1 if that very item goes; places behind it move
    // up by one.
    for (int32_t* place : followed_)
        if (*place >= index) *place = *place == index ? -1 : *place - 1;
    for (int32_t* place : {&caret_, &anchor_, &top_})
        if (*place > index) --*place;
    // Caret and anchor stay at the number of a removed item, where the next one now stands. When
    // the last of five goes, 4 has to become 3; in an empty list they are 0.
    for (int32_t* place : {&caret_, &anchor_}) *place = std::clamp(*place, 0, std::max(0, count() - 1));
    itemsChanged(index);
    return true;
}

void ListBox::tellSeen(const TellSeen& tell) const {
    // Without texts the walk starts at the count, where there is no item, and so ends at once.
    for (int32_t index = hasTexts() ? top_ : count(); isItem(index); ++index) {
        const RECT place = placeOf(index);
        if (place.top >= client_.bottom) break;
        tell(place.within(client_), item(index).text());
    }
}

void ListBox::missItems() {
    const bool isInUse = selected_ >= 0 || hasFocus_;
    refill_.miss([&](const Refill::Note& note) {
        for (int32_t index = hasTexts() ? 0 : count(); index < count(); ++index) {
            Refill::Item missed{.state = item(index).isSelected};
            // The row is noted only if the list was scrolled and the item was wholly in view. A
            // list that stood at its top has no row to return to.
            if (top_ > 0 && index >= top_ && index < top_ + wholeItems()) missed.line = index - top_;
            for (int32_t* place : followed_)
                if (*place == index) missed.places.push_back(place);
            // An unused caret isn't noted, as it merely rests on the first item.
            for (int32_t* place : {&caret_, &anchor_})
                if (*place == index && isInUse) missed.places.push_back(place);
            note(item(index).text(), std::move(missed));
        }
    });
}

void ListBox::bringBack(int32_t index) {
    if (const auto missed = refill_.take(item(index).text(), index)) setSelected(index, missed->state);
    // An item noted in row 3 that is back at number 40 asks for 37 as the top. While the list is
    // still short, `lastTop` allows less, so the top follows in steps as more items arrive, and
    // only ever downwards.
    const int32_t top = std::min(refill_.seen - refill_.line, lastTop());
    if (refill_.seen < 0 || top <= top_) return;
    top_ = top;
    repaintAll();
}

void ListBox::removeAll() {
    keepSeen(window_);
    // Must come before the items are cleared, since it reads their texts, selection and rows.
    missItems();
    // Going backwards keeps the remaining numbers valid if the owner removes items while it is
    // told, and `isItem` skips those that are gone. With nothing to tell, the loop starts at -1
    // and doesn't run.
    for (int32_t index = ownsDrawing() || hasData_ ? count() - 1 : -1; index >= 0; --index)
        if (isItem(index)) tellOfEnd(index);
    hasData_ = false;
    items_.clear();
    for (int32_t* place : followed_) *place = -1;
    selectedCount_ = caret_ = anchor_ = top_ = 0;
    itemsChanged(0);
}

intptr_t ListBox::copyText(int32_t index, char* buffer) const {
    const Item& copied = item(index);
    if (hasTexts()) {
        // The NUL is copied but not counted in the answer, so the buffer needs one byte more than
        // the length.
        std::memcpy(buffer, copied.text(), copied.length() + 1);
        return copied.length();
    }
    // The low 32 bits of the data are written, with no NUL after them.
    const auto value = static_cast<uint32_t>(copied.data);
    std::memcpy(buffer, &value, sizeof value);
    return sizeof value;
}

// Values are found by the value itself, or, in a sorted list, by what the owner says.
intptr_t ListBox::find(int32_t after, uintptr_t value, bool whole) {
    if (hasTexts()) return findText(after, textAt(value), whole);
    // The search begins behind `after`, wraps round and tries `after` last: with five items and 2
    // the order is 3, 4, 0, 1, 2. A number outside the list starts at 0.
    const int32_t all = count(), first = after < 0 || after >= all ? 0 : after + 1;
    // The count is asked again in each step because `compare` lets the owner change the list; this
    // also keeps the division below from meeting 0.
    for (int32_t step = 0; step < all && step < count(); ++step) {
        const int32_t index = (first + step) % count();
        if (item(index).data == value || (is(LBS_SORT) && compare(index, value) == 0)) return index;
    }
    return LB_ERR;
}

intptr_t ListBox::findText(int32_t after, std::string_view text, bool whole) const {
    // An empty beginning would fit every item. As a whole text it is allowed, and finds an item
    // without text.
    if (text.empty() && !whole) return LB_ERR;
    const Wanted wanted(lowered(text), whole);
    const int32_t all = count(), first = after < 0 || after >= all ? 0 : after + 1;
    // Two stretches make the search go round: behind `after` to the end, then from the top up to
    // and including `after`. `search` returns the end of its stretch when it finds nothing.
    for (const auto& [from, to] : {std::pair(first, all), std::pair(0, first)})
        if (const uint32_t found = items_.search(static_cast<uint32_t>(from), static_cast<uint32_t>(to),
                                                 [&](const Item& each) { return wanted.isIn(each); });
            found != static_cast<uint32_t>(to))
            return found;
    return LB_ERR;
}

// ---- selection -------------------------------------------------------------------------------------------------------

void ListBox::setSelected(int32_t index, bool selected) {
    // Leaving early when nothing changes keeps `selectedCount_` equal to the number of marked
    // items. Numbers outside the list, such as the -1 of no selection, are let through without
    // effect.
    if (!isItem(index) || item(index).isSelected == selected) return;
    item(index).isSelected = selected;
    selectedCount_ += selected ? 1 : -1;
    repaint(index);
}

void ListBox::selectRange(int32_t from, int32_t to, bool selected) {
    // Both ends are cut to the list, so callers may pass any range; in an empty list the loop
    // doesn't run.
    for (int32_t index = std::max(0, from); index <= std::min(to, count() - 1); ++index) setSelected(index, selected);
}

void ListBox::select(int32_t index) {
    if (is(LBS_NOSEL)) return;
    // Notes from before the list was emptied are dropped, or an item that comes back later could
    // be marked beside the one chosen now.
    refill_.forget();
    setSelected(selected_, false);
    selected_ = index;
    if (index < 0) return;
    // The caret's old place is repainted before the caret moves on, while its number is still
    // known. With -1 the caret stays where it was.
    repaint(caret_);
    setSelected(index, true);
    caret_ = anchor_ = index;
    showItem(index);
}

}   // namespace platform::controls
