// Settings, traces and errors of an object that leaves them to its connection or listener of the transport layer.

#pragma once

#include "velmorandine/transport.h"

// Base declares the methods, and the derived class supplies endpoint(), which is asked anew in
// each forwarding call and must not give null.
template <class Base>
class EndpointSettings : public Base {
public:
    using Base::Base;

    HRESULT SetProperty(const char* name, const char* value) override { return endpoint()->SetProperty(name, value); }
    HRESULT SetOptionsProperty(const char* name, const char* value) override {
        return endpoint()->SetOptionsProperty(name, value);
    }
    HRESULT GetProperty(const char* name, const char** out) override {
        // With null as the default, a property without a value ends as E_FAIL, while an empty text
        // is a success.
        return give(endpoint()->GetProperty(name, nullptr), out);
    }
    HRESULT GetLongProperty(const char* name, int32_t* out) override {
        *out = endpoint()->GetLongProperty(name, 0);
        // A missing number is 0 and a success, so the caller can't tell it from a real 0.
        return S_OK;
    }
    HRESULT GetLongPropertyDefault(const char*, int32_t, int32_t*) override { return E_NOTIMPL; }
    HRESULT BuildOrbArgs(int32_t*, char***) override { return E_NOTIMPL; }
    HRESULT FreeOrbArgs(char**) override { return E_NOTIMPL; }
    HRESULT SetTraceOptionText(const char* text) override { return endpoint()->SetTraceOptionText(text); }
    HRESULT GetTraceOptionText(const char** out) override { return give(endpoint()->GetTraceOptionText(), out); }
    HRESULT GetErrorNumber(int32_t* out) override {
        *out = static_cast<int32_t>(endpoint()->GetErrorNumber());
        return S_OK;
    }
    HRESULT GetErrorText(const char** out) override { return give(endpoint()->GetErrorText(), out); }
    HRESULT SetErrorV(HRESULT code, va_list arguments) override {
        endpoint()->SetErrorV(code, arguments);
        // S_OK means that the error was noted; the code itself isn't returned. The caller may not
        // read on in its va_list afterwards.
        return S_OK;
    }

protected:
    virtual SMI_ENDPOINT* endpoint() = 0;

private:
    static HRESULT give(const char* text, const char** out) {
        *out = text;
        // The text isn't copied, and *out is set to null on failure too.
        return text ? S_OK : E_FAIL;
    }
};
