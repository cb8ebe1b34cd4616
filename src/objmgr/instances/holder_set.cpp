#include "objmgr/instances/holder_set.h"

#include <bit>
#include <cstring>

#include "foundation/memory/skzheap.h"

bool HolderSet::addToTable(uint32_t place) {
    // Without memory the table fills up, but for one bucket: every search ends at an empty one.
    if (count_ >= capacity_ / 4 * 3 && !grow() && count_ + 1 >= capacity_) {
        lost_ = true;
        return false;
    }
    uint32_t* table = table_;
    uint32_t bucket = bucketOf(place);
    while (table[bucket]) bucket = (bucket + 1) & (capacity_ - 1);
    table[bucket] = place;
    return true;
}

bool HolderSet::grow() {
    const uint32_t capacity = capacity_ ? capacity_ * 2 : 4 * few;
    auto* table = static_cast<uint32_t*>(KzHeap_malloc(capacity * sizeof(uint32_t)));
    if (!table) return false;
    std::memset(table, 0, capacity * sizeof(uint32_t));

    const uint32_t oldCapacity = capacity_;
    uint32_t* old = oldCapacity ? table_.get() : nullptr;
    uint32_t first[few];
    std::memcpy(first, few_, sizeof first);
    capacity_ = capacity;
    shift_ = static_cast<uint8_t>(32 - std::countr_zero(capacity));
    table_ = table;
    for (const uint32_t *place = old ? old : first, *end = place + (old ? oldCapacity : few); place < end; ++place) {
        if (!*place) continue;
        uint32_t bucket = bucketOf(*place);
        while (table[bucket]) bucket = (bucket + 1) & (capacity - 1);
        table[bucket] = *place;
    }
    KzHeap_free(old);
    return true;
}

bool HolderSet::removeFromTable(uint32_t address) {
    uint32_t* table = table_;
    const uint32_t mask = capacity_ - 1;
    uint32_t hole = bucketOf(address);
    while (table[hole] && (table[hole] & ~external_bit) != address) hole = (hole + 1) & mask;
    if (!table[hole]) return false;
    externalCount_ -= table[hole] & external_bit;
    --count_;
    // What follows moves up, unless it would get before its own bucket.
    for (uint32_t next = (hole + 1) & mask; table[next]; next = (next + 1) & mask) {
        if (((next - bucketOf(table[next])) & mask) < ((next - hole) & mask)) continue;
        table[hole] = table[next];
        hole = next;
    }
    table[hole] = 0;
    return true;
}

void HolderSet::forgetAll() {
    if (capacity_) KzHeap_free(table_);
    count_ = externalCount_ = capacity_ = 0;
}
