// Everything is checked here, once: the chains of all streams are walked before the file counts as open.
// After that, bytes are read from places that are known to exist and to belong to one stream alone.
//
// The directory tree comes from outside as well. Its entries are visited from a list, not by recursion, and
// each once, so neither a circle nor a degenerate tree does harm. Only storages within storages are limited,
// because the tree in memory is walked recursively.

#include "platform/compound/reader.h"

#include <algorithm>

#include "platform/compound.h"
#include "platform/compound/format.h"

using namespace platform;

namespace compound {

namespace {

bool isReadable(const Header& header) {
    const Header known{};
    return std::ranges::equal(header.signature, known.signature) && header.version == known.version &&
           header.byteOrder == known.byteOrder && header.sectorShift == known.sectorShift &&
           header.miniSectorShift == known.miniSectorShift && header.miniLimit == known.miniLimit;
}

// Sectors and the table that links them into chains. Each sector can be taken once: so a chain that runs in a circle,
// or into another one, ends at the first sector that it meets again, and no walk is longer than the file.
class Sectors {
public:
    // `place` is where the sectors lie: the file after its header, or the mini stream.
    Sectors(StoredBytes place, uint32_t sectorSize);

    uint32_t count() const { return static_cast<uint32_t>(next_.size()); }
    bool readTable(const StoredBytes& table);   // sectors that the table does not reach are free

    // These add the bytes that they take to `out`. False when a sector does not exist or is taken.
    bool take(uint32_t sector, uint32_t size, StoredBytes& out);
    bool takeChain(uint32_t start, uint32_t most, StoredBytes& out);   // up to `most` bytes, or the chain's end

private:
    StoredBytes place_;
    uint32_t sectorSize_;
    std::vector<uint32_t> next_;
    std::vector<bool> taken_;
};

Sectors::Sectors(StoredBytes place, uint32_t sectorSize)
    : place_(std::move(place)),
      sectorSize_(sectorSize),
      next_(sectorsFor(place_.size(), sectorSize), free_sector),
      taken_(next_.size()) {}

bool Sectors::readTable(const StoredBytes& table) {
    return table.read(0, next_.data(), std::min<uint32_t>(table.size(), count() * sizeof(uint32_t)));
}

bool Sectors::take(uint32_t sector, uint32_t size, StoredBytes& out) {
    if (sector >= count() || taken_[sector]) return false;
    // The last sector may be cut short, but not the bytes that are wanted of it.
    const uint32_t position = sector * sectorSize_;
    if (size > place_.size() - position) return false;
    taken_[sector] = true;
    out.append(place_.offsetOf(position), size);
    return true;
}

bool Sectors::takeChain(uint32_t start, uint32_t most, StoredBytes& out) {
    uint32_t sector = start;
    while (most > 0 && sector != chain_end) {
        const uint32_t size = std::min(most, sectorSize_);
        if (!take(sector, size, out)) return false;
        most -= size;
        sector = next_[sector];
    }
    return true;
}

StoredBytes behindHeader(const std::shared_ptr<const Source>& file, uint32_t fileSize) {
    StoredBytes place(file);
    place.append(sector_size, fileSize - sector_size);
    return place;
}

class Reader {
public:
    Reader(std::shared_ptr<const Source> file, uint32_t fileSize, const Header& header)
        : file_(std::move(file)), header_(header), sectors_(behindHeader(file_, fileSize), sector_size) {}

    bool read(Element& root) { return readTable() && readDirectory() && readMiniStream(root) && readMembers(root); }

private:
    // A place in a storage's tree that is still to be visited.
    struct Visit {
        uint32_t entry;
        Element* storage;
    };

    // The header names the first sectors of the table; a chain of list sectors names the others.
    bool readTable() {
        StoredBytes table(file_);
        const uint32_t wanted = std::min(header_.tableSectors, sectorsFor(sectors_.count(), numbers_per_sector));
        auto takeFrom = [&](const uint32_t* list, uint32_t room) {
            const uint32_t left = wanted - table.size() / sector_size;
            return std::all_of(list, list + std::min(left, room),
                               [&](uint32_t sector) { return sectors_.take(sector, sector_size, table); });
        };
        if (!takeFrom(header_.tableList, numbers_in_header)) return false;
        uint32_t next = header_.listStart;
        while (table.size() / sector_size < wanted) {
            uint32_t list[numbers_per_sector];
            StoredBytes place(file_);
            if (!sectors_.take(next, sector_size, place) || !place.read(0, list, sizeof list)) return false;
            if (!takeFrom(list, numbers_per_sector - 1)) return false;
            next = list[numbers_per_sector - 1];
        }
        return sectors_.readTable(table);
    }

    bool readDirectory() {
        directory_ = StoredBytes(file_);
        if (!sectors_.takeChain(header_.directoryStart, most_bytes, directory_)) return false;
        visited_.resize(directory_.size() / sizeof(DirectoryEntry));
        return !visited_.empty();
    }

    bool readEntry(uint32_t number, DirectoryEntry& entry) {
        if (number >= visited_.size() || visited_[number]) return false;
        visited_[number] = true;
        return directory_.read(number * sizeof entry, &entry, sizeof entry);
    }

    bool readMiniStream(Element& root) {
        DirectoryEntry entry;
        if (!readEntry(0, entry) || entry.kind != root_entry) return false;
        StoredBytes place(file_), table(file_);
        if (!sectors_.takeChain(entry.start, entry.size, place) || place.size() != entry.size) return false;
        miniSectors_ = Sectors(std::move(place), mini_sector_size);
        const uint32_t tableSectors = std::min(header_.miniTableSectors, sectors_.count());
        if (!sectors_.takeChain(header_.miniTableStart, tableSectors * sector_size, table)) return false;
        keepNotes(entry, root);
        visits_.push_back({entry.members, &root});
        return miniSectors_.readTable(table);
    }

    bool readMembers(Element& root) {
        while (!visits_.empty()) {
            const Visit visit = visits_.back();
            visits_.pop_back();
            if (visit.entry != no_entry && !readMember(visit)) return false;
        }
        sortMembers(root);
        return true;
    }

    bool readMember(const Visit& visit) {
        DirectoryEntry entry;
        if (!readEntry(visit.entry, entry)) return false;
        visits_.push_back({entry.left, visit.storage});
        visits_.push_back({entry.right, visit.storage});

        auto element = std::make_shared<Element>();
        element->name.assign(entry.name, std::find(entry.name, std::end(entry.name), u'\0'));
        if (element->name.empty() || element->name.size() > most_name_units) return false;
        element->isStorage = entry.kind == storage_entry;
        element->depth = visit.storage->depth + 1;
        keepNotes(entry, *element);
        if (element->isStorage) {
            if (element->depth > deepest_storage) return false;
            visits_.push_back({entry.members, element.get()});
        } else if (entry.kind != stream_entry || !findContent(entry, *element)) {
            return false;
        }
        visit.storage->members.push_back(std::move(element));
        return true;
    }

    bool findContent(const DirectoryEntry& entry, Element& stream) {
        if (entry.size > most_bytes) return false;
        StoredBytes bytes(file_);
        Sectors& sectors = entry.size < mini_limit ? miniSectors_ : sectors_;
        if (!sectors.takeChain(entry.start, entry.size, bytes) || bytes.size() != entry.size) return false;
        stream.content = Content(std::move(bytes));
        return true;
    }

    static void keepNotes(const DirectoryEntry& entry, Element& element) {
        element.classId = entry.classId;
        element.state = entry.state;
        element.created = entry.created;
        element.modified = entry.modified;
    }

    // Other programs may order letters of some alphabets in another way.
    static void sortMembers(Element& storage) {
        std::ranges::stable_sort(storage.members, nameBefore,
                                 [](const auto& member) -> std::u16string_view { return member->name; });
        for (const auto& member : storage.members) sortMembers(*member);
    }

    std::shared_ptr<const Source> file_;
    const Header& header_;
    Sectors sectors_;
    Sectors miniSectors_{{}, mini_sector_size};
    StoredBytes directory_;
    std::vector<bool> visited_;   // one for each directory entry
    std::vector<Visit> visits_;
};

}   // namespace

HRESULT readTree(std::shared_ptr<const Source> file, Element& root) {
    Header header;
    const uint64_t size = file->size();
    if (size < sector_size || size > most_bytes || !file->read(0, &header, sizeof header) || !isReadable(header))
        return STG_E_INVALIDHEADER;
    Reader reader(std::move(file), static_cast<uint32_t>(size), header);
    return reader.read(root) ? S_OK : STG_E_DOCFILECORRUPT;
}

}   // namespace compound
