#include "objmgr/library/free_map.h"

#include <algorithm>
#include <bit>

#include "objmgr/library/lmi.h"

using namespace library;

namespace {

uint8_t maskOf(uint32_t block) {
    return static_cast<uint8_t>(0x80 >> (block % 8));
}

// The number after the last set bit; 0 when there is none.
uint32_t usedBits(const BitmapBlock& map) {
    for (uint32_t byte = sizeof map.bits; byte-- > 0;)
        if (map.bits[byte]) return byte * 8 + 8 - static_cast<uint32_t>(std::countr_zero(map.bits[byte]));
    return 0;
}

BlockChange changeOf(uint32_t address, const BitmapBlock& map) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(&map);
    return {address, {bytes, bytes + sizeof map}};
}

}   // namespace

void FreeMap::load() {
    if (!maps_.empty()) return;
    std::vector<Map> maps;
    const uint32_t most = store_.blockCount() / blocks_per_bitmap + 2;   // one may cover nothing yet
    for (uint32_t address = store_.start() + bitmap_offset; address; address = maps.back().block.next) {
        if (maps.size() == most || !store_.holds(address, block_size)) throw LibraryError{lmi_file_error};
        maps.push_back({address, {}, false});
        store_.read(address, &maps.back().block, block_size);
        if (!hasMagic(&maps.back().block, bitmap_magic)) throw LibraryError{lmi_file_error};
    }
    maps_ = std::move(maps);
}

// Blocks that a reader still follows may be free by now. While there is one, only what lies after the file is sure.
void FreeMap::begin() {
    if (began_) return;
    load();
    if (store_.blockCount() > coveredBlocks()) throw LibraryError{lmi_short_bitmap};
    while (firstFree_ < coveredBlocks() && isUsed(firstFree_)) ++firstFree_;
    if (!isTrusted_ && firstFree_ < store_.blockCount() && !areRight_()) throw LibraryError{lmi_short_bitmap};
    isTrusted_ = true;
    cursor_ = firstFree_;
    if (store_.keepReadersOut())
        store_.letReadersIn();
    else
        cursor_ = std::max(cursor_, store_.blockCount());
    began_ = true;
}

uint32_t FreeMap::take(uint32_t count) {
    begin();
    for (uint32_t found = 0; found < count;) {
        if (cursor_ == coveredBlocks()) extend();
        found = isUsed(cursor_++) ? 0 : found + 1;
    }
    if (!taken_.empty() && taken_.back().first + taken_.back().count == cursor_ - count)
        taken_.back().count += count;
    else
        taken_.push_back({cursor_ - count, count});
    return store_.addressOf(cursor_ - count);
}

// Adds a bitmap, in an operation of its own: so the file never has blocks that the bitmaps do not cover.
void FreeMap::extend() {
    if (coveredBlocks() + blocks_per_bitmap > store_.blockAt(last_address)) throw LibraryError{lmi_disk_full};
    Map added = {store_.addressOf(coveredBlocks()), {}, false};
    setMagic(added.block, bitmap_magic);
    added.block.bits[0] = maskOf(0);
    Map& last = maps_.back();
    BitmapBlock linked = last.block;
    linked.next = added.address;
    store_.commit({changeOf(last.address, linked), changeOf(added.address, added.block)}, added.address + block_size);
    last.block = linked;
    maps_.push_back(added);
}

void FreeMap::release(uint32_t address, uint32_t count) {
    released_.push_back({store_.blockAt(address), count});
}

void FreeMap::settle() {
    load();
    for (const Range& range : taken_)
        for (uint32_t i = 0; i < range.count; ++i) mark(range.first + i, true);
    for (const Range& range : released_) {
        for (uint32_t i = 0; i < range.count; ++i) mark(range.first + i, false);
        firstFree_ = std::min(firstFree_, range.first);
    }
    taken_.clear();
    released_.clear();
    began_ = false;
}

bool FreeMap::canShrink() const {
    return !maps_.empty() && (end() < store_.end() || lastMapIsEmpty());
}

// Empty is also one that marks nothing but itself.
bool FreeMap::lastMapIsEmpty() const {
    if (maps_.size() == 1) return false;
    const uint32_t used = usedBits(maps_.back().block), first = coveredBlocks() - blocks_per_bitmap;
    return used == 0 || (used == 1 && store_.blockAt(maps_.back().address) == first);
}

void FreeMap::dropEmptyMaps() {
    while (lastMapIsEmpty()) {
        const uint32_t itself = store_.blockAt(maps_.back().address);
        maps_.pop_back();
        maps_.back().block.next = 0;
        maps_.back().changed = true;
        if (itself < coveredBlocks()) mark(itself, false);
    }
    firstFree_ = std::min(firstFree_, coveredBlocks());
}

uint32_t FreeMap::end() const {
    for (size_t map = maps_.size(); map-- > 0;)
        if (uint32_t used = usedBits(maps_[map].block))
            return store_.addressOf(static_cast<uint32_t>(map) * blocks_per_bitmap + used);
    return store_.start();
}

void FreeMap::collectChanges(std::vector<BlockChange>& changes) {
    for (Map& map : maps_) {
        if (map.changed) changes.push_back(changeOf(map.address, map.block));
        map.changed = false;
    }
}

void FreeMap::forget() {
    maps_.clear();
    taken_.clear();
    released_.clear();
    firstFree_ = 0;
    began_ = false;
}

bool FreeMap::isUsed(uint32_t block) const {
    const uint32_t bit = block % blocks_per_bitmap;
    return maps_[block / blocks_per_bitmap].block.bits[bit / 8] & maskOf(bit);
}

void FreeMap::mark(uint32_t block, bool used) {
    if (block >= coveredBlocks()) return;
    Map& map = maps_[block / blocks_per_bitmap];
    const uint32_t bit = block % blocks_per_bitmap;
    uint8_t& byte = map.block.bits[bit / 8];
    byte = static_cast<uint8_t>(used ? byte | maskOf(bit) : byte & ~maskOf(bit));
    map.changed = true;
}

std::vector<uint32_t> FreeMap::mapAddresses() const {
    std::vector<uint32_t> addresses;
    for (const Map& map : maps_) addresses.push_back(map.address);
    return addresses;
}
