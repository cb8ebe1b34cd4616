#include "objmgr/library/journal.h"

#include <algorithm>

namespace {

constexpr char journal_magic[] = "JNL*";
constexpr uint32_t longest_journal = 4 << 20;  // all bitmaps of the largest file, and room to spare

struct LastBlock {
    char magic[4];
    uint32_t start;
    uint32_t length;  // of what stands before this block; 0 in a mere trailer
    uint32_t end;
    uint32_t checksum[2];
    uint8_t reserved[488];
};
static_assert(sizeof(LastBlock) == block_size);

// Before the bytes of each change. A size of 0 ends them.
struct ChangeHeader {
    uint32_t address;
    uint32_t size;
};

uint32_t mix(uint32_t hash, uint32_t word) {
    hash = (hash ^ word) * 0x85EBCA6B;
    return hash ^ (hash >> 15);
}

void sign(LastBlock& last, const uint8_t* changes) {
    uint32_t a = mix(last.start, last.end), b = mix(last.length, ~last.end);
    for (uint32_t at = 0; at < last.length; at += sizeof(uint32_t)) {
        uint32_t word;
        std::memcpy(&word, changes + at, sizeof word);
        a = mix(a, word);
        b = mix(b ^ 0x9E3779B9, word);
    }
    last.checksum[0] = a;
    last.checksum[1] = b;
}

void append(std::vector<uint8_t>& bytes, const void* data, size_t size) {
    bytes.insert(bytes.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
}

std::vector<BlockChange> decode(const std::vector<uint8_t>& bytes) {
    std::vector<BlockChange> changes;
    size_t at = 0;
    while (bytes.size() - at >= sizeof(ChangeHeader)) {
        ChangeHeader header;
        std::memcpy(&header, &bytes[at], sizeof header);
        at += sizeof header;
        if (header.size == 0 || header.size > bytes.size() - at) break;
        auto from = bytes.begin() + static_cast<ptrdiff_t>(at);
        changes.push_back({header.address, {from, from + static_cast<ptrdiff_t>(header.size)}});
        at += header.size;
    }
    return changes;
}

}  // namespace

std::vector<uint8_t> encodeJournal(const Journal& journal, uint32_t start, bool hasTrailer) {
    std::vector<uint8_t> bytes;
    for (const BlockChange& change : journal.changes) {
        const ChangeHeader header = {change.address, static_cast<uint32_t>(change.bytes.size())};
        append(bytes, &header, sizeof header);
        append(bytes, change.bytes.data(), change.bytes.size());
    }
    bytes.resize((bytes.size() + block_size - 1) / block_size * block_size);

    LastBlock last = {};
    setMagic(last, hasTrailer ? trailer_magic : journal_magic);
    last.start = start;
    last.length = static_cast<uint32_t>(bytes.size());
    last.end = journal.end;
    sign(last, bytes.data());
    append(bytes, &last, sizeof last);
    return bytes;
}

Journal readJournal(const DiskFile& file, uint32_t fileSize, uint32_t start, bool hasTrailer) {
    LastBlock last;
    if (fileSize < start || fileSize - start < sizeof last) return {};
    const uint32_t lastAt = fileSize - sizeof last;
    if (file.read(lastAt, &last, sizeof last) != sizeof last) return {};
    if (!hasMagic(&last, hasTrailer ? trailer_magic : journal_magic) || last.start != start) return {};
    if (last.length == 0 || last.length > longest_journal || last.length % block_size || last.length > lastAt - start)
        return {};

    const uint32_t changesAt = lastAt - last.length;
    std::vector<uint8_t> bytes(last.length);
    if (file.read(changesAt, bytes.data(), last.length) != last.length) return {};
    LastBlock expected = last;
    sign(expected, bytes.data());
    if (std::memcmp(&expected, &last, sizeof last) != 0) return {};

    Journal journal = {decode(bytes), last.end};
    const bool staysInside = std::ranges::all_of(journal.changes, [&](const BlockChange& change) {
        return change.address >= start && change.address <= changesAt &&
               change.bytes.size() <= changesAt - change.address;
    });
    return staysInside && last.end >= start && last.end <= changesAt ? journal : Journal{};
}
