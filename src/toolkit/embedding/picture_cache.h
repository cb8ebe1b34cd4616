// The last pictures of an object, which are shown while its program doesn't run.
//
// There is one for each aspect. In the object's storage each has a stream, in the form that other programs know, too.

#pragma once

#include <vector>

#include "toolkit/embedding/pictures.h"

namespace platform::embedding {

class PictureCache {
public:
    struct Entry {
        FORMATETC format;
        uint32_t flags = 0;        // ADVF_NODATA: the picture isn't the object's, but was given
        uint32_t connection = 0;   // its number for others
        Picture picture;
    };

    uint32_t add(const FORMATETC& format, uint32_t flags);   // the one that is there for the aspect, or a new one
    bool remove(uint32_t connection);
    const Entry* at(size_t index) const { return index < entries_.size() ? &entries_[index] : nullptr; }
    const Picture* find(uint32_t aspect) const;   // null for none, also when it is still empty
    bool set(uint32_t aspect, Picture picture);   // false for an aspect that isn't cached
    // Asks the object for its pictures. One that it doesn't give stays as it was. The object is asked first and the list changed
    // then, since it may call back meanwhile.
    void refresh(IUnknown* object);

    HRESULT save(IStorage* storage) const;
    void load(IStorage* storage);   // a damaged one is left out

private:
    std::vector<Entry> entries_;
    uint32_t lastConnection_ = 0;
};

}   // namespace platform::embedding
