// Writes a whole tree as a new compound file, each stream in one piece, but for what the draft has already.
//
// The plan is made first: the directory, both tables and the header. So the file is written from its
// beginning to its end without going back, and the tree is left as it is until that has worked.

#pragma once

#include "platform/compound/draft.h"
#include "platform/compound/element.h"
#include "platform/compound/format.h"
#include "platform/types.h"

namespace compound {

// Storages have their own range of results, with the system's error numbers in it.
inline HRESULT resultOfLastError() {
    return static_cast<HRESULT>(0x80030000 | GetLastError());
}

class Writer {
public:
    explicit Writer(Element& root, const Draft* draft = nullptr);   // which outlives `write`

    HRESULT write(int descriptor) const;

    // Lets the streams read from the written file what they held in memory or in another file.
    void moveInto(const std::shared_ptr<const Source>& file) const;

private:
    void listMembers();
    uint32_t linkTree(uint32_t first, uint32_t count, uint32_t blackLevels);
    void placeStreams();
    uint32_t sizeInDraft(const Element& stream) const;
    uint32_t placeStream(const Element& stream);   // its first sector
    void placeTable();

    const Draft* draft_;
    Header header_;
    std::vector<Element*> elements_;          // the root, then each storage's members in a row
    std::vector<DirectoryEntry> directory_;   // of these elements
    std::vector<uint32_t> table_;
    std::vector<uint32_t> miniTable_;
    bool fits_ = true;   // into the most bytes that a file may have
};

}   // namespace compound
