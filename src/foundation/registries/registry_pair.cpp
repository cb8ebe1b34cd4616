// Two registries that are read as one (registry.h).

#include <algorithm>

#include "foundation/registries/registry_values.h"

using namespace registries;

namespace {

// Lays one read-only registry over another: a reader gets the first one's values and falls back to
// the second. Queries reach the second only after the first has failed, while enumerations list
// the first one's items and then the second's. A key that both have opens as a new pair, so the
// layering goes on down the tree. The counts for enumeration are learned on the way, so indexes
// should rise from 0 without gaps.
class RegistryPair final : public ReadOnly<RegistryPair> {
public:
    RegistryPair(IRegistry* first, IRegistry* second) noexcept : first_(first), second_(second) {}

    HRESULT OpenKey(IString* name, uint32_t access, IRegistry** out) override {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        Counted<IRegistry> a, b;
        const HRESULT result = first_->OpenKey(name, access, a.out());
        const bool isInSecond = second_->OpenKey(name, access, b.out()) >= 0;
        // A key that only one registry has is handed out as it is, without a pair around it. When
        // neither has it, the first one's error is the result.
        if (result >= 0 && isInSecond) return KZ_CreateDualRegistry(a.get(), b.get(), out);
        *out = result >= 0 ? a.detach() : isInSecond ? b.detach() : nullptr;
        return *out ? S_OK : result;
    }

    HRESULT EnumKeys(uint32_t index, IString** name) override {
        return enumerate(index, keys_, [&](IRegistry& one, uint32_t item) { return one.EnumKeys(item, name); });
    }
    HRESULT EnumStringValues(uint32_t index, IString** name, IString** text) override {
        return enumerate(index, values_,
                         [&](IRegistry& one, uint32_t item) { return one.EnumStringValues(item, name, text); });
    }
    HRESULT EnumValues(uint32_t index, IString** name, uint32_t* type, void* data, uint32_t* size) override {
        return enumerate(index, values_,
                         [&](IRegistry& one, uint32_t item) { return one.EnumValues(item, name, type, data, size); });
    }

    HRESULT QueryString(IString* name, IString** text) override {
        const HRESULT result = first_->QueryString(name, text);
        return result < 0 ? second_->QueryString(name, text) : result;
    }
    HRESULT QueryLong(IString* name, int32_t* value) override {
        const HRESULT result = first_->QueryLong(name, value);
        return result < 0 ? second_->QueryLong(name, value) : result;
    }
    HRESULT QueryValue(IString* name, uint32_t* type, void* data, uint32_t* size) override {
        // The first registry may change `size` even when it fails, so the caller's room is kept
        // for asking the second.
        const uint32_t room = size ? *size : 0;
        const HRESULT result = first_->QueryValue(name, type, data, size);
        // A value too big for the buffer does exist in the first one. Going on would answer with
        // the second one's value of that name.
        if (result >= 0 || result == registry_buffer_too_small) return result;
        if (size) *size = room;
        return second_->QueryValue(name, type, data, size);
    }

private:
    // Behind the first one's last item come those of the second. Only its end tells where that is: another failure is one item's.
    template <class Ask>
    HRESULT enumerate(uint32_t index, uint32_t& firstCount, Ask ask) {
        const HRESULT result = ask(*first_.get(), index);
        if (result != registry_no_more_items) return result;
        // With 3 items in the first, index 3 sets the count to 3 and asks the second for its item
        // 0, index 4 for its item 1. The minimum keeps higher indexes from raising the count
        // again.
        firstCount = std::min(firstCount, index);
        return ask(*second_.get(), index - firstCount);
    }

    const Counted<IRegistry> first_, second_;
    uint32_t keys_ = UINT32_MAX, values_ = UINT32_MAX;   // how many the first one has, as far as anybody has counted
};

}   // namespace

HRESULT KZ_CreateDualRegistry(IRegistry* first, IRegistry* second, IRegistry** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return first && second ? objects::createObject<RegistryPair>(out, first, second) : E_INVALIDARG;
}
