// The first three operations of an object with one interface.

#pragma once

#include "platform/com.h"
#include "platform/lock.h"

namespace compound {

// A new object has one reference, which is the maker's.
template <class Interface>
class CountedObject : public Interface {
public:
    CountedObject() = default;
    CountedObject(const CountedObject&) = delete;
    CountedObject& operator=(const CountedObject&) = delete;

    HRESULT QueryInterface(const GUID& id, void** out) override {
        if (!out) return E_POINTER;
        *out = id == IID_IUnknown ? this : nullptr;
        if (!*out) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override { return static_cast<uint32_t>(InterlockedIncrement(&references_)); }
    uint32_t Release() override {
        const int32_t left = InterlockedDecrement(&references_);
        if (left == 0) destroy();
        return static_cast<uint32_t>(left);
    }

protected:
    ~CountedObject() = default;

private:
    virtual void destroy() = 0;

    int32_t references_ = 1;
};

}   // namespace compound
