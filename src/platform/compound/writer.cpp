#include "platform/compound/writer.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "platform/compound.h"
#include "platform/files/host_error.h"
#include "platform/files/host_file.h"

using namespace platform;

namespace compound {

namespace {

constexpr uint32_t most_sectors = most_bytes / sector_size - 1;

bool isSmall(const Element& stream) {
    return stream.content.size() < mini_limit;
}

// Sectors in a row, from the end of the table on.
uint32_t addChain(std::vector<uint32_t>& table, uint32_t count) {
    if (count == 0) return chain_end;
    const auto start = static_cast<uint32_t>(table.size());
    for (uint32_t next = start + 1; next < start + count; ++next) table.push_back(next);
    table.push_back(chain_end);
    return start;
}

// Collects what is written. After the first failure it does nothing more.
class Output {
public:
    explicit Output(int descriptor) : descriptor_(descriptor), buffer_(buffer_size) {}

    void add(const void* data, uint32_t size) {
        auto* source = static_cast<const char*>(data);
        addParts(size, [&](uint32_t position, char* out, uint32_t part) {
            std::memcpy(out, source + position, part);
            return true;
        });
    }

    void add(const Content& content, uint32_t begin) {
        // What lies together in memory needs no copy, as long as whole sectors are written.
        while (used_ % sector_size == 0 && result_ == S_OK) {
            std::string_view bytes = content.inMemory(begin);
            bytes = bytes.substr(0, bytes.size() - bytes.size() % sector_size);
            if (bytes.size() < buffer_size) break;
            flush();
            write(bytes);
            begin += static_cast<uint32_t>(bytes.size());
        }
        addParts(content.size() - begin, [&](uint32_t position, char* out, uint32_t part) {
            return content.read(begin + position, out, part);
        });
    }

    void fillSector(uint32_t size, char filler = 0) {
        if (used_ % size == 0) return;
        const uint32_t missing = size - used_ % size;
        addParts(missing,
                 [&](uint32_t, char* out, uint32_t part) { return std::memset(out, filler, part) != nullptr; });
    }

    void goTo(uint32_t offset) {
        flush();
        if (result_ == S_OK && lseek(descriptor_, offset, SEEK_SET) < 0) failed();
    }

    HRESULT finish() {
        flush();
        return result_;
    }

private:
    static constexpr uint32_t buffer_size = 64 * 1024;   // whole sectors

    template <class Produce>
    void addParts(uint32_t size, Produce produce) {
        for (uint32_t position = 0, part; position < size && result_ == S_OK; position += part) {
            part = std::min(size - position, buffer_size - used_);
            if (!produce(position, buffer_.data() + used_, part)) result_ = STG_E_READFAULT;
            used_ += part;
            if (used_ == buffer_size) flush();
        }
    }

    void flush() {
        write({buffer_.data(), used_});
        used_ = 0;
    }

    void write(std::string_view bytes) {
        if (result_ == S_OK && !writeAll(descriptor_, bytes)) failed();
    }

    void failed() {
        hostCallFailed();
        result_ = resultOfLastError();
    }

    int descriptor_;
    std::vector<char> buffer_;
    uint32_t used_ = 0;
    HRESULT result_ = S_OK;
};

template <class Record>
void addAll(Output& output, const std::vector<Record>& records) {
    output.add(records.data(), static_cast<uint32_t>(records.size() * sizeof(Record)));
}

// The sectors of the table for which the header has no room; the last number leads to the next list.
void addLists(Output& output, const Header& header) {
    const uint32_t first = header.tableList[0];
    uint32_t named = numbers_in_header;
    for (uint32_t list = 1; list <= header.listSectors; ++list) {
        uint32_t numbers[numbers_per_sector];
        for (uint32_t place = 0; place < numbers_per_sector - 1; ++place, ++named)
            numbers[place] = named < header.tableSectors ? first + named : free_sector;
        numbers[numbers_per_sector - 1] = list < header.listSectors ? header.listStart + list : chain_end;
        output.add(numbers, sizeof numbers);
    }
}

DirectoryEntry entryOf(const Element& element) {
    DirectoryEntry entry;
    element.name.copy(entry.name, most_name_units);
    entry.nameBytes = static_cast<uint16_t>((element.name.size() + 1) * sizeof(char16_t));
    entry.kind = element.isStorage ? storage_entry : stream_entry;
    entry.classId = element.classId;
    entry.state = element.state;
    entry.created = element.created;
    entry.modified = element.modified;
    return entry;
}

}   // namespace

Writer::Writer(Element& root, const Draft* draft) : draft_(draft), elements_{&root}, directory_{entryOf(root)} {
    if (draft_) table_.assign(draft_->end / sector_size - 1, free_sector);
    directory_[0].kind = root_entry;
    directory_[0].colour = black;
    listMembers();
    placeStreams();
    if (fits_) placeTable();
}

// The list grows while it is walked, until the last storage has no members left to add.
void Writer::listMembers() {
    for (uint32_t number = 0; number < elements_.size(); ++number) {
        const auto& members = elements_[number]->members;
        const auto first = static_cast<uint32_t>(elements_.size()), count = static_cast<uint32_t>(members.size());
        for (const auto& member : members) {
            elements_.push_back(member.get());
            directory_.push_back(entryOf(*member));
        }
        directory_[number].members = linkTree(first, count, std::bit_width(count + 1) - 1);
    }
    directory_.resize(sectorsFor(static_cast<uint32_t>(directory_.size()), entries_per_sector) * entries_per_sector);
}

// A tree that is halved at every step has full levels, and perhaps some entries below them: these are red.
uint32_t Writer::linkTree(uint32_t first, uint32_t count, uint32_t blackLevels) {
    if (count == 0) return no_entry;
    const uint32_t before = count / 2, top = first + before, levelsBelow = blackLevels > 0 ? blackLevels - 1 : 0;
    directory_[top].colour = blackLevels > 0 ? black : red;
    directory_[top].left = linkTree(first, before, levelsBelow);
    directory_[top].right = linkTree(top + 1, count - before - 1, levelsBelow);
    return top;
}

uint32_t Writer::sizeInDraft(const Element& stream) const {
    return draft_ && !isSmall(stream) ? stream.content.sizeIn(*draft_) : 0;
}

uint32_t Writer::placeStream(const Element& stream) {
    uint32_t position = sizeInDraft(stream);
    uint32_t start = addChain(table_, sectorsFor(stream.content.size() - position));
    while (position > 0) {
        position -= sector_size;
        const uint32_t sector = stream.content.offsetInFile(position) / sector_size - 1;
        table_[sector] = start;
        start = sector;
    }
    return start;
}

void Writer::placeStreams() {
    uint64_t sectors = table_.size();
    for (uint32_t number = 0; number < elements_.size(); ++number) {
        const Element& element = *elements_[number];
        if (element.isStorage) continue;
        const uint32_t size = element.content.size();
        sectors += sectorsFor(size - sizeInDraft(element));
        fits_ = fits_ && sectors < most_sectors;
        if (!fits_) return;
        directory_[number].size = size;
        directory_[number].start =
            isSmall(element) ? addChain(miniTable_, sectorsFor(size, mini_sector_size)) : placeStream(element);
    }
    const auto miniBytes = static_cast<uint32_t>(miniTable_.size() * mini_sector_size);
    directory_[0].size = miniBytes;
    directory_[0].start = addChain(table_, sectorsFor(miniBytes));
}

// The table covers its own sectors too, and those that go on with the header's list.
void Writer::placeTable() {
    header_.miniTableSectors = sectorsFor(static_cast<uint32_t>(miniTable_.size()), numbers_per_sector);
    header_.miniTableStart = addChain(table_, header_.miniTableSectors);
    header_.directoryStart = addChain(table_, static_cast<uint32_t>(directory_.size()) / entries_per_sector);

    const auto before = static_cast<uint32_t>(table_.size());
    uint32_t sectors = 0, lists = 0;
    while (sectorsFor(before + sectors + lists, numbers_per_sector) > sectors) {
        ++sectors;
        lists = sectors > numbers_in_header ? sectorsFor(sectors - numbers_in_header, numbers_per_sector - 1) : 0;
    }
    table_.insert(table_.end(), sectors, table_sector);
    table_.insert(table_.end(), lists, list_sector);
    fits_ = table_.size() <= most_sectors;

    header_.tableSectors = sectors;
    header_.listSectors = lists;
    if (lists > 0) header_.listStart = before + sectors;
    for (uint32_t place = 0; place < numbers_in_header; ++place)
        header_.tableList[place] = place < sectors ? before + place : free_sector;
}

HRESULT Writer::write(int descriptor) const {
    if (!fits_) return STG_E_MEDIUMFULL;
    Output output(descriptor);
    output.goTo(0);
    output.add(&header_, sizeof header_);
    if (draft_) output.goTo(draft_->end);
    for (const bool small : {false, true})
        for (const Element* element : elements_) {
            if (element->isStorage || isSmall(*element) != small) continue;
            output.add(element->content, sizeInDraft(*element));
            output.fillSector(small ? mini_sector_size : sector_size);
        }
    output.fillSector(sector_size);
    addAll(output, miniTable_);
    output.fillSector(sector_size, '\xFF');
    addAll(output, directory_);
    addAll(output, table_);
    output.fillSector(sector_size, '\xFF');
    addLists(output, header_);
    return output.finish();
}

void Writer::moveInto(const std::shared_ptr<const Source>& file) const {
    const uint32_t streams = sector_size, miniStream = streams + directory_[0].start * sector_size;
    for (uint32_t number = 0; number < elements_.size(); ++number) {
        if (elements_[number]->isStorage) continue;
        const DirectoryEntry& entry = directory_[number];
        StoredBytes bytes(file);
        if (entry.size < mini_limit) bytes.append(miniStream + entry.start * mini_sector_size, entry.size);
        for (uint32_t sector = entry.start; bytes.size() < entry.size && entry.size >= mini_limit;
             sector = table_[sector])
            bytes.append(streams + sector * sector_size, std::min(entry.size - bytes.size(), sector_size));
        elements_[number]->content = Content(std::move(bytes));
    }
}

}   // namespace compound
