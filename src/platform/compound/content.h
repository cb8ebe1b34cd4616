// What a stream holds: the bytes as they lie in the file, and in memory the pages that were changed since.
//
// A stream that nobody writes to costs no memory, whatever its size, and a small change costs one page.
// Nothing has been written after the end: growing shows zeros there.

#pragma once

#include <array>

#include "platform/compound/stored_bytes.h"

namespace compound {

class Content {
public:
    Content() = default;
    explicit Content(StoredBytes stored) : stored_(std::move(stored)), size_(stored_.size()) {}

    uint32_t size() const { return size_; }
    void resize(uint32_t size);
    // Both are false when the file does not give the bytes that they need.
    bool read(uint32_t position, void* out, uint32_t size) const;     // lies within size()
    bool write(uint32_t position, const void* data, uint32_t size);   // grows as needed

private:
    static constexpr uint32_t page_size = 4096;
    using Page = std::array<char, page_size>;

    const Page* pageAt(uint32_t index) const { return index < pages_.size() ? pages_[index].get() : nullptr; }
    Page* pageToChange(uint32_t index);
    bool readStored(uint32_t position, char* out, uint32_t size) const;

    StoredBytes stored_;                         // never more than size_
    std::vector<std::unique_ptr<Page>> pages_;   // null, or none at all, where nothing was changed
    uint32_t size_ = 0;
};

}   // namespace compound
