// What people keep in a tree while a timer's script changes it: what they aim at, what they have selected, ticked and expanded, and what they see.

#include "controls/views/tree_control.h"
#include "toolkit/typed_text.h"

namespace views {

// Carries selection, ticks, expansion, an open edit and the scrolled place over from items that go
// to the ones that take their place. missItems files a note for each item of a branch under its
// path and key; bringBack finds the note for an item and restores at once what it can. The rest is
// posted, and comeBack then expands, ends an edit whose item stayed away, and scrolls back.
// refill_ keeps the notes and the row to return to.
std::string TreeView::pathOf(const TreeItem& item) const {
    std::string path;
    // From the item up to its root, each part closed by a tab: b below a gives b, tab, a, tab. An
    // item whose text is asked for goes by its value instead.
    for (const TreeItem* each = &item; each; each = items_.parentOf(each))
        path.append(each->asksForText ? std::to_string(each->value) : each->text).append("\t");
    return path;
}

size_t TreeView::keyOf(const TreeItem& item) {
    size_t key = 0;
    // Key 5 below key 7 gives 5 * 31 + 7 = 162; overflow wraps.
    for (const TreeItem* each = &item; each; each = each->parent) key = key * 31 + each->key;
    return key;
}

void TreeView::tellSeen(const platform::TellSeen& tell) {
    layOut();
    const TreeItem* item = top_;
    for (RECT row{0, 0, client_.right, rowHeight_}; item && row.top < client_.bottom;
         row = row.movedBy(0, rowHeight_)) {
        tell(row.within(client_), pathOf(*item));
        item = items_.nextShown(item);
    }
}

bool TreeView::hasItem(std::string_view path) const {
    const TreeItem* item = items_.firstRoot();
    while (item && pathOf(*item) != path) item = items_.nextInTree(item);
    return item;
}

void TreeView::missItems(const TreeItem& branch) {
    refill_.miss([&](const platform::Refill::Note& note) {
        std::unordered_map<const TreeItem*, int32_t> lines;
        // A tree that stands at its top gets no line numbers, so its notes name no row to scroll
        // back to.
        const TreeItem* row = top_ == items_.firstRoot() ? nullptr : top_;
        for (int32_t line = 0; row && line < wholeRows(); row = items_.nextShown(row)) lines.emplace(row, line++);
        const uint32_t kept = TVIS_EXPANDED | (has(TVS_CHECKBOXES) ? ticked : 0);
        const TreeItem* const end = TreeItems::behind(&branch);
        for (const TreeItem* each = branch.parent ? &branch : branch.first; each != end;
             each = items_.nextInTree(each)) {
            platform::Refill::Item missed{.state = each->state & kept, .key = keyOf(*each)};
            if (const auto found = lines.find(each); found != lines.end()) missed.line = found->second;
            if (each == selected_) missed.state |= TVIS_SELECTED;
            for (HTREEITEM* const place : {&pressed_, &edited_, &toEdit_})
                if (*place == each->handle) missed.places.push_back(reinterpret_cast<int32_t*>(place));
            note(pathOf(*each), std::move(missed));
        }
    });
}

// What scripts hear of waits until the item has its number there.
void TreeView::bringBack(TreeItem& item, uint32_t given) {
    // When take turns seen from negative to a handle, this item is the first to scroll by, so a
    // message is due even with nothing to expand.
    const bool isFirstSeen = refill_.seen < 0;
    const auto missed = refill_.take(pathOf(item), static_cast<int32_t>(item.handle), keyOf(item));
    if (!missed) return;
    uint32_t now = missed->state, later = 0;
    if (given & TVIS_STATEIMAGEMASK) now &= ~ticked;                               // the script has said so
    if (TreeItem* const taker = itemOf(static_cast<HTREEITEM>(missed->taker))) {   // gives it back
        if (now & ticked & taker->state) taker->state ^= ticked | unticked;
        if (now & TVIS_SELECTED && taker == selected_) {
            taker->state &= ~(TVIS_SELECTED | TVIS_FOCUSED);
            selected_ = nullptr;
        }
    }
    if (item.mask & TVIF_CHILDREN && item.children) later |= now & TVIS_EXPANDED;   // they are read then
    now &= ~later;
    if (now & ticked) item.state &= ~unticked;
    item.state |= now;
    if (now & TVIS_SELECTED) {
        selected_ = &item;
        item.state |= TVIS_FOCUSED;
    }
    if (later || (isFirstSeen && refill_.seen >= 0))
        PostMessageA(window_, TVM_COMEBACK, later, static_cast<intptr_t>(item.handle));
}

void TreeView::comeBack(HTREEITEM handle, uintptr_t state) {
    // The item being edited hasn't come back, so the parent hears of a cancelled edit: the text in
    // the record stays null.
    if (editor_ && !itemOf(edited_)) {
        NMTVDISPINFOA told{};
        told.item.item = edited_;
        platform::loseRest(editor_);
        endEdit(true);
        notify(told.header, TVN_ENDLABELEDITA);
    }
    if (refill_.isOn() && state & TVIS_EXPANDED) expand(handle, TVE_EXPAND);
    scrollBack();
    fillLastPage();
}

void TreeView::scrollBack() {
    const TreeItem* item = refill_.isOn() ? itemOf(static_cast<HTREEITEM>(refill_.seen)) : nullptr;
    if (!item || !TreeItems::isShown(item)) return;
    for (int32_t line = refill_.line; line > 0 && items_.previousShown(item); --line) item = items_.previousShown(item);
    setTop(itemOf(item->handle));
}

}   // namespace views
