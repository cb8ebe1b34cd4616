// What connections and listeners have in common: counted, with settings, traces, a record of the last error and a lock.

#pragma once

#include <memory>
#include <utility>

#include "distrib/transport/connection.h"
#include "foundation/process/sequence.h"
#include "platform/counted.h"

namespace transport {

inline constexpr int32_t add_reference_line = 26300, release_line = 26301;

inline const char* outcome(HRESULT result) {
    return result < 0 ? "FAILED" : "SUCCEEDED";
}

struct Statistics final : SMI_STATISTICS {
    void Lock() override { EnterCriticalSection(&lock); }
    void Unlock() override { LeaveCriticalSection(&lock); }

    CRITICAL_SECTION lock;
};

// Catches what a driver raises on the thread that called it. Other threads may change the error record meanwhile, so that tells
// nothing about this call.
class DriverCall {
public:
    explicit DriverCall(const void* endpoint, bool isQuiet = false);
    ~DriverCall();
    DriverCall& operator=(DriverCall&&) = delete;

    HRESULT result() const { return result_; }
    static bool note(const void* endpoint, HRESULT result);   // false: the error record must not change

private:
    const void* const endpoint_;
    DriverCall* const before_;
    HRESULT result_ = S_OK;
    const bool isQuiet_;   // what the driver raises is no news
};

HRESULT codeOf(int32_t driverError);
// Communication errors have a text that is filled first.
void fillRaised(SMI_ERROR_INFO& errors, HRESULT code, const char* text, va_list arguments);

template <class Interface>
class Endpoint : public Interface {
public:
    HRESULT QueryInterface(const GUID&, void** out) override {
        if (out) *out = nullptr;
        return E_NOINTERFACE;
    }
    uint32_t AddRef() final {
        const int32_t count = InterlockedIncrement(&count_);
        trace_->TraceMessage(trace_ref_count, add_reference_line, kind_, this, count);
        return static_cast<uint32_t>(count);
    }
    uint32_t Release() final {
        const platform::Counted<TraceOptions> trace(trace_->IsOn(trace_ref_count) ? trace_.get() : nullptr);
        const char* const kind = kind_;   // others may end the object as soon as it is let go of
        const int32_t left = InterlockedDecrement(&count_);
        if (trace) trace->TraceMessage(trace_ref_count, release_line, kind, this, left);
        if (left != 0) return static_cast<uint32_t>(left);
        __atomic_store_n(&count_, ending, __ATOMIC_SEQ_CST);   // those that are called at the end may hold it once more
        this->deleteThis(1);
        return 0;
    }
    // Takes a reference unless the object is at its end: for those in whose lists it stands uncounted.
    bool hold() {
        int32_t count = __atomic_load_n(&count_, __ATOMIC_SEQ_CST);
        while (count > 0 && count < ending / 2)
            if (__atomic_compare_exchange_n(&count_, &count, count + 1, false, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST))
                return true;
        return false;
    }

    SMI_TRACE_OPTIONS* GetTraceOptions() final { return trace_.get(); }
    SMI_STATISTICS* GetStatistics() final { return &statistics_; }
    const SharedSettings& settings() final { return settings_; }
    const char* GetProperty(const char* name, const char* otherwise) final {
        return settings_->properties.GetProperty(name, otherwise);
    }
    int32_t GetLongProperty(const char* name, int32_t otherwise) final {
        return settings_->properties.GetLongProperty(name, otherwise);
    }
    HRESULT SetProperty(const char* name, const char* value) final {
        return settings_->properties.SetProperty(name, value);
    }
    HRESULT SetOptionsProperty(const char* name, const char* value) final {
        return settings_->properties.SetOptionsProperty(name, value);
    }
    HRESULT SetTraceOptionText(const char* text) final { return trace_->SetOptions(text); }
    const char* GetTraceOptionText() final { return trace_->GetOptions(); }

    HRESULT RaiseError(int32_t error, ...) final {
        const HRESULT code = codeOf(error);
        if (!DriverCall::note(this, code)) return code;
        const bool isOfDriver = error < driver_no_error || error > driver_failure;
        char text[160 + 1];
        if (isOfDriver && !textOfDriver(error, text, sizeof text)) text[0] = 0;
        va_list arguments;
        va_start(arguments, error);
        fillRaised(settings_->errors, code, isOfDriver ? text : "(%08X) (%08X)", arguments);
        va_end(arguments);
        const char* raised = settings_->errors.text();
        trace_->TraceMessage(trace_always, errorLine_, this, raised ? raised : "", isOfDriver ? code : error);
        return code;
    }
    HRESULT SetError(HRESULT code, ...) final {   // returns the code
        va_list arguments;
        va_start(arguments, code);
        SetErrorV(code, arguments);
        va_end(arguments);
        return code;
    }
    HRESULT SetErrorV(HRESULT code, va_list arguments) final {
        if (!DriverCall::note(this, code)) return code;
        settings_->errors.setV(code, arguments);
        if (code < 0) trace_->TraceMessage(trace_always, errorLine_, this, settings_->errors.text(), code);
        return code;
    }
    const char* GetErrorText() final { return settings_->errors.text(); }
    HRESULT GetErrorCode() final { return settings_->errors.code(); }
    uint32_t GetErrorNumber() final { return settings_->errors.number(); }

    uint32_t GetId() final { return id_; }
    void Lock() final { EnterCriticalSection(&lock_); }
    void Unlock() final { LeaveCriticalSection(&lock_); }

protected:
    Endpoint(const char* kind, int32_t errorLine) : kind_(kind), errorLine_(errorLine) {}
    ~Endpoint() = default;

    virtual bool textOfDriver(int32_t error, char* buffer, int32_t size) = 0;

    CRITICAL_SECTION lock_;
    Statistics statistics_;
    SharedSettings settings_ = std::make_shared<Settings>();
    platform::Counted<TraceOptions> trace_ = settings_->trace;   // of a listener's connections, the listener's

private:
    static constexpr int32_t ending = 1 << 30;

    int32_t count_ = 0;
    const uint32_t id_ = sh_get_next_sequence_number();
    const char* const kind_;
    const int32_t errorLine_;
};

}   // namespace transport
