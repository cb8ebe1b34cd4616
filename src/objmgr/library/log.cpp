#include "objmgr/library/log.h"

#include <algorithm>
#include <chrono>
#include <cstddef>

namespace {

constexpr uint32_t room_for_data = 4 << 20;
constexpr uint32_t most_records = 4 << 20;   // bytes of them
constexpr size_t most_blocks = 4096;         // changed ones: half of the longest journal

constexpr uint32_t mark_address = offsetof(LibraryHeader, log);

LogMark markIn(const DiskFile& file) {
    LogMark mark = {};
    file.read(mark_address, &mark, sizeof mark);
    return mark;
}

// A log that begins where an earlier one did must not be taken for it.
uint32_t newSeries() {
    return static_cast<uint32_t>(std::chrono::steady_clock::now().time_since_epoch().count());
}

}   // namespace

bool Log::isLong() const {
    return blocks_.size() >= most_blocks || (!isEmpty() && mark_.last - begin_ >= most_records);
}

void Log::clear() {
    *this = {};
}

bool Log::isMarked(const DiskFile& file) {
    return markIn(file) != LogMark{};
}

BlockChange Log::unmarked() {
    return {mark_address, std::vector<uint8_t>(sizeof(LogMark))};
}

// ---- writing

bool Log::append(const DiskFile& file, const std::vector<BlockChange>& changes, const std::vector<WrittenData>& data,
                 uint32_t libraryEnd) {
    const uint32_t begin = isEmpty() ? libraryEnd + room_for_data : begin_, at = isEmpty() ? begin : end();
    const uint32_t series = isEmpty() ? newSeries() : mark_.series;
    const auto isBeforeLog = [&](const BlockChange& change) { return change.end() <= begin; };
    if (libraryEnd > begin || !std::ranges::all_of(changes, isBeforeLog)) return false;
    std::vector<BlockChange> parts = differences(changes);
    if (parts.empty()) return true;   // a record without changes would count as damaged
    const std::vector<uint8_t> bytes =
        encodeJournal({std::move(parts), data, libraryEnd, mark_.last, series, at}, 0, record_magic);
    const auto size = static_cast<uint32_t>(bytes.size());
    if (at > last_address - size || !file.tryToWrite(at, bytes.data(), size)) return false;
    const LogMark mark = {at + size - block_size, series};
    if (!file.tryToWrite(mark_address, &mark, sizeof mark)) return false;

    for (const BlockChange& change : changes) add(change);
    begin_ = begin;
    libraryEnd_ = libraryEnd;
    mark_ = mark;
    return true;
}

// Of each block the bytes from the first to the last one that is new; all of them when the log has not had it yet.
std::vector<BlockChange> Log::differences(const std::vector<BlockChange>& changes) const {
    std::vector<BlockChange> parts;
    for (const BlockChange& change : changes) {
        for (uint32_t address = change.address; address < change.end(); address += block_size) {
            const uint8_t* bytes = &change.bytes[address - change.address];
            uint32_t from = 0, to = block_size;
            if (auto known = blocks_.find(address); known != blocks_.end()) {
                while (from < to && bytes[from] == known->second[from]) ++from;
                while (to > from && bytes[to - 1] == known->second[to - 1]) --to;
            }
            if (from < to) parts.push_back({address + from, {bytes + from, bytes + to}});
        }
    }
    return parts;
}

// ---- reading

// The writer may add a record or settle everything meanwhile; then the mark is another one.
void Log::read(const DiskFile& file) {
    LogMark mark;
    do {
        mark = markIn(file);
        if (!follow(file, mark)) clear();
    } while (isEmpty() && markIn(file) != mark);
}

// From the last record back to the one that is known, or to the first.
bool Log::follow(const DiskFile& file, const LogMark& mark) {
    std::vector<Journal> records;
    bool isKnown = false;
    for (uint32_t at = mark.last; at != 0 && !isKnown;) {
        Journal record = readJournal(file, at, 0, record_magic);
        const bool isJoined = record.previous == 0 || record.previous + block_size == record.address;
        if (record.changes.empty() || !isJoined || record.series != mark.series) return false;
        isKnown = LogMark{at, record.series} == mark_;
        at = record.previous;
        if (!isKnown) records.push_back(std::move(record));
    }
    if (!isKnown) clear();
    for (size_t i = records.size(); i-- > 0;)
        if (!std::ranges::all_of(records[i].changes, [&](const BlockChange& change) { return add(change); }))
            return false;
    if (records.empty()) return true;
    libraryEnd_ = records[0].end;
    mark_ = mark;
    return true;
}

bool Log::add(const BlockChange& change) {
    for (uint32_t at = change.address; at < change.end();) {
        const uint32_t block = at / block_size * block_size, to = std::min(change.end(), block + block_size);
        if (to - at < block_size && !blocks_.contains(block)) return false;
        std::memcpy(&blocks_[block][at - block], &change.bytes[at - change.address], to - at);
        at = to;
    }
    return true;
}

// ---- what it says

void Log::layOver(uint32_t address, void* bytes, uint32_t size) const {
    const uint32_t first = address / block_size * block_size;
    for (auto at = blocks_.lower_bound(first); at != blocks_.end() && at->first < address + size; ++at)
        ::layOver(at->first, at->second, address, bytes, size);
}

std::vector<BlockChange> Log::changes() const {
    std::vector<BlockChange> all;
    for (const auto& [address, block] : blocks_) {
        if (all.empty() || all.back().end() != address) all.push_back({address, {}});
        all.back().bytes.insert(all.back().bytes.end(), block.begin(), block.end());
    }
    return all;
}
