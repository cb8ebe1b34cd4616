#include "objmgr/library/disk.h"

#include "objmgr/library/lmi.h"
#include "toolkit/user.h"

using namespace library;

namespace {

bool personWantsRetry(const char* question) {
    MessageBeep(MB_ICONHAND);
    return MessageBoxA(0, question, "Library Manager", MB_RETRYCANCEL | MB_ICONHAND) == IDRETRY;
}

// `attempt()` answers 0 when it has failed.
template <class Attempt>
void untilDone(Attempt attempt) {
    while (!attempt()) {
        const bool full = GetLastError() == ERROR_DISK_FULL;
        if (!personWantsRetry(full ? "Out of space on disk, retry?" : "Fatal disk error, retry?"))
            throw LibraryError{full ? lmi_disk_full : lmi_file_error};
    }
}

}   // namespace

uint32_t DiskFile::open(const std::string& path, bool writes) {
    close();
    handle_ = CreateFileA(path.c_str(), writes ? GENERIC_READ | GENERIC_WRITE : GENERIC_READ,
                          writes ? FILE_SHARE_READ : FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    return isOpen() ? ERROR_SUCCESS : GetLastError();
}

void DiskFile::close() {
    if (isOpen()) CloseHandle(handle_);
    handle_ = INVALID_HANDLE_VALUE;
}

uint32_t DiskFile::read(uint32_t position, void* out, uint32_t size) const {
    uint32_t count = 0;
    untilDone([&] { return ReadFileAt(handle_, position, out, size, &count); });
    return count;
}

void DiskFile::write(uint32_t position, const void* data, uint32_t size) const {
    uint32_t count = 0;
    untilDone([&] { return WriteFileAt(handle_, position, data, size, &count); });
}

void DiskFile::cut(uint32_t size) const {
    untilDone([&] {
        return SetFilePointer(handle_, static_cast<int32_t>(size), FILE_BEGIN) == size && SetEndOfFile(handle_);
    });
}

void DiskFile::flush() const {
    untilDone([&] { return FlushFileBuffers(handle_); });
}
