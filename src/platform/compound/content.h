// What a stream holds: the bytes as they lie in the file, and in memory the pages that were changed since.
//
// A stream that nobody writes to costs no memory, whatever its size, and a small change costs one page. The file is
// never written to: it stays as it was for as long as someone reads from it.

#pragma once

#include <array>
#include <memory>
#include <vector>

#include "platform/files/descriptor.h"
#include "platform/types.h"

namespace compound {

// Bytes that belong together but lie in pieces in a file, such as those of a chain of sectors. Pieces that touch are
// joined, so a stream that was written in one go is a single piece whatever its size.
class StoredBytes {
public:
    StoredBytes() = default;
    explicit StoredBytes(std::shared_ptr<const platform::Descriptor> file) : file_(std::move(file)) {}

    uint32_t size() const { return size_; }
    void append(uint32_t offset, uint32_t size);
    void cut(uint32_t size);   // drops what lies after the first `size` bytes

    uint32_t offsetOf(uint32_t position) const;   // in the file; `position` is below size()
    // False when the file does not give them.
    bool read(uint32_t position, void* out, uint32_t size) const;

private:
    struct Piece {
        uint32_t position;   // of its first byte among all bytes
        uint32_t offset;     // the same byte in the file
    };
    using PieceAt = std::vector<Piece>::const_iterator;

    PieceAt pieceAt(uint32_t position) const;

    std::shared_ptr<const platform::Descriptor> file_;
    std::vector<Piece> pieces_;   // each reaches to the next one, the last to the end
    uint32_t size_ = 0;
};

// Nothing has been written after the end: growing shows zeros there.
class Content {
public:
    Content() = default;
    explicit Content(StoredBytes stored) : stored_(std::move(stored)), size_(stored_.size()) {}
    Content(const Content& other);
    Content(Content&&) = default;
    Content& operator=(Content&&) = default;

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
