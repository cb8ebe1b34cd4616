// A journal: the changed blocks of an operation, written behind a library before they go to their places.
//
// Its last block says how long it is and holds a checksum over all of it. It also has checksums of the data that the
// operation has written to free blocks. When one of them is wrong, a crash has kept something off the disk, and there
// is no journal. The one that is to be put in place is the last of the file; in an executable its last block begins
// like the trailer that it stands for. Those that may wait for that are the records of the log (log.h).

#pragma once

#include <span>
#include <vector>

#include "objmgr/library/disk.h"
#include "objmgr/library/layout.h"

struct BlockChange {
    uint32_t address;
    std::vector<uint8_t> bytes;

    uint32_t end() const { return address + static_cast<uint32_t>(bytes.size()); }
};

struct WrittenData {
    uint32_t address, size, checksum;
};

struct Journal {
    std::vector<BlockChange> changes;
    std::vector<WrittenData> data;
    uint32_t end = 0;        // where the library's blocks end once the changes are in place
    uint32_t previous = 0;   // in the log: the last block of the record before this one,
    uint32_t series = 0;     // and what tells the log from earlier ones
    uint32_t address = 0;    // its own, once it is written
};

// Copies the part of a change that lies in the bytes read from an address.
void layOver(uint32_t changedAt, std::span<const uint8_t> changed, uint32_t address, void* bytes, uint32_t size);

uint32_t checksumOf(const void* data, uint32_t size);   // whole words

inline constexpr char journal_magic[] = "JNL*", record_magic[] = "LOG*";   // of last blocks

std::vector<uint8_t> encodeJournal(const Journal& journal, uint32_t start, const char* magic);

// Without changes when no whole journal has its last block there.
Journal readJournal(const DiskFile& file, uint32_t lastAt, uint32_t start, const char* magic);
