// Sectors and the table that links them into chains, in a file that may be damaged or made to do harm.
//
// Each sector can be taken once. So a chain that runs in a circle, or into another one, ends at the first
// sector that it meets again, and no walk is longer than the file.

#pragma once

#include "platform/compound/stored_bytes.h"

namespace compound {

class Sectors {
public:
    // `place` is where the sectors lie: the file after its header, or the mini stream.
    Sectors(StoredBytes place, uint32_t sectorSize);

    uint32_t count() const { return static_cast<uint32_t>(next_.size()); }
    bool readTable(const StoredBytes& table);   // sectors that the table does not reach are free

    // These add the bytes that they take to `out`. False when a sector does not exist or is taken.
    bool take(uint32_t sector, uint32_t size, StoredBytes& out);
    bool takeChain(uint32_t start, uint32_t most, StoredBytes& out);   // up to `most` bytes, or the chain's end

private:
    StoredBytes place_;
    uint32_t sectorSize_;
    std::vector<uint32_t> next_;
    std::vector<bool> taken_;
};

}   // namespace compound
