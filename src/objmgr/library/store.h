// The blocks of a library, and how a change of several blocks becomes one.
//
// A process may be killed, and a machine lose its power, in the middle of any write. So an operation never touches
// a block that the last finished state uses: new data goes into free blocks, and what must change in place (header,
// bitmaps, directory nodes) is collected. `commit` then
//
//   1. writes all these blocks after the end of the library as a journal (journal.h); once it is whole, the new
//      state counts,
//   2. writes the blocks to their places,
//   3. cuts the journal off.
//
// Whoever opens the file looks for a journal. A writer puts it in place; a reader, who may lack the right to write,
// lays it over what it reads. After each of the first two steps all must have reached the disk, except in temporary
// libraries, which are made anew after a crash of the machine.
//
// An executable ends in a trailer that says where its library begins. It does so at every moment: a new trailer is
// written further on before the old one is overwritten, and a journal ends in one as well.
//
// Among processes: a file has one writer at a time. A reader holds the lock `changing_blocks` while it looks something
// up, so that no block changes in place meanwhile; it lets a writer who waits for that go first (`writer_waits`). It
// holds `reading_entry` for as long as it has an entry open. While anyone does, the writer takes only blocks after the
// end of the file and cuts none off. So the blocks of an open entry stay as they are: an operation takes free blocks
// alone, and whoever comes later sees a later state.

#pragma once

#include <string>

#include "objmgr/library/journal.h"

namespace library {

class BlockStore {
public:
    // Returns ERROR_SUCCESS or the reason. What fails later throws a LibraryError.
    uint32_t open(const std::string& path, bool writes);
    void close() { file_.close(); }
    bool isOpen() const { return file_.isOpen(); }
    bool writes() const { return writes_; }

    // The library begins where a trailer says, or else at `start`. A writer finishes what another has left undone.
    void attach(bool mayHaveTrailer, uint32_t start);
    void keepOffDisk() { flushes_ = false; }   // a crash of the machine may lose it

    uint32_t start() const { return start_; }
    uint32_t end() const { return committedEnd_; }
    uint32_t blockCount() const { return (end_ - start_ + block_size - 1) / block_size; }
    uint32_t addressOf(uint32_t block) const { return start_ + block * block_size; }
    uint32_t blockAt(uint32_t address) const { return (address - start_) / block_size; }
    bool holds(uint32_t address, uint32_t size) const;   // whether it is a block's address, with that much after it
    uint32_t blocksFrom(uint32_t address) const { return (end_ - address) / block_size; }

    void read(uint32_t address, void* out, uint32_t size) const;   // all of it

    // For a reader.
    bool mayHaveChanged() const { return stamp_ == 0 || file_.changeStamp() != stamp_; }
    void refresh();
    const DiskFile* fileOfReader() const { return writes_ ? nullptr : &file_; }

    // For the writer.
    bool keepReadersOut() const { return file_.tryToLockAlone(DiskFile::reading_entry); }   // not when there are any
    void letReadersIn() const { file_.unlock(DiskFile::reading_entry); }
    void writeNew(uint32_t address, const void* data, uint32_t size);   // to free blocks
    // The file ends at `end` then; before its present end only while readers are kept out.
    void commit(std::vector<BlockChange> changes, uint32_t end);
    void abandon();             // gives back what the file has grown by since
    void cutTo(uint32_t end);   // what lies after it belongs to nobody

private:
    bool findTrailer(Trailer& last) const;
    void writeJournal(const Journal& journal);
    void finish();
    void endWithTrailerAt(uint32_t address);
    void flush();
    void failIfUnfinished() const;
    const char* journalMagic() const { return hasTrailer_ ? trailer_magic : journal_magic; }
    uint32_t trailerSize() const { return hasTrailer_ ? block_size : 0; }

    DiskFile file_;
    uint32_t start_ = 0;
    uint32_t end_ = 0;                   // of the blocks in the file, without a trailer
    uint32_t committedEnd_ = 0;          // the same after the last finished operation
    uint64_t stamp_ = 0;                 // the file's, when the reader looked last
    Journal left_;                       // what counts already but could not be put in place
    std::vector<WrittenData> written_;   // to free blocks, and perhaps not on the disk yet
    uint32_t writtenSize_ = 0;           // also of what is no longer listed, since it is too much to be checked
    bool writes_ = false;
    bool hasTrailer_ = false;
    bool flushes_ = true;
};

// While a reader has one of these, the blocks of all entries stay as they are. A writer needs none.
class EntryLock {
public:
    explicit EntryLock(const BlockStore& store) : lock_(store.fileOfReader(), DiskFile::reading_entry, false) {}

private:
    LockedFile lock_;
};

}   // namespace library
