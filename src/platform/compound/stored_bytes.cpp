#include "platform/compound/stored_bytes.h"

#include <algorithm>

#include "platform/files/host_file.h"

using namespace platform;

namespace compound {

void StoredBytes::append(uint32_t offset, uint32_t size) {
    if (size == 0) return;
    bool touches = !pieces_.empty() && pieces_.back().offset + (size_ - pieces_.back().position) == offset;
    if (!touches) pieces_.push_back({size_, offset});
    size_ += size;
}

void StoredBytes::cut(uint32_t size) {
    if (size >= size_) return;
    size_ = size;
    while (!pieces_.empty() && pieces_.back().position >= size) pieces_.pop_back();
}

StoredBytes::PieceAt StoredBytes::pieceAt(uint32_t position) const {
    auto behind = std::ranges::upper_bound(pieces_, position, {}, &Piece::position);
    return behind - 1;
}

uint32_t StoredBytes::offsetOf(uint32_t position) const {
    auto piece = pieceAt(position);
    return piece->offset + (position - piece->position);
}

bool StoredBytes::read(uint32_t position, void* out, uint32_t size) const {
    if (position > size_ || size > size_ - position) return false;
    if (size == 0) return true;
    char* target = static_cast<char*>(out);
    for (auto piece = pieceAt(position); size > 0; ++piece) {
        uint32_t end = piece + 1 == pieces_.end() ? size_ : piece[1].position;
        uint32_t part = std::min(size, end - position);
        if (!readAll(**file_, piece->offset + (position - piece->position), target, part)) return false;
        target += part;
        position += part;
        size -= part;
    }
    return true;
}

}   // namespace compound
