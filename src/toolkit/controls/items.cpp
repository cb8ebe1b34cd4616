/*
 * Keeps an ordered list of separately allocated items in blocks, with a second vector that counts
 * the items of each block. Access by number goes through `find`, which moves a remembered block
 * and the number of its first item. Insertion splits a full block and removal drops an emptied
 * one, and both leave that remembered pair fitting the blocks.
 */
#include "toolkit/controls/items.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace platform::controls {

Item::Pointer Item::make(std::string_view text, uintptr_t data) {
    // A text of 3 bytes gets 16 and not 4, because searches read that many at once; what follows
    // the NUL is left unset.
    void* memory = operator new(sizeof(Item) + std::max<size_t>(text.size() + 1, always_readable));
    Pointer item(new (memory) Item);
    char* copy = reinterpret_cast<char*>(item.get() + 1);
    *std::ranges::copy(text, copy).out = '\0';
    item->length_ = static_cast<uint32_t>(text.size());
    item->data = data;
    return item;
}

void Item::End::operator()(Item* item) const {
    operator delete(item);
}

Items::~Items() {
    clear();
}

void Items::clear() {
    for (size_t block = 0; block < blocks_.size(); ++block)
        for (uint32_t each = 0; each < counts_[block]; ++each) Item::End()(blocks_[block]->items[each]);
    blocks_.clear();
    counts_.clear();
    size_ = block_ = first_ = 0;
}

void Items::find(uint32_t index) const {
    // From block start 1000, index 400 is reached sooner from the front, 600 by stepping back.
    if (index < first_ / 2) block_ = first_ = 0;
    while (index < first_) first_ -= counts_[--block_];
    while (index >= first_ + counts_[block_] && block_ + 1 < blocks_.size()) first_ += counts_[block_++];
}

Item& Items::operator[](uint32_t index) const {
    find(index);
    return *blocks_[block_]->items[index - first_];
}

void Items::addBlock(uint32_t place) {
    auto block = std::make_unique_for_overwrite<Block>();
    // Room is made first: once the block is in, adding its count can't fail, and both vectors stay
    // equally long.
    counts_.reserve(counts_.size() + 1);
    blocks_.insert(blocks_.begin() + place, std::move(block));
    counts_.insert(counts_.begin() + place, 0);
}

void Items::insert(uint32_t index, Item::Pointer item) {
    if (blocks_.empty()) addBlock(0);
    find(index);
    if (counts_[block_] == most) {
        addBlock(block_ + 1);
        if (index == size_) {   // at the end a full block stays full
            first_ += counts_[block_++];
        } else {
            constexpr uint32_t half = most / 2;
            std::copy_n(blocks_[block_]->items + half, most - half, blocks_[block_ + 1]->items);
            counts_[block_] = half;
            counts_[block_ + 1] = most - half;
            // A place of exactly 256 still goes to the end of the first half.
            if (index - first_ > half) first_ += counts_[block_++];
        }
    }
    Item** const place = blocks_[block_]->items + (index - first_);
    std::memmove(place + 1, place, (counts_[block_] - (index - first_)) * sizeof *place);
    *place = item.release();
    ++counts_[block_];
    ++size_;
}

Item::Pointer Items::take(uint32_t index) {
    find(index);
    Item** const place = blocks_[block_]->items + (index - first_);
    Item::Pointer item(*place);
    --size_;
    const uint32_t behind = --counts_[block_] - (index - first_);
    std::memmove(place, place + 1, behind * sizeof *place);
    // An empty block must not stay, as `countBefore` reads the last item of each block it tests.
    if (counts_[block_] == 0) {
        blocks_.erase(blocks_.begin() + block_);
        counts_.erase(counts_.begin() + block_);
        block_ = first_ = 0;
    }
    return item;
}

}   // namespace platform::controls
