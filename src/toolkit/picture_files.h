// Pictures in the forms that the web has: bytes in, checked rows of pixels out.
//
// A damaged or cut file gives the rows before the damage; the others are 0. Bytes that claim a picture much larger than they can
// hold are refused before memory is taken for it.

#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "toolkit/drawing.h"

namespace platform {

struct PictureRows {
    int32_t width = 0, height = 0;
    uint16_t bitsPerPixel = 24;         // or 8, with colours
    std::vector<PALETTEENTRY> colors;   // of 8 bits
    std::vector<uint8_t> pixels;        // from the bottom row, each of whole words: as `CreateDIBitmap` takes them

    int32_t rowBytes() const { return (width * bitsPerPixel + 31) / 32 * 4; }
    uint8_t* rowFromTop(int32_t row) {
        return pixels.data() + static_cast<size_t>(height - 1 - row) * static_cast<size_t>(rowBytes());
    }
};

// False when nothing can be read; `problem` then tells why, in the words of the library.
bool readJpeg(const void* bytes, size_t size, PictureRows& out, std::string& problem);
// Pixels as screens have them, from the top row. Empty when it can't be done.
std::vector<uint8_t> writeJpeg(const uint32_t* pixels, SIZE size);

struct GifImage : PictureRows {
    uint32_t colorsUsed = 0;   // of the 256 that there is room for
    int32_t left = 0, top = 0;
    int32_t delay = 0;      // hundredths of a second
    int32_t disposal = 0;   // 2 and 3: the image is taken away before the next one
    int32_t transparent =
        -1;   // the index of the colour that is none; it stays for later images until one tells another
};
struct Gif {
    std::vector<GifImage> images;
    int32_t loops = -1;   // 0 for ever; -1 when the file doesn't tell
};
// With `all` every image, else only the first. False without a whole head of one: `out` has those before.
bool readGif(const void* bytes, size_t size, bool all, Gif& out);

}   // namespace platform
