// Whole files as texts. They are read in the module that wants them, since each frees the texts that it has made itself.

#pragma once

#include <string>

#include "foundation/files/osfile.h"

// A storage context for the time of a call; `get` is null without memory.
class ShortMemory {
public:
    ShortMemory() : context_(kzstg_begin(0)) {}
    ~ShortMemory() {
        if (context_) kzstg_end(context_);
    }
    ShortMemory& operator=(ShortMemory&&) = delete;
    STG_CONTEXT* get() const { return context_; }

private:
    STG_CONTEXT* context_;
};

inline bool readWholeFile(const char* path, std::string& out) {   // `platform::writeFile` writes one
    const ShortMemory memory;
    OS_FILE file{};
    if (!memory.get() || osFileOpenRead(memory.get(), nullptr, &file, path, 0) <= 0) return false;
    const uint32_t size = osFileSize(&file);
    const bool fits = size != UINT32_MAX;
    if (fits) out.resize(size);
    const bool isRead = fits && osFileRead(&file, out.data(), size) == size;
    osFileClose(&file, 0);
    return isRead;
}
