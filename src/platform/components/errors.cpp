// What went wrong in a called object, kept for the thread until somebody takes it.

#include <utility>

#include "platform/components/thread_state.h"

using namespace platform;

namespace {

class ErrorInfo final : public CountedObject<ErrorInfo, IErrorInfo, ICreateErrorInfo> {
public:
    ~ErrorInfo() {
        for (const BSTR text : {source_, description_, helpFile_}) SysFreeString(text);
    }

    HRESULT GetGUID(GUID* out) override { return give(interface_, out); }
    HRESULT GetSource(BSTR* out) override { return copy(source_, out); }
    HRESULT GetDescription(BSTR* out) override { return copy(description_, out); }
    HRESULT GetHelpFile(BSTR* out) override { return copy(helpFile_, out); }
    HRESULT GetHelpContext(uint32_t* out) override { return give(helpContext_, out); }

    HRESULT SetGUID(const GUID& interface) override {
        interface_ = interface;
        return S_OK;
    }
    HRESULT SetSource(const char16_t* text) override { return set(&source_, text); }
    HRESULT SetDescription(const char16_t* text) override { return set(&description_, text); }
    HRESULT SetHelpFile(const char16_t* text) override { return set(&helpFile_, text); }
    HRESULT SetHelpContext(uint32_t context) override {
        helpContext_ = context;
        return S_OK;
    }

private:
    template <class Value>
    static HRESULT give(const Value& value, Value* out) {
        if (!out) return E_INVALIDARG;
        *out = value;
        return S_OK;
    }
    static HRESULT copy(BSTR text, BSTR* out) {
        if (!out) return E_INVALIDARG;
        *out = text ? SysAllocStringLen(text, SysStringLen(text)) : nullptr;
        return text && !*out ? E_OUTOFMEMORY : S_OK;
    }
    static HRESULT set(BSTR* text, const char16_t* value) {
        const BSTR made = SysAllocString(value);
        if (value && !made) return E_OUTOFMEMORY;
        SysFreeString(std::exchange(*text, made));
        return S_OK;
    }

    GUID interface_ = IID_NULL;
    BSTR source_ = nullptr, description_ = nullptr, helpFile_ = nullptr;
    uint32_t helpContext_ = 0;
};

}   // namespace

HRESULT CreateErrorInfo(ICreateErrorInfo** out) {
    if (!out) return E_INVALIDARG;
    *out = new (std::nothrow) ErrorInfo;
    return *out ? S_OK : E_OUTOFMEMORY;
}

HRESULT SetErrorInfo(IErrorInfo* error) {
    ThreadState* own = threadState();
    if (!own) return E_OUTOFMEMORY;
    own->newestError = Counted(error);
    return S_OK;
}

HRESULT GetErrorInfo(IErrorInfo** out) {
    if (!out) return E_INVALIDARG;
    ThreadState* own = threadState();
    *out = own ? own->newestError.detach() : nullptr;
    return *out ? S_OK : S_FALSE;
}
