// The journal: the changed blocks of one operation, written behind a library before they go to their places.
//
// Its last block, which is also the last of the file, says how long it is and holds a checksum over all of it. A
// journal that a crash has torn is none. In an executable the last block begins like the trailer that it stands for.

#pragma once

#include <vector>

#include "objmgr/library/disk.h"
#include "objmgr/library/layout.h"

struct BlockChange {
    uint32_t address;
    std::vector<uint8_t> bytes;   // whole blocks

    uint32_t end() const { return address + static_cast<uint32_t>(bytes.size()); }
};

struct Journal {
    std::vector<BlockChange> changes;
    uint32_t end = 0;   // where the library's blocks end once the changes are in place
};

std::vector<uint8_t> encodeJournal(const Journal& journal, uint32_t start, bool hasTrailer);

// Without changes when the file does not end in a whole journal.
Journal readJournal(const DiskFile& file, uint32_t fileSize, uint32_t start, bool hasTrailer);
