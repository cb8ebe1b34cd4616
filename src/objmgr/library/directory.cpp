#include "objmgr/library/directory.h"

#include <bit>

#include "foundation/text/multibyte.h"
#include "objmgr/library/lmi.h"

using namespace library;

Node& Directory::node(uint32_t address) {
    auto known = nodes_.find(address);
    if (known != nodes_.end()) return *known->second;
    if (staysInMemory_) throw NotInMemory();
    const bool isThere = store_.holds(address, layout_.nodeSize) &&
                         (address == rootAddress() || address >= store_.start() + layout_.headerArea);
    if (!isThere) throw LibraryError{lmi_bad_node};
    auto node = std::make_unique<Node>(address, layout_.nodeSize, changedNodes_);
    store_.read(address, node->bytes(), layout_.nodeSize);
    if (!node->isSound()) throw LibraryError{lmi_bad_node};
    return *nodes_.emplace(address, std::move(node)).first->second;
}

Node* Directory::childOf(Node& parent, Side side) {
    if (!parent.child(side)) return nullptr;
    Node& child = node(parent.child(side));
    child.parent = &parent;
    return &child;
}

// ---- searching

Directory::Place Directory::search(const char* name) {
    found_ = &node(rootAddress());
    found_->parent = nullptr;
    record_ = nullptr;
    for (uint32_t steps = mostNodes(); steps > 0; --steps) {
        if (found_->isEmpty()) return Place::inside;
        Place place = Place::inside;
        if (text::compareText(name, nameOf(*found_->extreme(Side::left))) < 0) place = Place::left;
        if (text::compareText(name, nameOf(*found_->extreme(Side::right))) > 0) place = Place::right;
        if (place == Place::inside) {
            record_ = found_->find(name);
            return place;
        }
        Node* next = childOf(*found_, place == Place::left ? Side::left : Side::right);
        if (!next) return place;
        found_ = next;
    }
    throw LibraryError{lmi_bad_node};
}

EntryRecord* Directory::find(const char* name) {
    search(name);
    return record_;
}

// ---- adding

bool Directory::fits(const char* name) const {
    return std::strlen(name) < layout_.nodeSize - sizeof(NodeHeader) - sizeof(EntryRecord);
}

void Directory::add(const EntryRecord& record, const char* name) {
    const Place place = search(name);
    Node* node = found_;
    if (node->freeBytes() < sizeOf(record))
        node = place == Place::inside ? &makeRoom(*node, sizeOf(record), name)
                                      : &newChild(*node, place == Place::left ? Side::left : Side::right);
    node->add(record, name);
    try {
        balance(*node);
    } catch (const LibraryError&) {   // a damaged node in another branch: nothing has changed yet
    }
}

// Names that come in their order would make the tree a row. Where the way to a node has become too long, the part of the
// tree that is to blame gets its links anew: the lowest one that is too high for its number of nodes.
void Directory::balance(Node& lowest) {
    const auto isTooHigh = [](uint32_t height, uint32_t count) {
        return height > 2 * static_cast<uint32_t>(std::bit_width(count));
    };
    uint32_t depth = 0;
    for (const Node* node = &lowest; node->parent; node = node->parent) ++depth;
    if (!isTooHigh(depth, mostNodes())) return;
    Node* top = &lowest;
    std::vector<Node*> nodes = {top};
    for (uint32_t height = 1; top->parent->parent && !isTooHigh(height, static_cast<uint32_t>(nodes.size()));
         ++height) {
        top = top->parent;   // never the root, which has a fixed address
        nodes = inOrder(*top);
    }
    Node& parent = *top->parent;
    const Side side = parent.child(Side::left) == top->address ? Side::left : Side::right;
    link(parent, side, nodes);
}

// Of a subtree, by their names.
std::vector<Node*> Directory::inOrder(Node& top) {
    std::vector<Node*> nodes, waiting;
    for (Node* node = &top; node || !waiting.empty();) {
        for (; node; node = childOf(*node, Side::left)) {
            if (waiting.size() + nodes.size() > mostNodes()) throw LibraryError{lmi_bad_node};
            waiting.push_back(node);
        }
        nodes.push_back(waiting.back());
        waiting.pop_back();
        node = childOf(*nodes.back(), Side::right);
    }
    return nodes;
}

void Directory::link(Node& parent, Side side, std::span<Node*> nodes) {
    if (nodes.empty()) return parent.setChild(side, 0);
    Node& middle = *nodes[nodes.size() / 2];
    parent.setChild(side, middle.address);
    middle.parent = &parent;
    middle.setParentAddress(parent.address);
    link(middle, Side::left, nodes.first(nodes.size() / 2));
    link(middle, Side::right, nodes.subspan(nodes.size() / 2 + 1));
}

// An empty node between a node and its subtree on one side.
Node& Directory::newChild(Node& parent, Side side) {
    const uint32_t address = space_.take(layout_.nodeSize / block_size);
    Node& child = *(nodes_[address] = std::make_unique<Node>(address, layout_.nodeSize, changedNodes_));
    child.parent = &parent;
    child.setParentAddress(parent.address);
    child.setChild(side, parent.child(side));
    parent.setChild(side, address);
    adoptChildren(child);
    return child;
}

void Directory::adoptChildren(Node& node) {
    for (Side side : {Side::left, Side::right})
        if (Node* child = childOf(node, side)) child->setParentAddress(node.address);
}

// Makes room in a full node for a name that belongs between its own, and returns the node where the name goes.
Node& Directory::makeRoom(Node& node, uint32_t needed, const char* name) {
    // The greatest name may go up when nothing lies between it and the parent's names; so may the smallest one.
    for (Side side : {Side::left, Side::right}) {
        const bool hangsThere = node.parent && node.parent->child(side) == node.address;
        if (hangsThere && !node.child(opposite(side)) && moveExtreme(node, opposite(side), *node.parent, needed))
            return node;
    }
    // In the same way a name may go down into a child.
    for (Side side : {Side::left, Side::right}) {
        Node* child = childOf(node, side);
        if (child && !child->child(opposite(side)) && moveExtreme(node, side, *child, needed)) return node;
    }
    return splitOff(node, needed, name);
}

// Moves the first or the last record, if that makes the room that is needed.
bool Directory::moveExtreme(Node& from, Side side, Node& to, uint32_t needed) {
    EntryRecord* record = from.extreme(side);
    if (to.freeBytes() < sizeOf(*record) || from.freeBytes() + sizeOf(*record) < needed) return false;
    to.add(*record, nameOf(*record));
    from.remove(record);
    return true;
}

// Moves names from one end of a full node into a new child, until there is room for the new one or it belongs to those
// that have gone.
Node& Directory::splitOff(Node& node, uint32_t needed, const char* name) {
    const Side side = node.child(Side::left) && !node.child(Side::right) ? Side::right : Side::left;
    Node& child = newChild(node, side);
    while (node.freeBytes() < needed) {
        EntryRecord* record = node.extreme(side);
        const int32_t order = text::compareText(name, nameOf(*record));
        if (side == Side::left ? order < 0 : order > 0) break;
        child.add(*record, nameOf(*record));
        node.remove(record);
    }
    if (node.freeBytes() >= needed) return node;
    return child.freeBytes() >= needed ? child : newChild(child, opposite(side));
}

// ---- removing

void Directory::remove(const char* name) {
    EntryRecord* record = find(name);
    found_->remove(record);
    if (found_->isEmpty()) fillOrDrop(*found_);
}

// A node that has become empty takes over the names of its left subtree's last node, or leaves the tree. The root
// stays, and takes over its only child.
void Directory::fillOrDrop(Node& node) {
    Node* left = childOf(node, Side::left);
    Node* right = childOf(node, Side::right);
    if (left && right) {
        Node* donor = left;
        for (uint32_t steps = mostNodes(); Node* next = childOf(*donor, Side::right); donor = next)
            if (--steps == 0) throw LibraryError{lmi_bad_node};
        node.takeEntriesOf(*donor);
        replaceInParent(*donor, donor->child(Side::left));
        return;
    }
    Node* child = left ? left : right;
    if (node.parent) {
        replaceInParent(node, child ? child->address : 0);
    } else if (child) {
        node.takeEntriesOf(*child);
        for (Side side : {Side::left, Side::right}) node.setChild(side, child->child(side));
        drop(*child);
        adoptChildren(node);
    }
}

// Frees a node and puts its only subtree, or none, in its place.
void Directory::replaceInParent(Node& node, uint32_t successor) {
    Node& parent = *node.parent;
    parent.setChild(parent.child(Side::left) == node.address ? Side::left : Side::right, successor);
    drop(node);
    adoptChildren(parent);
}

void Directory::drop(const Node& node) {
    const uint32_t address = node.address;
    space_.release(address, layout_.nodeSize / block_size);
    nodes_.erase(address);
}

void Directory::collectChanges(std::vector<BlockChange>& changes) {
    for (uint32_t address : changedNodes_) {
        auto node = nodes_.find(address);
        if (node == nodes_.end()) continue;   // it has left the tree
        changes.push_back({address, node->second->allBytes()});
        node->second->settle();
    }
    changedNodes_.clear();
}
