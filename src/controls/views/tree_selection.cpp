// Which item of a tree is selected, and what is expanded.

#include "controls/views/tree_control.h"
#include "toolkit/input.h"

namespace views {

namespace {

// Changes the selection, the drop target, the topmost row and what is expanded. select and expand
// ask the parent first, change the state, then tell it; since this may delete items, they go on by
// handle and compare itemOf(handle) with the pointer they hold. The two call each other: under
// TVS_SINGLEEXPAND select expands, and a collapse moves a hidden selection up by select. That call
// passes TVC_UNKNOWN, which select leaves out of single expansion, so they don't go in circles.
constexpr uint32_t chosen = TVIS_FOCUSED | TVIS_SELECTED;

}   // namespace

bool TreeView::select(HTREEITEM handle, uint32_t cause, bool updateNow) {
    TreeItem* item = itemOf(handle);
    if (item == selected_) return true;
    const HTREEITEM before = handleOf(selected_);
    if (tell(TVN_SELCHANGINGA, cause, recordOf(selected_), recordOf(item))) return false;
    if (handle && itemOf(handle) != item) return false;   // it is gone

    TreeItem* const old = std::exchange(selected_, item);
    next_ = 0;
    if (old && old != item) {
        repaint(old);
        changeState(*old, chosen, 0);
    }
    if (item && selected_ == item) {
        repaint(item);
        changeState(*item, chosen, chosen);
        if (itemOf(handle) == item && !isDoomed(item)) makeVisible(handle);
    }
    tell(TVN_SELCHANGEDA, cause, recordOf(itemOf(before)), recordOf(itemOf(handle)));

    if (has(TVS_SINGLEEXPAND) && cause != TVC_UNKNOWN && GetKeyState(VK_CONTROL) >= 0) {
        // From C in A/B to D in A: left climbs from C to B and stops, since D lies within A; B is
        // collapsed and D expanded. A branch that holds the new item stays open.
        TreeItem* left = itemOf(before);   // the largest branch that the selection has left
        const TreeItem* now = itemOf(handle);
        while (left && now && items_.parentOf(left) && !TreeItems::isWithin(now, left->parent)) left = left->parent;
        if (left && now && !TreeItems::isWithin(now, left)) expand(left->handle, TVE_COLLAPSE);
        expand(handle, TVE_EXPAND);
    }
    if (updateNow && redraws_) UpdateWindow(window_);
    return true;
}

void TreeView::highlight(HTREEITEM handle, bool updateNow) {
    TreeItem* const item = itemOf(handle);
    if (TreeItem* old = std::exchange(dropTarget_, item)) {
        old->state &= ~TVIS_DROPHILITED;
        repaint(old);
    }
    if (item) {
        item->state |= TVIS_DROPHILITED;
        repaint(item);
    }
    if (updateNow && redraws_) UpdateWindow(window_);
}

void TreeView::showFirst(HTREEITEM handle) {
    TreeItem* item = handle ? itemOf(handle) : items_.firstRoot();
    if (item && !TreeItems::isShown(item)) {
        makeVisible(handle);
        item = itemOf(handle);
    }
    if (!item || !TreeItems::isShown(item)) return;
    setTop(item);
    fillLastPage();
    layOut();
    if (redraws_) UpdateWindow(window_);
}

bool TreeView::expand(HTREEITEM handle, uintptr_t action) {
    keepSeen(window_);
    TreeItem* item = itemOf(handle);
    if (!item || !hasChildren(*item) || itemOf(handle) != item) return false;
    uintptr_t way = action == (TVE_COLLAPSE | TVE_COLLAPSERESET) ? TVE_COLLAPSE : action;
    if (way == TVE_TOGGLE) way = item->isExpanded() ? TVE_COLLAPSE : TVE_EXPAND;
    const bool collapses = way == TVE_COLLAPSE;
    // Collapsing needs an expanded item and expanding a collapsed one, else nothing changes;
    // TVE_COLLAPSERESET on its own is neither and ends here too.
    if ((!collapses && way != TVE_EXPAND) || item->isExpanded() != collapses) return false;

    // The selection would vanish with the rows, so it moves to the branch first; if the parent
    // refuses that, the branch stays open.
    const bool hidesSelected = collapses && selected_ != item && TreeItems::isWithin(selected_, item);
    if (hidesSelected && (!select(handle, TVC_UNKNOWN, false) || itemOf(handle) != item)) return false;
    const auto tellOf = [&](int32_t code) {
        return tell(code, static_cast<uint32_t>(way), {}, recordOf(item, TVIF_PARAM | TVIF_STATE));
    };
    // A handler of TVN_ITEMEXPANDINGA that calls expand for the same item finds the flag set, and
    // the change is made without asking again. The outer call then sees the state already reached
    // and returns true unless it was refused.
    if (!item->isChanging) {
        item->isChanging = true;
        const bool isRefused = tellOf(TVN_ITEMEXPANDINGA);
        if (itemOf(handle) != item) return false;
        item->isChanging = false;
        if (isRefused || item->isExpanded() != collapses) return !isRefused;
    }

    item->state ^= TVIS_EXPANDED;   // the rows come or go before anybody hears of it
    countBelow(*item, !collapses);
    changeState(*item, collapses ? TVIS_EXPANDED : TVIS_EXPANDED | TVIS_EXPANDEDONCE,
                collapses ? 0 : TVIS_EXPANDED | TVIS_EXPANDEDONCE);
    if (collapses && action & TVE_COLLAPSERESET && itemOf(handle) == item) removeBelow(item);
    if (itemOf(handle) != item) return true;
    tellOf(TVN_ITEMEXPANDEDA);
    if (itemOf(handle) == item && redraws_ && isLaidOut(*item)) follow(*item);
    return true;
}

void TreeView::expandAll(HTREEITEM handle) {
    TreeItem* const branch = itemOf(handle);
    for (TreeItem* item = handle ? branch : items_.firstRoot(); item;) {
        const HTREEITEM each = item->handle;
        if (!item->isExpanded()) expand(each, TVE_EXPAND);
        if (itemOf(each) != item) return;
        // The first child is read only after expanding, since the parent may insert the children
        // just then.
        item = item->first ? item->first : TreeItems::behind(item, branch);
    }
}

void TreeView::follow(TreeItem& item) {
    const HTREEITEM handle = item.handle;
    repaint();
    if (item.isExpanded()) {   // as many of its children as there is room for
        layOut();
        if (itemOf(handle) != &item || !item.isExpanded() || !item.first || refill_.isOn()) return;
        const TreeItem* last = &item;
        // With room for 5 rows and 3 collapsed children the walk ends on the third child; with 10
        // it ends on the fourth, so that item and last fit into the window together.
        for (int32_t row = 1; row < wholeRows() && last != item.last; ++row) last = items_.nextShown(last);
        const HTREEITEM lastHandle = last->handle;
        makeVisible(handle);
        makeVisible(lastHandle);
        return;
    }
    if (selected_ != &item && TreeItems::isWithin(selected_, &item)) select(handle, TVC_UNKNOWN, false);
    fillLastPage();
    layOut();
}

}   // namespace views
