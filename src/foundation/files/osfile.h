// Files as the run time uses them: the open call with its record, buffered files, text files, streams.

#pragma once

#include "foundation/memory/storage.h"
#include "platform/compound.h"
#include "platform/path.h"
#include "platform/types.h"

// The record that `osOpenFile` fills; other subsystems pass it along.
struct OS_OPEN {
    static constexpr uint16_t told_length = 268;   // what it had when a character was a byte: callers may know it

    uint16_t length;   // `told_length`
    uint16_t error;
    uint32_t reserved;
    char path[long_path_size];   // the full path found, of less than `path_size` characters
};

inline constexpr uint32_t os_read = 0, os_write = 1, os_read_write = 2;
inline constexpr uint32_t os_exclusive = 0x10, os_deny_write = 0x20, os_deny_read = 0x30, os_deny_none = 0x40;
inline constexpr uint32_t os_parse = 0x100, os_delete = 0x200, os_create = 0x1000, os_exist = 0x4000;

// A file handle (3 or more); 1 for parsing, deleting and "exists"; -1 on failure, with the error in the record.
KZ_API int32_t osOpenFile(const char* path, OS_OPEN* record, uint32_t flags);
KZ_API int32_t osFileExists(const char* path);
KZ_API int32_t osLibraryExists(const char* path);

struct OS_FILE {
    STG_CONTEXT* context;
    STG_POOL* pool;
    int32_t handle;   // 0 after closing, -1 when the open failed
    uint8_t* buffer;
    OS_OPEN open;
    uint32_t available;   // reading: unread bytes; writing: free bytes
    uint32_t position;    // reading: next byte; writing: pending bytes
    uint32_t bufferSize;
    int32_t reading;
};

// A buffer size of 0 means the usual one.
KZ_API int32_t osFileOpenNew(STG_CONTEXT* context, STG_POOL* pool, OS_FILE* file, const char* path,
                             uint32_t bufferSize);
// The same, but an old file stays until `osFileClose` has written all out: closed without that, or on a full disk, nothing has happened.
KZ_API int32_t osFileOpenAnew(STG_CONTEXT* context, STG_POOL* pool, OS_FILE* file, const char* path,
                              uint32_t bufferSize);
KZ_API int32_t osFileOpenRead(STG_CONTEXT* context, STG_POOL* pool, OS_FILE* file, const char* path,
                              uint32_t bufferSize);
KZ_API uint32_t osFileRead(OS_FILE* file, void* out, uint32_t length);
KZ_API uint32_t osFileWrite(OS_FILE* file, const void* data, uint32_t length);   // null data flushes
KZ_API uint32_t osFileSize(OS_FILE* file);   // 0 for a file that is written; 0xFFFFFFFF from 4 GB
KZ_API int32_t osFileClose(OS_FILE* file, int32_t flush);

// The same over a stream. The caller sets the record up, with nothing in its buffer.
struct OS_STREAM_FILE {
    uint8_t* buffer;
    ISequentialStream* stream;
    uint32_t available;
    uint32_t position;
    uint32_t bufferSize;
};

KZ_API uint32_t osStgFileRead(OS_STREAM_FILE* file, void* out, uint32_t length);
KZ_API uint32_t osStgFileWrite(OS_STREAM_FILE* file, const void* data, uint32_t length);

// How the lines of a text file end. Texts in memory have CR LF, and reading makes that of every line end.
inline constexpr int32_t os_text_default = 0, os_text_crlf = 1, os_text_cr = 2, os_text_lf = 3;
inline constexpr int32_t os_text_reading = 0, os_text_writing = 1;

// Reads up to `bytes` bytes into a heap block that holds at least as many, and lets it grow when the text does.
// Returns the length, -1 on failure, 0 for the types CR and LF, which only writing knows.
KZ_API int32_t osTextFileRead(STG_CONTEXT* context, STG_POOL* pool, int32_t handle, char** buffer, uint32_t bytes,
                              int32_t type);
// The handle, or -1 when not all was written.
KZ_API int32_t osTextFileWrite(STG_CONTEXT* context, int32_t handle, const char* data, uint32_t bytes,
                               uint32_t* written, int32_t type);
KZ_API uint32_t osConvTextLen(const char* text, uint32_t length, int32_t direction, int32_t type);
// 0 for a type that the direction does not know. What does not fit is cut off; no NUL is added.
KZ_API int32_t osConvText(const char* text, uint32_t length, char* out, uint32_t outSize, int32_t direction,
                          int32_t type);
