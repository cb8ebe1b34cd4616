#include "controls/views/tree_control.h"

#include "controls/classes.h"
#include "controls/views/items.h"
#include "platform/text.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/look.h"

using namespace platform;

namespace views {

TreeView::TreeView(HWND window, const CREATESTRUCTA& creation)
    : NotifyingControl(window),
      style_(creation.style & TVS_HASLINES ? creation.style : creation.style & ~(TVS_HASBUTTONS | TVS_LINESATROOT)),
      font_(GetStockObject(ANSI_VAR_FONT)),
      groundColor_(CLR_NONE),
      textColor_(CLR_NONE) {
    measureRows();
}

TreeView::~TreeView() {
    if (boldFont_) DeleteObject(boldFont_);
}

intptr_t TreeView::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_DESTROY:
        endEdit(false);
        isEnding_ = true;
        if (tip_) DestroyWindow(std::exchange(tip_, 0));
        removeAll();
        return DefWindowProcA(window_, message, word, value);
    case WM_CREATE: askBeforeLeaving(window_); return 0;
    case message_take_over: endEdit(false); return 0;
    case TVM_EXPANDALL: expandAll(static_cast<HTREEITEM>(value)); return 0;
    case TVM_COMEBACK: comeBack(static_cast<HTREEITEM>(value), word); return 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    default: break;
    }
    if (message >= TVM_INSERTITEMA && message <= TVM_SETTEXTCOLOR) return answerTree(message, word, value);
    if (message >= WM_KEYFIRST && message <= WM_TIMER) return answerInput(message, word, value);
    if (message >= WM_MOUSEFIRST && message < WM_MOUSEWHEEL) {
        tellTip(message, word, value);
        return answerInput(message, word, value);
    }
    if (message == WM_NOTIFY) return answerTip(*reinterpret_cast<NMHDR*>(value));
    if (message == WM_SETFOCUS || message == WM_KILLFOCUS || message == WM_CAPTURECHANGED || message == WM_MOUSELEAVE)
        return answerInput(message, word, value);
    return answerView(message, word, value);
}

intptr_t TreeView::answerTree(uint32_t message, uintptr_t word, intptr_t value) {
    const auto handle = static_cast<HTREEITEM>(value);
    switch (message) {
    case TVM_INSERTITEMA: return value ? insert(*reinterpret_cast<const TVINSERTSTRUCTA*>(value)) : 0;
    case TVM_DELETEITEM:
        if (handle && handle != TVI_ROOT) return remove(handle);
        if (!isUnprompted()) endEdit(false);   // by a menu, which leaves the keys where they are
        removeAll();
        return 1;
    case TVM_GETCOUNT: return items_.count();
    case TVM_GETNEXTITEM: return neighbour(word, handle);
    case TVM_GETITEMA: return value && get(*reinterpret_cast<TVITEMA*>(value));
    case TVM_SETITEMA: {
        const auto* changed = reinterpret_cast<const TVITEMA*>(value);
        TreeItem* item = changed ? itemOf(changed->item) : nullptr;
        if (!item) return 0;
        return withinMemory(intptr_t{-1}, [&] {
            set(*item, *changed);
            return intptr_t{1};
        });
    }
    case TVM_SORTCHILDREN: return !word && sort({handle, nullptr, 0});
    case TVM_SORTCHILDRENCB: return !word && value && sort(*reinterpret_cast<const TVSORTCB*>(value));
    case TVM_SELECTITEM:
        if (handle && !itemOf(handle)) return 0;
        switch (word) {
        case TVGN_CARET: refill_.forget(); return select(handle, TVC_UNKNOWN, true);
        case TVGN_DROPHILITE: highlight(handle, true); return 1;
        case TVGN_FIRSTVISIBLE:
            refill_.forget();
            showFirst(handle);
            return 1;
        default: return 0;
        }
    case TVM_EXPAND: return expand(handle, word);
    case TVM_EDITLABELA: return edit(handle);
    case TVM_GETEDITCONTROL: return editor_;
    case TVM_ENDEDITLABELNOW:
        if (!value || static_cast<HWND>(value) == editor_) endEdit(word != 0);   // another one may be open since
        return 1;
    case TVM_GETISEARCHSTRINGA:
        if (!isSearching_) return 0;
        if (value) *std::ranges::copy(typed_.text(), reinterpret_cast<char*>(value)).out = '\0';
        return static_cast<intptr_t>(typed_.text().size());
    default: return answerView(message, word, value);
    }
}

// ---- telling the parent -----------------------------------------------------------------------------------------------------------

TVITEMA TreeView::recordOf(const TreeItem* item, uint32_t mask) {
    if (!item) return {};
    char* const text = item->asksForText ? LPSTR_TEXTCALLBACK : const_cast<char*>(item->text.c_str());
    return {.mask = mask == UINT32_MAX ? item->mask : mask,
            .item = item->handle,
            .state = item->state,
            .stateMask = 0,
            .text = text,
            .textSize = 0,
            .image = item->image,
            .selectedImage = item->selectedImage,
            .children = item->children,
            .value = item->value};
}

intptr_t TreeView::tell(int32_t code, uint32_t action, const TVITEMA& before, const TVITEMA& now, POINT drag) const {
    NMTREEVIEWA told{{}, action, before, now, drag};
    return notify(told.header, code);
}

TVITEMA TreeView::ask(const TreeItem& item, uint32_t wanted, char* buffer, int32_t size) const {
    NMTVDISPINFOA asked{{}, recordOf(&item, wanted)};
    if (wanted == TVIF_CHILDREN) asked.item.children = 0;
    if (wanted == TVIF_TEXT) {
        asked.item.text = buffer;
        asked.item.textSize = size;
    }
    notify(asked.header, TVN_GETDISPINFOA);
    return asked.item;
}

void TreeView::changeState(TreeItem& item, uint32_t bits, uint32_t state) {
    item.state = (item.state & ~bits) | state;
    NMTVDISPINFOA told{{}, recordOf(&item, TVIF_STATE)};
    told.item.stateMask = bits;
    notify(told.header, TVN_SETDISPINFOA);
}

// ---- what an item shows -------------------------------------------------------------------------------------------------------------

const char* TreeView::labelOf(const TreeItem& item) const {
    if (!item.asksForText) return item.text.c_str();
    char buffer[260] = "";
    const char* text = ask(item, TVIF_TEXT, buffer, sizeof buffer).text;
    buffer[sizeof buffer - 1] = '\0';
    std::string& answer = answers_[answer_ ^= 1];
    answer = text && text != LPSTR_TEXTCALLBACK ? text : "";
    return answer.c_str();
}

int32_t TreeView::imageOf(const TreeItem& item) const {
    const bool isSelected = item.state & TVIS_SELECTED;
    const int32_t image = isSelected ? item.selectedImage : item.image;
    if (image != I_IMAGECALLBACK) return image;
    const TVITEMA told = ask(item, TVIF_IMAGE);
    return isSelected ? told.selectedImage : told.image;
}

bool TreeView::hasChildren(const TreeItem& item) const {
    return item.children == I_CHILDRENCALLBACK ? ask(item, TVIF_CHILDREN).children != 0 : item.children != 0;
}

// ---- inserting ------------------------------------------------------------------------------------------------------------------------

TreeItem* TreeView::parentItem(HTREEITEM handle) {
    return handle && handle != TVI_ROOT ? itemOf(handle) : &items_.root();
}

HTREEITEM TreeView::insert(const TVINSERTSTRUCTA& inserted) {
    keepSeen(window_);
    TreeItem* parent = parentItem(inserted.parent);
    if (!parent || isDoomed(parent)) return 0;
    const bool byLabel = inserted.insertAfter == TVI_SORT;
    TreeItem* after = nullptr;
    switch (inserted.insertAfter) {
    case TVI_FIRST: break;
    case 0:
    case TVI_ROOT:
    case TVI_LAST: after = parent->last; break;
    case TVI_SORT:
        after = placeByLabel(parent, inserted.item);
        if (parentItem(inserted.parent) != parent) return 0;   // it went while labels were asked for
        if (after && (after->parent != parent || after->isUnlinked)) after = parent->last;
        break;
    default:
        after = itemOf(inserted.insertAfter);
        if (!after || after->parent != parent) return 0;
    }
    TreeItem* item = items_.add();
    if (!item) return 0;
    const HTREEITEM handle = item->handle;
    TreeItems::link(item, parent, after);
    item->level = parent->level + 1;
    item->mask = TVIF_STATE;
    linked(item, byLabel);
    if (!(parent->mask & TVIF_CHILDREN) && parent->children == 0) parent->children = 1;

    const bool isShown = TreeItems::isShown(item);
    if (!top_ || (isShown && items_.nextShown(item) == top_)) setTop(item);
    inserted_ = item;
    set(*item, inserted.item);
    inserted_ = nullptr;
    if (item->handle != handle) return 0;
    if (has(TVS_CHECKBOXES) && !item->stateImage()) item->state |= unticked;
    if (isShown) {
        structureChanged();
        scrollBack();
        repaint();
    } else if (parent->first == parent->last) {
        repaint(parent);   // which has a button now
    }
    return handle;
}

void TreeView::linked(TreeItem* item, bool byLabel) {
    ++edits_;
    if (order_.parent != item->parent) return;
    if (byLabel && !order_.compare) {
        order_.children.insert(order_.children.begin() + order_.place, item);
    } else if (item->next || order_.added) {
        order_.parent = nullptr;
    } else {
        order_.added = item;
    }
}

// Behind the last sibling whose label isn't greater: equal ones stay in the order in which they came.
TreeItem* TreeView::placeByLabel(TreeItem* parent, const TVITEMA& inserted) {
    TreeItem asked;
    asked.value = inserted.value;
    const bool asks = !(inserted.mask & TVIF_TEXT) || inserted.text == LPSTR_TEXTCALLBACK;
    const std::string label = asks ? labelOf(asked) : inserted.text ? inserted.text : "";
    const auto isGreater = [&](const TreeItem* each) { return lstrcmpiA(labelOf(*each), label.c_str()) > 0; };
    const uint32_t before = edits_;
    Order order = std::exchange(order_, {});   // labels may be asked for, and the answer may change the tree
    if (order.parent != parent || order.compare || order.added) {
        order = {.parent = parent};
        for (TreeItem* each = parent->first; each; each = each->next) order.children.push_back(each);
        std::string last;
        for (const TreeItem* each : order.children) {
            std::string next = labelOf(*each);
            if (each != order.children.front() && lstrcmpiA(last.c_str(), next.c_str()) > 0) {
                const auto found = std::find_if_not(order.children.rbegin(), order.children.rend(), isGreater);
                return found == order.children.rend() ? nullptr : *found;
            }
            last = std::move(next);
        }
    }
    const auto place = std::ranges::partition_point(order.children, [&](TreeItem* each) { return !isGreater(each); });
    TreeItem* const after = place == order.children.begin() ? nullptr : place[-1];
    order.place = place - order.children.begin();
    if (edits_ == before) order_ = std::move(order);
    return after;
}

// ---- deleting ---------------------------------------------------------------------------------------------------------------------------

bool TreeView::isDoomed(const TreeItem* item) const {
    if (!removing_) return false;
    while (item && !item->isLeaving) item = item->parent;
    return item != nullptr;
}

// Never one that is going, too: scripts hear of the one that stays selected.
const TreeItem* TreeView::heirOf(const TreeItem& item) const {
    const TreeItem* gone = &item;   // with all that lies in it
    for (const TreeItem* each = &item; each; each = each->parent)
        if (each->isLeaving) gone = each;
    if (gone->next || !gone->parent) return gone->next;
    if (const TreeItem* const parent = items_.parentOf(gone)) return parent;
    return top_ && TreeItems::isWithin(top_, gone) ? items_.previousShown(gone) : top_;
}

bool TreeView::remove(HTREEITEM handle) {
    keepSeen(window_);
    TreeItem* item = itemOf(handle);
    if (!item || item->isLeaving) return false;
    missItems(*item);
    item->isLeaving = true;
    ++removing_;
    removeBelow(item);
    if (itemOf(handle) == item) removeOne(*item);
    --removing_;
    if (isOld_) fillLastPage();
    return true;
}

void TreeView::removeAll() {
    TreeItem& root = items_.root();
    if (root.isLeaving) return;
    keepSeen(window_);
    missItems(root);
    root.isLeaving = true;
    if (selected_ || !isUnprompted()) next_ = isUnprompted() ? TVI_ROOT : 0;
    top_ = selected_ = dropTarget_ = nullptr;
    ++removing_;
    removeBelow(&root);
    --removing_;
    root.isLeaving = false;
    structureChanged();
    repaint();
}

// Children first, without a call for each level: trees may be deep.
void TreeView::removeBelow(TreeItem* parent) {
    const HTREEITEM start = parent->handle;
    TreeItem* item = parent;
    while (parent->handle == start && !parent->isUnlinked && parent->first) {
        while (item->first) item = item->first;
        TreeItem* const above = item->parent;
        const HTREEITEM aboveHandle = above->handle;
        item->isLeaving = true;   // scripts that hear of it put nothing into it any more
        ++removing_;
        removeOne(*item);
        --removing_;
        item = itemOf(aboveHandle) == above ? above : parent;
    }
}

void TreeView::removeOne(TreeItem& item) {
    const HTREEITEM handle = item.handle;
    if (editor_ && edited_ == handle && refill_.isOn())
        PostMessageA(window_, TVM_COMEBACK, 0, 0);   // then it is there again, or the name is given up
    else if (editor_ && edited_ == handle)
        endEdit(true);
    if (itemOf(handle) != &item) return;
    const bool wasShown = isLaidOut(item) || isOld_;
    const auto neighbourOf = [&] {
        TreeItem* next = items_.behind(&item);
        return next ? next : items_.previousShown(&item);
    };
    if (top_ == &item && (selected_ != &item || item.next || !items_.parentOf(&item))) setTop(neighbourOf());
    if (selected_ == &item) {
        if (!pressed_) platform::endDragFrom(window_);   // else it may come again
        const TreeItem* const heir = heirOf(item);
        const HTREEITEM next = heir ? heir->handle : TVI_ROOT;
        const bool isTaken = heir && !isUnprompted() && select(next, TVC_UNKNOWN, false);
        if (itemOf(handle) != &item) return;
        if (!isTaken || selected_ == &item) selected_ = nullptr;
        next_ = isUnprompted() ? next : 0;
    }
    if (dropTarget_ == &item) dropTarget_ = nullptr;
    if (top_ == &item) setTop(neighbourOf());

    TreeItem* const parent = item.parent;
    orderChanged(parent);
    TreeItems::unlink(&item);
    item.isUnlinked = true;
    if (wasShown) {
        structureChanged();
        repaint();
    }
    if (!(parent->mask & TVIF_CHILDREN) && parent->children > 0 && !parent->first && items_.parentOf(&item)) {
        parent->children = 0;
        changeState(*parent, TVIS_EXPANDED, 0);
    }
    tell(TVN_DELETEITEMA, 0, recordOf(&item, TVIF_PARAM), {});
    items_.free(&item);
}

// ---- changing and reading ---------------------------------------------------------------------------------------------------------------

void TreeView::set(TreeItem& item, const TVITEMA& changed) {
    const uint32_t mask = changed.mask;
    const HTREEITEM handle = item.handle;
    const uint32_t before = item.state;
    const bool comes = &item == inserted_ || (mask & TVIF_PARAM && item.key != changed.key);
    if (mask & TVIF_TEXT) {
        const bool asks = changed.text == LPSTR_TEXTCALLBACK;
        item.text = asks || !changed.text ? "" : changed.text;
        item.asksForText = asks;
        item.labelWidth = TreeItem::unknown;
        if (&item != inserted_) orderChanged(item.parent);
        if (isLaidOut(item)) structureChanged();
    }
    if (mask & TVIF_IMAGE) item.image = changed.image;
    if (mask & TVIF_SELECTEDIMAGE) item.selectedImage = changed.selectedImage;
    if (mask & TVIF_CHILDREN) item.children = changed.children;
    if (mask & TVIF_PARAM) {
        item.value = changed.value;
        item.key = changed.key;
    }
    item.mask |= mask & (TVIF_TEXT | TVIF_IMAGE | TVIF_SELECTEDIMAGE | TVIF_CHILDREN | TVIF_PARAM | TVIF_STATE);
    if (mask & TVIF_STATE) setState(item, changed.stateMask, changed.state);
    if (itemOf(handle) != &item) return;
    if (comes && refill_.isOn()) bringBack(item, before ^ item.state);
    if (mask & ~TVIF_PARAM) repaint(&item);
}

void TreeView::setState(TreeItem& item, uint32_t mask, uint32_t state) {
    const HTREEITEM handle = item.handle;
    const uint32_t before = item.state;
    const bool getsFocus = mask & state & TVIS_FOCUSED && selected_ != &item;
    item.state = (before & ~mask) | (state & mask);
    if (getsFocus) item.state = (item.state & ~(TVIS_FOCUSED | TVIS_SELECTED)) | (before & TVIS_SELECTED);
    const uint32_t changed = before ^ item.state;
    if (changed & TVIS_BOLD) item.labelWidth = TreeItem::unknown;
    if (changed & (TVIS_BOLD | TVIS_STATEIMAGEMASK | TVIS_EXPANDED) && isLaidOut(item)) structureChanged();
    if (mask & TVIS_DROPHILITED) {
        if (state & TVIS_DROPHILITED)
            highlight(handle, false);
        else if (dropTarget_ == &item)
            highlight(0, false);
    }
    if (!getsFocus) return;
    refill_.forget();
    select(handle, TVC_UNKNOWN, false);
}

bool TreeView::get(TVITEMA& asked) const {
    const TreeItem* item = items_.find(asked.item);   // also one whose end is being told
    if (!item) return false;
    const TVITEMA all = recordOf(item);
    if (asked.mask & TVIF_TEXT) {
        if (item->asksForText) {
            asked.text = LPSTR_TEXTCALLBACK;
        } else {
            if (!asked.text || asked.textSize < 0 || static_cast<size_t>(asked.textSize) <= item->text.size())
                return false;
            item->text.copy(asked.text, item->text.size());
            asked.text[item->text.size()] = '\0';
        }
    }
    if (asked.mask & TVIF_IMAGE) asked.image = all.image;
    if (asked.mask & TVIF_PARAM) asked.value = all.value;
    if (asked.mask & TVIF_STATE) asked.state = all.state;
    if (asked.mask & TVIF_SELECTEDIMAGE) asked.selectedImage = all.selectedImage;
    if (asked.mask & TVIF_CHILDREN) asked.children = all.children;
    return true;
}

HTREEITEM TreeView::neighbour(uintptr_t way, HTREEITEM handle) const {
    switch (way) {
    case TVGN_ROOT: return handleOf(items_.firstRoot());
    case TVGN_FIRSTVISIBLE: return handleOf(top_);
    case TVGN_DROPHILITE: return handleOf(dropTarget_);
    case TVGN_CARET: return handleOf(selected_);
    case TVGN_TREELAST: return handleOf(items_.lastInTree());
    case TVGN_LASTVISIBLE: return handleOf(items_.lastShown());
    case TVGN_CHILD:
        if (!handle || handle == TVI_ROOT) return handleOf(items_.firstRoot());
        break;
    default: break;
    }
    const TreeItem* item = items_.find(handle);
    if (!item) return 0;
    switch (way) {
    case TVGN_NEXT: return handleOf(item->next);
    case TVGN_PREVIOUS: return handleOf(item->previous);
    case TVGN_PARENT: return handleOf(items_.parentOf(item));
    case TVGN_CHILD: return handleOf(item->first);
    case TVGN_NEXTVISIBLE: return handleOf(items_.nextShown(item));
    case TVGN_PREVIOUSVISIBLE: return handleOf(items_.previousShown(item));
    case TVGN_TREENEXT: return handleOf(items_.nextInTree(item));
    case TVGN_TREEPREVIOUS: return handleOf(items_.previousInTree(item));
    default: return 0;
    }
}

// ---- sorting ------------------------------------------------------------------------------------------------------------------------------

bool TreeView::sort(const TVSORTCB& order) {
    keepSeen(window_);
    TreeItem* parent = parentItem(order.parent);
    if (!parent) return false;
    if (parent->first == parent->last) return true;
    if (addSorted(parent, order)) return true;

    struct Entry {
        HTREEITEM handle = 0;
        std::string label;   // where it is sorted by that
    };
    std::vector<Entry> entries;
    for (const TreeItem* each = parent->first; each; each = each->next) entries.push_back({each->handle, ""});
    for (Entry& each : entries)   // whoever is asked for a label may sort them, too
        if (const TreeItem* const item = order.compare ? nullptr : itemOf(each.handle)) each.label = labelOf(*item);
    mergeSort(entries, [&](const Entry& later, const Entry& earlier) {
        if (!order.compare) return lstrcmpiA(earlier.label.c_str(), later.label.c_str()) > 0;
        const TreeItem *first = itemOf(earlier.handle), *second = itemOf(later.handle);   // it may delete items
        return first && second && order.compare(first->value, second->value, order.value) > 0;
    });

    parent = parentItem(order.parent);
    if (!parent) return true;
    Order sorted{.parent = parent, .compare = order.compare, .value = order.value};
    TreeItem* after = nullptr;
    for (const Entry& each : entries) {
        TreeItem* item = itemOf(each.handle);
        if (!item || item->parent != parent) continue;
        TreeItems::unlink(item);
        TreeItems::link(item, parent, after);
        after = item;
        sorted.children.push_back(item);
    }
    const bool isComplete = after == parent->last;
    order_ = isComplete ? std::move(sorted) : Order{};
    showSorted(*parent);
    return true;
}

void TreeView::showSorted(const TreeItem& parent) {   // from the first one on
    structureChanged();
    if (!parent.first || !TreeItems::isShown(parent.first)) return;
    setTop(parent.first);
    fillLastPage();
    scrollBack();
    repaint();
}

// One that was added at the end of sorted ones goes where it belongs.
bool TreeView::addSorted(TreeItem* parent, const TVSORTCB& order) {
    if (order_.parent != parent || !order_.added || order_.compare != order.compare || order_.value != order.value)
        return false;
    const uint32_t before = edits_;
    Order sorted = std::exchange(order_, {});
    TreeItem* const item = std::exchange(sorted.added, nullptr);
    const std::string label = order.compare ? "" : labelOf(*item);
    const auto place = std::ranges::partition_point(sorted.children, [&](const TreeItem* other) {
        if (edits_ != before) return true;   // the comparison has changed something
        return order.compare ? order.compare(other->value, item->value, order.value) <= 0
                             : lstrcmpiA(labelOf(*other), label.c_str()) <= 0;
    });
    if (edits_ != before) return false;
    TreeItems::unlink(item);
    TreeItems::link(item, parent, place == sorted.children.begin() ? nullptr : place[-1]);
    sorted.children.insert(place, item);
    order_ = std::move(sorted);
    showSorted(*parent);
    return true;
}

}   // namespace views

intptr_t KZTreeProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return views::TreeView::procedure(window, message, word, value);
}
