// The last pictures of an object, which are shown while its program doesn't run.
//
// There is one for each aspect. In the object's storage each has a stream, in the form that other programs know, too.
//
// Pictures of documents are sharp enough for paper, and take their time to be read and made smaller. So behind each of them
// its stream has a view: the same in the pixels in which a window has shown it last. A window that wants just these draws the view, and
// the picture itself stays in the storage until something else is wanted. Both always go together: others write the stream anew
// without a view, and a new picture gets a new one when it is saved.

#pragma once

#include <optional>
#include <vector>

#include "platform/counted.h"
#include "toolkit/embedding/pictures.h"

namespace platform::embedding {

class PictureCache {
public:
    struct Entry {
        FORMATETC format;
        uint32_t flags = 0;        // ADVF_NODATA: the picture isn't the object's, but was given
        uint32_t connection = 0;   // its number for others

        Picture picture, view;                 // empty for none
        SIZE viewPixels, shownPixels;          // the view's, and those of the last window
        uint32_t stillInStream = not_stored;   // the number of the stream that has the picture
    };

    uint32_t add(const FORMATETC& format, uint32_t flags);   // the one that is there for the aspect, or a new one
    bool remove(uint32_t connection);
    const Entry* at(size_t index) const { return index < entries_.size() ? &entries_[index] : nullptr; }
    bool has(uint32_t aspect) const { return sizeOf(aspect).has_value(); }
    std::optional<SIZE> sizeOf(uint32_t aspect) const;   // in hundredths of a millimetre; none without a picture
    const Picture* find(uint32_t aspect);                // null for none
    bool set(uint32_t aspect, Picture picture);          // false for an aspect that isn't cached
    // Asks the object for its pictures. One that it doesn't give stays as it was. The object is asked first and the list changed
    // then, since it may call back meanwhile.
    void refresh(IUnknown* object);

    void noteShown(uint32_t aspect, HDC context, const RECT& bounds);   // also when its program draws there
    bool draw(uint32_t aspect, HDC context, const RECT& bounds);        // false without a picture

    HRESULT save(IStorage* storage);
    void load(IStorage* storage);   // a damaged one is left out. The storage is held until `leaveStorage`
    void leaveStorage();

private:
    static constexpr uint32_t not_stored = UINT32_MAX;

    Entry* entryOf(uint32_t aspect);
    const Picture& fetched(Entry& entry);   // read when it is still in the storage

    std::vector<Entry> entries_;
    uint32_t lastConnection_ = 0;
    Counted<IStorage> storage_;
};

}   // namespace platform::embedding
