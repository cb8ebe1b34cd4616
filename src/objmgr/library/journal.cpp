/*
 * Turns a Journal into the bytes that stand at the end of a library file, and back again.
 * encodeJournal lays down the records of written data, then the changes, then zeros up to a full
 * block, and closes with a signed LastBlock. readJournal goes the other way round: it starts at
 * that last block, learns from it where the rest begins, and takes the records apart with
 * JournalReader. Both use sign, so the two directions agree on the checksum. layOver stands apart
 * and works on plain byte ranges.
 */
#include "objmgr/library/journal.h"

#include <algorithm>

#include "objmgr/library/checksum.h"

using namespace library;

namespace {

constexpr uint32_t most_written_data = 4 << 20;   // that is read again to check it

struct LastBlock {
    char magic[4];
    uint32_t start;
    uint32_t length;   // of what stands before this block; 0 in a mere trailer
    uint32_t end;
    uint32_t changeCount;   // each with its header, after the records of the written data
    uint32_t dataCount;
    uint64_t checksum;   // of what stands before this block, and of this block with that sum in this place
    uint8_t reserved[480];
};
static_assert(sizeof(LastBlock) == block_size);

struct ChangeHeader {
    uint32_t address;
    uint32_t size;
};

// The sum of the preceding bytes is put in the field first, so the second sum covers it together
// with the rest of the block. All other fields, `length` above all, must have their final values
// before the call; what `checksum` held doesn't matter.
void sign(LastBlock& last, const void* journal) {
    last.checksum = checksumOf(journal, last.length);
    last.checksum = checksumOf(&last, sizeof last);
}

void append(std::vector<uint8_t>& bytes, const void* data, size_t size) {
    bytes.insert(bytes.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
}

// Takes records off the front of a journal. What is not there reads as nothing and makes `isWhole` false.
class JournalReader {
public:
    explicit JournalReader(const std::vector<uint8_t>& bytes) : at_(bytes.data()), end_(at_ + bytes.size()) {}

    template <class Record>
    Record take() {
        Record record = {};
        const std::vector<uint8_t> bytes = take(sizeof record);
        if (isWhole) std::memcpy(&record, bytes.data(), sizeof record);
        return record;
    }
    std::vector<uint8_t> take(uint32_t size) {
        // Once false, this stays false, so a short record after a failed one isn't taken by
        // mistake. The size is held against what is left before the pointer moves, so a huge size
        // can't carry it past the end.
        isWhole = isWhole && size <= static_cast<size_t>(end_ - at_);
        if (!isWhole) return {};
        at_ += size;
        return {at_ - size, at_};
    }

    bool isWhole = true;

private:
    const uint8_t *at_, *end_;
};

bool isOnDisk(const DiskFile& file, const WrittenData& data) {
    std::vector<uint8_t> bytes(data.size);
    return file.read(data.address, bytes.data(), data.size) == data.size &&
           checksumOf(bytes.data(), data.size) == data.checksum;
}

}   // namespace

void library::layOver(uint32_t changedAt, std::span<const uint8_t> changed, uint32_t address, void* bytes,
                      uint32_t size) {
    // The overlap of both ranges: a change of 512 bytes at 1024 and a read of 1024 bytes at 512
    // give 1024 to 1536, which goes to offset 512 of the buffer. Ranges that don't meet give `from
    // >= to`, and nothing is copied.
    const uint32_t from = std::max(changedAt, address),
                   to = std::min(changedAt + static_cast<uint32_t>(changed.size()), address + size);
    if (from < to) std::memcpy(static_cast<uint8_t*>(bytes) + (from - address), &changed[from - changedAt], to - from);
}

std::vector<uint8_t> library::encodeJournal(const Journal& journal, uint32_t start, const char* magic) {
    std::vector<uint8_t> bytes;
    append(bytes, journal.data.data(), journal.data.size() * sizeof(WrittenData));
    for (const BlockChange& change : journal.changes) {
        const ChangeHeader header = {change.address, static_cast<uint32_t>(change.bytes.size())};
        append(bytes, &header, sizeof header);
        append(bytes, change.bytes.data(), change.bytes.size());
    }
    // Rounds up to whole blocks, with zeros: 1300 bytes become 1536, and 1536 stay as they are. An
    // empty journal keeps length 0, which readJournal takes for no journal.
    bytes.resize((bytes.size() + block_size - 1) / block_size * block_size);

    LastBlock last = {};
    setMagic(last, magic);
    last.start = start;
    last.length = static_cast<uint32_t>(bytes.size());
    last.end = journal.end;
    last.changeCount = static_cast<uint32_t>(journal.changes.size());
    last.dataCount = static_cast<uint32_t>(journal.data.size());
    sign(last, bytes.data());
    append(bytes, &last, sizeof last);
    return bytes;
}

Journal library::readJournal(const DiskFile& file, uint32_t lastAt, uint32_t start, const char* magic) {
    LastBlock last;
    if (lastAt < start || file.read(lastAt, &last, sizeof last) != sizeof last) return {};
    if (!hasMagic(&last, magic) || last.start != start) return {};
    // This bounds the buffer below and keeps `journalAt` from falling before `start`.
    if (last.length == 0 || last.length % block_size || last.length > lastAt - start) return {};

    const uint32_t journalAt = lastAt - last.length;
    std::vector<uint8_t> bytes(last.length);
    if (file.read(journalAt, bytes.data(), last.length) != last.length) return {};
    LastBlock expected = last;
    sign(expected, bytes.data());
    if (std::memcmp(&expected, &last, sizeof last) != 0 || last.end < start || last.end > journalAt) return {};

    // The records of written data are only checked, not handed back; `data` stays empty in the
    // result.
    Journal journal = {{}, {}, last.end};
    JournalReader reader(bytes);
    for (uint32_t i = 0, size = 0; i < last.dataCount && reader.isWhole; ++i) {
        const auto data = reader.take<WrittenData>();
        // `size` never exceeds the limit, so the subtraction can't wrap, as a sum of both sizes
        // could.
        if (data.size > most_written_data - size || !isOnDisk(file, data)) return {};
        size += data.size;
    }
    for (uint32_t i = 0; i < last.changeCount && reader.isWhole; ++i) {
        const auto header = reader.take<ChangeHeader>();
        journal.changes.push_back({header.address, reader.take(header.size)});
        // A change must end at or before the journal itself. With `journalAt` 8192, 1024 bytes at
        // 7680 are refused, since only 512 fit.
        if (header.address < start || header.address > journalAt || header.size > journalAt - header.address) return {};
    }
    return reader.isWhole ? journal : Journal{};
}
