// Open files: a handle stands for a descriptor of the host and what its holder may do with it.

#include "platform/file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

#include "platform/file_status.h"
#include "platform/handle_table.h"
#include "platform/host_error.h"
#include "platform/host_file.h"
#include "platform/path.h"
#include "platform/sharing.h"

namespace {

constexpr uint32_t no_position = 0xFFFFFFFF;

class File : public Object {
public:
    File(Descriptor descriptor, uint32_t access) : descriptor_(std::move(descriptor)), access_(access) {}

    int descriptor() const { return *descriptor_; }
    bool allows(uint32_t access) const { return (access_ & access) != 0; }

private:
    Descriptor descriptor_;
    uint32_t access_;
};

uint32_t noPosition() {
    hostCallFailed();
    return no_position;
}

Held<File> fileFor(HANDLE handle, uint32_t access) {
    Held<File> file = handle_table::findAs<File>(handle);
    if (!file || file->allows(access)) return file;
    SetLastError(ERROR_ACCESS_DENIED);
    return {};
}

// 1 and 2 are the standard output streams; a closed handle reads as 0 and must not reach the first stream.
bool isOutputStream(HANDLE handle) {
    return handle == STDOUT_FILENO || handle == STDERR_FILENO;
}

int32_t writeAll(int descriptor, const char* data, uint32_t size, uint32_t& written) {
    while (written < size) {
        ssize_t count = write(descriptor, data + written, size - written);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return hostCallFailed();
        written += static_cast<uint32_t>(count);
    }
    return 1;
}

}   // namespace

HANDLE CreateFileA(const char* path, uint32_t access, uint32_t share, uint32_t disposition, uint32_t flags) {
    Descriptor file = openClaimed(hostPath(path), access, share, disposition, flags);
    return file ? handle_table::insert(new File(std::move(file), access)) : INVALID_HANDLE_VALUE;
}

int32_t ReadFile(HANDLE handle, void* buffer, uint32_t size, uint32_t* count) {
    *count = 0;
    Held<File> file = fileFor(handle, GENERIC_READ);
    if (!file) return 0;
    ssize_t got;
    do got = read(file->descriptor(), buffer, size);
    while (got < 0 && errno == EINTR);
    if (got < 0) return hostCallFailed();
    *count = static_cast<uint32_t>(got);
    return 1;
}

int32_t WriteFile(HANDLE handle, const void* data, uint32_t size, uint32_t* written) {
    *written = 0;
    if (isOutputStream(handle)) return writeAll(handle, static_cast<const char*>(data), size, *written);
    Held<File> file = fileFor(handle, GENERIC_WRITE);
    return file ? writeAll(file->descriptor(), static_cast<const char*>(data), size, *written) : 0;
}

uint32_t SetFilePointer(HANDLE handle, int32_t distance, uint32_t from) {
    constexpr int origins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    Held<File> file = handle_table::findAs<File>(handle);
    if (!file) return no_position;
    off_t before = lseek(file->descriptor(), 0, SEEK_CUR);
    off_t position = lseek(file->descriptor(), distance, from <= FILE_END ? origins[from] : -1);
    if (position < 0) return noPosition();
    if (position < no_position) return static_cast<uint32_t>(position);
    lseek(file->descriptor(), before, SEEK_SET);   // a position that the result cannot name
    SetLastError(ERROR_INVALID_PARAMETER);
    return no_position;
}

int32_t SetEndOfFile(HANDLE handle) {
    Held<File> file = fileFor(handle, GENERIC_WRITE);
    if (!file) return 0;
    return ftruncate(file->descriptor(), lseek(file->descriptor(), 0, SEEK_CUR)) == 0 ? 1 : hostCallFailed();
}

uint32_t GetFileSize(HANDLE handle) {
    Held<File> file = handle_table::findAs<File>(handle);
    if (!file) return no_position;
    struct stat status;
    if (fstat(file->descriptor(), &status) != 0) return noPosition();
    return status.st_size < no_position ? static_cast<uint32_t>(status.st_size) : no_position;
}

int32_t FlushFileBuffers(HANDLE handle) {
    Held<File> file = fileFor(handle, GENERIC_WRITE);
    if (!file) return 0;
    return fsync(file->descriptor()) == 0 || errno == EINVAL ? 1 : hostCallFailed();   // a device has no buffers
}
