// Heap memory for code that must not throw: single records, arrays, and rows of records.
//
// Reference-counted objects are called by outside code, which no exception may reach. So they take
// memory from here, where running out of it is a null or false result and never an exception.

#pragma once

#include <memory>
#include <new>
#include <type_traits>
#include <utility>

#include "foundation/memory/skzheap.h"

namespace objects {

// Null when there is no memory.
template <class Record, class... Arguments>
Record* heapNew(Arguments&&... arguments) {
    static_assert(std::is_nothrow_constructible_v<Record, Arguments...>);
    void* block = KzHeap_malloc(sizeof(Record));
    return block ? new (block) Record(std::forward<Arguments>(arguments)...) : nullptr;
}

template <class Record>
void heapDelete(Record* record) {
    record->~Record();
    KzHeap_free(record);
}

// An array of a fixed size. It tests as false when it was never made or there was no memory for it; one of
// no items, once made, tests as true.
template <class Item>
class HeapArray {
public:
    HeapArray() = default;
    explicit HeapArray(uint32_t size) {
        uint64_t bytes = uint64_t{size} * sizeof(Item);
        if (bytes > INT32_MAX) return;
        items_ = static_cast<Item*>(KzHeap_malloc(bytes ? static_cast<uint32_t>(bytes) : 1));
        if (!items_) return;
        std::uninitialized_value_construct_n(items_, size);
        size_ = size;
    }
    HeapArray(HeapArray&& other) noexcept
        : items_(std::exchange(other.items_, nullptr)), size_(std::exchange(other.size_, 0)) {}
    HeapArray& operator=(HeapArray&& other) noexcept {
        HeapArray taken(std::move(other));
        std::swap(items_, taken.items_);
        std::swap(size_, taken.size_);
        return *this;
    }
    ~HeapArray() {
        std::destroy_n(items_, size_);
        KzHeap_free(items_);
    }

    explicit operator bool() const { return items_ != nullptr; }
    uint32_t size() const { return size_; }
    Item* data() { return items_; }
    const Item* data() const { return items_; }
    Item& operator[](uint32_t index) { return items_[index]; }
    Item* begin() { return items_; }
    Item* end() { return items_ + size_; }

private:
    Item* items_ = nullptr;
    uint32_t size_ = 0;
};

// Records in a row, freed with it. A record comes from `heapNew` and has a field `next` for the row.
//
// Freeing a record may release objects whose destructors call the owner of the row. So the owner first moves
// the records into another row, and frees that when its own lists are consistent again.
template <class Record>
class Chain {
public:
    Chain() = default;
    Chain(Chain&& other) noexcept
        : first_(std::exchange(other.first_, nullptr)), last_(std::exchange(other.last_, nullptr)) {}
    Chain& operator=(Chain&&) = delete;
    ~Chain() {
        while (first_) heapDelete(std::exchange(first_, first_->next));
    }

    Record* first() const { return first_; }

    void append(Record* record) {
        record->next = nullptr;
        (last_ ? last_->next : first_) = record;
        last_ = record;
    }

    // Returns how many records were moved to the end of the other row.
    template <class Matches>
    uint32_t moveTo(Chain& other, uint32_t atMost, Matches matches) {
        uint32_t moved = 0;
        Record* previous = nullptr;
        for (Record *record = first_, *next; record && moved < atMost; record = next) {
            next = record->next;
            if (!matches(*record)) {
                previous = record;
                continue;
            }
            (previous ? previous->next : first_) = next;
            if (!next) last_ = previous;
            other.append(record);
            ++moved;
        }
        return moved;
    }

private:
    Record* first_ = nullptr;
    Record* last_ = nullptr;
};

}   // namespace objects
