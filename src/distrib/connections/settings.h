// What scripts set and ask in the same way of a `Connection` and of a `TransportListener`: settings, traces, the last error.

#pragma once

#include <cstdarg>

#include "platform/com.h"

struct DkzSettings : IUnknown {   // counted. Texts that it gives stay with it
    virtual HRESULT SetProperty(const char* name, const char* value) = 0;
    virtual HRESULT SetOptionsProperty(const char* name, const char* value) = 0;
    virtual HRESULT GetProperty(const char* name, const char** out) = 0;
    virtual HRESULT GetLongProperty(const char* name, int32_t* out) = 0;
    virtual HRESULT GetLongPropertyDefault(const char* name, int32_t otherwise, int32_t* out) = 0;
    virtual HRESULT BuildOrbArgs(int32_t* count, char*** out) = 0;
    virtual HRESULT FreeOrbArgs(char** vector) = 0;
    virtual HRESULT SetTraceOptionText(const char* text) = 0;
    virtual HRESULT GetTraceOptionText(const char** out) = 0;
    virtual HRESULT GetErrorNumber(int32_t* out) = 0;
    virtual HRESULT GetErrorText(const char** out) = 0;
    virtual HRESULT SetError(HRESULT code, ...) {
        va_list arguments;
        va_start(arguments, code);
        SetErrorV(code, arguments);
        va_end(arguments);
        return S_OK;
    }
    virtual HRESULT SetErrorV(HRESULT code, va_list arguments) = 0;

protected:
    ~DkzSettings() = default;
};
