// Texts and blobs (texts.h).

#include "objmgr/values/texts.h"

#include "foundation/memory/heap/block.h"
#include "foundation/memory/heap/separate.h"
#include "foundation/memory/heap/sizes.h"
#include "foundation/memory/skzheap.h"
#include "foundation/text/multibyte.h"
#include "objmgr/values/value_data.h"

namespace {

// Where a large block remembers the length of its text; null for other texts.
uint32_t* knownLength(const char* text) {
    heap::LargePart* part = heap::largePartAt(text);
    return part ? &part->textLength : nullptr;
}

bool isShared(char* text) {
    return heap::hasMoreHolders(heap::blockOf(text));
}

// Whether the text fills a small block that nobody else holds.
bool isPlain(char* text) {
    constexpr uint32_t unusual = heap::more_holders | heap::has_large_part | heap::has_debug_part | heap::is_lasting;
    return !(heap::blockOf(text)->word & unusual) && !heap::separate_blocks;
}

// The bytes of a block that a text may use.
uint32_t roomOf(char* text) {
    const heap::Block* block = heap::blockOf(text);
    const bool isSmall = !heap::separate_blocks && !(block->word & (heap::has_large_part | heap::has_debug_part));
    return isSmall ? heap::class_sizes[block->classIndex()] : KzHeap_size(text);
}

// ---- for appending; null when memory runs out

// A text in a large block, which asks for room ahead: most of the next pieces find it.
char* enlarged(obThis* session, char* text, uint64_t size) {
    const uint64_t room = std::min<uint64_t>(size + size / 4, UINT32_MAX - 1);
    void* grown = kzstg_realc(session->heap, text, static_cast<uint32_t>(room), session->lvalue_pool);
    if (!grown) grown = kzstg_realc(session->heap, text, static_cast<uint32_t>(size), session->lvalue_pool);
    return static_cast<char*>(grown);
}

// The beginning of a text in another block. Of a small one nothing is gained by resizing it.
char* copyWithRoom(obThis* session, const char* text, uint32_t length, uint64_t size) {
    constexpr uint64_t most_small = 8000;
    const uint64_t room = size > most_small ? size : std::min(size + size / 2, most_small);
    void* block = values::newBytes(session, static_cast<uint32_t>(room));
    return block ? static_cast<char*>(std::memcpy(block, text, length)) : nullptr;
}

}   // namespace

// ---- joining

char* ot_string_cat(obThis* session, const char* a, const char* b) {
    if (!a && !b) return nullptr;
    size_t first = a ? std::strlen(a) : 0, second = b ? std::strlen(b) : 0;
    if (first + second + 1 >= UINT32_MAX) return nullptr;
    auto* text = static_cast<char*>(values::newBytes(session, static_cast<uint32_t>(first + second + 1)));
    if (!text) return nullptr;
    if (first) std::memcpy(text, a, first);
    if (second) std::memcpy(text + first, b, second);
    text[first + second] = 0;
    return text;
}

OB_BLOB* ot_binary_cat(obThis* session, const OB_BLOB* a, const OB_BLOB* b) {
    if (a->length > values::longest_blob - b->length) return nullptr;
    OB_BLOB* blob = values::newBlob(session, a->length + b->length, a);
    if (blob) std::memcpy(blob->bytes() + a->length, const_cast<OB_BLOB*>(b)->bytes(), b->length);
    return blob;
}

// ---- case and order

char* ot_ansi_upper(obThis*, char* text) {
    return CharUpperA(text);
}

char* ot_ansi_lower(obThis*, char* text) {
    return CharLowerA(text);
}

int32_t ot_ansi_strcmp(obThis*, const char* a, const char* b) {
    return lstrcmpA(a, b);
}

int32_t texts::order(obThis* session, const char* a, const char* b) {
    size_t at = 0;
    for (; a[at] == b[at]; ++at)
        if (!a[at]) return 0;
    // Digits come before letters. Two of the same letter may differ in their case.
    auto plain = [](char character) {
        const auto lower = static_cast<uint8_t>(character | 0x20);
        const bool isDigit = character >= '0' && character <= '9';
        return isDigit ? character : lower >= 'a' && lower <= 'z' ? int32_t{lower} : 0;
    };
    const int32_t x = plain(a[at]), y = plain(b[at]);
    return x && y && x != y ? x - y : ot_ansi_strcmp(session, a, b);
}

// ---- texts that grow

namespace texts {

uint32_t length(const char* text) {
    uint32_t* known = knownLength(text);
    if (!known) return static_cast<uint32_t>(std::strlen(text));
    if (!*known) *known = static_cast<uint32_t>(std::strlen(text));
    return *known;
}

size_t lengthUpTo(const char* text, size_t most) {
    return knownLength(text) ? std::min<size_t>(length(text), most) : strnlen(text, most);
}

char* share(obThis* session, char* text) {
    heap::Block* block = heap::blockOf(text);
    const bool isOfSession = block->owner == heap::blockOf(session->lvalue_pool->heap->heapPool);
    if (isOfSession && heap::holdOnceMore(block)) return text;
    return static_cast<char*>(values::copyBytes(session, text, length(text) + 1));
}

char* own(obThis* session, char* text) {
    if (!isShared(text)) return text;
    auto* copy = static_cast<char*>(values::copyBytes(session, text, length(text) + 1));
    if (copy) kzstg_fee(session->heap, text);
    return copy;
}

char* endWithRoom(char* text, uint32_t bytes) {
    if (!isPlain(text)) return nullptr;
    const size_t length = std::strlen(text);
    return length + bytes <= heap::class_sizes[heap::blockOf(text)->classIndex()] ? text + length : nullptr;
}

char* append(obThis* session, char* text, const char* piece, uint32_t pieceLength) {
    const uint32_t oldLength = length(text);
    if (isPlain(text) && oldLength + pieceLength < heap::class_sizes[heap::blockOf(text)->classIndex()]) {
        std::memcpy(text + oldLength, piece, pieceLength);
        text[oldLength + pieceLength] = 0;
        return text;
    }
    const uint64_t size = static_cast<uint64_t>(oldLength) + pieceLength + 1;
    if (size >= UINT32_MAX) return nullptr;
    const bool isOwn = !isShared(text);
    char* to = text;
    if (isOwn && knownLength(text) && size > roomOf(text)) {
        const bool isPart = piece >= text && piece <= text + oldLength;
        const auto place = piece - text;
        to = enlarged(session, text, size);
        if (!to) return nullptr;
        if (isPart) piece = to + place;
        text = to;
    } else if (!isOwn || size > roomOf(text)) {
        to = copyWithRoom(session, text, oldLength, size);
        if (!to) return nullptr;
    }
    std::memcpy(to + oldLength, piece, pieceLength);
    to[size - 1] = 0;
    if (uint32_t* known = knownLength(to)) *known = static_cast<uint32_t>(size - 1);
    if (to != text) kzstg_fee(session->heap, text);
    return to;
}

char* replace(obThis* session, char* text, std::string_view by) {
    constexpr uint32_t most_unused = 1024;
    const auto size = static_cast<uint32_t>(by.size() + 1);
    if (by.size() >= UINT32_MAX - 1) return nullptr;
    const uint32_t room = text && !isShared(text) ? roomOf(text) : 0;
    char* to = text;
    if (size > room || room > size + most_unused) {
        to = static_cast<char*>(values::newBytes(session, size));
        if (!to) return nullptr;
    }
    std::memmove(to, by.data(), by.size());
    to[by.size()] = 0;
    if (uint32_t* known = knownLength(to)) *known = size - 1;
    if (text && to != text) kzstg_fee(session->heap, text);
    return to;
}

}   // namespace texts
