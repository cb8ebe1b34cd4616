// Sequences as they lie in the client library's memory: items of a message that belong to whoever has the sequence.
//
// Every item of the buffer is made, used or not: texts are null, numbers 0, records empty. So the end releases them all alike. Whatever
// needs memory and gets none throws NO_MEMORY.

#pragma once

#include <cstring>
#include <new>
#include <type_traits>
#include <utility>

#include "appserver/client_library/binding.h"
#include "appserver/client_library/exceptions.h"

struct CorvString {   // an owned text, or null
    char* text = nullptr;

    CorvString() = default;
    explicit CorvString(const char* source) { assign(source); }
    CorvString(const CorvString& other) { assign(other.text); }
    CorvString(CorvString&& other) noexcept : text(std::exchange(other.text, nullptr)) {}
    CorvString& operator=(CorvString other) noexcept {
        std::swap(text, other.text);
        return *this;
    }
    ~CorvString() { release(); }

    char** out() {
        release();
        return &text;
    }
    const char* get() const { return text ? text : ""; }

private:
    void assign(const char* source) {
        if (source && !(text = corvane::library().CorvString_dup(source))) throw CORBA::SystemException(corv_no_memory);
    }
    void release() {
        if (text) corvane::library().CorvMemory__free(std::exchange(text, nullptr), 1);
    }
};

template <class Item>
struct CorvSequence {
    Item* buffer = nullptr;
    uint32_t length = 0;
    uint32_t maximum = 0;   // how many items the buffer's block has room for
    int32_t release = 1;    // 0: the buffer is somebody else's

    CorvSequence() = default;
    explicit CorvSequence(uint32_t room) { take(room); }
    CorvSequence(const CorvSequence& other) {
        CorvSequence made;
        if (other.length) made.take(other.length);
        for (uint32_t i = 0; i < other.length; ++i) made.buffer[i] = other.buffer[i];
        made.length = other.length;
        swap(made);
    }
    CorvSequence(CorvSequence&& other) noexcept { swap(other); }
    CorvSequence& operator=(CorvSequence other) noexcept {
        swap(other);
        return *this;
    }
    ~CorvSequence() { free(); }

    Item& operator[](uint32_t index) { return buffer[index]; }
    const Item& operator[](uint32_t index) const { return buffer[index]; }
    Item* begin() { return buffer; }
    Item* end() { return buffer + length; }
    const Item* begin() const { return buffer; }
    const Item* end() const { return buffer + length; }

    void resize(uint32_t count) {
        if (count > length && count > maximum) {
            CorvSequence larger(count);
            for (uint32_t i = 0; i < length; ++i) larger.buffer[i] = std::move(buffer[i]);
            swap(larger);
        }
        length = count;
    }
    // Takes over a block that the library made, such as the bytes that a stream gave.
    void adopt(Item* block, uint32_t count) {
        static_assert(std::is_trivially_copyable_v<Item>);
        free();
        buffer = block, length = count, release = 1;
        maximum = block ? corvane::library().CorvMemory_size(block) / sizeof(Item) : 0;
    }
    void swap(CorvSequence& other) noexcept {
        std::swap(buffer, other.buffer), std::swap(length, other.length);
        std::swap(maximum, other.maximum), std::swap(release, other.release);
    }

private:
    void take(uint32_t room) {
        const uint64_t size = uint64_t{room} * sizeof(Item);
        void* block =
            size >> 31 ? nullptr : corvane::library().CorvMemory__alloc(nullptr, static_cast<uint32_t>(size), 0);
        if (!block) throw CORBA::SystemException(corv_no_memory);
        buffer = static_cast<Item*>(block);
        maximum = corvane::library().CorvMemory_size(block) / sizeof(Item);
        for (uint32_t i = 0; i < maximum; ++i) new (&buffer[i]) Item();
    }
    void free() {
        if (!buffer || !release) return;
        if constexpr (!std::is_trivially_destructible_v<Item>)
            for (uint32_t i = 0; i < maximum; ++i) buffer[i].~Item();
        corvane::library().CorvMemory__free(buffer, 1);
        buffer = nullptr;
    }
};
