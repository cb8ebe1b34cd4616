#include "objmgr/library/node.h"

#include "foundation/text/multibyte.h"

using namespace library;

Node::Node(uint32_t address, uint32_t size, std::vector<uint32_t>& changedNodes)
    : address(address), bytes_(size), changedNodes_(changedNodes) {
    setMagic(header(), node_magic);
    header().freeBytes = static_cast<uint16_t>(size - sizeof(NodeHeader));
}

bool Node::isSound() {
    const auto size = static_cast<uint32_t>(bytes_.size());
    if (!hasMagic(&header(), node_magic)) return false;
    uint32_t at = sizeof(NodeHeader);
    for (uint32_t i = 0; i < header().count; ++i) {
        if (size - at < sizeof(EntryRecord)) return false;
        const auto& record = *reinterpret_cast<const EntryRecord*>(&bytes_[at]);
        if (!hasMagic(&record, entry_magic) || record.nameLength == 0 || record.nameLength > size - at - sizeof record)
            return false;
        if (std::memchr(nameOf(record), 0, record.nameLength) != nameOf(record) + record.nameLength - 1) return false;
        at += sizeOf(record);
    }
    header().freeBytes = static_cast<uint16_t>(size - at);
    findExtremes();
    return true;
}

void Node::touch() {
    if (!isChanged_) changedNodes_.push_back(address);
    isChanged_ = true;
}

void Node::setChild(Side side, uint32_t child) {
    (side == Side::left ? header().left : header().right) = child;
    touch();
}

void Node::setParentAddress(uint32_t parent) {
    if (header().parent == parent) return;
    header().parent = parent;
    touch();
}

EntryRecord* Node::find(const char* name) {
    EntryRecord* record = first();
    while (record && text::compareText(nameOf(*record), name) != 0) record = next(record);
    return record;
}

void Node::add(const EntryRecord& record, const char* name) {
    const uint32_t at = usedEnd();
    std::memcpy(&bytes_[at], &record, sizeof record);
    std::memcpy(&bytes_[at + sizeof record], name, record.nameLength);
    header().freeBytes = static_cast<uint16_t>(header().freeBytes - sizeOf(record));
    ++header().count;
    findExtremes();
    touch();
}

void Node::remove(EntryRecord* record) {
    const uint32_t at = offsetOf(record), size = sizeOf(*record), end = usedEnd();
    std::memmove(&bytes_[at], &bytes_[at] + size, end - at - size);
    std::memset(&bytes_[end - size], 0, size);
    header().freeBytes = static_cast<uint16_t>(header().freeBytes + size);
    --header().count;
    findExtremes();
    touch();
}

void Node::takeEntriesOf(const Node& other) {
    NodeHeader links = header();
    bytes_ = other.bytes_;
    header().left = links.left;
    header().parent = links.parent;
    header().right = links.right;
    findExtremes();
    touch();
}

void Node::findExtremes() {
    EntryRecord *smallest = first(), *greatest = smallest;
    for (EntryRecord* record = smallest; record; record = next(record)) {
        if (text::compareText(nameOf(*record), nameOf(*smallest)) < 0) smallest = record;
        if (text::compareText(nameOf(*record), nameOf(*greatest)) > 0) greatest = record;
    }
    smallest_ = smallest ? offsetOf(smallest) : 0;
    greatest_ = greatest ? offsetOf(greatest) : 0;
    header().smallest = static_cast<uint16_t>(smallest ? smallest_ + sizeof *smallest : 0);
    header().greatest = static_cast<uint16_t>(greatest ? greatest_ + sizeof *greatest : 0);
}
