// Blocks come from the C library and not from the system's heap: they are handed to others, and their
// size must be the one that was asked for. They never move, so a lock counts for nothing.

#include "platform/global.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

struct Block {
    // Owned by the table. Null only in the empty `Block` that `find` gives for an unknown handle.
    void* address;
    uint32_t size, flags;
};

CRITICAL_SECTION blocks_lock;   // guards the table

struct Table {
    std::map<HGLOBAL, Block> blocks;
    HGLOBAL last = 0;
};

Table& table() {
    return lasting<Table>();
}

// Gives a copy, so callers read it after the lock is released.
Block find(HGLOBAL handle) {
    Locked guard(blocks_lock);
    auto found = table().blocks.find(handle);
    return found == table().blocks.end() ? Block{} : found->second;
}

}   // namespace

HGLOBAL GlobalAlloc(uint32_t flags, uint32_t size) {
    return withinMemory<HGLOBAL>(0, [&]() -> HGLOBAL {
        Locked guard(blocks_lock);
        HGLOBAL& last = table().last;
        // Zero means failure, and handles still in use are passed over, so a count that comes
        // round again never hands out a live one.
        do ++last;
        while (last == 0 || table().blocks.contains(last));
        Block& block = table().blocks[last];
        // A size of 0 still gets one byte, since a null address would read as failure, but 0 is
        // what is recorded.
        block = {std::calloc(size > 0 ? size : 1, 1), size, flags & (GMEM_DISCARDABLE | GMEM_DDESHARE)};
        if (block.address) return last;
        // The entry was made before its memory was known to exist, so it must go again.
        table().blocks.erase(last);
        throw std::bad_alloc();
    });
}

void* GlobalLock(HGLOBAL block) {
    return find(block).address;
}

// Nothing is counted: the result only tells whether the handle is known.
int32_t GlobalUnlock(HGLOBAL block) {
    return find(block).address != nullptr;
}

uint32_t GlobalSize(HGLOBAL block) {
    return find(block).size;
}

uint32_t GlobalFlags(HGLOBAL block) {
    const Block found = find(block);
    return found.address ? found.flags : GMEM_INVALID_HANDLE;
}

HGLOBAL GlobalReAlloc(HGLOBAL block, uint32_t size, uint32_t) {
    Locked guard(blocks_lock);
    auto found = table().blocks.find(block);
    if (found == table().blocks.end()) return static_cast<HGLOBAL>(refuse(ERROR_INVALID_HANDLE));
    Block& changed = found->second;
    // This may move the block, so an address from an earlier `GlobalLock` must be fetched again.
    // On failure the old memory and its entry stay as they were.
    void* const moved = std::realloc(changed.address, size > 0 ? size : 1);
    if (!moved) return static_cast<HGLOBAL>(refuse(ERROR_NOT_ENOUGH_MEMORY));
    // Growing from 4 to 10 bytes clears bytes 4 to 9, which `realloc` leaves undefined; shrinking
    // clears nothing.
    if (size > changed.size) std::memset(static_cast<char*>(moved) + changed.size, 0, size - changed.size);
    changed.address = moved;
    changed.size = size;
    return block;
}

int32_t GlobalFree(HGLOBAL block) {
    Locked guard(blocks_lock);
    auto found = table().blocks.find(block);
    if (found == table().blocks.end()) return 0;
    std::free(found->second.address);
    table().blocks.erase(found);
    return 1;
}

HGLOBAL platform::blockWith(std::string_view bytes, uint32_t flags) {
    const HGLOBAL block = GlobalAlloc(flags, static_cast<uint32_t>(bytes.size()));
    if (block) std::ranges::copy(bytes, static_cast<char*>(GlobalLock(block)));
    return block;
}

std::string platform::bytesOf(HGLOBAL block) {
    const Block found = find(block);
    // An unknown handle has size 0, which makes an empty string.
    return {static_cast<const char*>(found.address), found.size};
}
