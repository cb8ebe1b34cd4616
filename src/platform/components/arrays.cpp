// Arrays of values that say the type of their items. One block has the array's record, its bounds and the items.

#include <cstring>
#include <new>

#include "platform/components/elements.h"

using namespace platform;

// Holds arrays of any number of dimensions up to a limit as single blocks: this record, then the
// bounds, then the items. SafeArrayCreate checks the bounds and fills the block with zeros; the
// other functions reach items through `itemAt` and bounds through `boundOf`, which refuse what
// lies outside. An array owns its items: what goes in or out is copied as bytes and then made a
// copy of its own by `ownElement`, and `releaseElement` ends it.
struct SAFEARRAY {
    VARTYPE type;
    uint16_t dimensions;
    uint32_t itemSize;
    uint64_t count;   // of all items

    SAFEARRAYBOUND* bounds() { return reinterpret_cast<SAFEARRAYBOUND*>(this + 1); }
    const SAFEARRAYBOUND* bounds() const { return reinterpret_cast<const SAFEARRAYBOUND*>(this + 1); }
    // Depends on `dimensions`, which therefore has to be set before the items are touched.
    uint8_t* items() { return reinterpret_cast<uint8_t*>(bounds() + dimensions); }
    const uint8_t* items() const { return reinterpret_cast<const uint8_t*>(bounds() + dimensions); }
};

namespace {

constexpr uint32_t most_dimensions = 64;
constexpr uint64_t most_bytes = 1u << 31;
// With two dimensions the items begin at 16 + 16 = 32 bytes.
static_assert(sizeof(SAFEARRAY) % 8 == 0 && sizeof(SAFEARRAYBOUND) == 8);   // items are aligned

// Null for subscripts outside of the bounds.
uint8_t* itemAt(const SAFEARRAY* array, const int32_t* subscripts) {
    if (!array || !subscripts) return nullptr;
    uint64_t index = 0, step = 1;
    for (uint32_t i = 0; i < array->dimensions; ++i) {
        const SAFEARRAYBOUND& bound = array->bounds()[i];
        // In 64 bits, since a large subscript less a negative lower bound can exceed 32. A
        // dimension with no items refuses every subscript.
        const int64_t place = int64_t{subscripts[i]} - bound.lower;
        if (place < 0 || place >= bound.count) return nullptr;
        // The first subscript runs fastest. With 3 by 2 items from 0, subscripts {1, 1} give 1 + 3
        // * 1 = 4.
        index += step * static_cast<uint64_t>(place);
        step *= bound.count;
    }
    return const_cast<SAFEARRAY*>(array)->items() + index * array->itemSize;
}

// Dimensions count from 1 here, so 1 is the first bound. Null for 0, for too large a number and
// for no array.
const SAFEARRAYBOUND* boundOf(const SAFEARRAY* array, uint32_t dimension) {
    return array && dimension >= 1 && dimension <= array->dimensions ? array->bounds() + dimension - 1 : nullptr;
}

}   // namespace

SAFEARRAY* SafeArrayCreate(VARTYPE type, uint32_t dimensions, const SAFEARRAYBOUND* bounds) {
    const uint32_t size = sizeOfElement(type);
    if (!size || !dimensions || dimensions > most_dimensions || !bounds) return nullptr;
    uint64_t count = 1;
    for (uint32_t i = 0; i < dimensions; ++i) {
        // The upper bound must fit the int32_t that SafeArrayGetUBound hands out.
        if (int64_t{bounds[i].lower} + bounds[i].count - 1 > INT32_MAX) return nullptr;
        count *= bounds[i].count;
        // Checked at each step: the product so far is at most 2^31 and a count is below 2^32, so
        // the next one can't overflow 64 bits.
        if (count * size > most_bytes) return nullptr;
    }
    const size_t bytes = sizeof(SAFEARRAY) + dimensions * sizeof(SAFEARRAYBOUND) + count * size;
    void* block = ::operator new(bytes, std::nothrow);
    if (!block) return nullptr;
    auto* array = new (block) SAFEARRAY{type, static_cast<uint16_t>(dimensions), size, count};
    std::memcpy(array->bounds(), bounds, dimensions * sizeof(SAFEARRAYBOUND));
    // SafeArrayPutElement releases the old item even if nothing was ever put there, so each has to
    // start as an empty one.
    std::memset(array->items(), 0, count * size);   // also an empty VARIANT
    return array;
}

HRESULT SafeArrayDestroy(SAFEARRAY* array) {
    if (!array) return S_OK;
    // Items of other types own nothing, so a large array of numbers isn't walked through.
    if (array->type == VT_BSTR || array->type == VT_DISPATCH || array->type == VT_UNKNOWN || array->type == VT_VARIANT)
        for (uint64_t i = 0; i < array->count; ++i) releaseElement(array->type, array->items() + i * array->itemSize);
    ::operator delete(array);
    return S_OK;
}

HRESULT SafeArrayCopy(const SAFEARRAY* array, SAFEARRAY** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    if (!array) return S_OK;
    SAFEARRAY* copy = SafeArrayCreate(array->type, array->dimensions, array->bounds());
    if (!copy) return E_OUTOFMEMORY;
    for (uint64_t i = 0; i < array->count; ++i) {
        uint8_t* item = copy->items() + i * copy->itemSize;
        // For a moment both arrays hold the same pointers; `ownElement` gives the copy its own. If
        // that fails, the items behind are still zero, and the unfinished copy can be destroyed
        // like any other.
        std::memcpy(item, array->items() + i * array->itemSize, copy->itemSize);
        if (const HRESULT result = ownElement(copy->type, item); result < 0) {
            SafeArrayDestroy(copy);
            return result;
        }
    }
    *out = copy;
    return S_OK;
}

uint32_t SafeArrayGetDim(const SAFEARRAY* array) {
    return array ? array->dimensions : 0;
}

HRESULT SafeArrayGetVartype(const SAFEARRAY* array, VARTYPE* out) {
    if (!array || !out) return E_INVALIDARG;
    *out = array->type;
    return S_OK;
}

uint32_t SafeArrayGetElemsize(const SAFEARRAY* array) {
    return array ? array->itemSize : 0;
}

HRESULT SafeArrayGetLBound(const SAFEARRAY* array, uint32_t dimension, int32_t* out) {
    const SAFEARRAYBOUND* bound = boundOf(array, dimension);
    // A wrong dimension, or no array, is reported before a missing `out`.
    if (!bound || !out) return bound ? E_INVALIDARG : DISP_E_BADINDEX;
    *out = bound->lower;
    return S_OK;
}

HRESULT SafeArrayGetUBound(const SAFEARRAY* array, uint32_t dimension, int32_t* out) {
    const SAFEARRAYBOUND* bound = boundOf(array, dimension);
    // An array from 0 with no items has the upper bound -1.
    if (!bound || !out) return bound ? E_INVALIDARG : DISP_E_BADINDEX;
    *out = static_cast<int32_t>(int64_t{bound->lower} + bound->count - 1);
    return S_OK;
}

HRESULT SafeArrayGetElement(const SAFEARRAY* array, const int32_t* subscripts, void* value) {
    const uint8_t* item = itemAt(array, subscripts);
    if (!item || !value) return item ? E_INVALIDARG : DISP_E_BADINDEX;
    std::memcpy(value, item, array->itemSize);
    // What the caller gets is its own, to be released by it; `value` needs room for one item.
    return ownElement(array->type, value);
}

HRESULT SafeArrayPutElement(SAFEARRAY* array, const int32_t* subscripts, const void* value) {
    uint8_t* item = itemAt(array, subscripts);
    if (!item || !value) return item ? E_INVALIDARG : DISP_E_BADINDEX;
    VARIANT copy;   // as large as any item
    std::memcpy(&copy, value, array->itemSize);
    // The new item is made before the old one goes. So a failure leaves the array as it was, and
    // `value` may point to the very item that is replaced.
    if (const HRESULT result = ownElement(array->type, &copy); result < 0) return result;
    releaseElement(array->type, item);
    std::memcpy(item, &copy, array->itemSize);
    return S_OK;
}

HRESULT SafeArrayAccessData(SAFEARRAY* array, void** out) {
    if (!array || !out) return E_INVALIDARG;
    *out = array->items();
    return S_OK;
}
