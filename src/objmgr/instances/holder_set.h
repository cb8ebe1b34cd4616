// The places that hold an object, by their addresses.
//
// Most objects have few holders, so the first ones lie in the object itself. More go into a hash table: an object that
// a hundred thousand others name as their parent is still registered and let go in the same time. The lowest bit of an
// address is free and tells the external places.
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
    HolderSet(const HolderSet&) = delete;
    HolderSet& operator=(const HolderSet&) = delete;
    ~HolderSet() { forgetAll(); }

    uint32_t count() const { return count_ + lost_; }
    static constexpr int32_t offset_of_count = 0;   // for machine code: 0 when it may hold none
    uint32_t externalCount() const { return externalCount_ + lost_; }
    bool isComplete() const { return !lost_; }

    void add(Near<ob_obinst>* holder, bool external) {
        const uint32_t place = nearAddress(holder) | external;
        if (capacity_ || count_ == few) [[unlikely]] {
            if (!addToTable(place)) return;
        } else {
            few_[count_] = place;
        }
        ++count_;
        externalCount_ += external;
    }

    // False when the place isn't there.
    bool remove(Near<ob_obinst>* holder) {
        if (capacity_) [[unlikely]]
            return removeFromTable(nearAddress(holder));
        for (uint32_t i = 0; i < count_; ++i) {
            if ((few_[i] & ~external_bit) != nearAddress(holder)) continue;
            externalCount_ -= few_[i] & external_bit;
            few_[i] = few_[--count_];
            return true;
        }
        return false;
    }

    template <class Visit>
    void forEach(Visit visit) const {   // visit(holder, external)
        const uint32_t* places = capacity_ ? table_.get() : few_;
        for (uint32_t i = 0, end = capacity_ ? capacity_ : count_; i < end; ++i)
            if (places[i]) visit(nearPointer<Near<ob_obinst>>(places[i] & ~external_bit), places[i] & external_bit);
    }
    void forgetAll();

private:
    static constexpr uint32_t few = 4, external_bit = 1;

    bool addToTable(uint32_t place);
    bool removeFromTable(uint32_t address);
    bool grow();
    uint32_t bucketOf(uint32_t place) const { return (place >> 2) * 0x9E3779B1u >> shift_; }

    uint32_t count_ = 0;
    uint32_t externalCount_ = 0;
    uint32_t capacity_ = 0;   // of the table, a power of two; 0 while there is none
    uint8_t shift_ = 0;       // from a hash value to a bucket
    bool lost_ = false;
    union {
        uint32_t few_[few];
        Near<uint32_t> table_;   // open addressing, 0 for an empty bucket
    };
};
static_assert(sizeof(HolderSet) == 32);

}   // namespace instances
