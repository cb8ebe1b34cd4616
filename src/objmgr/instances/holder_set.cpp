#include "objmgr/instances/holder_set.h"

#include <bit>
#include <cstring>
#include <exception>
#include <new>
#include <unordered_map>
#include <vector>

#include "foundation/memory/skzheap.h"
#include "platform/lock.h"

namespace {

// Places beyond 4 GB. Each keeps its number for good: a host has few of them, and uses the same ones again.
struct FarPlaces {
    CRITICAL_SECTION lock;
    std::vector<const Near<ob_obinst>*> holders;
    std::unordered_map<const Near<ob_obinst>*, uint32_t> numbers;   // from 1
};

FarPlaces& farPlaces() {
    alignas(FarPlaces) static char memory[sizeof(FarPlaces)];   // objects may end after all that the process destroys
    static auto* const places = new (memory) FarPlaces;
    return *places;
}

Near<ob_obinst> nowhere;   // stands for a place that found no memory

}   // namespace

uint32_t HolderSet::farPlace(const Near<ob_obinst>* holder) try {
    FarPlaces& far = farPlaces();
    const Locked locked(far.lock);
    uint32_t& number = far.numbers[holder];
    if (!number) {
        far.holders.push_back(holder);
        number = static_cast<uint32_t>(far.holders.size());
    }
    return number << 2 | far_bit;
} catch (const std::exception&) {
    return far_bit;
}

Near<ob_obinst>* HolderSet::farHolder(uint32_t place) {
    if (place == far_bit) return &nowhere;
    FarPlaces& far = farPlaces();
    const Locked locked(far.lock);
    return const_cast<Near<ob_obinst>*>(far.holders[(place >> 2) - 1]);
}

uint32_t HolderSet::externalCount() const {
    uint32_t found = isComplete() ? 0 : 1;
    if (count_ & in_table) return found + table_.externalCount;
    for (uint32_t i = 0; i < number(); ++i) found += few_[i] & external_bit;
    return found;
}

void HolderSet::Table::put(uint32_t place) {
    uint32_t* buckets = places;
    uint32_t bucket = bucketOf(place);
    while (buckets[bucket]) bucket = (bucket + 1) & (capacity - 1);
    buckets[bucket] = place;
    externalCount += place & external_bit;
}

void HolderSet::addToTable(uint32_t place) {
    // Without memory the table fills up, but for one bucket: every search ends at an empty one.
    const uint32_t capacity = count_ & in_table ? table_.capacity : 0;
    if (number() >= capacity / 4 * 3 && !grow() && number() + 1 >= capacity) {
        count_ |= is_lost;
        return;
    }
    table_.put(place);
    ++count_;
}

bool HolderSet::grow() {
    const uint32_t* places = count_ & in_table ? table_.places.get() : few_;
    const uint32_t placeCount = count_ & in_table ? table_.capacity : number();
    const uint32_t capacity = count_ & in_table ? 2 * placeCount : 16;
    auto* memory = static_cast<uint32_t*>(KzHeap_malloc(capacity * sizeof(uint32_t)));
    if (!memory) return false;
    std::memset(memory, 0, capacity * sizeof(uint32_t));

    Table grown{memory, capacity, 32u - static_cast<uint32_t>(std::countr_zero(capacity)), 0};
    for (uint32_t i = 0; i < placeCount; ++i)
        if (places[i]) grown.put(places[i]);
    if (count_ & in_table) freeTable();
    table_ = grown;
    count_ |= in_table;
    return true;
}

bool HolderSet::removeFromMany(Near<ob_obinst>* holder) {
    if (count_ & in_table) return removeFromTable(placeOf(holder));
    count_ &= ~is_lost;
    const bool isRemoved = remove(holder);
    count_ |= is_lost;
    return isRemoved;
}

bool HolderSet::removeFromTable(uint32_t address) {
    uint32_t* places = table_.places;
    const uint32_t mask = table_.capacity - 1;
    uint32_t hole = table_.bucketOf(address);
    while (places[hole] && (places[hole] & ~external_bit) != address) hole = (hole + 1) & mask;
    if (!places[hole]) return false;
    table_.externalCount -= places[hole] & external_bit;
    // What follows moves up, unless it would get before its own bucket.
    for (uint32_t next = (hole + 1) & mask; places[next]; next = (next + 1) & mask) {
        if (((next - table_.bucketOf(places[next])) & mask) < ((next - hole) & mask)) continue;
        places[hole] = places[next];
        hole = next;
    }
    places[hole] = 0;
    if (--count_ == in_table) forgetAll();
    return true;
}

void HolderSet::freeTable() {
    KzHeap_free(table_.places);
}
