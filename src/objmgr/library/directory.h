// The directory of a library: a binary tree whose nodes hold many names each (node.h).
//
// All names in the left subtree of a node are below its smallest name, all in the right one above its greatest. Nodes
// are read when they are first met and then kept. The writer changes them in memory alone until the operation ends;
// a reader forgets them all when the file has changed. Links that a damaged file may hold are followed only so often
// as there can be nodes.

#pragma once

#include <memory>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "objmgr/library/free_map.h"
#include "objmgr/library/node.h"

namespace library {

// A node is wanted that has not been read yet, while nothing may be read.
struct NotInMemory : std::exception {};

class Directory {
public:
    Directory(BlockStore& store, FreeMap& space) : store_(store), space_(space) {}

    void setLayout(const LibraryLayout& layout) { layout_ = layout; }
    void forget() {
        nodes_.clear();
        changedNodes_.clear();
    }
    bool isKnown() const { return !nodes_.empty(); }
    void stayInMemory(bool stay) { staysInMemory_ = stay; }   // or else throw NotInMemory

    // Null when there is none. The record may be changed by who then calls `changed`, and lives until anything else
    // happens to the directory.
    EntryRecord* find(const char* name);
    void changed() { found_->touch(); }

    void add(const EntryRecord& record, const char* name);   // which must be new
    void remove(const char* name);                           // which must be there
    bool fits(const char* name) const;

    void collectChanges(std::vector<BlockChange>& changes);

    // Calls `visit(node)` for each node: itself first, then its left and its right subtree, until it answers false.
    // Branches that cannot be read are left out.
    template <class Visit>
    void walk(Visit visit);

    uint32_t rootAddress() const { return store_.start() + root_offset; }
    Node& node(uint32_t address);
    const LibraryLayout& layout() const { return layout_; }

private:
    enum class Place { inside, left, right };   // between the names of a node, or beyond them

    Place search(const char* name);   // sets `found_` and `record_`
    Node* childOf(Node& node, Side side);
    Node& newChild(Node& node, Side side);
    bool moveExtreme(Node& from, Side side, Node& to, uint32_t needed);
    Node& makeRoom(Node& node, uint32_t needed, const char* name);
    Node& splitOff(Node& node, uint32_t needed, const char* name);
    void fillOrDrop(Node& node);
    void replaceInParent(Node& node, uint32_t successor);
    void drop(const Node& node);
    void adoptChildren(Node& node);
    void balance(Node& lowest);
    std::vector<Node*> inOrder(Node& top);
    void link(Node& parent, Side side, std::span<Node*> nodes);   // as a subtree of the least height
    uint32_t mostNodes() const { return store_.blockCount() / (layout_.nodeSize / block_size) + 1; }

    BlockStore& store_;
    FreeMap& space_;
    LibraryLayout layout_ = current_layout;
    std::unordered_map<uint32_t, std::unique_ptr<Node>> nodes_;
    std::vector<uint32_t> changedNodes_;   // their addresses
    bool staysInMemory_ = false;
    Node* found_ = nullptr;           // where the last search ended
    EntryRecord* record_ = nullptr;   // what it found there
};

template <class Visit>
void Directory::walk(Visit visit) {
    std::vector<uint32_t> waiting = {rootAddress()};
    std::unordered_set<uint32_t> seen;
    while (!waiting.empty()) {
        const uint32_t address = waiting.back();
        waiting.pop_back();
        if (address == 0 || !seen.insert(address).second) continue;
        Node* node = nullptr;
        try {
            node = &this->node(address);
        } catch (const LibraryError&) {
            continue;
        }
        waiting.push_back(node->child(Side::right));
        waiting.push_back(node->child(Side::left));
        if (!visit(*node)) return;
    }
}

}   // namespace library
