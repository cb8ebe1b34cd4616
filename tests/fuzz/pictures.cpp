// Damages bitmaps, icons and cursors, and reads them: `fuzz_pictures ROUNDS [SEED]`.
//
// Whatever they say, no reader may crash, hang or take memory without an end. What was read is drawn, so that its measures
// are true.

#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "toolkit/drawing.h"

namespace {

std::mt19937 dice;

uint32_t upTo(size_t limit) {
    return dice() % static_cast<uint32_t>(limit);
}

template <class Record>
std::string bytesOf(const Record& record) {
    return std::string(reinterpret_cast<const char*>(&record), sizeof record);
}

std::string noise(size_t size) {
    std::string bytes(size, '\0');
    for (char& byte : bytes) byte = static_cast<char>(dice() % (upTo(3) ? 256 : 4));   // small ones are often commands
    return bytes;
}

std::string someDib(bool icon) {
    constexpr uint16_t depths[] = {1, 4, 8, 16, 24, 32};
    const uint16_t bits = depths[upTo(6)];
    const int32_t width = 1 + static_cast<int32_t>(upTo(40)), height = 1 + static_cast<int32_t>(upTo(40));
    const bool old = !icon && upTo(5) == 0, packed = !icon && !old && (bits == 4 || bits == 8) && upTo(2);
    const size_t rowBytes = (static_cast<size_t>(width) * bits + 31) / 32 * 4,
                 maskBytes = icon ? (static_cast<size_t>(width) + 31) / 32 * 4 : 0,
                 colors = bits <= 8 ? size_t{1} << bits : 0;
    std::string head;
    if (old) {
        head = bytesOf(BITMAPCOREHEADER{12, static_cast<uint16_t>(width), static_cast<uint16_t>(height), 1, bits});
    } else {
        BITMAPINFOHEADER header{40, width, icon ? 2 * height : height, 1, bits, 0, 0, 0, 0, 0, 0};
        if (packed) header.compression = bits == 8 ? BI_RLE8 : BI_RLE4;
        if (!icon && !packed && upTo(4) == 0) header.height = -height;
        head = bytesOf(header);
    }
    return head + noise(colors * (old ? 3 : 4)) + noise((rowBytes + maskBytes) * static_cast<size_t>(height)) +
           (packed ? std::string("\0\1", 2) : "");
}

std::string someFile() {
    if (upTo(2)) {
        const std::string dib = someDib(false);
        if (upTo(8) == 0) return dib;
        return bytesOf(BITMAPFILEHEADER{0x4D42, static_cast<uint32_t>(14 + dib.size()), {}, upTo(3) ? 0u : 54u}) + dib;
    }
    const auto count = static_cast<uint16_t>(1 + upTo(3));
    std::string directory = bytesOf(uint16_t{0}) + bytesOf(static_cast<uint16_t>(1 + upTo(2))) + bytesOf(count), rest;
    for (uint16_t i = 0; i < count; ++i) {
        const std::string dib = someDib(true);
        directory += noise(8) + bytesOf(static_cast<uint32_t>(dib.size())) +
                     bytesOf(static_cast<uint32_t>(6 + 16 * count + rest.size()));
        rest += dib;
    }
    const std::string icons = directory + rest;
    if (upTo(4)) return icons;
    const auto sized = [](const std::string& contents) {
        return bytesOf(static_cast<uint32_t>(contents.size())) + contents;
    };
    return "RIFF" + sized("ACONLIST" + sized("framicon" + sized(icons)));
}

// Mostly in the first bytes, where measures and counts are.
void damage(std::string& bytes) {
    constexpr uint32_t bad[] = {0, 1, 0xFF, 0x7FFF, 0xFFFF, 0x10000, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
    for (uint32_t times = upTo(4); times; --times) {
        const size_t at = upTo(upTo(3) ? std::min<size_t>(bytes.size(), 80) : bytes.size());
        switch (upTo(4)) {
        case 0: bytes[at] = static_cast<char>(dice()); break;
        case 1: bytes[at] = static_cast<char>(bytes[at] ^ 1 << upTo(8)); break;
        case 2:
            std::memcpy(&bytes[at], &bad[upTo(std::size(bad))], std::min<size_t>(1 + upTo(4), bytes.size() - at));
            break;
        case 3: bytes.resize(at + 1); break;
        }
    }
}

}   // namespace

int main(int count, char** words) {
    const int rounds = count > 1 ? std::atoi(words[1]) : 30000;
    dice.seed(count > 2 ? static_cast<uint32_t>(std::atoi(words[2])) : 1);
    const HDC canvas = CreateCompatibleDC(0), source = CreateCompatibleDC(0);
    const HBITMAP page = CreateBitmap(64, 64, 1, 24, nullptr);
    SelectObject(canvas, page);
    int bitmaps = 0, icons = 0;
    for (int round = 0; round < rounds; ++round) {
        std::string bytes = someFile();
        damage(bytes);
        alarm(20);
        // In a block of just this size, so that the sanitizer sees each byte that is read after its end.
        const auto copy = std::make_unique<char[]>(bytes.size());
        std::memcpy(copy.get(), bytes.data(), bytes.size());
        if (const HBITMAP bitmap = platform::readBitmap(copy.get(), bytes.size())) {
            const HGDIOBJ before = SelectObject(source, bitmap);
            BitBlt(canvas, 0, 0, 64, 64, source, 0, 0, SRCCOPY);
            SelectObject(source, before);
            DeleteObject(bitmap);
            ++bitmaps;
        }
        if (const HICON icon = platform::readIcon(copy.get(), bytes.size())) {
            DrawIcon(canvas, 3, 3, icon, static_cast<int32_t>(upTo(80)), 0);
            DestroyIcon(icon);
            ++icons;
        }
    }
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    std::printf("%d files, %d read as bitmaps, %d as icons; %ld MB at most\n", rounds, bitmaps, icons,
                used.ru_maxrss / 1024);
    return used.ru_maxrss > 2'000'000;
}
