// A directory node in memory: some entry records one after the other, and links to two subtrees.
//
// All names of a node lie between its smallest and its greatest one, and no name of another node does. Records stand
// in the order in which they came. What is read from a file is checked as a whole first (`isSound`), so everything
// else here may rely on it.

#pragma once

#include <vector>

#include "objmgr/library/layout.h"

namespace library {

inline const char* nameOf(const EntryRecord& record) {
    return reinterpret_cast<const char*>(&record + 1);
}
inline uint32_t sizeOf(const EntryRecord& record) {
    return sizeof record + record.nameLength;
}

enum class Side { left, right };
inline Side opposite(Side side) {
    return side == Side::left ? Side::right : Side::left;
}

class Node {
public:
    Node(uint32_t address, uint32_t size, std::vector<uint32_t>& changedNodes);   // empty

    uint8_t* bytes() { return bytes_.data(); }
    const std::vector<uint8_t>& allBytes() const { return bytes_; }
    bool isSound();   // also finds the smallest and the greatest name

    uint32_t address;
    Node* parent = nullptr;   // the node from which this one was reached last

    void touch();   // adds it to the changed nodes, unless it is among them
    void settle() { isChanged_ = false; }

    bool isEmpty() const { return header().count == 0; }
    uint32_t freeBytes() const { return header().freeBytes; }
    uint32_t child(Side side) const { return side == Side::left ? header().left : header().right; }
    void setChild(Side side, uint32_t child);
    uint32_t parentAddress() const { return header().parent; }
    void setParentAddress(uint32_t parent);

    // In order of storage.
    EntryRecord* first() { return at(sizeof(NodeHeader)); }
    EntryRecord* next(EntryRecord* record) { return at(offsetOf(record) + sizeOf(*record)); }   // null after the last
    EntryRecord* find(const char* name);
    EntryRecord* extreme(Side side) { return at(side == Side::left ? smallest_ : greatest_); }

    void add(const EntryRecord& record, const char* name);   // there must be room
    void remove(EntryRecord* record);
    void takeEntriesOf(const Node& other);   // in place of its own

private:
    NodeHeader& header() { return *reinterpret_cast<NodeHeader*>(bytes_.data()); }
    const NodeHeader& header() const { return *reinterpret_cast<const NodeHeader*>(bytes_.data()); }
    uint32_t usedEnd() const { return static_cast<uint32_t>(bytes_.size()) - header().freeBytes; }
    uint32_t offsetOf(const EntryRecord* record) const {
        return static_cast<uint32_t>(reinterpret_cast<const uint8_t*>(record) - bytes_.data());
    }
    EntryRecord* at(uint32_t offset) {
        return offset && offset < usedEnd() ? reinterpret_cast<EntryRecord*>(&bytes_[offset]) : nullptr;
    }
    void findExtremes();

    std::vector<uint8_t> bytes_;
    std::vector<uint32_t>& changedNodes_;   // the directory's
    bool isChanged_ = false;
    uint32_t smallest_ = 0, greatest_ = 0;   // offsets of the records; 0 in an empty node
};

}   // namespace library
