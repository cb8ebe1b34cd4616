// The log: operations that count already, but whose blocks are not in their places yet.
//
// Waiting for the disk takes a thousand times as long as writing an entry. So operations that follow each other fast
// are gathered: each leaves a record behind the library, and what changes in place is only the header's mark of the
// last one. Whoever reads the library lays the recorded changes over its blocks. Later all of them go to their places
// at once, as one journal, and the log is gone.
//
// A killed process leaves the log, and the library is whole with it. When the machine loses its power, parts of the log
// may be missing from the disk; the library is then as it was before the log began. An operation is safe from that
// after a second, whatever happens to the library meanwhile.
//
// There is room between the library and its log, for the data of the operations to come: a gap in the file that takes
// no place on the disk.

#pragma once

#include <array>
#include <map>

#include "objmgr/library/journal.h"

class Log {
public:
    bool isEmpty() const { return mark_.last == 0; }
    uint32_t begin() const { return begin_; }   // of what it takes of the file; the writer knows
    uint32_t end() const { return isEmpty() ? 0 : mark_.last + block_size; }
    uint32_t endOfLibrary() const { return libraryEnd_; }
    bool isLong() const;   // it is time to put everything in its place

    bool append(const DiskFile& file, const std::vector<BlockChange>& changes, const std::vector<WrittenData>& data,
                uint32_t libraryEnd);   // or false, and the log is as it was
    void read(const DiskFile& file);    // what there is, or is new since the last time
    void clear();

    static bool isMarked(const DiskFile& file);   // the header has a mark, good or bad
    static BlockChange unmarked();

    void layOver(uint32_t address, void* bytes, uint32_t size) const;
    std::vector<BlockChange> changes() const;   // all together

private:
    bool follow(const DiskFile& file, const LogMark& mark);
    std::vector<BlockChange> differences(const std::vector<BlockChange>& changes) const;
    bool add(const BlockChange& change);

    std::map<uint32_t, std::array<uint8_t, block_size>> blocks_;   // by address
    uint32_t begin_ = 0;
    uint32_t libraryEnd_ = 0;
    LogMark mark_ = {};
};
