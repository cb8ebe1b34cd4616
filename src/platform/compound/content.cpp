#include "platform/compound/content.h"

#include <algorithm>
#include <cstring>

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

// ---- with the changes in memory

Content::Content(const Content& other) : stored_(other.stored_), pages_(other.pages_.size()), size_(other.size_) {
    for (size_t index = 0; index < pages_.size(); ++index)
        if (other.pages_[index]) pages_[index] = std::make_unique<Page>(*other.pages_[index]);
}

bool Content::readStored(uint32_t position, char* out, uint32_t size) const {
    uint32_t there = position < stored_.size() ? std::min(size, stored_.size() - position) : 0;
    std::memset(out + there, 0, size - there);
    return there == 0 || stored_.read(position, out, there);
}

bool Content::read(uint32_t position, void* out, uint32_t size) const {
    char* target = static_cast<char*>(out);
    if (pages_.empty()) return readStored(position, target, size);
    while (size > 0) {
        uint32_t within = position % page_size;
        uint32_t part = std::min(size, page_size - within);
        if (const Page* page = pageAt(position / page_size))
            std::memcpy(target, page->data() + within, part);
        else if (!readStored(position, target, part))
            return false;
        target += part;
        position += part;
        size -= part;
    }
    return true;
}

Content::Page* Content::pageToChange(uint32_t index) {
    if (index >= pages_.size()) pages_.resize(index + 1);
    if (!pages_[index]) {
        auto page = std::make_unique<Page>();
        if (!readStored(index * page_size, page->data(), page_size)) return nullptr;
        pages_[index] = std::move(page);
    }
    return pages_[index].get();
}

bool Content::write(uint32_t position, const void* data, uint32_t size) {
    const char* source = static_cast<const char*>(data);
    while (size > 0) {
        uint32_t within = position % page_size;
        uint32_t part = std::min(size, page_size - within);
        Page* page = pageToChange(position / page_size);
        if (!page) return false;
        std::memcpy(page->data() + within, source, part);
        source += part;
        position += part;
        size -= part;
        size_ = std::max(size_, position);
    }
    return true;
}

void Content::resize(uint32_t size) {
    if (size < size_) {
        if (const uint32_t within = size % page_size; within > 0 && pageAt(size / page_size)) {
            Page& last = *pages_[size / page_size];
            std::fill(last.begin() + within, last.end(), 0);
        }
        pages_.resize(std::min<size_t>(pages_.size(), (size + page_size - 1) / page_size));
        stored_.cut(size);
    }
    size_ = size;
}

}   // namespace compound
