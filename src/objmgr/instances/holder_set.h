// The places that hold an object, by their addresses.
//
// Most objects have few holders, so the first ones lie in the object itself. More go into a hash table: an object that
// a hundred thousand others name as their parent is still registered and let go in the same time. The lowest bit of an
// address is free and tells the external places.
//
// A variable of a host may lie anywhere, also the stack from which a host calls. Such a place has a number that stands for its
// address; the next bit tells these.
//
// A place that finds no memory is lost: the object then never loses its last holder, and its memory stays even when it
// is destroyed, since that place isn't made null.

#pragma once

#include <utility>

#include "platform/near.h"

struct ob_obinst;

inline namespace instances {

class HolderSet {
public:
    HolderSet() = default;
    HolderSet& operator=(HolderSet&&) = delete;
    ~HolderSet() { forgetAll(); }

    uint32_t count() const { return count_ & ~in_table; }   // huge when places were lost
    // For machine code: the places begin after the count, and lie there while there are few.
    static constexpr int32_t offset_of_count = 0, offset_of_places = 4;
    static constexpr uint32_t few = 6;
    uint32_t externalCount() const;
    bool isComplete() const { return !(count_ & is_lost); }

    void add(Near<ob_obinst>* holder, bool external) {
        const uint32_t place = placeOf(holder) | external;
        if (count_ >= few) [[unlikely]]
            return addToTable(place);
        few_[count_++] = place;
    }

    // False when the place isn't there.
    bool remove(Near<ob_obinst>* holder) {
        if (count_ > few) [[unlikely]]
            return removeFromMany(holder);
        const uint32_t address = placeOf(holder);
        for (uint32_t i = count_; i-- > 0;) {   // the newest often goes first
            if ((few_[i] & ~external_bit) != address) continue;
            few_[i] = few_[--count_];
            return true;
        }
        return false;
    }

    // A local place makes way for another one.
    void replace(Near<ob_obinst>* holder, Near<ob_obinst>* by) {
        const uint32_t address = placeOf(holder);
        for (uint32_t i = 0; i < count_ && count_ <= few; ++i)
            if (few_[i] == address) {
                few_[i] = placeOf(by);
                return;
            }
        if (remove(holder)) add(by, false);
    }

    // The one place that has the object, a local one.
    bool isOnly(const Near<ob_obinst>* holder) const { return count_ == 1 && few_[0] == placeOf(holder); }
    void setOnly(const Near<ob_obinst>* holder) {   // of an object that nobody had, or another place
        few_[0] = placeOf(holder);
        count_ = 1;
    }
    void removeOnly() { count_ = 0; }

    // The same for a set with few places, which needs no other function. `address` is that of a local one, or has its lowest
    // bit set.
    static constexpr uint32_t external_bit = 1;
    bool isSmall() const { return count_ < few; }
    void addToFew(uint32_t address) { few_[count_++] = address; }
    void removeFromFew(uint32_t address) {
        const uint32_t last = count_ - 1;
        for (uint32_t i = last; i < few; --i) {
            if (few_[i] != address) continue;
            few_[i] = few_[last];
            count_ = last;
            return;
        }
    }

    template <class Visit>
    void forEach(Visit visit) const {   // visit(holder, external)
        const bool hasTable = count_ & in_table;
        const uint32_t* places = hasTable ? table_.places.get() : few_;
        for (uint32_t i = 0, end = hasTable ? table_.capacity : number(); i < end; ++i)
            if (places[i]) visit(holderAt(places[i] & ~external_bit), places[i] & external_bit);
    }
    void forgetAll() {
        if (count_ & in_table) freeTable();
        count_ &= is_lost;
    }

private:
    static constexpr uint32_t far_bit = 2;
    static constexpr uint32_t in_table = 1u << 31, is_lost = 1u << 30;   // beside the number in `count_`

    static uint32_t placeOf(const Near<ob_obinst>* holder) {
        const auto address = reinterpret_cast<uintptr_t>(holder);
        return address >> 32 ? farPlace(holder) : static_cast<uint32_t>(address);
    }
    static Near<ob_obinst>* holderAt(uint32_t place) {
        return place & far_bit ? farHolder(place) : nearPointer<Near<ob_obinst>>(place);
    }
    static uint32_t farPlace(const Near<ob_obinst>* holder);
    static Near<ob_obinst>* farHolder(uint32_t place);

    uint32_t number() const { return count_ & ~(in_table | is_lost); }
    void addToTable(uint32_t place);
    bool removeFromMany(Near<ob_obinst>* holder);
    bool removeFromTable(uint32_t address);
    bool grow();
    void freeTable();

    struct Table {   // open addressing, 0 for an empty bucket
        Near<uint32_t> places;
        uint32_t capacity;   // a power of two
        uint32_t shift;      // from a hash value to a bucket
        uint32_t externalCount;

        uint32_t bucketOf(uint32_t place) const { return (place >> 2) * 0x9E3779B1u >> shift; }
        void put(uint32_t place);
    };
    uint32_t count_ = 0;
    union {
        uint32_t few_[few];
        Table table_;
    };
};
static_assert(sizeof(HolderSet) == 28);

}   // namespace instances
