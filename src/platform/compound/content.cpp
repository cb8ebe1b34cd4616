#include "platform/compound/content.h"

#include <algorithm>
#include <cstring>

namespace compound {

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
