// Damages metafiles, and plays and lists them: `fuzz_metafiles ROUNDS [SEED]`.
//
// Whatever their records say, nothing outside them is read, playing ends, and no object stays behind.

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <random>
#include <string>

#include "../known_leaks.h"
#include "toolkit/drawing/objects.h"
#include "toolkit/font.h"
#include "toolkit/metafile.h"

namespace {

std::mt19937 dice;

uint32_t upTo(size_t limit) {
    return dice() % static_cast<uint32_t>(limit);
}

constexpr uint16_t functions[] = {0x001E, 0x0035, 0x00F7, 0x0102, 0x0103, 0x0104, 0x0106, 0x0107, 0x0108, 0x0127,
                                  0x012A, 0x012B, 0x012C, 0x012D, 0x012E, 0x0142, 0x01F0, 0x01F9, 0x0201, 0x0209,
                                  0x020A, 0x020B, 0x020C, 0x020D, 0x020E, 0x020F, 0x0211, 0x0213, 0x0214, 0x0220,
                                  0x0228, 0x0234, 0x02FA, 0x02FB, 0x02FC, 0x0324, 0x0325, 0x0410, 0x0412, 0x0415,
                                  0x0416, 0x0418, 0x041B, 0x041F, 0x0429, 0x0521, 0x0538, 0x061C, 0x061D, 0x0626,
                                  0x06FF, 0x0817, 0x081A, 0x0830, 0x0940, 0x0A32, 0x0B41, 0x0D33, 0x0F43};

// One that the system has made, with all kinds of records.
std::string someFile() {
    const HDC context = CreateMetaFile(nullptr), source = CreateCompatibleDC(0);
    const HBITMAP bitmap = CreateBitmap(9, 7, 1, upTo(2) ? 1 : 24, nullptr);
    const HGDIOBJ before = SelectObject(source, bitmap);
    const auto some = [] { return static_cast<int32_t>(upTo(80)) - 8; };
    for (uint32_t steps = 3 + upTo(12); steps; --steps) {
        HGDIOBJ object = 0;
        const POINT points[] = {{some(), some()}, {some(), some()}, {some(), some()}};
        switch (upTo(14)) {
        case 0: object = CreatePen(upTo(7), some(), dice()); break;
        case 1: object = CreateHatchBrush(upTo(6), dice()); break;
        case 2: object = CreatePatternBrush(bitmap); break;
        case 3: object = CreateFontA(some(), 0, some(), 0, 400, 0, 0, 0, 0, 0, 0, 0, 0, "Arial"); break;
        case 4: object = CreateEllipticRgn(some(), some(), some(), some()); break;
        case 5: Polygon(context, points, 3); break;
        case 6: Ellipse(context, some(), some(), some(), some()); break;
        case 7: Pie(context, some(), some(), some(), some(), some(), some(), some(), some()); break;
        case 8: TextOutA(context, some(), some(), "some text", 9); break;
        case 9: BitBlt(context, some(), some(), 9, 7, source, 0, 0, SRCCOPY); break;
        case 10: StretchBlt(context, some(), some(), some(), some(), source, 1, 1, 5, 5, SRCINVERT); break;
        case 11: SaveDC(context); break;
        case 12: SetMapMode(context, 1 + static_cast<int32_t>(upTo(8))); break;
        case 13: SetWindowExtEx(context, some(), some(), nullptr); break;
        }
        if (!object) continue;
        SelectObject(context, object);
        DeleteObject(object);
    }
    SelectObject(source, before);
    DeleteObject(bitmap);
    DeleteDC(source);
    const HMETAFILE metafile = CloseMetaFile(context);
    std::string bytes(GetMetaFileBitsEx(metafile, 0, nullptr), '\0');
    GetMetaFileBitsEx(metafile, static_cast<uint32_t>(bytes.size()), bytes.data());
    DeleteMetaFile(metafile);
    return bytes;
}

// Adds records of noise, then changes some words.
void damage(std::string& bytes) {
    const std::string end = bytes.substr(bytes.size() - 6);
    for (uint32_t more = upTo(6); more; --more) {
        const uint32_t size = 3 + upTo(40);
        std::string record(size * 2, '\0');
        std::memcpy(record.data(), &size, 4);
        std::memcpy(&record[4], &functions[upTo(std::size(functions))], 2);
        for (size_t i = 6; i < record.size(); i += 2) {
            const auto word = static_cast<uint16_t>(upTo(4) ? upTo(64) : dice());
            std::memcpy(&record[i], &word, 2);
        }
        bytes.insert(upTo(2) ? 18 : bytes.size() - end.size(), record);
    }
    constexpr uint16_t bad[] = {0, 1, 0xFF, 0x7FFF, 0x8000, 0xFFFF};
    for (uint32_t times = upTo(5); times; --times) {
        const size_t at = 6 + upTo(bytes.size() / 2 - 4) * 2;
        if (upTo(6) == 0)
            bytes.resize(at + 12);
        else
            std::memcpy(&bytes[at], upTo(3) ? &bad[upTo(std::size(bad))] : &functions[upTo(std::size(functions))], 2);
    }
}

}   // namespace

int main(int count, char** words) {
    const int rounds = count > 1 ? std::atoi(words[1]) : 10000;
    dice.seed(count > 2 ? static_cast<uint32_t>(std::atoi(words[2])) : 1);
    const HDC canvas = CreateCompatibleDC(0);
    const HBITMAP page = CreateBitmap(64, 64, 1, 24, nullptr);
    SelectObject(canvas, page);
    int whole = 0;
    for (int round = 0; round < rounds; ++round) {
        std::string bytes = someFile();
        damage(bytes);
        alarm(20);
        const auto [contexts, objects] = platform::drawing::countThings();
        if (const HMETAFILE metafile = SetMetaFileBitsEx(static_cast<uint32_t>(bytes.size()), bytes.data())) {
            whole += PlayMetaFile(canvas, metafile);
            const HDC again = CreateMetaFile(nullptr);
            PlayMetaFile(again, metafile);
            DeleteMetaFile(CloseMetaFile(again));
            DeleteMetaFile(metafile);
        }
        const auto [contextsLeft, objectsLeft] = platform::drawing::countThings();
        if (contextsLeft != contexts || objectsLeft != objects) {
            std::printf("round %d leaves %d contexts and %d objects\n", round, contextsLeft - contexts,
                        objectsLeft - objects);
            return 1;
        }
    }
    std::printf("%d metafiles, %d played to their end\n", rounds, whole);
    return 0;
}
