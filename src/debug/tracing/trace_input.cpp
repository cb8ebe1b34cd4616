/*
 * Reads a trace file through one buffer that holds a window of it, from begin_ to end_. Open takes
 * the size once, and each read is checked against it before the file is touched. A failure stays
 * noted until moveTo or close clears it, so callers can read several values and ask once
 * afterwards.
 */
#include "debug/tracing/trace_input.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/file.h"

using namespace tracing;

bool Input::open(const char* name) {
    close();
    // One that is still written is no whole trace, as its header tells.
    file_ = CreateFileA(name, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    // UINT32_MAX stands for a file that did not open as well as for a size that could not be had.
    const uint32_t size = isOpen() ? GetFileSize(file_) : UINT32_MAX;
    if (size == UINT32_MAX) {
        close();
        return false;
    }
    size_ = size;
    return true;
}

void Input::close() {
    if (isOpen()) CloseHandle(std::exchange(file_, INVALID_HANDLE_VALUE));
    size_ = position_ = begin_ = end_ = 0;
    hasFailed_ = false;
}

bool Input::read(void* out, uint32_t size) {
    // moveTo accepts any place, so the position is compared first; otherwise the subtraction could
    // wrap around. With a size of 100 and a position of 90, a read of 20 is refused, since only 10
    // are left.
    if (position_ > size_ || size > size_ - position_) {
        hasFailed_ = true;
        return false;
    }
    for (char* to = static_cast<char*>(out); size;) {
        // Outside the window, the buffer is filled anew from the current position. A read across
        // its end takes the rest first and goes round again.
        if (position_ < begin_ || position_ >= end_) {
            uint32_t got = 0;
            if (!ReadFileAt(file_, position_, buffer_, sizeof buffer_, &got) || !got) {
                hasFailed_ = true;
                return false;
            }
            begin_ = position_;
            end_ = position_ + got;
        }
        const uint32_t part = std::min(size, end_ - position_);
        std::memcpy(to, buffer_ + (position_ - begin_), part);
        position_ += part;
        to += part;
        size -= part;
    }
    return true;
}

std::string Input::text() {
    const auto length = number<uint32_t>();
    if (hasFailed_ || length > size_ - position_) {
        hasFailed_ = true;
        return {};
    }
    std::string text(length, '\0');
    read(text.data(), length);
    return text;
}
