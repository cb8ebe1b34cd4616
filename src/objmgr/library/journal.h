// A journal: the changed blocks of an operation, written after the end of a library before they go to their places.
//
// Its last block says how long it is and holds a checksum over all of it. It also has checksums of the data that the
// operation has written to free blocks. When one of them is wrong, a crash has kept something off the disk, and there
// is no journal. It is the last thing in the file; in an executable its last block begins like the trailer that it
// stands for.

#pragma once

#include <span>
#include <vector>

#include "objmgr/library/disk.h"
#include "objmgr/library/layout.h"

namespace library {

struct BlockChange {
    uint32_t address;
    std::vector<uint8_t> bytes;

    uint32_t end() const { return address + static_cast<uint32_t>(bytes.size()); }
};

struct WrittenData {
    uint32_t address, size;
    uint64_t checksum;
};

struct Journal {
    std::vector<BlockChange> changes;
    std::vector<WrittenData> data;
    uint32_t end = 0;   // where the library's blocks end once the changes are in place
};

// Copies the part of a change that lies in the bytes read from an address.
void layOver(uint32_t changedAt, std::span<const uint8_t> changed, uint32_t address, void* bytes, uint32_t size);

inline constexpr char journal_magic[] = "JNL*";   // of its last block, except in an executable

std::vector<uint8_t> encodeJournal(const Journal& journal, uint32_t start, const char* magic);

// Without changes when the file's last block, which stands there, is not that of a whole journal.
Journal readJournal(const DiskFile& file, uint32_t lastAt, uint32_t start, const char* magic);

}   // namespace library
