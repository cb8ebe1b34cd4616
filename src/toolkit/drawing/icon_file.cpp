// Contents of .ico and .cur files: a directory of pictures, each in the form of a bitmap whose height counts its mask too.
// A moving pointer (.ani) has several such files in the pieces of a RIFF file; here it stands still.

#include <cstring>

#include "platform/within_memory.h"
#include "toolkit/drawing/dib.h"
#include "toolkit/drawing/icon.h"

namespace platform::drawing {

namespace {

struct __attribute__((packed)) Directory {
    uint16_t reserved, type, count;   // type: 1 icons, 2 cursors
};
static_assert(sizeof(Directory) == 6);

struct __attribute__((packed)) Entry {
    uint8_t width, height, colors, reserved;   // a side of 0 is 256
    uint16_t hotX, hotY;                       // of an icon: planes and bits of a pixel
    uint32_t size, offset;
};
static_assert(sizeof(Entry) == 16);

int32_t side(uint8_t stored) {
    return stored ? stored : 256;
}

// The first picture file in a moving pointer, or all bytes of another file.
std::span<const uint8_t> firstFrame(std::span<const uint8_t> file) {
    struct {
        char name[4];
        uint32_t size;
    } piece;
    const auto is = [](const void* bytes, const char* name) { return !std::memcmp(bytes, name, 4); };
    if (file.size() < 12 || !is(file.data(), "RIFF") || !is(file.data() + 8, "ACON")) return file;
    for (size_t at = 12; file.size() - at >= sizeof piece;) {
        std::memcpy(&piece, file.data() + at, sizeof piece);
        at += sizeof piece;
        if (is(piece.name, "LIST") && file.size() - at >= 4) {   // a list's pieces follow its kind
            at += 4;
            continue;
        }
        if (piece.size > file.size() - at) break;
        if (is(piece.name, "icon")) return file.subspan(at, piece.size);
        at = std::min(file.size(), at + piece.size + (piece.size & 1));
    }
    return {};
}

std::unique_ptr<Icon> readPicture(const uint8_t* bytes, size_t size) {
    BITMAPINFOHEADER header;
    if (size < sizeof header) return nullptr;
    const auto found = readDibHead(bytes, size, DIB_RGB_COLORS, nullptr);
    if (!found || found->isPacked() || found->fromTop || found->height < 2) return nullptr;
    Dib dib = *found;
    dib.height /= 2;
    const size_t maskRow = (static_cast<size_t>(dib.width) + 31) / 32 * 4;
    if (dib.width > 1024 || dib.height > 1024 ||
        size - dib.headSize < dib.bytes() + maskRow * static_cast<size_t>(dib.height))
        return nullptr;

    auto icon = std::make_unique<Icon>(dib.width, dib.height);
    icon->twoColors = dib.bitsPerPixel == 1;
    const uint8_t *colors = bytes + dib.headSize, *mask = colors + dib.bytes();
    const auto width = static_cast<size_t>(dib.width);
    for (int32_t row = 0; row < dib.height; ++row) {
        uint32_t* pixels = &icon->pixels[static_cast<size_t>(dib.height - 1 - row) * width];
        uint8_t* keeps = &icon->keeps[static_cast<size_t>(dib.height - 1 - row) * width];
        const uint8_t* from = colors + static_cast<size_t>(row) * dib.rowBytes();
        dib.form.read(from, {pixels, width});
        for (size_t x = 0; x < width; ++x) {
            keeps[x] = mask[static_cast<size_t>(row) * maskRow + x / 8] >> (7 - x % 8) & 1;
            if (dib.bitsPerPixel == 32) pixels[x] |= static_cast<uint32_t>(from[4 * x + 3]) << 24;
            icon->hasShares |= pixels[x] >> 24 != 0;
        }
    }
    return icon;
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

// The picture of just that size is the best one, else the smallest that is larger, else the largest; among equals the one
// with the most colours.
HICON platform::readIcon(const void* bytes, size_t size, int32_t width, int32_t height) {
    const auto frame = firstFrame({static_cast<const uint8_t*>(bytes), bytes ? size : 0});
    const uint8_t* file = frame.data();
    size = frame.size();
    Directory directory;
    if (!file || size < sizeof directory) return static_cast<HICON>(refuse(ERROR_INVALID_PARAMETER));
    std::memcpy(&directory, file, sizeof directory);
    if (directory.reserved || (directory.type != 1 && directory.type != 2) ||
        (size - sizeof directory) / sizeof(Entry) < directory.count)
        return static_cast<HICON>(refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [&] {
        std::unique_ptr<Icon> best;
        int64_t bestRank = -1;
        for (size_t i = 0; i < directory.count; ++i) {
            Entry entry;
            std::memcpy(&entry, file + sizeof directory + i * sizeof entry, sizeof entry);
            BITMAPINFOHEADER header;
            if (entry.offset > size || size - entry.offset < entry.size || entry.size < sizeof header) continue;
            std::memcpy(&header, file + entry.offset, sizeof header);
            const int32_t across = side(entry.width) - width, down = side(entry.height) - height;
            const int64_t apart = std::abs(across) + std::abs(down);
            const int64_t rank =
                ((across >= 0 && down >= 0 ? 2000 : 1000) - apart) * 64 + std::min<int64_t>(header.bitCount, 32);
            if (rank <= bestRank) continue;
            auto icon = readPicture(file + entry.offset, entry.size);
            if (!icon) continue;
            icon->isCursor = directory.type == 2;
            icon->hotX = icon->isCursor ? entry.hotX : static_cast<uint32_t>(icon->width / 2);
            icon->hotY = icon->isCursor ? entry.hotY : static_cast<uint32_t>(icon->height / 2);
            best = std::move(icon);
            bestRank = rank;
        }
        return best ? addThing(std::move(best)) : static_cast<HICON>(refuse(ERROR_INVALID_PARAMETER));
    });
}
