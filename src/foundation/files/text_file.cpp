// Text files and the ends of their lines.
//
// A text in memory ends its lines with CR LF. Reading completes every lone CR or LF to that; writing leaves out
// what the file's type does not want.

#include <algorithm>
#include <cstring>

#include "foundation/files/osfile.h"
#include "foundation/objects/owned_memory.h"
#include "platform/file.h"

namespace {

bool isKnown(int32_t direction, int32_t type) {
    return type >= os_text_default && type <= (direction == os_text_writing ? os_text_lf : os_text_crlf);
}

// Calls `emit` with every byte of the converted text.
template <class Emit>
void convert(const char* text, uint32_t length, int32_t direction, int32_t type, Emit emit) {
    if (direction == os_text_writing) {
        for (uint32_t i = 0; i < length; ++i)
            if (!(type == os_text_cr && text[i] == '\n') && !(type == os_text_lf && text[i] == '\r')) emit(text[i]);
        return;
    }
    for (uint32_t i = 0; i < length; ++i) {
        if (text[i] == '\n' && (i == 0 || text[i - 1] != '\r')) emit('\r');
        emit(text[i]);
        if (text[i] == '\r' && (i + 1 == length || text[i + 1] != '\n')) emit('\n');
    }
}

// Whether the file goes on with a LF, which is then read: the text that was read before it ended in the middle of a
// line end. A byte read from a pipe could not be put back, so nothing is read there.
bool takeLineFeed(HANDLE file) {
    char next;
    uint32_t count;
    if (SetFilePointer(file, 0, FILE_CURRENT) == 0xFFFFFFFF) return false;
    if (!ReadFile(file, &next, 1, &count) || count == 0) return false;
    if (next == '\n') return true;
    SetFilePointer(file, -1, FILE_CURRENT);
    return false;
}

// Puts the converted text in the place of the one that was read.
int32_t completeLineEnds(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t bytes, uint32_t count) {
    uint32_t length = osConvTextLen(*buffer, count, os_text_reading, os_text_crlf);
    if (length == count) return static_cast<int32_t>(count);
    if (length >= INT32_MAX) return -1;
    objects::HeapArray<char> converted(length);
    if (!converted) return -1;
    osConvText(*buffer, count, converted.data(), length, os_text_reading, os_text_crlf);
    if (length > bytes) {
        void* grown = kzstg_realc(context, *buffer, length + 1, pool);   // with room for a NUL of the caller's
        if (!grown) return -1;
        *buffer = static_cast<char*>(grown);
    }
    std::memcpy(*buffer, converted.data(), length);
    return static_cast<int32_t>(length);
}

}   // namespace

uint32_t osConvTextLen(const char* text, uint32_t length, int32_t direction, int32_t type) {
    if (!isKnown(direction, type)) return 0;
    uint64_t converted = 0;
    convert(text, length, direction, type, [&](char) { ++converted; });
    return static_cast<uint32_t>(std::min<uint64_t>(converted, UINT32_MAX));
}

int32_t osConvText(const char* text, uint32_t length, char* out, uint32_t outSize, int32_t direction, int32_t type) {
    if (!isKnown(direction, type)) return 0;
    uint32_t at = 0;
    convert(text, length, direction, type, [&](char byte) {
        if (at < outSize) out[at++] = byte;
    });
    return 1;
}

int32_t osTextFileRead(STG_CONTEXT* context, STG_POOL* pool, int32_t handle, char** buffer, uint32_t bytes,
                       int32_t type) {
    if (!isKnown(os_text_reading, type)) return 0;
    uint32_t count;
    if (!ReadFile(handle, *buffer, bytes, &count)) return -1;
    if (count > 0 && (*buffer)[count - 1] == '\r') takeLineFeed(handle);
    return completeLineEnds(context, pool, buffer, bytes, count);
}

int32_t osTextFileWrite(STG_CONTEXT*, int32_t handle, const char* data, uint32_t bytes, uint32_t* written,
                        int32_t type) {
    *written = 0;
    if (!isKnown(os_text_writing, type)) return -1;
    uint32_t length = osConvTextLen(data, bytes, os_text_writing, type);
    if (length == bytes) return WriteFile(handle, data, bytes, written) ? handle : -1;
    objects::HeapArray<char> converted(length);
    if (!converted) return -1;
    osConvText(data, bytes, converted.data(), length, os_text_writing, type);
    return WriteFile(handle, converted.data(), length, written) ? handle : -1;
}
