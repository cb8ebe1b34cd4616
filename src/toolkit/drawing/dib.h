// Pictures as bytes, as files and programs hold them: rows of whole 4-byte words, mostly from the bottom, of pixels with 1
// to 32 bits, with a table of colours for up to 8.
//
// What the header says is checked when it is read, in wide integers: sizes are between 1 and 32,767, the colours and rows lie
// within the bytes that are there. After that the rest may rely on it.

#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "toolkit/drawing/context.h"

namespace platform::drawing {

constexpr bool isDepth(uint32_t bitsPerPixel) {
    return bitsPerPixel == 1 || bitsPerPixel == 4 || bitsPerPixel == 8 || bitsPerPixel == 16 || bitsPerPixel == 24 ||
           bitsPerPixel == 32;
}

class PixelForm {   // how the bytes of a row tell its pixels
public:
    PixelForm(uint32_t bitsPerPixel, const std::vector<PALETTEENTRY>& colors);

    void setMasks(uint32_t red, uint32_t green, uint32_t blue);   // of 16 and 32 bits
    void read(const uint8_t* row, std::span<uint32_t> pixels) const;
    void write(std::span<const uint32_t> pixels, uint8_t* row) const;   // the nearest colours of the table
    uint32_t colorAt(uint32_t index) const { return index < colors_.size() ? colors_[index] : 0; }

private:
    uint32_t indexOf(uint32_t pixel) const;

    uint32_t bits_;
    std::vector<uint32_t> colors_;
    uint32_t masks_[3] = {0x7C00, 0x03E0, 0x001F};   // red, green, blue
};

struct Dib {
    int32_t width, height;
    bool fromTop;
    uint32_t bitsPerPixel, compression, imageSize;
    size_t headSize;   // with masks and colours
    PixelForm form;

    size_t rowBytes() const { return (static_cast<size_t>(width) * bitsPerPixel + 31) / 32 * 4; }
    size_t bytes() const { return rowBytes() * static_cast<size_t>(height); }
    bool isPacked() const { return compression == BI_RLE4 || compression == BI_RLE8; }
};

inline constexpr size_t unknown_size = SIZE_MAX;   // the caller vouches for what the header says

// `colors` as in `CreateDIBitmap`; the context, which may be null, has the palette. Nothing for a damaged header.
std::optional<Dib> readDibHead(const void* info, size_t size, uint32_t colors, const Context* context);

struct DibFile {   // a .bmp, also without the head that such a file has before that of its picture
    Dib dib;
    size_t info, bits;   // where they begin
};
std::optional<DibFile> readDibFile(const void* bytes, size_t size);

// The rows from `first` on, counted from the picture's bottom, or from its top when it is stored so. Null when they aren't
// all there, or there is no memory.
std::shared_ptr<Picture> readDibRows(const Dib& dib, const void* bits, size_t size, int32_t first, int32_t rows);
std::shared_ptr<Picture> readDib(const Dib& dib, const void* bits, size_t size);

// ---- copying them to a context: the exported functions, and metafiles, whose bytes are counted

struct DibBytes {
    const void* info;
    size_t infoSize;
    const void* bits;   // null: they follow the colours
    size_t bitsSize;
};
int32_t setDibToDevice(Context& context, const RECT& to, POINT from, uint32_t firstRow, uint32_t rows,
                       const DibBytes& bytes, uint32_t colors);   // only `to`'s corner is in logical units
// `to` and `from` are turned over when their edges are exchanged.
int32_t stretchDib(Context& context, const RECT& to, const RECT& from, const DibBytes& bytes, uint32_t colors,
                   uint32_t operation, bool countsFromTop = false);

}   // namespace platform::drawing
