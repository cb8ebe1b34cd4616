/*
 * Turns the bytes of a stored bitmap into a Picture, and rows of pixels back into bytes.
 * readDibHead has to come first: it checks the header against the bytes given and yields a Dib, on
 * whose sizes, depth and colours the later steps rely. readDibRows decodes plain rows one by one
 * through PixelForm::read, while a packed picture goes through Unpacker as a whole, since a run's
 * place depends on the runs before it.
 */
#include "toolkit/drawing/dib.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/tools.h"

namespace platform::drawing {

namespace {

constexpr int32_t largest_side = 32767;

template <class Value>
Value valueAt(const void* bytes, size_t offset = 0) {
    Value value;
    std::memcpy(&value, static_cast<const uint8_t*>(bytes) + offset, sizeof value);
    return value;
}

// A part of a pixel, widened to 8 bits.
uint32_t part(uint32_t value, uint32_t mask) {
    // A mask of 0 has no lowest bit: the shift would be by 32, and the division below by 0.
    if (!mask) return 0;
    const uint32_t largest = mask >> std::countr_zero(mask);
    // Scales with rounding, in 64 bits because a wide mask times 255 doesn't fit in 32. With the
    // mask 0x7C00 the largest is 31, and a stored 16 becomes (16 * 255 + 15) / 31 = 132.
    return static_cast<uint32_t>((uint64_t((value & mask) >> std::countr_zero(mask)) * 255 + largest / 2) / largest);
}

// The way back from part(), rounded too: 132 with a largest of 31 gives (132 * 31 + 127) / 255 =
// 16 again, moved to the mask's place.
uint32_t placed(uint32_t eightBits, uint32_t mask) {
    if (!mask) return 0;
    const uint32_t largest = mask >> std::countr_zero(mask);
    return static_cast<uint32_t>((uint64_t(eightBits) * largest + 127) / 255) << std::countr_zero(mask);
}

// Runs of one index, stretches of single ones, and jumps. Pixels that are jumped over have the index 0.
class Unpacker {
public:
    Unpacker(const Dib& dib, std::span<const uint8_t> bytes)
        : width_(dib.width),
          height_(dib.height),
          half_(dib.compression == BI_RLE4),
          bytes_(bytes),
          indexes_(static_cast<size_t>(width_) * static_cast<size_t>(height_)) {}

    bool unpack() {   // false when the bytes end too early
        while (y_ < height_) {
            if (bytes_.size() - at_ < 2) return false;
            const uint8_t count = bytes_[at_++], value = bytes_[at_++];
            if (count && !half_) {
                // A run is cut at the row's end: with a width of 10, x_ at 8 and a count of 5, two
                // pixels are set. After a jump x_ may lie beyond the width; then end is smaller
                // than x_ and nothing is written.
                const int32_t end = std::min(x_ + count, width_);
                if (x_ < end) std::memset(&indexes_[static_cast<size_t>(y_) * width_ + x_], value, end - x_);
                x_ = end;
            } else if (count) {
                for (int32_t i = 0; i < count; ++i) put(i & 1 ? value & 15 : value >> 4);
            } else if (value == 0) {
                x_ = 0;
                ++y_;
            } else if (value == 1) {
                return true;
            } else if (value == 2) {
                if (bytes_.size() - at_ < 2) return false;
                x_ += bytes_[at_++];
                y_ += bytes_[at_++];
            } else {
                // Here value counts single indexes, and their bytes are padded to an even number:
                // 5 halves take 3 bytes and 1 of padding. The padding isn't demanded, so the bytes
                // may end without it.
                const size_t length = half_ ? (value + 1u) / 2 : value, padded = (length + 1) & ~size_t{1};
                if (bytes_.size() - at_ < length) return false;
                for (size_t i = 0; i < value; ++i) {
                    const uint8_t byte = bytes_[at_ + (half_ ? i / 2 : i)];
                    put(half_ ? (i & 1 ? byte & 15 : byte >> 4) : byte);
                }
                // Without the limit at_ could pass the size when the last padding byte is absent,
                // and the unsigned differences above would wrap to huge numbers.
                at_ = std::min(at_ + padded, bytes_.size());
            }
        }
        return true;
    }

    uint8_t indexAt(int32_t x, int32_t row) const { return indexes_[static_cast<size_t>(row) * width_ + x]; }

private:
    void put(int32_t index) {   // what passes the row's end is dropped
        if (x_ < width_ && y_ < height_) indexes_[static_cast<size_t>(y_) * width_ + x_] = static_cast<uint8_t>(index);
        x_ = std::min(x_ + 1, width_);
    }

    const int32_t width_, height_;
    const bool half_;
    std::span<const uint8_t> bytes_;
    std::vector<uint8_t> indexes_;
    size_t at_ = 0;
    int32_t x_ = 0, y_ = 0;
};

std::vector<PALETTEENTRY> paletteOf(const Context* context) {
    const Thing* palette = findThing(context ? context->palette : stockObject(DEFAULT_PALETTE));
    return palette && palette->kind == OBJ_PAL ? static_cast<const Palette*>(palette)->entries
                                               : std::vector<PALETTEENTRY>();
}

}   // namespace

PixelForm::PixelForm(uint32_t bitsPerPixel, const std::vector<PALETTEENTRY>& colors) : bits_(bitsPerPixel) {
    for (const PALETTEENTRY& color : colors)
        colors_.push_back(static_cast<uint32_t>(color.red << 16 | color.green << 8 | color.blue));
    // The masks that the class starts with are those of 16 bits, five for each part; 32 bits need
    // a whole byte for each.
    if (bits_ == 32) setMasks(0xFF0000, 0xFF00, 0xFF);
}

void PixelForm::setMasks(uint32_t red, uint32_t green, uint32_t blue) {
    masks_[0] = red;
    masks_[1] = green;
    masks_[2] = blue;
}

void PixelForm::read(const uint8_t* row, std::span<uint32_t> pixels) const {
    for (size_t x = 0; x < pixels.size(); ++x) {
        switch (bits_) {
        // The leftmost pixel is in the highest bits: pixel 10 is in byte 1, shifted right by 5.
        case 1: pixels[x] = colorAt(row[x / 8] >> (7 - x % 8) & 1); break;
        case 4: pixels[x] = colorAt(row[x / 2] >> (x % 2 ? 0 : 4) & 15); break;
        case 8: pixels[x] = colorAt(row[x]); break;
        case 24:
            pixels[x] =
                row[3 * x] | static_cast<uint32_t>(row[3 * x + 1]) << 8 | static_cast<uint32_t>(row[3 * x + 2]) << 16;
            break;
        default: {
            const uint32_t value = bits_ == 16 ? valueAt<uint16_t>(row, 2 * x) : valueAt<uint32_t>(row, 4 * x);
            pixels[x] = part(value, masks_[0]) << 16 | part(value, masks_[1]) << 8 | part(value, masks_[2]);
        }
        }
    }
}

// Finds the nearest colour by the sum of squared differences, at most 3 * 255 * 255 = 195,075. The
// search ends at an exact match, the first of equally near entries wins, and an empty table gives
// 0.
uint32_t PixelForm::indexOf(uint32_t pixel) const {
    uint32_t best = 0;
    int32_t least = INT32_MAX;
    for (uint32_t i = 0; i < colors_.size() && least; ++i) {
        int32_t distance = 0;
        for (int32_t shift = 0; shift < 24; shift += 8) {
            const int32_t apart =
                static_cast<int32_t>(colors_[i] >> shift & 0xFF) - static_cast<int32_t>(pixel >> shift & 0xFF);
            distance += apart * apart;
        }
        if (distance < least) {
            least = distance;
            best = i;
        }
    }
    return best;
}

void PixelForm::write(std::span<const uint32_t> pixels, uint8_t* row) const {
    uint32_t known = ~0u, index = 0;   // most pixels are like their neighbour
    // Pixels of 1 and 4 bits are put together with |=, so what the row held before has to go
    // first.
    if (bits_ < 8) std::memset(row, 0, (pixels.size() * bits_ + 7) / 8);
    for (size_t x = 0; x < pixels.size(); ++x) {
        const uint32_t pixel = pixels[x] & white;
        if (bits_ <= 8 && pixel != known) index = indexOf(known = pixel);
        switch (bits_) {
        case 1: row[x / 8] |= static_cast<uint8_t>(index << (7 - x % 8)); break;
        case 4: row[x / 2] |= static_cast<uint8_t>(index << (x % 2 ? 0 : 4)); break;
        case 8: row[x] = static_cast<uint8_t>(index); break;
        case 24: std::memcpy(row + 3 * x, &pixel, 3); break;
        default: {
            const uint32_t value =
                placed(pixel >> 16, masks_[0]) | placed(pixel >> 8 & 0xFF, masks_[1]) | placed(pixel & 0xFF, masks_[2]);
            std::memcpy(row + x * bits_ / 8, &value, bits_ / 8);
        }
        }
    }
}

std::optional<Dib> readDibHead(const void* info, size_t size, uint32_t colors, const Context* context) {
    if (!info || size < sizeof(BITMAPCOREHEADER)) return {};
    const auto headerSize = valueAt<uint32_t>(info);
    const bool old = headerSize == sizeof(BITMAPCOREHEADER);
    if ((!old && headerSize < sizeof(BITMAPINFOHEADER)) || headerSize > 1024 || headerSize > size) return {};
    BITMAPINFOHEADER header{};
    if (old) {
        const auto core = valueAt<BITMAPCOREHEADER>(info);
        header.width = core.width;
        header.height = core.height;
        header.planes = core.planes;
        header.bitCount = core.bitCount;
    } else {
        header = valueAt<BITMAPINFOHEADER>(info);
    }
    // In 64 bits, since the absolute value of INT32_MIN doesn't fit in 32.
    const int64_t height = std::abs(int64_t(header.height));
    if (header.width < 1 || header.width > largest_side || height < 1 || height > largest_side ||
        !isDepth(header.bitCount))
        return {};
    const uint32_t bits = header.bitCount;
    const bool hasMasks = header.compression == BI_BITFIELDS && (bits == 16 || bits == 32);
    // Three cases pass: plain pixels, masks with 16 or 32 bits, and runs whose kind matches the
    // depth. Runs need a positive height, on which readDibRows relies when it places packed rows
    // from the bottom.
    if (header.compression != BI_RGB && !hasMasks &&
        !(header.height > 0 &&
          ((header.compression == BI_RLE8 && bits == 8) || (header.compression == BI_RLE4 && bits == 4))))
        return {};

    // Behind the header: the masks, when it has no room for them itself; then the colours.
    size_t at = headerSize;
    // A header of 52 bytes or more holds the masks at offset 40. A shorter one has them right
    // behind it; then masks equals at, and the colours begin 12 bytes later.
    const size_t masks = headerSize >= 52 ? sizeof header : at;
    if (hasMasks && masks == at) at += 12;
    const size_t most = bits <= 8 ? size_t{1} << bits : 0;
    // A count of 0 means a full table for up to 8 bits. Deeper pictures may have a table too, but
    // it is merely skipped. With 8 bits, a header of 40 bytes and no count, the rows begin at 40 +
    // 256 * 4 = 1,064.
    const size_t count = header.colorsUsed ? header.colorsUsed : most;
    const size_t entrySize = colors == DIB_PAL_COLORS ? 2 : old ? 3 : 4;
    if ((most && count > most) || count > 0x10000 || at + count * entrySize > size) return {};

    std::vector<PALETTEENTRY> table;
    const std::vector<PALETTEENTRY> chosen = colors == DIB_PAL_COLORS ? paletteOf(context) : table;
    for (size_t i = 0; most && i < count; ++i) {
        const auto* entry = static_cast<const uint8_t*>(info) + at + i * entrySize;
        if (colors == DIB_PAL_COLORS) {
            const auto index = valueAt<uint16_t>(entry);
            table.push_back(index < chosen.size() ? chosen[index] : PALETTEENTRY{});
        } else {
            table.push_back({entry[2], entry[1], entry[0], 0});
        }
    }
    Dib dib{header.width,     static_cast<int32_t>(height), header.height < 0,     bits, header.compression,
            header.imageSize, at + count * entrySize,       PixelForm(bits, table)};
    if (hasMasks)
        dib.form.setMasks(valueAt<uint32_t>(info, masks), valueAt<uint32_t>(info, masks + 4),
                          valueAt<uint32_t>(info, masks + 8));
    return dib;
}

std::optional<DibFile> readDibFile(const void* bytes, size_t size) {
    constexpr uint16_t begins_file = 0x4D42;   // "BM"
    BITMAPFILEHEADER file{};
    // Too few bytes for a file header leave file zeroed, so its type doesn't match and the bytes
    // are tried as a bare picture header.
    if (size >= sizeof file) file = valueAt<BITMAPFILEHEADER>(bytes);
    const bool hasHead = file.type == begins_file;
    const size_t info = hasHead ? sizeof file : 0, given = hasHead ? file.bitsOffset : 0;
    const auto dib = readDibHead(static_cast<const uint8_t*>(bytes) + info, size - info, DIB_RGB_COLORS, nullptr);
    if (!dib) return std::nullopt;
    // Rows can't begin inside the header or the colours, so a smaller offset gives way to their
    // end. The check below lets callers subtract bits from size without wrapping.
    const size_t bits = std::max(given, info + dib->headSize);   // some writers leave it out
    return bits <= size ? std::optional(DibFile{*dib, info, bits}) : std::nullopt;
}

std::shared_ptr<Picture> readDibRows(const Dib& dib, const void* bits, size_t size, int32_t first, int32_t rows) {
    rows = std::min(rows, dib.height - first);
    if (!bits || first < 0 || rows < 1) return nullptr;
    const auto* bytes = static_cast<const uint8_t*>(bits);
    std::vector<uint32_t> pixels(static_cast<size_t>(dib.width));
    if (dib.isPacked()) {
        // The most that a sensible writer needs; and a few bytes don't make a huge picture.
        const size_t area = static_cast<size_t>(dib.width) * static_cast<size_t>(dib.height);
        // With unknown_size this is what bounds the unpacker. Without imageSize it allows two
        // bytes for each pixel and four for each row: 100 by 50 pixels give 10,000 + 200 + 4.
        size = std::min(size, dib.imageSize ? dib.imageSize : 2 * area + 4 * static_cast<size_t>(dib.height) + 4);
        // A run covers at most 255 pixels, so above 2^20 pixels less than one byte for 256 of them
        // is refused, before memory is taken for the indexes.
        if (area > (1u << 20) && area / 256 > size) return nullptr;
        Unpacker unpacker(dib, {bytes, size});
        if (!unpacker.unpack()) return nullptr;
        auto picture = Picture::make(dib.width, rows, 1);
        for (int32_t row = 0; picture && row < rows; ++row) {
            for (int32_t x = 0; x < dib.width; ++x)
                pixels[static_cast<size_t>(x)] = dib.form.colorAt(unpacker.indexAt(x, first + row));
            writeRow(*picture, rows - 1 - row, pixels.data());
        }
        return picture;
    }
    // Plain bytes begin with the row `first`, unlike packed ones, which begin with row 0; so
    // `first` isn't added from here on. Dividing avoids a product that could overflow, and lets
    // unknown_size pass.
    if (size / dib.rowBytes() < static_cast<size_t>(rows)) return nullptr;
    auto picture = Picture::make(dib.width, rows, 1);
    for (int32_t row = 0; picture && row < rows; ++row) {
        dib.form.read(bytes + static_cast<size_t>(row) * dib.rowBytes(), pixels);
        writeRow(*picture, dib.fromTop ? row : rows - 1 - row, pixels.data());
    }
    return picture;
}

std::shared_ptr<Picture> readDib(const Dib& dib, const void* bits, size_t size) {
    return readDibRows(dib, bits, size, 0, dib.height);
}

}   // namespace platform::drawing
