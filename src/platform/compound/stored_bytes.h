// Bytes that belong together but lie in pieces in a file, such as those of a chain of sectors.
//
// Pieces that touch are joined, so a stream that was written in one go is a single piece whatever its size.
// The file is never written to: it stays as it was for as long as someone reads from it.

#pragma once

#include <memory>
#include <vector>

#include "platform/files/descriptor.h"
#include "platform/types.h"

namespace compound {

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

}   // namespace compound
