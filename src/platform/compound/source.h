// Where the bytes of streams lie as long as nobody changes them: in a file, or in memory.

#pragma once

#include <sys/stat.h>

#include <cstring>
#include <memory>
#include <utility>

#include "platform/files/host_file.h"

namespace compound {

class Source {
public:
    explicit Source(platform::Descriptor file) : file_(std::move(file)) {}
    Source(std::shared_ptr<const char[]> bytes, uint32_t size) : bytes_(std::move(bytes)), size_(size) {}

    bool isThere() const { return bytes_ || file_; }   // false for a file that could not be opened
    uint64_t size() const {
        struct stat status;
        if (bytes_) return size_;
        return fstat(*file_, &status) == 0 ? static_cast<uint64_t>(status.st_size) : 0;
    }
    // False when they aren't all there.
    bool read(uint64_t offset, void* out, uint32_t size) const {
        if (!bytes_) return platform::readAll(*file_, offset, static_cast<char*>(out), size);
        if (offset > size_ || size > size_ - offset) return false;
        std::memcpy(out, bytes_.get() + offset, size);
        return true;
    }

private:
    platform::Descriptor file_;
    std::shared_ptr<const char[]> bytes_;
    uint32_t size_ = 0;
};

}   // namespace compound
