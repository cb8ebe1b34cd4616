// Counted objects whose counting can be traced.

#pragma once

#include "distrib/connections/traces.h"
#include "platform/counted.h"
#include "platform/near.h"

// Without a reference at first. The last one deletes it.
template <class Interface>
class TracedObject : public Interface {
public:
    virtual ~TracedObject() = default;
    TracedObject& operator=(TracedObject&&) = delete;

    HRESULT QueryInterface(const GUID&, void** out) override {
        *out = nullptr;
        return E_NOINTERFACE;
    }
    uint32_t AddRef() final {
        const int32_t count = InterlockedIncrement(&count_);
        if (auto* options = traceOptions())
            options->TraceMessage(trace_ref_count, trace_add_reference, kind_, nearAddress(this), count);
        return static_cast<uint32_t>(count);
    }
    uint32_t Release() final {
        const platform::Counted<SMI_TRACE_OPTIONS> options(traceOptions());
        const uint32_t address = nearAddress(this);
        const char* const kind = kind_;   // the object may be gone when this is traced
        const int32_t left = InterlockedDecrement(&count_);
        if (left == 0) {
            count_ = ending;   // those that are called at the end may hold it once more
            delete this;
        }
        if (options) options->TraceMessage(trace_ref_count, trace_release, kind, address, left);
        return static_cast<uint32_t>(left);
    }

protected:
    explicit TracedObject(const char* kind) : kind_(kind) {}
    virtual SMI_TRACE_OPTIONS* traceOptions() = 0;   // null for none

private:
    static constexpr int32_t ending = 1 << 30;
    const char* const kind_;
    int32_t count_ = 0;
};
