// What is traced of distributed objects: categories that a text switches on, and a file or the debug console to write to.
//
//     Connection=1, SmiCalls=1, Log='smi.log'
//
// Passwords are never written, and control characters that came from others become escapes, so that nobody forges a line.

#pragma once

#include "velmorandine/transport.h"

struct TraceOptions : SMI_TRACE_OPTIONS {
    virtual HRESULT SetOptions(
        const char* text) = 0;              // E_FAIL when it can't be read; what stood before the fault holds
    virtual const char* GetOptions() = 0;   // the text last set, or null

protected:
    ~TraceOptions() = default;
};

bool namesTraceFile(const char* options);
TraceOptions* makeTraceOptions();   // without a reference: its maker takes the first. Throws without memory
