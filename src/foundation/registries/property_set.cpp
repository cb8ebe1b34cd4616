// Named values (tool_services.h), in two dictionaries: the values, and the second ones.

#include <cstdio>

#include "foundation/registries/registry_values.h"
#include "foundation/registries/tool_services.h"

using namespace registries;

namespace {

class PropertySet final : public objects::CountedObject<PropertySet, IPropertySet> {
public:
    PropertySet(Counted<IStringDictionary> values, Counted<IStringDictionary> extras) noexcept
        : values_(std::move(values)), extras_(std::move(extras)) {}

    HRESULT GetProperty(IString* name, IUnknown** value) override {
        return value ? values_->Lookup(name, value) : E_INVALIDARG;
    }
    HRESULT SetProperty(IString* name, IUnknown* value) override { return replace(*values_.get(), name, value); }
    HRESULT RemoveProperty(IString* name) override {
        const HRESULT result = values_->RemoveAll(name);
        if (result >= 0) extras_->RemoveAll(name);
        return result;
    }
    HRESULT GetPropertyNames(IUnknownEnumerator** out) override { return values_->GetKeys(out); }

    HRESULT GetLong(IString* name, int32_t* out) override {
        if (!out) return E_INVALIDARG;
        *out = 0;
        Counted<IUnknown> value;
        const HRESULT result = GetProperty(name, value.out());
        if (result < 0) return result;
        const char* text = nameOf(objects::query<IString>(value.get()).get());   // the set has it still
        return text && readNumber(text, out) >= 0 ? S_OK : E_FAIL;
    }
    HRESULT SetLong(IString* name, int32_t value) override {
        char text[12];
        std::snprintf(text, sizeof text, "%d", value);
        Counted<IString> made;
        const HRESULT result = CreateString(text, made.out());
        return result < 0 ? result : SetProperty(name, made.get());
    }

    HRESULT GetExtra(IString* name, IUnknown** out) override {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        if (extras_->Lookup(name, out) >= 0) return S_OK;
        const HRESULT result = hasValue(name);
        if (result < 0) return result;
        Counted<IString> empty;
        if (CreateString("", empty.out()) < 0) return E_OUTOFMEMORY;
        *out = empty.detach();
        return S_OK;
    }
    HRESULT SetExtra(IString* name, IUnknown* value) override {
        const HRESULT result = hasValue(name);
        return result < 0 ? result : replace(*extras_.get(), name, value);
    }

private:
    HRESULT hasValue(IString* name) {
        Counted<IUnknown> value;
        return values_->Lookup(name, value.out());
    }
    static HRESULT replace(IStringDictionary& entries, IString* name, IUnknown* value) {
        if (!value || !nameOf(name)) return E_INVALIDARG;
        const Counted<IUnknown> held(value);   // it may be the old one
        entries.RemoveAll(name);
        return entries.Add(name, value);
    }

    const Counted<IStringDictionary> values_, extras_;
};

}   // namespace

HRESULT KZ_CreatePropertySet(IPropertySet** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    constexpr uint32_t flags = 8;
    Counted<IStringDictionary> values, extras;
    if (CreateStringDictionaryWithFlags(1, flags, values.out()) < 0 ||
        CreateStringDictionaryWithFlags(1, flags, extras.out()) < 0)
        return E_OUTOFMEMORY;
    return objects::createObject<PropertySet>(out, std::move(values), std::move(extras));
}
