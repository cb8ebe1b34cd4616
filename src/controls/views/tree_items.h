// The items of a tree view and how they hang together. Nothing here knows of windows.
//
// Items lie in blocks that never move, so that all can be linked by plain addresses. Outside they are known by handles: the number of
// their place, with a count of how often it was used above it. A handle of an item that is gone finds nothing, even when its place has
// a new one.
//
// An item that is being deleted is unlinked, while its own links still tell where it stood. It can be asked for everything until
// whoever hears of its end has answered.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "controls/views/tree_view.h"

namespace views {

inline constexpr uint32_t unticked = 1 << 12, ticked = 2 << 12;   // state images of a check box

struct TreeItem {
    HTREEITEM handle = 0;   // 0: the place is free
    TreeItem *parent = nullptr, *first = nullptr, *last = nullptr, *previous = nullptr, *next = nullptr;
    int32_t level = 0;         // the number of items that it lies in
    bool isLeaving = false;    // it is being deleted, with all that lies in it
    bool isUnlinked = false;   // the parent is hearing of its end
    bool isChanging = false;   // the parent is asked whether it may expand: what it selects below expands it unasked

    uint32_t mask = 0;   // TVIF_: what the program has set
    uint32_t state = 0;
    int32_t image = 0, selectedImage = 0, children = 0;
    intptr_t value = 0;
    size_t key = 0;
    std::string text;
    bool asksForText = true;

    // The view's own.
    static constexpr int32_t unknown = -1;
    int32_t labelWidth = unknown;   // of the text alone
    int32_t row = 0;                // when all rows were last counted
    uint32_t seenIn = 0;            // the layout that had it

    bool isExpanded() const { return state & TVIS_EXPANDED; }
    uint32_t stateImage() const { return state >> 12 & 0xF; }
};

class TreeItems {
public:
    TreeItems() { root_.level = -1; }
    TreeItem* find(HTREEITEM handle) const;   // null for one that is gone
    TreeItem* add();                          // not linked yet; null when there are too many
    void free(TreeItem* item);
    int32_t count() const { return count_; }

    // The invisible parent of all, which is expanded. Items of the root have it as `parent`; the functions below never return it.
    TreeItem& root() { return root_; }
    TreeItem* firstRoot() const { return root_.first; }
    TreeItem* parentOf(const TreeItem* item) const { return item->parent == &root_ ? nullptr : item->parent; }

    static void link(TreeItem* item, TreeItem* parent, TreeItem* after);   // null: as the first child
    static void unlink(TreeItem* item);                                    // the item keeps its own links

    static bool isWithin(const TreeItem* item, const TreeItem* other);   // the same, or in it at any depth
    static bool isShown(const TreeItem* item);                           // all that it lies in is expanded

    // Rows, from top to bottom: items that are shown.
    TreeItem* nextShown(const TreeItem* item) const { return nextShownIn(item, nullptr); }
    TreeItem* nextShownIn(const TreeItem* item, const TreeItem* branch) const;   // null where the branch ends
    TreeItem* previousShown(const TreeItem* item) const;
    TreeItem* lastShown() const { return lastIn(&root_, true); }
    // All items, whatever is expanded.
    TreeItem* nextInTree(const TreeItem* item) const;
    TreeItem* previousInTree(const TreeItem* item) const;
    TreeItem* lastInTree() const { return lastIn(&root_, false); }
    // The next one that doesn't lie in `item`, but in `branch`; null: anywhere.
    static TreeItem* behind(const TreeItem* item, const TreeItem* branch = nullptr);

private:
    static constexpr uint32_t block_size = 64, place_bits = 24, places = 1 << place_bits;
    TreeItem* lastIn(const TreeItem* parent, bool shown) const;

    TreeItem root_;
    std::vector<std::unique_ptr<TreeItem[]>> blocks_;
    std::vector<HTREEITEM> free_;   // places, each with the handle that it gets next
    uint32_t used_ = 0;             // places that ever had an item
    int32_t count_ = 0;
};

}   // namespace views
