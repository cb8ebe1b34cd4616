// Whole files, by paths as scripts have them.

#pragma once

#include <string>

#include "foundation/memory/storage.h"

namespace presentation {

// A storage context for the time of a call; `get` is null without memory.
class ShortMemory {
public:
    ShortMemory() : context_(kzstg_begin(0)) {}
    ~ShortMemory() {
        if (context_) kzstg_end(context_);
    }
    ShortMemory(const ShortMemory&) = delete;
    ShortMemory& operator=(const ShortMemory&) = delete;
    STG_CONTEXT* get() const { return context_; }

private:
    STG_CONTEXT* context_;
};

bool readFile(const char* path, std::string& out);   // `platform::writeFile` writes one

}   // namespace presentation
