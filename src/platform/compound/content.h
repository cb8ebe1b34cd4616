// What a stream holds: the bytes as they lie in the file, and in memory the pages that were changed since.
//
// A stream that nobody writes to costs no memory, whatever its size, and a small change costs one page. The file is
// never written to: it stays as it was for as long as someone reads from it. A long new stream goes to the next file (draft.h).

#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/compound/source.h"

namespace compound {

struct Draft;

// Bytes that belong together but lie in pieces in a file, such as those of a chain of sectors. Pieces that touch are
// joined, so a stream that was written in one go is a single piece whatever its size.
class StoredBytes {
public:
    StoredBytes() = default;
    explicit StoredBytes(std::shared_ptr<const Source> file) : file_(std::move(file)) {}

    uint32_t size() const { return size_; }
    void append(uint32_t offset, uint32_t size);
    void cut(uint32_t size);   // drops what lies after the first `size` bytes

    uint32_t offsetOf(uint32_t position) const;   // in the file; `position` is below size()
    bool liesIn(const Source* file) const { return size_ > 0 && file_.get() == file; }
    // False when the file does not give them.
    bool read(uint32_t position, void* out, uint32_t size) const;

private:
    struct Piece {
        uint32_t position;   // of its first byte among all bytes
        uint32_t offset;     // the same byte in the file
    };
    using PieceAt = std::vector<Piece>::const_iterator;

    PieceAt pieceAt(uint32_t position) const;

    std::shared_ptr<const Source> file_;
    std::vector<Piece> pieces_;   // each reaches to the next one, the last to the end
    uint32_t size_ = 0;
};

using Page = std::array<char, 4096>;

// The memory of a stream's pages. Each block has as many as all before it, up to a limit: few changes stay small, and what a long
// stream gets lies together.
class PageMemory {
public:
    Page* take();   // with anything in it
    void giveBack(Page* page) { free_.push_back(page); }
    void clear() { *this = {}; }

private:
    static constexpr size_t most_in_block = 256;

    std::vector<std::unique_ptr<Page[]>> blocks_;
    std::vector<Page*> free_;   // the last one is taken first
    size_t count_ = 0;          // of all pages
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
    // The bytes from there on that lie together in memory. None when the first one is in the file.
    std::string_view inMemory(uint32_t position) const;

    // Whether so much was written at the end that it should go to the draft.
    bool isLong() const;
    void moveTo(Draft& draft);   // what doesn't fit there stays
    // How many bytes from the beginning have a place of their own there, as they are.
    uint32_t sizeIn(const Draft& draft) const;
    uint32_t offsetInFile(uint32_t position) const { return stored_.offsetOf(position); }

private:
    static constexpr uint32_t page_size = sizeof(Page);

    Page* pageAt(uint32_t index) const { return index < pages_.size() ? pages_[index] : nullptr; }
    Page* pageToChange(uint32_t index, bool isReplaced);
    bool readStored(uint32_t position, char* out, uint32_t size) const;

    StoredBytes stored_;         // never more than size_
    std::vector<Page*> pages_;   // null, or none at all, where nothing was changed
    PageMemory memory_;
    uint32_t size_ = 0;
    bool ownsPlace_ = false;   // what is stored was put there by `moveTo`, and no copy has it
};

}   // namespace compound
