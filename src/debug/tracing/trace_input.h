// Reading a trace file from anywhere in it. What lies beyond the end of the file is refused, so a length from a damaged file
// takes no memory.

#pragma once

#include <string>

#include "debug/tracing/trace_format.h"
#include "platform/types.h"

namespace tracing {

class Input {
public:
    Input() = default;
    ~Input() { close(); }
    Input& operator=(Input&&) = delete;

    bool open(const char* name);
    void close();
    bool isOpen() const { return file_ != INVALID_HANDLE_VALUE; }
    bool hasFailed() const { return hasFailed_; }   // the file could not be read, or ended too early

    uint32_t position() const { return position_; }
    void moveTo(uint32_t position) {   // what is there may be whole, whatever failed before
        position_ = position;
        hasFailed_ = false;
    }
    bool isAtEnd() const { return position_ >= size_; }

    bool read(void* out, uint32_t size);
    template <class Number>
    Number number() {   // 0 after a failure
        Number value{};
        read(&value, sizeof value);
        return value;
    }
    std::string text();   // with its length before it

private:
    HANDLE file_ = INVALID_HANDLE_VALUE;
    uint32_t size_ = 0, position_ = 0;
    uint32_t begin_ = 0, end_ = 0;   // of what the buffer has
    bool hasFailed_ = false;
    char buffer_[32 << 10];
};

}   // namespace tracing
