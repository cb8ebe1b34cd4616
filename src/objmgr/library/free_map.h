// Which blocks of a library are in use: the chain of bitmaps, as its one writer keeps it.
//
// Bitmap k covers 4,032 blocks from block k x 4,032 on. A new one stands in the first block of its range; those of
// other writers may stand elsewhere. All are read when the first block is wanted.
//
// An operation takes blocks and releases others, but the bits change only when it ends (`settle`): what it releases
// still belongs to the last finished state and must not be overwritten. An operation takes blocks in rising order, so it
// needs no list of those that it has taken already. The bitmaps may cover more blocks than the file has, never fewer.
//
// Other programs write libraries too, and a bitmap may be damaged. So before an opening takes a block that it has found
// free, it looks through the whole library once: where something in use is marked as free, nothing is written. Temporary
// libraries that this process has made are its own business.

#pragma once

#include <functional>

#include "objmgr/library/store.h"

namespace library {

class FreeMap {
public:
    // `areRight` tells whether no block in use is marked as free.
    FreeMap(BlockStore& store, std::function<bool()> areRight) : store_(store), areRight_(std::move(areRight)) {}

    void trust() { isTrusted_ = true; }   // without a look
    uint32_t take(uint32_t count);        // blocks in a row; returns the address of the first
    void release(uint32_t address, uint32_t count);

    void settle();
    bool canShrink() const;   // whether the file is longer than it needs to be
    void dropEmptyMaps();     // at the end of the chain
    uint32_t end() const;     // the address after the last block in use
    void collectChanges(std::vector<BlockChange>& changes);
    void forget();   // takes back what the operation has changed in memory

    void load();
    uint32_t coveredBlocks() const { return static_cast<uint32_t>(maps_.size()) * blocks_per_bitmap; }
    bool isUsed(uint32_t block) const;
    std::vector<uint32_t> mapAddresses() const;

private:
    struct Map {
        uint32_t address;
        BitmapBlock block;
        bool changed;
    };
    struct Range {
        uint32_t first, count;
    };

    void begin();
    void extend();
    void mark(uint32_t block, bool used);
    bool lastMapIsEmpty() const;

    BlockStore& store_;
    std::vector<Map> maps_;
    std::vector<Range> taken_, released_;
    uint32_t firstFree_ = 0;   // no block before it is free
    uint32_t cursor_ = 0;      // the next block that the operation may take
    bool began_ = false;
    bool isTrusted_ = false;   // what is free has been looked at, or was released by this opening
    std::function<bool()> areRight_;
};

}   // namespace library
