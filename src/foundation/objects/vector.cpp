// The vector of references, and the enumerator, which is such an array with a position.

#include <algorithm>

#include "foundation/objects/references.h"

using namespace objects;

namespace {

// These are empty slots, not spare room: a vector made without a size reports 10 from `GetSize`.
constexpr uint32_t usual_size = 10;

// Declared ahead because `Vector::Clone` calls it, while its body needs the complete class.
HRESULT createVector(References slots, IDynamicVector** out);

// Walks over an array of its own. The position stays between 0 and the size, so the subtractions
// below can't wrap.
class Enumerator final : public CountedObject<Enumerator, IUnknownEnumerator> {
public:
    Enumerator(References items, uint32_t position) noexcept
        : items_(std::move(items)), position_(std::min(position, items_.size())) {}

    HRESULT Next(uint32_t count, IUnknown** out, uint32_t* fetched) override {
        // Without `fetched` the caller couldn't learn how many elements came, so only a count of 1
        // is allowed then.
        if (!out || (!fetched && count != 1)) return E_INVALIDARG;
        if (position_ == items_.size()) return S_FALSE;
        // With 5 items, position 3 and count 4, two elements are handed out and the result is
        // S_OK. The next call finds the position at the end and returns S_FALSE.
        uint32_t copied = std::min(count, items_.size() - position_);
        for (uint32_t i = 0; i < copied; ++i) handOut(items_[position_++].get(), &out[i]);
        if (fetched) *fetched = copied;
        return S_OK;
    }

    HRESULT Skip(uint32_t count) override {
        // Compares with what is left, as `position_ + count` could wrap. Skipping exactly to the
        // end already gives S_FALSE: with 5 items at position 3, a count of 2 does so.
        bool inside = count < items_.size() - position_;
        position_ = inside ? position_ + count : items_.size();
        return inside ? S_OK : S_FALSE;
    }

    HRESULT Reset() override {
        position_ = 0;
        return S_OK;
    }

    HRESULT Clone(IUnknownEnumerator** out) override {
        // The copy gets its own array and goes on from the present position; after that the two
        // move independently.
        return createEnumerator(copyReferences(items_.data(), items_.size(), items_.size()), position_, out);
    }

private:
    // Must stay declared before `position_`, whose initializer asks this member for its size.
    References items_;
    uint32_t position_;
};

// The size of the array is the size of the vector, and slots may be empty. No count of the filled
// ones is kept.
class Vector final : public CountedObject<Vector, IDynamicVector> {
public:
    explicit Vector(References slots) noexcept : slots_(std::move(slots)) {}

    // Elements that end with it may still ask it: they find it empty.
    ~Vector() { References ended = std::move(slots_); }

    HRESULT GetSize(uint32_t* out) override { return give(slots_.size(), out); }

    // Only grows: a smaller size succeeds and changes nothing. It grows to exactly the size asked
    // for, so filling a vector one past its end each time moves all slots each time.
    HRESULT SetSize(uint32_t size) override {
        if (size <= slots_.size()) return S_OK;
        References larger(size);
        // The old array hasn't been touched yet, so a failure leaves the vector as it was.
        if (!larger) return E_OUTOFMEMORY;
        std::move(slots_.begin(), slots_.end(), larger.begin());
        slots_ = std::move(larger);
        return S_OK;
    }

    HRESULT GetAt(uint32_t index, IUnknown** out) override {
        if (!out || index >= slots_.size()) return E_INVALIDARG;
        handOut(slots_[index].get(), out);
        // An empty slot within the size is told apart from a bad index: it gives null and a result
        // of its own.
        return *out ? S_OK : vector_slot_empty;
    }

    HRESULT SetAt(uint32_t index, IUnknown* element) override {
        // As null is refused, a slot once filled can get another element here but can't be
        // emptied.
        if (!element) return E_INVALIDARG;
        // `index + 1` would wrap to 0, `SetSize` would succeed without growing, and the write
        // would land outside the array.
        if (index == UINT32_MAX) return E_OUTOFMEMORY;
        HRESULT result = SetSize(index + 1);
        if (result >= 0) slots_[index] = Counted(element);
        return result;
    }

    // Asks for the size, not for elements: ten empty slots don't count as empty.
    HRESULT IsEmpty(int32_t* out) override { return give(slots_.size() == 0, out); }

    HRESULT Clone(IDynamicVector** out) override {
        return createVector(copyReferences(slots_.data(), slots_.size(), slots_.size()), out);
    }

private:
    References slots_;
};

HRESULT createVector(References slots, IDynamicVector** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    // Callers pass their new array on unchecked; a failed allocation becomes an error here.
    return slots ? createObject<Vector>(out, std::move(slots)) : E_OUTOFMEMORY;
}

}   // namespace

HRESULT objects::createEnumerator(References items, uint32_t position, IUnknownEnumerator** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return items ? createObject<Enumerator>(out, std::move(items), position) : E_OUTOFMEMORY;
}

HRESULT CreateEnumUnknown(IUnknown** elements, uint32_t count, uint32_t start, IUnknownEnumerator** out) {
    if (!elements) return E_INVALIDARG;
    // A start beyond the count is cut down by the enumerator, which then begins at its end.
    return createEnumerator(copyReferences(elements, count, count), start, out);
}

HRESULT CreateDynamicVector(IDynamicVector** out) {
    return CreateDynamicVectorWithSize(usual_size, out);
}

HRESULT CreateDynamicVectorWithSize(uint32_t size, IDynamicVector** out) {
    return createVector(References(size), out);
}

HRESULT CreateDynamicVectorFromArray(IUnknown** elements, uint32_t count, uint32_t size, IDynamicVector** out) {
    if (!elements && count) return E_INVALIDARG;
    // The larger number wins: 3 elements with size 2 give 3 slots, with size 8 five empty ones
    // follow.
    return createVector(copyReferences(elements, count, std::max(count, size)), out);
}
