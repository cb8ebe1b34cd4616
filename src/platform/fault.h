// What is said of a process that crashes.
//
// An integer division by zero is reported wherever it happens. Any other crash ends the process as it always does, but in code of others
// that we call: then the report tells which call it was, since nobody could see that from their code.

#pragma once

#include <cstddef>

namespace platform {

// From here on such a fault ends the process with a report, which gets one line of text. A program that handles these
// faults itself keeps them.
void reportFaults(void (*report)(const char* text));

struct ExportedName {
    const char *function, *module;
};
ExportedName exportedName(const void* function);

// While it exists, this thread runs code of others.
class OthersCode {
public:
    // Writes a line about the call, in the middle of the crash: it must not allocate or wait.
    using Describe = void (*)(const void* call, char* text, size_t size);

    OthersCode(Describe describe, const void* call) : describe_(describe), call_(call), outer_(newest_) {
        newest_ = this;
    }
    ~OthersCode() { newest_ = outer_; }
    OthersCode& operator=(OthersCode&&) = delete;

    static bool describe(char* text, size_t size) {   // false when this thread runs none
        if (newest_) newest_->describe_(newest_->call_, text, size);
        return newest_;
    }

private:
    static inline constinit thread_local const OthersCode* newest_ = nullptr;
    Describe describe_;
    const void* call_;
    const OthersCode* outer_;
};

}   // namespace platform
