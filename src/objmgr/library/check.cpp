#include "objmgr/library/check.h"

#include <cstdarg>
#include <cstdio>

#include "foundation/text/multibyte.h"

using namespace library;

void Survey::fault(const char* format, ...) {
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    faults_.push_back(text);
}

// Header, bitmaps and directory are taken from one state of the file. The data of the entries stays as it is for as
// long as the library counts as being read.
void Survey::make() {
    const EntryLock reading(library_.store);
    takeStock();
    checkData("the check-out registry", library_.header.registryBlock, library_.header.registryLength);
    for (const Entry& entry : entries_) checkData("entry '" + entry.name + "'", entry.firstBlock, entry.length);
    compareWithMaps();
}

void Survey::takeStock() {
    const LookUp look(library_);
    BlockStore& store = library_.store;
    claimed_.assign(store.blockCount(), false);
    claim(store.start(), library_.directory.layout().headerArea / block_size);
    if (!library_.writes()) library_.space.forget();
    library_.space.load();
    for (uint32_t address : library_.space.mapAddresses())
        if (address != store.start() + bitmap_offset && !claim(address, 1)) fault("Two bitmaps stand in one place.");
    waiting_.push_back({library_.directory.rootAddress(), 0, {}, {}});
    while (!waiting_.empty()) {
        const Subtree subtree = std::move(waiting_.back());
        waiting_.pop_back();
        follow(subtree);
    }
}

void Survey::follow(const Subtree& subtree) {
    Directory& directory = library_.directory;
    const bool isRoot = subtree.address == directory.rootAddress();
    Node* node = nullptr;
    try {
        node = &directory.node(subtree.address);
    } catch (const LibraryError&) {
        sawAll_ = false;
        return fault("A part of the directory cannot be read (at byte %u).", subtree.address);
    }
    if (isRoot != (subtree.parent == 0) ||
        (!isRoot && !claim(subtree.address, directory.layout().nodeSize / block_size)))
        return fault("The directory leads twice to the same place (at byte %u).", subtree.address);
    if (node->parentAddress() != subtree.parent)
        fault("A directory node has a wrong parent (at byte %u).", subtree.address);
    if (!isAsStored(*node))
        fault("A directory node states its room or its first or last name wrongly (at byte %u).", subtree.address);
    if (node->isEmpty() && (!isRoot || node->child(Side::left) || node->child(Side::right)))
        return fault("A directory node is empty (at byte %u).", subtree.address);
    if (node->isEmpty()) return;
    compareNames(*node, subtree);
    const std::string smallest = nameOf(*node->extreme(Side::left)), greatest = nameOf(*node->extreme(Side::right));
    if (uint32_t left = node->child(Side::left)) waiting_.push_back({left, subtree.address, subtree.above, smallest});
    if (uint32_t right = node->child(Side::right))
        waiting_.push_back({right, subtree.address, greatest, subtree.below});
}

bool Survey::isAsStored(Node& node) const {
    NodeHeader stored;
    library_.store.read(node.address, &stored, sizeof stored);
    return std::memcmp(&stored, node.bytes(), sizeof stored) == 0;
}

void Survey::compareNames(Node& node, const Subtree& subtree) {
    for (EntryRecord* record = node.first(); record; record = node.next(record)) {
        const char* name = nameOf(*record);
        const bool isInPlace = (subtree.above.empty() || text::compareText(name, subtree.above.c_str()) > 0) &&
                               (subtree.below.empty() || text::compareText(name, subtree.below.c_str()) < 0);
        if (!isInPlace) fault("Entry '%s' stands at a wrong place of the directory.", name);
        if (node.find(name) != record) fault("There are two entries '%s'.", name);
        entries_.push_back({name, record->firstBlock, record->length});
    }
}

void Survey::checkData(const std::string& owner, uint32_t firstBlock, uint32_t length) {
    bool isAlone = true;
    try {
        DataReader data(library_.store, firstBlock, length, library_.bufferSize);
        data.eachBlock([&](uint32_t address) { isAlone = claim(address, 1) && isAlone; });
    } catch (const LibraryError&) {
        sawAll_ = false;
        fault("The data of %s is damaged.", owner.c_str());
    }
    if (!isAlone) fault("The data of %s shares blocks with something else.", owner.c_str());
}

void Survey::compareWithMaps() {
    uint32_t lost = 0;
    const uint32_t covered = library_.space.coveredBlocks();
    for (uint32_t block = 0; block < claimed_.size(); ++block) {
        const bool isMarked = block < covered && library_.space.isUsed(block);
        if (claimed_[block] && !isMarked) ++open_;
        if (!claimed_[block] && isMarked) ++lost;
    }
    if (open_) fault("%u blocks are in use but marked as free.", open_);
    if (lost) fault("%u blocks are marked as used but belong to nothing: they only take up room.", lost);
}

bool Survey::claim(uint32_t address, uint32_t count) {
    bool isAlone = true;
    const uint32_t first = library_.store.blockAt(address);
    for (uint32_t block = first; block < first + count && block < claimed_.size(); ++block) {
        if (claimed_[block]) isAlone = false;
        claimed_[block] = true;
    }
    return isAlone;
}

uint32_t Survey::end() const {
    auto last = claimed_.size();
    while (last > 0 && !claimed_[last - 1]) --last;
    return static_cast<uint32_t>(last);
}

void library::cutLostBlocks(LMI_LIBRARY& library) {
    Survey survey(library);
    survey.make();
    const uint32_t covered = library.space.coveredBlocks();
    if (!survey.sawAll() || survey.end() > covered) throw LibraryError{lmi_short_bitmap};
    library.store.cutTo(library.store.addressOf(covered));
}

bool library::mapsAreRight(LMI_LIBRARY& library) {
    Survey survey(library);
    survey.make();
    return !survey.foundUsedBlocksFree();
}

int32_t LMI_CheckLibrary(LMI_LIBRARY* library, void (*report)(const char* fault, void* user), void* user) {
    if (!library) return lmi_no_library;
    if (library->state != LMI_LIBRARY::State::idle || library->gathering) return lmi_entry_open;
    Survey survey(*library);
    const int32_t result = guarded(*library, [&] {
        survey.make();
        return 0;
    });
    if (result < 0) return result;
    if (report)
        for (const std::string& fault : survey.faults()) report(fault.c_str(), user);
    return static_cast<int32_t>(survey.faults().size());
}
