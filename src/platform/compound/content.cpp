#include "platform/compound/content.h"

#include <algorithm>
#include <cstring>

#include "platform/compound/draft.h"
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
        if (!file_->read(piece->offset + (position - piece->position), target, part)) return false;
        target += part;
        position += part;
        size -= part;
    }
    return true;
}

// ---- with the changes in memory

Page* PageMemory::take() {
    if (free_.empty()) {
        const size_t added = std::clamp<size_t>(count_, 1, most_in_block);
        free_.reserve(count_ + added);   // so that `giveBack` needs no memory
        blocks_.push_back(std::make_unique_for_overwrite<Page[]>(added));
        for (size_t i = added; i-- > 0;) free_.push_back(&blocks_.back()[i]);
        count_ += added;
    }
    Page* page = free_.back();
    free_.pop_back();
    return page;
}

Content::Content(const Content& other) : stored_(other.stored_), pages_(other.pages_.size()), size_(other.size_) {
    for (size_t index = 0; index < pages_.size(); ++index)
        if (other.pages_[index]) *(pages_[index] = memory_.take()) = *other.pages_[index];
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

std::string_view Content::inMemory(uint32_t position) const {
    const uint32_t first = position / page_size, within = position % page_size;
    const Page* page = pageAt(first);
    if (!page || position >= size_) return {};
    uint32_t count = 1;
    while (pageAt(first + count) == page + count) ++count;
    return {page->data() + within, std::min(count * page_size - within, size_ - position)};
}

Page* Content::pageToChange(uint32_t index, bool isReplaced) {
    if (index >= pages_.size()) pages_.resize(index + 1);
    if (!pages_[index]) {
        Page* page = memory_.take();
        if (!isReplaced && !readStored(index * page_size, page->data(), page_size)) {
            memory_.giveBack(page);
            return nullptr;
        }
        pages_[index] = page;
    }
    return pages_[index];
}

bool Content::write(uint32_t position, const void* data, uint32_t size) {
    const char* source = static_cast<const char*>(data);
    while (size > 0) {
        uint32_t within = position % page_size;
        uint32_t part = std::min(size, page_size - within);
        Page* page = pageToChange(position / page_size, part == page_size);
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
        for (const size_t kept = (size + page_size - 1) / page_size; pages_.size() > kept; pages_.pop_back())
            if (pages_.back()) memory_.giveBack(pages_.back());
        if (pages_.empty()) memory_.clear();
        stored_.cut(size);
    }
    size_ = size;
}

// ---- long streams

bool Content::isLong() const {
    constexpr uint32_t many = 256;   // pages
    const uint32_t first = stored_.size() / page_size;
    if ((stored_.size() && !ownsPlace_) || stored_.size() % page_size || size_ / page_size < first + many) return false;
    for (uint32_t i = 0; i < many; ++i)
        if (!pageAt(first + i)) return false;
    return true;
}

void Content::moveTo(Draft& draft) {
    const uint32_t first = stored_.size() / page_size, whole = size_ / page_size;
    if (stored_.size() && !stored_.liesIn(draft.file.get())) return;   // in one that has come to nothing
    if (lseek(*draft.successor, draft.end, SEEK_SET) < 0) return;
    if (!stored_.size()) stored_ = StoredBytes(draft.file);
    ownsPlace_ = true;
    uint32_t next = first;
    while (next < whole && pageAt(next)) {
        const std::string_view bytes = inMemory(next * page_size).substr(0, (whole - next) * page_size);
        const auto size = static_cast<uint32_t>(bytes.size());
        if (size > most_bytes - draft.end || !writeAll(*draft.successor, bytes)) break;
        stored_.append(draft.end, size);
        draft.end += size;
        next += size / page_size;
    }
    for (uint32_t i = next; i-- > first;)
        memory_.giveBack(std::exchange(pages_[i], nullptr));   // the first is taken first
}

uint32_t Content::sizeIn(const Draft& draft) const {
    const size_t pages = stored_.size() / page_size;
    const bool isThere = ownsPlace_ && stored_.liesIn(draft.file.get()) && stored_.size() % page_size == 0;
    const auto end = pages_.begin() + static_cast<ptrdiff_t>(std::min(pages, pages_.size()));
    return isThere && std::all_of(pages_.begin(), end, [](const Page* page) { return !page; }) ? stored_.size() : 0;
}

}   // namespace compound
