// The memory that passes between the library and its callers: blocks of the run time's heap.

#include <cstring>

#include "appserver/client_library/client_library.h"
#include "foundation/memory/skzheap.h"

void* CorvMemory__alloc(const CorvTypeDescriptor*, uint32_t size, int32_t) {
    return KzHeap_malloc(size ? size : 1);
}

void CorvMemory__free(void* block, int32_t) {
    KzHeap_free(block);
}

uint32_t CorvMemory_size(const void* block) {
    return block ? KzHeap_size(const_cast<void*>(block)) : 0;
}

char* CorvString_alloc(uint32_t length) {
    if (length == UINT32_MAX) return nullptr;
    auto* made = static_cast<char*>(KzHeap_malloc(length + 1));
    if (made) made[0] = made[length] = 0;
    return made;
}

char* CorvString_dup(const char* text) {
    if (!text) return nullptr;
    const size_t length = std::strlen(text);
    char* made = length < UINT32_MAX ? CorvString_alloc(static_cast<uint32_t>(length)) : nullptr;
    if (made) std::memcpy(made, text, length);
    return made;
}

void CorvMemory_setParent(void* block, void* parent) {
    KzHeap_adopt(block, parent);
}

// The heap has reports and checks of its own.
void CorvMemory_log() {}
void CorvMemory_checkOn() {}
void CorvMemory_checkOff() {}
void CorvMemory_traceOn() {}
void CorvMemory_traceOff() {}
void CorvMemory_dump() {}

// ---- packed decimals: four bits a character, and 12 before the first one of an odd number

namespace {
constexpr char packed_characters[] = "0123456789.  -";
constexpr uint8_t packed_filler = 12;
}   // namespace

char* CorvBCD_BinaryToString(const uint8_t* bytes, uint32_t count) {
    if (count >= UINT32_MAX / 2) return nullptr;
    char* const made = CorvString_alloc(2 * count);
    if (!made) return nullptr;
    char* next = made;
    for (uint32_t i = 0; i < 2 * count; ++i) {
        const uint32_t digit = i % 2 ? bytes[i / 2] & 15 : bytes[i / 2] >> 4;
        if (i == 0 && digit == packed_filler) continue;
        if (digit > 13 || packed_characters[digit] == ' ') {
            KzHeap_free(made);
            return nullptr;
        }
        *next++ = packed_characters[digit];
    }
    *next = 0;
    return made;
}

uint8_t* CorvBCD_StringToBinary(const char* text, uint32_t* count) {
    const auto length = static_cast<uint32_t>(std::strlen(text));
    auto* const made = static_cast<uint8_t*>(KzHeap_calloc(length / 2 + 1, 1));
    if (!made) return nullptr;
    *count = (length + 1) / 2;
    const uint32_t skipped = length % 2;
    if (skipped) made[0] = packed_filler << 4;
    for (uint32_t i = 0; i < length; ++i) {
        const char* found = text[i] == ' ' ? nullptr : std::strchr(packed_characters, text[i]);
        if (!found) {
            KzHeap_free(made);
            return nullptr;
        }
        const uint32_t place = i + skipped;
        made[place / 2] |= static_cast<uint8_t>((found - packed_characters) << (place % 2 ? 0 : 4));
    }
    return made;
}
