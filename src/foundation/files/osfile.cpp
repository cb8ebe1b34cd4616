// Opening files, and reading and writing them through a buffer.
//
// Files and streams are buffered by the same two functions. The buffer's place belongs to the record that the
// caller holds: reading, `position` is the next byte and `available` what is left; writing, `position` bytes wait
// to be written.

#include "foundation/files/osfile.h"

#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "platform/text.h"

namespace {

constexpr uint32_t usual_buffer_size = 16284;
constexpr uint32_t access_bits = 0x0F, share_bits = 0x70;
constexpr uint32_t as_successor = 0x10000;   // with `os_create`: platform/file.h

uint32_t accessOf(uint32_t flags) {
    switch (flags & access_bits) {
    case os_write: return GENERIC_WRITE;
    case os_read_write: return GENERIC_READ | GENERIC_WRITE;
    default: return GENERIC_READ;
    }
}

uint32_t shareOf(uint32_t flags) {
    switch (flags & share_bits) {
    case 0:
    case os_deny_none: return FILE_SHARE_READ | FILE_SHARE_WRITE;
    case os_deny_write: return FILE_SHARE_READ;
    case os_deny_read: return FILE_SHARE_WRITE;
    default: return 0;
    }
}

// Files are searched for only to be read: what is written must not land in another folder's file of the same name.
bool isSearchedFor(uint32_t flags) {
    return !(flags & (os_parse | os_delete | os_create)) && (flags & os_exist || accessOf(flags) == GENERIC_READ);
}

// Stores the full path in the record. Returns the error, or ERROR_SUCCESS.
uint32_t resolve(const char* path, OS_OPEN& record, uint32_t flags) {
    constexpr uint32_t size = sizeof record.path;
    char full[size];   // the path may be the record's own
    uint32_t length = isSearchedFor(flags) ? SearchPathA(nullptr, path, nullptr, size, full, nullptr)
                                           : GetFullPathNameA(path, size, full, nullptr);
    record = {OS_OPEN::told_length, 0, 0, {}};
    if (length == 0) return GetLastError();
    if (length >= size || platform::widenText(nullptr, full, 0) >= path_size) return ERROR_BUFFER_OVERFLOW;
    std::memcpy(record.path, full, length);
    return ERROR_SUCCESS;
}

int32_t notOpened(OS_OPEN& record, uint32_t error) {
    record.error = static_cast<uint16_t>(error);
    return INVALID_HANDLE_VALUE;
}

// ---- buffers -----------------------------------------------------------------------------------------

// `refill(buffer, size)` returns how many bytes it has read, 0 at the end.
template <class Record, class Refill>
uint32_t readThrough(Record& file, void* out, uint32_t length, Refill refill) {
    uint32_t done = 0;
    while (done < length) {
        if (file.available == 0) {
            file.position = 0;
            file.available = refill(file.buffer, file.bufferSize);
            if (file.available == 0) break;
        }
        uint32_t part = std::min(length - done, file.available);
        std::memcpy(static_cast<uint8_t*>(out) + done, file.buffer + file.position, part);
        file.position += part;
        file.available -= part;
        done += part;
    }
    return done;
}

// `store(data, size)` returns how many bytes it has written. What it could not write stays in the buffer.
template <class Record, class Store>
bool flush(Record& file, Store store) {
    uint32_t written = file.position ? store(file.buffer, file.position) : 0;
    file.position -= written;
    file.available = file.bufferSize - file.position;
    std::memmove(file.buffer, file.buffer + written, file.position);
    return file.position == 0;
}

template <class Record, class Store>
uint32_t writeThrough(Record& file, const void* data, uint32_t length, Store store) {
    if (!data) return flush(file, store);
    for (uint32_t done = 0; done < length;) {
        uint32_t part = std::min(length - done, file.bufferSize - file.position);
        if (part == 0) return 0;   // the buffer is full of what could not be written
        std::memcpy(file.buffer + file.position, static_cast<const uint8_t*>(data) + done, part);
        file.position += part;
        file.available = file.bufferSize - file.position;
        done += part;
        if (file.available == 0 && !flush(file, store)) return 0;
    }
    return length;
}

auto writerTo(HANDLE handle) {
    return [handle](const void* data, uint32_t size) {
        uint32_t written = 0;
        WriteFile(handle, data, size, &written);
        return written;
    };
}

// The buffer comes first: a file is not emptied for want of memory.
int32_t openBuffered(STG_CONTEXT* context, STG_POOL* pool, OS_FILE* file, const char* path, uint32_t bufferSize,
                     uint32_t flags) {
    *file = {context, pool, INVALID_HANDLE_VALUE, nullptr, {}, 0, 0, bufferSize ? bufferSize : usual_buffer_size, 0};
    file->reading = !(flags & os_create);
    file->buffer = static_cast<uint8_t*>(kzstg_alc(context, file->bufferSize, pool));
    if (!file->buffer) return 0;
    file->handle = osOpenFile(path, &file->open, flags);
    if (file->handle != INVALID_HANDLE_VALUE) return 1;
    kzstg_fee(context, file->buffer);
    file->buffer = nullptr;
    return 0;
}

}   // namespace

// ---- opening -----------------------------------------------------------------------------------------

int32_t osOpenFile(const char* path, OS_OPEN* record, uint32_t flags) {
    if (!record) return INVALID_HANDLE_VALUE;
    if (uint32_t error = resolve(path ? path : "", *record, flags)) return notOpened(*record, error);
    if (flags & os_parse) return 1;
    if (flags & os_delete) return DeleteFileA(record->path) ? 1 : notOpened(*record, GetLastError());
    if (flags & os_exist) return 1;

    bool creates = flags & os_create;
    HANDLE file = CreateFileA(record->path, accessOf(flags) | (creates ? GENERIC_WRITE : 0), shareOf(flags),
                              !creates               ? OPEN_EXISTING
                              : flags & as_successor ? CREATE_SUCCESSOR
                                                     : CREATE_ALWAYS);
    return file == INVALID_HANDLE_VALUE ? notOpened(*record, GetLastError()) : file;
}

int32_t osFileExists(const char* path) {
    OS_OPEN record;
    return osOpenFile(path, &record, os_exist) != INVALID_HANDLE_VALUE;
}

int32_t osLibraryExists(const char* path) {
    return osFileExists(path);
}

// ---- buffered files ----------------------------------------------------------------------------------

int32_t osFileOpenNew(STG_CONTEXT* context, STG_POOL* pool, OS_FILE* file, const char* path, uint32_t bufferSize) {
    return openBuffered(context, pool, file, path, bufferSize, os_create | os_write);
}

int32_t osFileOpenAnew(STG_CONTEXT* context, STG_POOL* pool, OS_FILE* file, const char* path, uint32_t bufferSize) {
    return openBuffered(context, pool, file, path, bufferSize, os_create | os_read_write | as_successor);
}

int32_t osFileOpenRead(STG_CONTEXT* context, STG_POOL* pool, OS_FILE* file, const char* path, uint32_t bufferSize) {
    return openBuffered(context, pool, file, path, bufferSize, os_read);
}

uint32_t osFileRead(OS_FILE* file, void* out, uint32_t length) {
    if (!file->reading || !file->buffer) return 0;
    return readThrough(*file, out, length, [file](void* buffer, uint32_t size) {
        uint32_t count = 0;
        return ReadFile(file->handle, buffer, size, &count) ? count : 0;
    });
}

uint32_t osFileWrite(OS_FILE* file, const void* data, uint32_t length) {
    if (file->reading || !file->buffer) return 0;
    return writeThrough(*file, data, length, writerTo(file->handle));
}

uint32_t osFileSize(OS_FILE* file) {
    return file->reading ? GetFileSize(file->handle) : 0;
}

int32_t osFileClose(OS_FILE* file, int32_t flush) {
    bool lost = flush && !file->reading && !(osFileWrite(file, nullptr, 0) && FinishFile(file->handle));
    if (file->handle > 0) CloseHandle(file->handle);
    kzstg_fee(file->context, file->buffer);
    file->handle = 0;
    file->buffer = nullptr;
    return lost ? 0 : flush;
}

// ---- buffered streams --------------------------------------------------------------------------------

uint32_t osStgFileRead(OS_STREAM_FILE* file, void* out, uint32_t length) {
    return readThrough(*file, out, length, [file](void* buffer, uint32_t size) {
        uint32_t count = 0;
        return file->stream->Read(buffer, size, &count) < 0 ? 0 : std::min(count, size);
    });
}

uint32_t osStgFileWrite(OS_STREAM_FILE* file, const void* data, uint32_t length) {
    return writeThrough(*file, data, length, [file](const void* bytes, uint32_t size) {
        uint32_t count = 0;
        return file->stream->Write(bytes, size, &count) < 0 ? 0 : std::min(count, size);
    });
}
