#include "controls/views/tree_items.h"

namespace views {

TreeItem* TreeItems::find(HTREEITEM handle) const {
    const uint32_t place = handle & (places - 1);
    if (place >= used_) return nullptr;
    TreeItem& item = blocks_[place / block_size][place % block_size];
    return handle && item.handle == handle ? &item : nullptr;   // that of a free place is 0
}

TreeItem* TreeItems::add() {
    HTREEITEM handle = used_ | 1 << place_bits;
    if (!free_.empty()) {
        handle = free_.back();
        free_.pop_back();
    } else {
        if (used_ == places) return nullptr;
        if (used_ % block_size == 0) blocks_.push_back(std::make_unique<TreeItem[]>(block_size));
        free_.reserve(blocks_.size() * block_size);   // so that `free` needs no memory
        ++used_;
    }
    const uint32_t place = handle & (places - 1);
    TreeItem& item = blocks_[place / block_size][place % block_size];
    item.handle = handle;
    ++count_;
    return &item;
}

void TreeItems::free(TreeItem* item) {
    constexpr uint32_t most_uses = 0x7F;   // a handle stays a positive number for scripts
    const uint32_t uses = item->handle >> place_bits, next = uses == most_uses ? 1 : uses + 1;
    free_.push_back((item->handle & (places - 1)) | next << place_bits);
    *item = TreeItem{};
    --count_;
}

void TreeItems::link(TreeItem* item, TreeItem* parent, TreeItem* after) {
    item->parent = parent;
    item->previous = after;
    item->next = after ? after->next : parent->first;
    (after ? after->next : parent->first) = item;
    (item->next ? item->next->previous : parent->last) = item;
}

void TreeItems::unlink(TreeItem* item) {
    (item->previous ? item->previous->next : item->parent->first) = item->next;
    (item->next ? item->next->previous : item->parent->last) = item->previous;
}

bool TreeItems::isWithin(const TreeItem* item, const TreeItem* other) {
    while (item && item->level > other->level) item = item->parent;
    return item == other;
}

bool TreeItems::isShown(const TreeItem* item) {
    while ((item = item->parent) && item->parent)
        if (!item->isExpanded()) return false;
    return true;
}

TreeItem* TreeItems::behind(const TreeItem* item, const TreeItem* branch) {
    while (item && item != branch && !item->next) item = item->parent;
    return item && item != branch ? item->next : nullptr;
}

TreeItem* TreeItems::lastIn(const TreeItem* parent, bool shown) const {
    TreeItem* last = parent->last;
    while (last && last->last && (!shown || last->isExpanded())) last = last->last;
    return last;
}

TreeItem* TreeItems::nextShownIn(const TreeItem* item, const TreeItem* branch) const {
    return item->first && item->isExpanded() ? item->first : behind(item, branch);
}

TreeItem* TreeItems::previousShown(const TreeItem* item) const {
    if (!item->previous) return parentOf(item);
    TreeItem* const last = item->previous->isExpanded() ? lastIn(item->previous, true) : nullptr;
    return last ? last : item->previous;
}

TreeItem* TreeItems::nextInTree(const TreeItem* item) const {
    return item->first ? item->first : behind(item);
}

TreeItem* TreeItems::previousInTree(const TreeItem* item) const {
    if (!item->previous) return parentOf(item);
    TreeItem* const last = lastIn(item->previous, false);
    return last ? last : item->previous;
}

}   // namespace views
