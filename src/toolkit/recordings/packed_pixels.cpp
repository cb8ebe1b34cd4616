// Pixels as a metafile with a single picture, as windows keep and print documents.
//
// Texts and sheets have few colours and much white. So most pictures take a byte for each pixel, and runs of equal ones two. The edges of
// letters in many colours have more shades than a byte can tell: then rare ones are told by others that hardly differ.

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

// Colours by number; empty for photographs.
struct Palette {
    explicit Palette(const Pixels& pixels) {
        constexpr size_t most_shades = 1 << 14;
        std::unordered_map<uint32_t, uint32_t> runs;
        uint32_t last = ~0u;
        for (int32_t y = 0; y < pixels.size.cy; ++y)
            for (int32_t x = 0; x < pixels.size.cx; ++x) {
                const uint32_t color = pixels.at(x, y);
                if (color == std::exchange(last, color)) continue;
                if (++runs[color] == 1 && runs.size() > most_shades) return;
            }
        std::vector<std::pair<uint32_t, uint32_t>> shades;   // the most frequent first
        for (const auto& [color, count] : runs) shades.emplace_back(~count, color);
        std::ranges::sort(shades);
        for (const int32_t difference : {0, 4, 8, 16})   // of 255
            if (take(shades, difference)) return;
        colors.clear();
    }
    std::vector<uint32_t> colors;
    std::unordered_map<uint32_t, uint8_t> numbers;

private:
    bool take(const std::vector<std::pair<uint32_t, uint32_t>>& shades, int32_t difference) {
        const auto part = [](uint32_t color, int32_t shift) { return static_cast<int32_t>(color >> shift & 0xFF); };
        colors.clear();
        for (const auto& [order, shade] : shades) {
            const auto isNear = [&, shade = shade](uint32_t color) {
                return std::abs(part(color, 0) - part(shade, 0)) <= difference &&
                       std::abs(part(color, 8) - part(shade, 8)) <= difference &&
                       std::abs(part(color, 16) - part(shade, 16)) <= difference;
            };
            const auto found = difference ? std::ranges::find_if(colors, isNear) : colors.end();
            numbers[shade] = static_cast<uint8_t>(found - colors.begin());
            if (found != colors.end()) continue;
            if (colors.size() == 256) return false;
            colors.push_back(shade);
        }
        return true;
    }
};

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

Bytes dibOf(const Pixels& pixels) {
    const Palette palette(pixels);
    const bool isPacked = !palette.colors.empty();
    BITMAPINFOHEADER header{};
    header.size = sizeof header;
    header.width = pixels.size.cx;
    header.height = pixels.size.cy;
    header.planes = 1;
    header.bitCount = isPacked ? 8 : 24;
    header.compression = isPacked ? BI_RLE8 : BI_RGB;
    header.colorsUsed = static_cast<uint32_t>(palette.colors.size());
    Bytes out(sizeof header);
    for (const uint32_t color : palette.colors) append(out, color);
    const size_t begin = out.size();
    for (int32_t y = pixels.size.cy; y-- > 0;) {
        if (isPacked) {
            appendRuns(out, pixels, y, palette);
            append(out, std::array<uint8_t, 2>{0, y == 0});   // the end of the row, or of all
            continue;
        }
        for (int32_t x = 0; x < pixels.size.cx; ++x) {
            const uint32_t color = pixels.at(x, y);
            const auto* const pixel = reinterpret_cast<const uint8_t*>(&color);
            out.insert(out.end(), pixel, pixel + 3);
        }
        out.resize((out.size() - begin + 3) / 4 * 4 + begin);
    }
    header.imageSize = static_cast<uint32_t>(out.size() - begin);
    std::memcpy(out.data(), &header, sizeof header);
    if (out.size() % 2) out.push_back(0);
    return out;
}

// Its parameters, from the last one to the first.
void appendRecord(Bytes& out, Call call, std::initializer_list<uint16_t> parameters, const Bytes& data = {}) {
    append(out, static_cast<uint32_t>(3 + parameters.size() + data.size() / 2));
    append(out, static_cast<uint16_t>(call));
    for (const uint16_t parameter : parameters) append(out, parameter);
    out.insert(out.end(), data.begin(), data.end());
}

}   // namespace

HMETAFILE platform::metafileOfPixels(const uint32_t* first, SIZE size) try {
    const Pixels pixels{first, size};
    const auto width = static_cast<uint16_t>(pixels.size.cx), height = static_cast<uint16_t>(pixels.size.cy);
    const Bytes dib = dibOf(pixels);
    Bytes out(sizeof(METAHEADER));
    appendRecord(out, Call::set_window_origin, {0, 0});
    appendRecord(out, Call::set_window_extent, {height, width});
    appendRecord(out, Call::set_stretch_mode, {HALFTONE});   // smaller on a screen, thin lines would be missing
    appendRecord(out, Call::stretch_dib,
                 {SRCCOPY & 0xFFFF, SRCCOPY >> 16, DIB_RGB_COLORS, height, width, 0, 0, height, width, 0, 0}, dib);
    appendRecord(out, Call{}, {});
    const METAHEADER header{1,     sizeof header / 2,
                            0x300, static_cast<uint32_t>(out.size() / 2),
                            0,     static_cast<uint32_t>(14 + dib.size() / 2),
                            0};
    std::memcpy(out.data(), &header, sizeof header);
    return SetMetaFileBitsEx(static_cast<uint32_t>(out.size()), out.data());
} catch (const std::exception&) {
    return 0;
}
