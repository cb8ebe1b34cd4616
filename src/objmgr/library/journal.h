// The journal: the changed blocks of one operation, written behind a library before they go to their places.
//
// Its last block, which is also the last of the file, says how long it is and holds a checksum over all of it. It also
// has checksums of the data that the operation has written to free blocks. When one of them is wrong, a crash has kept
// something off the disk, and there is no journal. In an executable the last block begins like the trailer that it
// stands for.

#pragma once

#include <vector>

#include "objmgr/library/disk.h"
#include "objmgr/library/layout.h"

struct BlockChange {
    uint32_t address;
    std::vector<uint8_t> bytes;   // whole blocks

    uint32_t end() const { return address + static_cast<uint32_t>(bytes.size()); }
};

struct WrittenData {
    uint32_t address, size, checksum;
};

struct Journal {
    std::vector<BlockChange> changes;
    std::vector<WrittenData> data;
    uint32_t end = 0;   // where the library's blocks end once the changes are in place
};

uint32_t checksumOf(const void* data, uint32_t size);   // whole words

std::vector<uint8_t> encodeJournal(const Journal& journal, uint32_t start, bool hasTrailer);

// Without changes when the file does not end in a whole journal.
Journal readJournal(const DiskFile& file, uint32_t fileSize, uint32_t start, bool hasTrailer);
