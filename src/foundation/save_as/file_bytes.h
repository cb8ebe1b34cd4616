// The bytes of a record or a header, put down in the order in which the file has them. Numbers are little-endian.

#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

namespace save_as {

class FileBytes {
public:
    FileBytes& byte(uint8_t value) { return add(&value, sizeof value); }
    FileBytes& word(uint16_t value) { return add(&value, sizeof value); }
    FileBytes& longWord(uint32_t value) { return add(&value, sizeof value); }
    FileBytes& real(double value) { return add(&value, sizeof value); }
    FileBytes& text(std::string_view characters) { return add(characters.data(), characters.size()); }

    FileBytes& zeros(size_t count) {
        std::memset(bytes_ + length_, 0, count);
        length_ += count;
        return *this;
    }

    size_t size() const { return length_; }
    operator std::string_view() const { return {bytes_, length_}; }

private:
    FileBytes& add(const void* data, size_t size) {
        std::memcpy(bytes_ + length_, data, size);
        length_ += size;
        return *this;
    }

    char bytes_[300];   // the longest record is a label of 255 characters
    size_t length_ = 0;
};

}   // namespace save_as
