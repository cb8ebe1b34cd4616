// Whether a library is sound: everything that can be reached from its header is followed and compared.

#pragma once

#include "objmgr/library/library.h"

namespace library {

class Survey {
public:
    explicit Survey(LMI_LIBRARY& library) : library_(library) {}

    void make();
    const std::vector<std::string>& faults() const { return faults_; }
    bool sawAll() const { return sawAll_; }   // false when a part could not be read
    bool foundUsedBlocksFree() const { return open_ > 0; }
    uint32_t end() const;   // the number after the last block that belongs to something

private:
    struct Subtree {
        uint32_t address, parent;
        std::string above, below;   // its names lie between these; an empty text is no limit
    };
    struct Entry {
        std::string name;
        uint32_t firstBlock, length;
    };

    void takeStock();
    void follow(const Subtree& subtree);
    void compareNames(Node& node, const Subtree& subtree);
    bool isAsStored(Node& node) const;   // or else reading it has corrected its header
    void checkData(const std::string& owner, uint32_t firstBlock, uint32_t length);
    void compareWithMaps();
    bool claim(uint32_t address, uint32_t count);   // false when something else has one of the blocks
    void __attribute__((format(printf, 2, 3))) fault(const char* format, ...);

    LMI_LIBRARY& library_;
    std::vector<std::string> faults_;
    bool sawAll_ = true;
    uint32_t open_ = 0;   // blocks in use that are marked as free
    std::vector<bool> claimed_;
    std::vector<Subtree> waiting_;
    std::vector<Entry> entries_;
};

// A writer that was killed may leave blocks that no bitmap covers. They are cut off; when anything needs them, it is
// the chain of bitmaps that is damaged, and LibraryError -11 says so.
void cutLostBlocks(LMI_LIBRARY& library);

}   // namespace library
