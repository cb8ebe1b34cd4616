// Texts in storage contexts. What edits in place writes only bytes that change, since callers hand in
// literals, and leaves characters whole.

#include "foundation/text/storage_text.h"

#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "velmorandine/automation.h"

namespace {

char* copyInto(void* block, const char* text, uint32_t size) {
    return block ? static_cast<char*>(std::memcpy(block, text, size)) : nullptr;
}

// When a buffer can't grow for want of memory, it and its text stay as they were.
bool growBuffer(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t* capacity, uint64_t newCapacity) {
    if (newCapacity > UINT32_MAX) return false;
    void* grown = kzstg_realc(context, *buffer, static_cast<uint32_t>(newCapacity), pool);
    if (!grown) return false;
    *buffer = static_cast<char*>(grown);
    *capacity = static_cast<uint32_t>(newCapacity);
    return true;
}

void replace(char& place, char character) {
    if (place != character) place = character;
}

int32_t compareSingle(uint8_t a, uint8_t b, int32_t (*compare)(const char* a, const char* b)) {
    const char textA[] = {static_cast<char>(a), 0}, textB[] = {static_cast<char>(b), 0};
    return compare(textA, textB);
}

// The handle of a shared block stands in front of the bytes that its users see.
HGLOBAL* handleOf(void* block) {
    return static_cast<HGLOBAL*>(block) - 1;
}

}   // namespace

// ---- copies

char* kzstg_strdup(STG_CONTEXT* context, const char* text, STG_POOL* pool) {
    if (!text) return nullptr;
    uint32_t size = std::strlen(text) + 1;
    return copyInto(kzstg_alc(context, size, pool), text, size);
}

char* kzstg_strdup_malloc(const char* text) {
    if (!text) return nullptr;
    uint32_t size = std::strlen(text) + 1;
    return copyInto(KzHeap_malloc(size), text, size);
}

char* kzstg_strtoansidup(STG_CONTEXT* context, const char* text, STG_POOL* pool) {
    return kzstg_strdup(context, text, pool);
}

char* kzstg_ansitostrdup(STG_CONTEXT* context, const char* text, STG_POOL* pool) {
    return kzstg_strdup(context, text, pool);
}

char16_t* kzstg_strtounicodedup(STG_CONTEXT* context, const char* text, STG_POOL* pool) {
    if (!text) return nullptr;
    const uint32_t room = platform::widenText(nullptr, text, 0) + 1;
    auto* wide = static_cast<char16_t*>(kzstg_alc(context, room * sizeof(char16_t), pool));
    if (wide) platform::widenText(wide, text, room);
    return wide;
}

char* kzstg_unicodetostrdup(STG_CONTEXT* context, const char16_t* text, STG_POOL* pool) {
    if (!text) return nullptr;
    const uint32_t room = platform::narrowText(nullptr, text, 0) + 1;
    auto* narrow = static_cast<char*>(kzstg_alc(context, room, pool));
    if (narrow) platform::narrowText(narrow, text, room);
    return narrow;
}

char* kzstg_strtoprintable(char* out, const char* text) {
    return std::strcpy(out, text);
}

char* kzstg_printabletostr(char* out, const char* text) {
    return std::strcpy(out, text);
}

char* kzstg_strtoprintabledup(STG_CONTEXT* context, const char* text, STG_POOL* pool) {
    return kzstg_strdup(context, text, pool);
}

char* kzstg_printabletostrdup(STG_CONTEXT* context, const char* text, STG_POOL* pool) {
    return kzstg_strdup(context, text, pool);
}

// ---- growing buffers

int32_t kzstg_str_build(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t* capacity, uint32_t* position,
                        const char* text) {
    uint32_t length = std::strlen(text);
    if (length >= *capacity - *position) {
        uint64_t more = std::max(*capacity / 4, 512u);
        if (!growBuffer(context, pool, buffer, capacity, *capacity + more + length)) return 0;
    }
    std::memcpy(*buffer + *position, text, length + 1);
    *position += length;
    return 1;
}

int32_t kzstg_str_build_huge(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t* capacity,
                             uint32_t* position, const char* text) {
    return kzstg_str_build(context, pool, buffer, capacity, position, text);
}

int32_t kzstg_str_build_char(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t* capacity,
                             uint32_t* position, char character) {
    if (*capacity - *position <= 1 && !growBuffer(context, pool, buffer, capacity, uint64_t{*capacity} + 501)) return 0;
    (*buffer)[(*position)++] = character;
    (*buffer)[*position] = 0;
    return 1;
}

uint32_t kzstg_fast_strlen(const char* blockText) {
    return strnlen(blockText, KzHeap_size(const_cast<char*>(blockText)));
}

// ---- edits in place

char* kzstg_str_remove_char(char* text, char character) {
    char* out = text;
    for (const char* at = text; *at; ++at)
        if (*at != character) replace(*out++, *at);
    if (*out) *out = 0;
    return text;
}

char* kzstg_str_trim_char(char* text, char character) {
    for (char* end = text + std::strlen(text); end > text && end[-1] == character;) *--end = 0;
    return text;
}

char* kzstg_str_wordcap(char* text) {
    for (char* at = text; *at; ++at)
        if (*at == '-' || *at == '_') *at = ' ';
    return platform::capitalise(text, " \t\n\r");
}

// ---- bytes

int16_t kzstg_huge_memcmp(const void* a, const void* b, uint32_t length) {
    auto [x, y] = std::mismatch(static_cast<const uint8_t*>(a), static_cast<const uint8_t*>(a) + length,
                                static_cast<const uint8_t*>(b));
    return x == static_cast<const uint8_t*>(a) + length ? 0 : static_cast<int16_t>(*x - *y);
}

void* kzstg_huge_memcpy(void* out, const void* data, uint32_t length) {
    return std::memmove(out, data, length);
}

void* kzstg_huge_memmove(void* out, const void* data, uint32_t length) {
    return std::memmove(out, data, length);
}

void* kzstg_huge_memset(void* out, int32_t byte, uint32_t length) {
    return std::memset(out, byte, length);
}

char* kzstg_huge_strchr(const char* text, int32_t character) {
    return static_cast<char>(character) ? const_cast<char*>(std::strchr(text, character)) : nullptr;
}

// The text may lie further on in the bytes that it is copied over: so callers cut off a beginning.
char* kzstg_huge_strcpy(char* out, const char* text) {
    return static_cast<char*>(std::memmove(out, text, std::strlen(text) + 1));
}

uint32_t kzstg_huge_strlen(const char* text) {
    return std::strlen(text);
}

char* kzstg_huge_strncpy(char* out, const char* text, uint32_t length) {
    uint32_t copied = strnlen(text, length);
    std::memmove(out, text, copied);
    std::memset(out + copied, 0, std::max(length - copied, 1u));
    return out;
}

char* kzstg_huge_strstr(const char* text, const char* pattern) {
    return const_cast<char*>(std::strstr(text, pattern));
}

int32_t kzstg_remove_imp(const char* path) {
    return DeleteFileA(path) ? 0 : -1;
}

// ---- single characters

uint8_t kzstg_ansitolower(uint8_t character) {
    return static_cast<uint8_t>(character < 0x80 ? platform::lowerCode(character) : character);
}

uint8_t kzstg_ansitoupper(uint8_t character) {
    return static_cast<uint8_t>(character < 0x80 ? platform::upperCode(character) : character);
}

int32_t kzstg_lchrcmp(uint8_t a, uint8_t b) {
    return compareSingle(a, b, lstrcmpA);
}

int32_t kzstg_lchrcmpi(uint8_t a, uint8_t b) {
    return compareSingle(a, b, lstrcmpiA);
}

// ---- automation strings

BSTR kzstg_ansitobstr(const char* text) {
    return SysAllocStringUtf8(text);
}

BSTR kzstg_strtobstr(const char* text) {
    return kzstg_ansitobstr(text);
}

BSTR kzstg_unicodetobstr(const char16_t* text) {
    return SysAllocString(text);
}

// ---- memory shared with other programs

void* kzstg_dde_alloc(uint32_t size) {
    if (size > 0xFFFF) return nullptr;
    HGLOBAL handle = GlobalAlloc(GMEM_MOVEABLE, size + sizeof(HGLOBAL));
    auto* block = static_cast<HGLOBAL*>(GlobalLock(handle));
    if (!block) {
        GlobalFree(handle);
        return nullptr;
    }
    *block = handle;
    return block + 1;
}

void kzstg_dde_free(void* block) {
    if (!block) return;
    HGLOBAL handle = *handleOf(block);
    GlobalUnlock(handle);
    GlobalFree(handle);
}

HGLOBAL kzstg_dde_get_handle(void* block) {
    return *handleOf(block);
}

void* kzstg_dde_lock(HGLOBAL handle) {
    auto* block = static_cast<HGLOBAL*>(GlobalLock(handle));
    return block ? block + 1 : nullptr;
}

void kzstg_dde_unlock(HGLOBAL handle) {
    GlobalUnlock(handle);
}
