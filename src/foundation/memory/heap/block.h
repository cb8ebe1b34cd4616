// The headers of heap blocks, which lie in memory before the bytes that the user gets.
//
// Their order is `DebugPart`, `LargePart`, `Block`. Flags in the block's `word` tell which of the first two it
// has. A cell of a memory pool has only the last two fields of `Block`.
//
// Ownership is one level deep: a block has a parent or children, never both.

#pragma once

#include <atomic>
#include <cstdint>

#include "platform/near.h"

namespace heap {

struct BuddyBlock;

struct Block {
    Near<Block> previous;   // sibling
    Near<Block> next;       // sibling; the first child of a block without a parent
    uint32_t word;          // slot in bits 0 to 7, size class in 8 to 15, and the flags below
    Near<Block> owner;      // parent or pool; the next free block while it is free

    void* user() { return this + 1; }
    uint32_t slot() const { return word & 0xFF; }
    uint32_t classIndex() const { return word >> 8 & 0xFF; }
};
static_assert(sizeof(Block) == 16);

// A block may be held several times (`holdOnceMore`); freeing it then lets go once. The bits count all but the first.
inline constexpr uint32_t one_more_holder = 1u << 16, more_holders = 0x3FFu << 16;
inline constexpr uint32_t is_lasting =
    1u << 27;   // lies in the library or in another block (pool.h): freeing it does nothing
inline constexpr uint32_t has_links = 1u << 28;   // `previous` and `next` exist: everything but a pool's cells
inline constexpr uint32_t has_large_part = 1u << 29;
inline constexpr uint32_t has_debug_part = 1u << 30;
inline constexpr uint32_t is_pool = 1u << 31;
inline constexpr uint32_t freed_word = 0xFFBBFFBB;   // the whole word of a free block

struct LargePart {
    Near<BuddyBlock> buddy;   // null for a small block with a debug part
    uint32_t size;            // as last asked for
    uint32_t capacity;
    uint32_t textLength;   // of a text that grows in the block, for whoever appends to it; 0 when unknown
};
static_assert(sizeof(LargePart) == 16);

// The guard after the user's bytes is the serial number, twice.
struct DebugPart {
    uint32_t serial;
    Near<const char> type;
    Near<const char> allocating;
    Near<const char> freeing;
    Near<const char> file;
    uint32_t line;
    Near<Block> newer;
    Near<Block> older;
};
static_assert(sizeof(DebugPart) == 32);

inline constexpr uint32_t guard_size = 8;
inline constexpr uint32_t debug_header_size = sizeof(DebugPart) + sizeof(LargePart) + sizeof(Block);
inline constexpr uint32_t large_header_size = sizeof(LargePart) + sizeof(Block);
inline constexpr uint32_t cell_header_size = 8;

inline Block* blockOf(void* user) {
    return static_cast<Block*>(user) - 1;
}

inline bool hasMoreHolders(const Block* block) {
    return block->word & more_holders;
}
// False when it can't be: it is a part of another block, or has too many holders.
inline bool holdOnceMore(Block* block) {
    if (block->word & is_lasting || (block->word & more_holders) == more_holders) return false;
    block->word += one_more_holder;
    return true;
}
// Whether another holder keeps it.
inline bool letGo(Block* block) {
    if (!hasMoreHolders(block)) return false;
    block->word -= one_more_holder;
    return true;
}

inline LargePart* largePart(Block* block) {
    return reinterpret_cast<LargePart*>(block) - 1;
}

inline DebugPart* debugPart(Block* block) {
    return reinterpret_cast<DebugPart*>(largePart(block)) - 1;
}

inline bool isFreed(const Block* block) {
    return block->word == freed_word;
}

inline bool isDebug(const Block* block) {
    return (block->word & has_debug_part) && !isFreed(block);
}

// The bytes that the user may use.
uint32_t sizeOf(Block* block);

// By page: whether a large block without a debug part begins there.
extern std::atomic<bool> large_block_begins[1 << 20];

// Of any address: the large part when a large block gives its user the bytes from there on, else null.
inline LargePart* largePartAt(const void* address) {
    const auto place = reinterpret_cast<uintptr_t>(address);
    constexpr uint32_t page_bits = 12;
    if ((place & ((1 << page_bits) - 1)) != large_header_size || place >> 32) return nullptr;
    if (!large_block_begins[place >> page_bits].load(std::memory_order_relaxed)) return nullptr;
    return largePart(blockOf(const_cast<void*>(address)));
}

}   // namespace heap
