#include "platform/compound/sectors.h"

#include <algorithm>

#include "platform/compound/format.h"

namespace compound {

Sectors::Sectors(StoredBytes place, uint32_t sectorSize)
    : place_(std::move(place)),
      sectorSize_(sectorSize),
      next_(sectorsFor(place_.size(), sectorSize), free_sector),
      taken_(next_.size()) {}

bool Sectors::readTable(const StoredBytes& table) {
    return table.read(0, next_.data(), std::min<uint32_t>(table.size(), count() * sizeof(uint32_t)));
}

bool Sectors::take(uint32_t sector, uint32_t size, StoredBytes& out) {
    if (sector >= count() || taken_[sector]) return false;
    // The last sector may be cut short, but not the bytes that are wanted of it.
    const uint32_t position = sector * sectorSize_;
    if (size > place_.size() - position) return false;
    taken_[sector] = true;
    out.append(place_.offsetOf(position), size);
    return true;
}

bool Sectors::takeChain(uint32_t start, uint32_t most, StoredBytes& out) {
    uint32_t sector = start;
    while (most > 0 && sector != chain_end) {
        const uint32_t size = std::min(most, sectorSize_);
        if (!take(sector, size, out)) return false;
        most -= size;
        sector = next_[sector];
    }
    return true;
}

}   // namespace compound
