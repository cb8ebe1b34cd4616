#include "objmgr/library/store.h"

#include <algorithm>

#include "objmgr/library/checksum.h"
#include "objmgr/library/lmi.h"

using namespace library;

namespace {

// An executable that grows does so in steps, since its trailer must reach the disk first.
constexpr uint32_t growth_of_executables = 128 * block_size;

// More data than this reaches the disk before the journal is written, so that nobody has to read much to check it.
constexpr uint32_t most_data_in_journal = 1 << 20;

BlockChange trailerAt(uint32_t address, uint32_t start) {
    Trailer trailer = {};
    setMagic(trailer, trailer_magic);
    trailer.start = start;
    const auto* bytes = reinterpret_cast<const uint8_t*>(&trailer);
    return {address, {bytes, bytes + sizeof trailer}};
}

}   // namespace

uint32_t BlockStore::open(const std::string& path, bool writes) {
    writes_ = writes;
    return file_.open(path, writes);
}

// A writer may lengthen or cut the file at this very moment; then its last block is another one.
bool BlockStore::findTrailer(Trailer& last) const {
    uint32_t size, count;
    do {
        size = file_.size();
        count = size < sizeof last ? 0 : file_.read(size - sizeof last, &last, sizeof last);
    } while (size != file_.size());
    return count == sizeof last && hasMagic(&last, trailer_magic);
}

void BlockStore::attach(bool mayHaveTrailer, uint32_t start) {
    Trailer last;
    hasTrailer_ = mayHaveTrailer && findTrailer(last);
    start_ = hasTrailer_ ? last.start : start;
    refresh();
    if (!writes_) return;
    if (!left_.changes.empty()) finish();
}

void BlockStore::refresh() {
    stamp_ = file_.changeStamp();
    const uint32_t size = file_.size();
    if (size > last_address || size < trailerSize() || size - trailerSize() < start_)
        throw LibraryError{lmi_file_error};
    end_ = committedEnd_ = size - trailerSize();
    left_ = size < block_size ? Journal() : readJournal(file_, size - block_size, start_, journalMagic());
}

bool BlockStore::holds(uint32_t address, uint32_t size) const {
    return address >= start_ && address <= end_ && size <= end_ - address && (address - start_) % block_size == 0;
}

void BlockStore::read(uint32_t address, void* out, uint32_t size) const {
    if (file_.read(address, out, size) != size) throw LibraryError{lmi_file_error};
    for (const BlockChange& change : left_.changes) layOver(change.address, change.bytes, address, out, size);
}

void BlockStore::writeNew(uint32_t address, const void* data, uint32_t size) {
    failIfUnfinished();
    if (hasTrailer_ && address + size > end_) endWithTrailerAt(address + size + growth_of_executables);
    end_ = std::max(end_, address + size);
    file_.write(address, data, size);
    if (!flushes_) return;
    writtenSize_ += std::min(size, UINT32_MAX - writtenSize_);
    if (writtenSize_ <= most_data_in_journal) written_.push_back({address, size, checksumOf(data, size)});
}

void BlockStore::commit(std::vector<BlockChange> changes, uint32_t end) {
    failIfUnfinished();
    if (writtenSize_ > most_data_in_journal) flush();
    if (hasTrailer_) changes.push_back(trailerAt(end, start_));
    Journal journal = {std::move(changes), written_, end};
    writeJournal(journal);
    left_ = std::move(journal);
    finish();
}

void BlockStore::writeJournal(const Journal& journal) {
    uint32_t behind = end_;
    for (const BlockChange& change : journal.changes) behind = std::max(behind, change.end());
    const std::vector<uint8_t> bytes = encodeJournal(journal, start_, journalMagic());
    const auto size = static_cast<uint32_t>(bytes.size());
    if (size > last_address - behind) throw LibraryError{lmi_disk_full};
    if (hasTrailer_)
        endWithTrailerAt(behind + size - block_size);
    else if (file_.size() > behind)
        file_.cut(behind);   // what has failed or was killed there: the journal must be the last thing in the file
    file_.write(behind, bytes.data(), size);
    flush();
}

// When this fails, the journal stays at the end of the file. What it says has come about, and whoever opens the
// library next completes it; this opening writes no more.
void BlockStore::finish() {
    {
        const LockedFile first(&file_, DiskFile::writer_waits, true);
        const LockedFile noLookUps(&file_, DiskFile::changing_blocks, true);
        for (const BlockChange& change : left_.changes)
            file_.write(change.address, change.bytes.data(), static_cast<uint32_t>(change.bytes.size()));
    }
    flush();
    file_.cut(left_.end + trailerSize());
    end_ = committedEnd_ = left_.end;
    left_ = {};
}

void BlockStore::flush() {
    if (flushes_) file_.flush();
    written_.clear();
    writtenSize_ = 0;
}

void BlockStore::failIfUnfinished() const {
    if (!left_.changes.empty()) throw LibraryError{lmi_file_error};
}

void BlockStore::endWithTrailerAt(uint32_t address) {
    if (address > last_address - sizeof(Trailer)) throw LibraryError{lmi_disk_full};
    const BlockChange trailer = trailerAt(address, start_);
    file_.write(address, trailer.bytes.data(), sizeof(Trailer));
    flush();
    end_ = address;
}

void BlockStore::abandon() {
    if (!left_.changes.empty()) return;
    written_.clear();
    writtenSize_ = 0;
    if (hasTrailer_) endWithTrailerAt(committedEnd_);
    end_ = committedEnd_;
    file_.cut(end_ + trailerSize());
}

void BlockStore::cutTo(uint32_t end) {
    committedEnd_ = end;
    abandon();
}
