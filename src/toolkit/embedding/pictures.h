// Pictures of objects: a metafile with its size, as a block of the clipboard or on its own.

#pragma once

#include <utility>
#include <vector>

#include "toolkit/embedding.h"

namespace platform::embedding {

// Owns its metafile.
class Picture {
public:
    Picture() = default;
    Picture(HMETAFILE metafile, SIZE size) : metafile_(metafile), size_(size) {}
    Picture(Picture&& other) noexcept : metafile_(std::exchange(other.metafile_, 0)), size_(other.size_) {}
    Picture& operator=(Picture&& other) noexcept {
        std::swap(metafile_, other.metafile_);
        std::swap(size_, other.size_);
        return *this;
    }
    ~Picture() {
        if (metafile_) DeleteMetaFile(metafile_);
    }

    explicit operator bool() const { return metafile_ != 0; }
    HMETAFILE metafile() const { return metafile_; }
    SIZE size() const { return size_; }   // in hundredths of a millimetre

    void draw(HDC context, const RECT& bounds) const;
    HGLOBAL block() const;    // a METAFILEPICT with a copy; 0 without memory
    HBITMAP bitmap() const;   // in the pixels of the screen

private:
    HMETAFILE metafile_ = 0;
    SIZE size_;
};

std::vector<char> recordsOf(HMETAFILE metafile);   // as bytes; none without one

// The same in as many pixels, as a screen shows it. Empty for one that isn't made of pixels, or hardly has more.
Picture viewOf(const Picture& picture, SIZE pixels);
// The pixels of a screen on which that rectangle lies; none for a context that has no pixels.
SIZE screenPixels(HDC context, const RECT& bounds);

Picture pictureInBlock(HGLOBAL block);   // a copy; empty for a block that is no METAFILEPICT
HGLOBAL copyOfPicture(HGLOBAL block);    // the same as a block
Picture pictureOfBitmap(HBITMAP bitmap);
// What an object shows now: its own metafile, its bitmap, or what it draws. Empty when it shows nothing.
Picture pictureOf(IUnknown* object, uint32_t aspect);

SIZE unitsOf(SIZE pixels);   // hundredths of a millimetre
SIZE pixelsOf(SIZE units);   // on the screen

}   // namespace platform::embedding
