// The items of a list box, in their order.
//
// They lie in blocks of some hundred, so that one of a hundred thousand can be put in anywhere without moving all that
// follow. The place that was last looked at is remembered: who goes through the list steps from item to item.

#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace platform::controls {

class Item {   // one piece of memory with its text at the end
public:
    struct End {
        void operator()(Item* item) const;
    };
    using Pointer = std::unique_ptr<Item, End>;
    static Pointer make(std::string_view text, uintptr_t data);

    static constexpr uint32_t always_readable = 16;   // so many bytes of a text, also of a shorter one
    const char* text() const { return reinterpret_cast<const char*>(this + 1); }   // ends in NUL
    uint32_t length() const { return length_; }

    uintptr_t data = 0;    // what the program keeps with it
    uint16_t height = 0;   // where each has its own
    bool isSelected = false;

private:
    Item() = default;
    uint32_t length_ = 0;
};

class Items {
public:
    Items() = default;
    ~Items();
    Items& operator=(Items&&) = delete;

    uint32_t size() const { return size_; }
    Item& operator[](uint32_t index) const;
    void insert(uint32_t index, Item::Pointer item);
    Item::Pointer take(uint32_t index);
    void clear();

    // In a sorted list, how many items stand before the one that is looked for.
    template <class IsBefore>
    uint32_t countBefore(IsBefore isBefore) const {
        uint32_t from = 0, to = static_cast<uint32_t>(blocks_.size());
        while (from < to) {   // the first block whose last item is not before it
            const uint32_t middle = (from + to) / 2;
            if (isBefore(*blocks_[middle]->items[counts_[middle] - 1]))
                from = middle + 1;
            else
                to = middle;
        }
        if (from == blocks_.size()) return size_;
        uint32_t first = 0;
        for (uint32_t block = 0; block < from; ++block) first += counts_[block];
        uint32_t low = 0, high = counts_[from];
        while (low < high) {
            const uint32_t middle = (low + high) / 2;
            if (isBefore(*blocks_[from]->items[middle]))
                low = middle + 1;
            else
                high = middle;
        }
        return first + low;
    }

    // The first item from `from` up to, but without, `to` that is looked for; `to` when there is none.
    template <class IsWanted>
    uint32_t search(uint32_t from, uint32_t to, IsWanted isWanted) const {
        constexpr uint32_t ahead = 8;   // items whose texts are fetched meanwhile
        while (from < to) {
            find(from);
            Item* const* const items = blocks_[block_]->items;
            const uint32_t end = std::min(counts_[block_], to - first_);
            for (uint32_t each = from - first_; each < end; ++each) {
                if (each + ahead < end) __builtin_prefetch(items[each + ahead]);
                if (isWanted(*items[each])) return first_ + each;
            }
            from = first_ + end;
        }
        return to;
    }

private:
    static constexpr uint32_t most = 512;   // items of a block; none is empty
    struct Block {
        Item* items[most];
    };

    void find(uint32_t index) const;   // from here on `block_` has this item, which may be one after the last
    void addBlock(uint32_t place);

    std::vector<std::unique_ptr<Block>> blocks_;
    std::vector<uint32_t> counts_;   // of the items in each block
    uint32_t size_ = 0;
    mutable uint32_t block_ = 0, first_ = 0;   // the block that was looked at last, and the number of its first item
};

}   // namespace platform::controls
