// Open files: a handle stands for a descriptor of the host and what its holder may do with it.

#include "platform/file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <ctime>
#include <memory>
#include <optional>

#include "platform/files/file_status.h"
#include "platform/files/gathered_writes.h"
#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/files/sharing.h"
#include "platform/files/successor.h"
#include "platform/handle_table.h"
#include "platform/path.h"
#include "platform/testing.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

constexpr uint32_t no_position = 0xFFFFFFFF;
constexpr off_t first_lock = 0x6000'0000'0000'0000;   // numbered locks lie far beyond any data
constexpr int64_t clock_step = 20'000'000;   // nanoseconds; the host stamps changes with a clock that moves in steps

class File : public Object {
public:
    File(ClaimedFile descriptor, uint32_t access, bool gathers, std::unique_ptr<Successor> successor = nullptr)
        : descriptor_(std::move(descriptor)), successor_(std::move(successor)), access_(access) {
        if (gathers) gathered_.emplace(*descriptor_);
    }

    int descriptor() const { return successor_ ? **successor_ : *descriptor_; }
    bool allows(uint32_t access) const { return (access_ & access) != 0; }
    bool gather(const void* data, uint32_t size) { return gathered_ && gathered_->take(data, size); }
    bool finishWrites() { return !gathered_ || gathered_->finish(); }
    bool finish() { return !successor_ || successor_->replace(); }

    // Whoever adds to a file goes on with that from its end, and overwrites what stands elsewhere. The end that was sought may be further
    // by now, since others add to the file, too.
    void seek(off_t position, bool toEnd) const {
        struct stat status;
        if (!allows(FILE_APPEND_DATA) || fstat(descriptor(), &status) != 0) return;
        const int others = fcntl(descriptor(), F_GETFL) & ~O_APPEND;
        fcntl(descriptor(), F_SETFL, toEnd || position == status.st_size ? others | O_APPEND : others);
    }

private:
    ClaimedFile descriptor_;   // of the old file while a successor is written; empty when there was none
    std::unique_ptr<Successor> successor_;
    uint32_t access_;
    std::optional<GatheredWrites> gathered_;
};

// The old file is held as one that is written. A device, and a file in a folder that takes no other, are written themselves.
HANDLE openSuccessor(const std::string& path, uint32_t access, uint32_t share, uint32_t flags) {
    ClaimedFile old = openClaimed(path, access, share, OPEN_EXISTING, flags);
    if (!old && GetLastError() != ERROR_FILE_NOT_FOUND) return 0;
    struct stat status;
    const bool isFile = !old || (fstat(*old, &status) == 0 && S_ISREG(status.st_mode));
    auto successor = isFile ? std::make_unique<Successor>(path) : nullptr;
    if (successor && !*successor) {
        if (!old || !Successor::isFolderClosed() || ftruncate(*old, 0) != 0) return hostCallFailed(path);
        successor.reset();
    }
    return handle_table::insert(new File(std::move(old), access, false, std::move(successor)));
}

uint32_t noPosition() {
    hostCallFailed();
    return no_position;
}

// With all that was written to it.
Held<File> fileOf(HANDLE handle) {
    Held<File> file = handle_table::findAs<File>(handle);
    if (file) file->finishWrites();
    return file;
}

Held<File> fileFor(HANDLE handle, uint32_t access) {
    Held<File> file = fileOf(handle);
    if (!file || file->allows(access)) return file;
    SetLastError(ERROR_ACCESS_DENIED);
    return {};
}

// 1 and 2 are the standard output streams; a closed handle reads as 0 and must not reach the first stream.
bool isOutputStream(HANDLE handle) {
    return handle == STDOUT_FILENO || handle == STDERR_FILENO;
}

template <class Write>
int32_t writeAll(const void* data, uint32_t size, uint32_t& written, Write write) {
    while (written < size) {
        ssize_t count = uninterrupted([&] { return write(static_cast<const char*>(data) + written, size - written); });
        if (count < 0) return hostCallFailed();
        written += static_cast<uint32_t>(count);
    }
    return 1;
}

int32_t writeToDescriptor(int descriptor, const void* data, uint32_t size, uint32_t& written) {
    return writeAll(data, size, written,
                    [=](const char* rest, uint32_t left) { return write(descriptor, rest, left); });
}

int32_t bytesRead(ssize_t got, uint32_t& count) {
    if (got < 0) return hostCallFailed();
    count = static_cast<uint32_t>(got);
    return 1;
}

struct flock numberedLock(short type, uint32_t number) {
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = first_lock + number;
    lock.l_len = 1;
    return lock;
}

// Where a test wants to see what happens to files; null otherwise.
constinit std::vector<testing_platform::DiskCall>* diskCalls;

void noteDiskCall(testing_platform::DiskCall::Kind kind, uint64_t position, std::string_view bytes = {}) {
    if (diskCalls) [[unlikely]]
        withinMemory(false, [&] {
            diskCalls->push_back({kind, position, std::string(bytes)});
            return true;
        });
}

}   // namespace

HANDLE CreateFileA(const char* path, uint32_t access, uint32_t share, uint32_t disposition, uint32_t flags) {
    return withinMemory(INVALID_HANDLE_VALUE, [&] {
        HANDLE handle = 0;
        if (disposition == CREATE_SUCCESSOR)
            handle = openSuccessor(hostPath(path), access, share, flags);
        else if (ClaimedFile file = openClaimed(hostPath(path), access, share, disposition, flags))
            handle = handle_table::insert(new File(std::move(file), access, flags & FILE_FLAG_GATHER_WRITES));
        return handle ? handle : INVALID_HANDLE_VALUE;
    });
}

int32_t FinishFile(HANDLE handle) {
    if (isOutputStream(handle)) return 1;
    Held<File> file = handle_table::findAs<File>(handle);
    return file && withinMemory(false, [&] { return file->finish(); });
}

int32_t ReadFile(HANDLE handle, void* buffer, uint32_t size, uint32_t* count) {
    *count = 0;
    Held<File> file = fileFor(handle, GENERIC_READ);
    if (!file) return 0;
    return bytesRead(uninterrupted([&] { return read(file->descriptor(), buffer, size); }), *count);
}

int32_t ReadFileAt(HANDLE handle, uint32_t position, void* buffer, uint32_t size, uint32_t* count) {
    *count = 0;
    Held<File> file = fileFor(handle, GENERIC_READ);
    if (!file) return 0;
    return bytesRead(uninterrupted([&] { return pread(file->descriptor(), buffer, size, position); }), *count);
}

int32_t WriteFile(HANDLE handle, const void* data, uint32_t size, uint32_t* written) {
    *written = 0;
    if (isOutputStream(handle)) return writeToDescriptor(handle, data, size, *written);
    Held<File> file = handle_table::findAs<File>(handle);
    if (file && file->allows(GENERIC_WRITE) && withinMemory(false, [&] { return file->gather(data, size); })) {
        *written = size;
        return 1;
    }
    file = fileFor(handle, GENERIC_WRITE);
    return file && file->finishWrites() ? writeToDescriptor(file->descriptor(), data, size, *written) : 0;
}

std::string platform::pathOfOpenFile(HANDLE handle) {
    Held<File> file = handle_table::findAs<File>(handle);
    return file ? "/proc/self/fd/" + std::to_string(file->descriptor()) : "";
}

int32_t FinishWrites(HANDLE handle) {
    Held<File> file = handle_table::findAs<File>(handle);
    return file && file->finishWrites();
}

int32_t WriteFileAt(HANDLE handle, uint32_t position, const void* data, uint32_t size, uint32_t* written) {
    *written = 0;
    Held<File> file = fileFor(handle, GENERIC_WRITE);
    if (!file) return 0;
    const int32_t done = writeAll(data, size, *written, [&](const char* rest, uint32_t left) {
        return pwrite(file->descriptor(), rest, left, off_t{position} + *written);
    });
    noteDiskCall(testing_platform::DiskCall::write, position, {static_cast<const char*>(data), *written});
    return done;
}

uint32_t SetFilePointer(HANDLE handle, int32_t distance, uint32_t from) {
    constexpr int origins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    Held<File> file = fileOf(handle);
    if (!file) return no_position;
    off_t before = lseek(file->descriptor(), 0, SEEK_CUR);
    off_t position = lseek(file->descriptor(), distance, from <= FILE_END ? origins[from] : -1);
    if (position < 0) return noPosition();
    if (distance || from != FILE_CURRENT)   // else somebody only asks for it
        file->seek(position, from == FILE_END && !distance);
    if (position < no_position) return static_cast<uint32_t>(position);
    lseek(file->descriptor(), before, SEEK_SET);   // a position that the result cannot name
    SetLastError(ERROR_INVALID_PARAMETER);
    return no_position;
}

int32_t SetEndOfFile(HANDLE handle) {
    Held<File> file = fileFor(handle, GENERIC_WRITE);
    if (!file) return 0;
    const off_t size = lseek(file->descriptor(), 0, SEEK_CUR);
    if (ftruncate(file->descriptor(), size) != 0) return hostCallFailed();
    noteDiskCall(testing_platform::DiskCall::cut, static_cast<uint64_t>(size));
    return 1;
}

uint32_t GetFileSize(HANDLE handle) {
    Held<File> file = fileOf(handle);
    if (!file) return no_position;
    struct stat status;
    if (fstat(file->descriptor(), &status) != 0) return noPosition();
    return status.st_size < no_position ? static_cast<uint32_t>(status.st_size) : no_position;
}

int32_t FlushFileBuffers(HANDLE handle) {
    Held<File> file = fileFor(handle, GENERIC_WRITE);
    if (!file) return 0;
    if (fdatasync(file->descriptor()) != 0 && errno != EINVAL) return hostCallFailed();   // a device has no buffers
    noteDiskCall(testing_platform::DiskCall::flush, 0);
    return 1;
}

bool platform::writeFile(const char* path, std::string_view bytes) {
    if (bytes.size() > UINT32_MAX) return refuse(ERROR_NOT_ENOUGH_MEMORY);
    const HANDLE file = CreateFileA(path, GENERIC_WRITE, 0, CREATE_SUCCESSOR);
    if (file == INVALID_HANDLE_VALUE) return false;
    uint32_t written = 0;
    const bool isDone =
        WriteFile(file, bytes.data(), static_cast<uint32_t>(bytes.size()), &written) && FinishFile(file);
    CloseHandle(file);
    return isDone;
}

int32_t LockFileEx(HANDLE handle, uint32_t flags, uint32_t number) {
    Held<File> file = fileOf(handle);
    if (!file) return 0;
    struct flock lock = numberedLock(flags & LOCKFILE_EXCLUSIVE_LOCK ? F_WRLCK : F_RDLCK, number);
    const int command = flags & LOCKFILE_FAIL_IMMEDIATELY ? F_OFD_SETLK : F_OFD_SETLKW;
    if (uninterrupted([&] { return fcntl(file->descriptor(), command, &lock); }) == 0) return 1;
    if (errno != EAGAIN && errno != EACCES) return 1;   // a file system without locks keeps no one out
    return refuse(ERROR_LOCK_VIOLATION);
}

int32_t UnlockFileEx(HANDLE handle, uint32_t number) {
    Held<File> file = fileOf(handle);
    if (!file) return 0;
    struct flock lock = numberedLock(F_UNLCK, number);
    fcntl(file->descriptor(), F_OFD_SETLK, &lock);
    return 1;
}

uint64_t GetFileChangeStamp(HANDLE handle) {
    Held<File> file = fileOf(handle);
    struct stat status;
    if (!file || fstat(file->descriptor(), &status) != 0) return 0;
    timespec now;
    clock_gettime(CLOCK_REALTIME_COARSE, &now);
    const int64_t changed = nanoseconds(status.st_ctim);
    return changed + clock_step < nanoseconds(now) ? static_cast<uint64_t>(changed) : 0;
}

std::vector<testing_platform::DiskCall> testing_platform::diskCallsOf(const std::function<void()>& run) {
    std::vector<DiskCall> calls;
    diskCalls = &calls;
    run();
    diskCalls = nullptr;
    return calls;
}
