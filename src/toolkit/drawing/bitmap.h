// A bitmap: a picture that belongs to the program, with the depth that the program thinks it has.
//
// Whatever the depth, the pixels are kept in full colours; only one of two colours holds nothing but black and white. The
// depth counts where pixels are handed out or taken as bytes.

#pragma once

#include <memory>

#include "toolkit/drawing/objects.h"
#include "toolkit/drawing/picture.h"

namespace platform::drawing {

struct Bitmap : Thing {
    static constexpr uint32_t its_kind = OBJ_BITMAP;
    Bitmap(std::shared_ptr<Picture> picture, uint16_t bitsPerPixel)
        : Thing(its_kind), picture(std::move(picture)), bitsPerPixel(bitsPerPixel) {}
    int32_t describe(int32_t size, void* buffer) const override;

    int32_t rowBytes() const;   // of an even number
    const std::shared_ptr<Picture> picture;
    const uint16_t bitsPerPixel;
};

HBITMAP addBitmap(std::shared_ptr<Picture> picture, uint32_t bitsPerPixel);   // 0 for a null picture

// Pixels at 96 dots per inch, whatever the scale: one of each square stands for it.
inline uint32_t pixelAt(const Picture& picture, int32_t x, int32_t y) {
    return picture.row(y * picture.scale)[x * picture.scale] & 0xFFFFFF;
}
void readRow(const Picture& picture, int32_t y, uint32_t* pixels);          // as many as it is wide
void writeRow(const Picture& picture, int32_t y, const uint32_t* pixels);   // says nothing of the change
constexpr uint32_t white = 0xFFFFFF;
constexpr uint32_t blackOrWhite(uint32_t pixel) {
    return 2 * (pixel >> 16 & 0xFF) + 5 * (pixel >> 8 & 0xFF) + (pixel & 0xFF) >= 4 * 255 ? white : 0;
}

}   // namespace platform::drawing
