// The bytes of a message while it is written or read. Long ones grow in place or move by whole pages, without being copied.

#pragma once

#include <cstdlib>
#include <cstring>
#include <new>

class Bytes {
public:
    Bytes() = default;
    Bytes(const Bytes& other) { append(other.data_, other.size_); }
    Bytes& operator=(const Bytes&) = delete;
    ~Bytes() { std::free(data_); }

    const char* data() const { return data_; }   // may be null when there are none
    size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    char operator[](size_t position) const { return data_[position]; }

    void clear() { size_ = 0; }
    void append(const void* bytes, size_t count) {
        if (count) std::memcpy(add(count), bytes, count);
    }
    void appendZeros(size_t count) {
        if (count) std::memset(add(count), 0, count);
    }

private:
    char* add(size_t count) {
        if (count > room_ - size_) {
            const size_t wanted = size_ + count, room = wanted < 2 * room_ ? 2 * room_ : wanted;
            void* grown = std::realloc(data_, room);
            if (!grown) throw std::bad_alloc();
            data_ = static_cast<char*>(grown);
            room_ = room;
        }
        size_ += count;
        return data_ + size_ - count;
    }

    char* data_ = nullptr;
    size_t size_ = 0, room_ = 0;
};
