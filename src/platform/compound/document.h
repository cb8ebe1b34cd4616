// An open compound file: its tree, and the file that it came from and goes to.
//
// Saving writes a new file beside the old one and then gives it the old one's name. So the old file is whole
// until the new one is, and streams read from it all the while. The file is held as its opener asked
// (platform/files/sharing.h), and each new one is held before it gets its name.

#pragma once

#include "platform/compound.h"
#include "platform/compound/draft.h"
#include "platform/compound/element.h"

namespace compound {

constexpr bool writes(uint32_t mode) {
    return (mode & (STGM_WRITE | STGM_READWRITE)) != 0;
}

class Document {
public:
    explicit Document(uint32_t mode);   // made of STGM_ bits
    ~Document();                        // saves; who needs to know whether that worked saves before

    // One of these comes first. Without a path, a new document lives in memory alone.
    HRESULT create(const char16_t* path, bool mayReplace);
    HRESULT open(const char16_t* path);
    HRESULT openBytes(const void* bytes, uint32_t size);   // copies them; the document lives in memory

    const std::shared_ptr<Element>& root() const { return root_; }
    bool isInMemory() const { return path_.empty(); }
    void changed() { isChanged_ = true; }
    void hasWritten(Content& content);   // a stream of this document
    HRESULT save();                      // does nothing when nothing was changed
    HRESULT writeBytes(HGLOBAL* out);    // all of it, as a file has it
    HRESULT revert();                    // to what the file holds

private:
    bool beginDraft();   // false with the last error set

    bool isWritable_;
    bool isChanged_ = false;
    uint32_t access_, share_;   // in the words of platform/file.h
    std::string path_;          // the host's; empty for a document in memory
    std::shared_ptr<const Source> file_;
    std::unique_ptr<Draft> draft_;   // null until it is needed
    std::shared_ptr<Element> root_ = std::make_shared<Element>();
};

}   // namespace compound
