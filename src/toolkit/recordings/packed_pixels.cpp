// Pixels as a metafile, as windows keep and print documents.
//
// Texts and sheets have few colours and much white. So most pictures take a byte for each pixel, and runs of equal ones two. The edges of
// letters in many colours have more shades than a byte can tell: then rare ones are told by others that hardly differ.
//
// Photographs keep all their shades: each is drawn on the page as a picture of its own. So a page with a small one takes little more than that.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <unordered_map>
#include <utility>
#include <vector>

#include "toolkit/metafile.h"
#include "toolkit/recordings/call.h"

using platform::drawing::Call;

namespace {

using Bytes = std::vector<uint8_t>;

template <class Value>
void append(Bytes& out, const Value& value) {
    const auto* const bytes = reinterpret_cast<const uint8_t*>(&value);
    out.insert(out.end(), bytes, bytes + sizeof value);
}

struct Pixels {
    const uint32_t* first;
    SIZE size;

    uint32_t at(int32_t x, int32_t y) const { return first[static_cast<size_t>(y) * size.cx + x] & 0xFFFFFF; }
};

// The most frequent ones first. Photographs have more than are counted.
std::vector<uint32_t> shadesOf(const Pixels& pixels) {
    constexpr size_t most_shades = 1 << 16;
    std::unordered_map<uint32_t, uint32_t> runs;
    uint32_t last = ~0u;
    for (int32_t y = 0; y < pixels.size.cy; ++y)
        for (int32_t x = 0; x < pixels.size.cx; ++x) {
            const uint32_t color = pixels.at(x, y);
            if (color == std::exchange(last, color)) continue;
            if (const auto found = runs.find(color); found != runs.end())
                ++found->second;
            else if (runs.size() < most_shades)
                runs.emplace(color, 1);
        }
    std::vector<std::pair<uint32_t, uint32_t>> order;
    for (const auto& [color, count] : runs) order.emplace_back(~count, color);
    std::ranges::sort(order);
    std::vector<uint32_t> shades;
    for (const auto& [count, color] : order) shades.push_back(color);
    return shades;
}

// Colours by number.
struct Palette {
    static constexpr size_t most_colors = 256;

    std::vector<uint32_t> colors;
    std::unordered_map<uint32_t, uint8_t> numbers;

    // Gives the shade the number of a colour that differs by so much of 255 at most.
    bool addAsNear(uint32_t shade, int32_t difference) {
        const auto part = [](uint32_t color, int32_t shift) { return static_cast<int32_t>(color >> shift & 0xFF); };
        const auto found = std::ranges::find_if(colors, [&](uint32_t color) {
            return std::abs(part(color, 0) - part(shade, 0)) <= difference &&
                   std::abs(part(color, 8) - part(shade, 8)) <= difference &&
                   std::abs(part(color, 16) - part(shade, 16)) <= difference;
        });
        if (found == colors.end()) return false;
        numbers[shade] = static_cast<uint8_t>(found - colors.begin());
        return true;
    }
    bool add(uint32_t shade) {
        if (colors.size() == most_colors) return false;
        numbers[shade] = static_cast<uint8_t>(colors.size());
        colors.push_back(shade);
        return true;
    }
};

constexpr int32_t most_difference = 16;

// For pages without photographs. Empty when the shades are too many.
Palette paletteOf(const std::vector<uint32_t>& shades) {
    constexpr size_t most_shades = 1 << 14;
    if (shades.size() > most_shades) return {};
    for (const int32_t difference : {0, 4, 8, most_difference}) {
        Palette palette;
        if (std::ranges::all_of(shades, [&](uint32_t shade) {
                return (difference && palette.addAsNear(shade, difference)) || palette.add(shade);
            }))
            return palette;
    }
    return {};
}

// Takes the photographs off the page, which is white there afterwards, or whatever else it has most. The palette tells the colours of the rest.
// They are looked for by tiles: letters have few pixels of rare shades, and these hardly differ from frequent ones.
std::vector<RECT> cutPhotographs(std::vector<uint32_t>& page, SIZE size, const std::vector<uint32_t>& shades,
                                 Palette* palette) {
    constexpr int32_t tile = 32, most_rare = tile * tile / 16;
    for (const uint32_t shade : shades)
        if (!palette->add(shade)) break;
    const Pixels pixels{page.data(), size};
    const auto isPhotograph = [&](const RECT& part) {
        int32_t rare = 0;
        for (int32_t y = part.top; y < part.bottom; ++y)
            for (int32_t x = part.left; x < part.right; ++x) {
                const uint32_t color = pixels.at(x, y);
                const auto found = palette->numbers.find(color);
                if (found != palette->numbers.end() && palette->colors[found->second] == color) continue;
                if (++rare > most_rare) return true;
                if (found == palette->numbers.end() && !palette->addAsNear(color, most_difference)) return true;
            }
        return false;
    };
    std::vector<RECT> photographs;   // one below the other
    for (int32_t top = 0; top < size.cy; top += tile) {
        RECT row{size.cx, top, 0, std::min(top + tile, size.cy)};
        for (int32_t left = 0; left < size.cx; left += tile) {
            const int32_t right = std::min(left + tile, size.cx);
            if (!isPhotograph({left, row.top, right, row.bottom})) continue;
            row.left = std::min(row.left, left);
            row.right = right;
        }
        if (row.isEmpty()) continue;
        if (photographs.empty() || photographs.back().bottom != top) {
            photographs.push_back(row);
        } else {
            RECT& above = photographs.back();
            above = {std::min(above.left, row.left), above.top, std::max(above.right, row.right), row.bottom};
        }
    }
    for (const RECT& photograph : photographs)
        for (int32_t y = photograph.top; y < photograph.bottom; ++y)
            std::fill_n(page.begin() + ptrdiff_t{y} * size.cx + photograph.left, photograph.width(),
                        palette->colors[0]);
    return photographs;
}

// A row as runs: a count and a colour. Pixels that differ from each other are runs of one, which costs little: they are few.
void appendRuns(Bytes& out, const Pixels& pixels, int32_t y, const Palette& palette) {
    constexpr int32_t longest = 255;
    for (int32_t x = 0; x < pixels.size.cx;) {
        const uint32_t color = pixels.at(x, y);
        int32_t end = x + 1;
        while (end < pixels.size.cx && end - x < longest && pixels.at(end, y) == color) ++end;
        out.push_back(static_cast<uint8_t>(end - x));
        out.push_back(palette.numbers.at(color));
        x = end;
    }
}

Bytes dibOf(SIZE size, const Palette& palette, const auto& appendRow) {
    const bool isPacked = !palette.colors.empty();
    BITMAPINFOHEADER header{};
    header.size = sizeof header;
    header.width = size.cx;
    header.height = size.cy;
    header.planes = 1;
    header.bitCount = isPacked ? 8 : 24;
    header.compression = isPacked ? BI_RLE8 : BI_RGB;
    header.colorsUsed = static_cast<uint32_t>(palette.colors.size());
    Bytes out(sizeof header);
    for (const uint32_t color : palette.colors) append(out, color);
    const size_t begin = out.size();
    for (int32_t y = size.cy; y-- > 0;) appendRow(out, y);
    header.imageSize = static_cast<uint32_t>(out.size() - begin);
    std::memcpy(out.data(), &header, sizeof header);
    if (out.size() % 2) out.push_back(0);
    return out;
}

Bytes packedDib(const Pixels& pixels, const Palette& palette) {
    return dibOf(pixels.size, palette, [&](Bytes& out, int32_t y) {
        appendRuns(out, pixels, y, palette);
        append(out, std::array<uint8_t, 2>{0, y == 0});   // the end of the row, or of all
    });
}

Bytes photographDib(const Pixels& pixels, const RECT& part) {
    return dibOf({part.width(), part.height()}, {}, [&](Bytes& out, int32_t y) {
        for (int32_t x = part.left; x < part.right; ++x) {
            const uint32_t color = pixels.at(x, part.top + y);
            const auto* const pixel = reinterpret_cast<const uint8_t*>(&color);
            out.insert(out.end(), pixel, pixel + 3);
        }
        out.resize(out.size() + static_cast<size_t>(part.width() % 4));   // rows of whole words
    });
}

// Its parameters, from the last one to the first.
void appendRecord(Bytes& out, Call call, std::initializer_list<uint16_t> parameters, const Bytes& data = {}) {
    append(out, static_cast<uint32_t>(3 + parameters.size() + data.size() / 2));
    append(out, static_cast<uint16_t>(call));
    for (const uint16_t parameter : parameters) append(out, parameter);
    out.insert(out.end(), data.begin(), data.end());
}

void appendPicture(Bytes& out, const RECT& place, const Bytes& dib) {
    const auto x = static_cast<uint16_t>(place.left), y = static_cast<uint16_t>(place.top);
    const auto width = static_cast<uint16_t>(place.width()), height = static_cast<uint16_t>(place.height());
    appendRecord(out, Call::stretch_dib,
                 {SRCCOPY & 0xFFFF, SRCCOPY >> 16, DIB_RGB_COLORS, height, width, 0, 0, height, width, y, x}, dib);
}

}   // namespace

HMETAFILE platform::metafileOfPixels(const uint32_t* first, SIZE size) try {
    const Pixels pixels{first, size};
    const std::vector<uint32_t> shades = shadesOf(pixels);
    Palette palette = paletteOf(shades);
    std::vector<uint32_t> page;
    std::vector<RECT> photographs;
    if (palette.colors.empty()) {
        page.assign(first, first + static_cast<size_t>(size.cx) * size.cy);
        photographs = cutPhotographs(page, size, shades, &palette);
    }
    Bytes out(sizeof(METAHEADER));
    appendRecord(out, Call::set_window_origin, {0, 0});
    appendRecord(out, Call::set_window_extent, {static_cast<uint16_t>(size.cy), static_cast<uint16_t>(size.cx)});
    appendRecord(out, Call::set_stretch_mode, {HALFTONE});   // smaller on a screen, thin lines would be missing
    size_t largest = 0;
    const auto add = [&](const RECT& place, const Bytes& dib) {
        const size_t before = out.size();
        appendPicture(out, place, dib);
        largest = std::max(largest, out.size() - before);
    };
    add({0, 0, size.cx, size.cy}, packedDib(page.empty() ? pixels : Pixels{page.data(), size}, palette));
    for (const RECT& photograph : photographs) add(photograph, photographDib(pixels, photograph));
    appendRecord(out, Call{}, {});
    const METAHEADER header{
        1, sizeof header / 2, 0x300, static_cast<uint32_t>(out.size() / 2), 0, static_cast<uint32_t>(largest / 2), 0};
    std::memcpy(out.data(), &header, sizeof header);
    return SetMetaFileBitsEx(static_cast<uint32_t>(out.size()), out.data());
} catch (const std::exception&) {
    return 0;
}
