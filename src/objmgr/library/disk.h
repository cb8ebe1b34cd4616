// The file under a library, and the person who is asked when the disk fails.
//
// A call that fails shows a box first and tries again for as long as the answer is Retry; where nobody answers, it
// fails at once, as a LibraryError.

#pragma once

#include <string>

#include "platform/file.h"

namespace library {

// An operation on a library cannot go on. The exported functions return its code (lmi.h).
struct LibraryError : std::exception {
    explicit LibraryError(int32_t code) : code(code) {}
    int32_t code;
};

class DiskFile {
public:
    DiskFile() = default;
    DiskFile& operator=(DiskFile&&) = delete;
    ~DiskFile() { close(); }

    // One writer at a time; any number of readers. Returns ERROR_SUCCESS or the reason.
    uint32_t open(const std::string& path, bool writes);
    void close();
    bool isOpen() const { return handle_ != INVALID_HANDLE_VALUE; }

    uint32_t size() const { return GetFileSize(handle_); }
    uint64_t changeStamp() const { return GetFileChangeStamp(handle_); }

    uint32_t read(uint32_t position, void* out, uint32_t size) const;   // bytes read: fewer only at the end
    void write(uint32_t position, const void* data, uint32_t size) const;
    void cut(uint32_t size) const;
    void flush() const;

    // What they are for: store.h.
    enum Lock : uint32_t { changing_blocks, reading_entry, writer_waits };
    void lock(Lock lock, bool alone) const { LockFileEx(handle_, alone ? LOCKFILE_EXCLUSIVE_LOCK : 0, lock); }
    bool tryToLockAlone(Lock lock) const {
        return LockFileEx(handle_, LOCKFILE_EXCLUSIVE_LOCK | LOCKFILE_FAIL_IMMEDIATELY, lock);
    }
    void unlock(Lock lock) const { UnlockFileEx(handle_, lock); }

private:
    HANDLE handle_ = INVALID_HANDLE_VALUE;
};

// Holds a lock for the length of a block; none without a file.
class LockedFile {
public:
    LockedFile(const DiskFile* file, DiskFile::Lock lock, bool alone) : file_(file), lock_(lock) {
        if (file_) file_->lock(lock_, alone);
    }
    ~LockedFile() {
        if (file_) file_->unlock(lock_);
    }
    LockedFile& operator=(LockedFile&&) = delete;

private:
    const DiskFile* file_;
    DiskFile::Lock lock_;
};

}   // namespace library
