// Damages what is stored of documents and controls in windows, and descriptors of such: `fuzz_embedded ROUNDS [SEED]`.
//
// Databases and the clipboard may hold anything. A place is filled with it, drawn and stored again, and nothing stays behind.

#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <cstring>
#include <random>

#include "../embedding/control_site.h"
#include "ole/application.h"
#include "platform/compound.h"
#include "platform/global.h"
#include "platform/testing.h"
#include "toolkit/drawing/objects.h"
#include "toolkit/embedding.h"
#include "toolkit/user.h"

using platform::Counted;
using platform::query;

namespace {

// Without a program: what is tested is what stands in its place.
constexpr GUID unknown_class = {0x5AD0C7E1, 0x11B6, 0x4F27, {0x9A, 0x30, 0x42, 0x8D, 0x17, 0xC6, 0x5B, 0x01}};

std::mt19937 dice;

uint32_t upTo(size_t limit) {
    return dice() % static_cast<uint32_t>(limit);
}

std::string bytesOf(HGLOBAL block) {
    std::string bytes(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
    GlobalUnlock(block);
    GlobalFree(block);
    return bytes;
}

STGMEDIUM somePicture() {
    const HDC context = CreateMetaFile(nullptr);
    SetMapMode(context, MM_ANISOTROPIC);
    SetWindowExtEx(context, 99, 50, nullptr);
    Rectangle(context, 1, 1, 90, 40);
    // Two rows of four pixels, packed.
    const std::array<uint8_t, 10> runs{3, 1, 1, 0, 0, 0, 4, 1, 0, 1};
    struct {
        BITMAPINFOHEADER header{};
        uint32_t colors[2] = {0xFFFFFF, 0xFF0000};
    } packed;
    packed.header.size = sizeof packed.header;
    packed.header.width = 4;
    packed.header.height = 2;
    packed.header.planes = 1;
    packed.header.bitCount = 8;
    packed.header.compression = BI_RLE8;
    packed.header.colorsUsed = 2;
    packed.header.imageSize = runs.size();
    SetStretchBltMode(context, HALFTONE);
    StretchDIBits(context, 0, 0, 99, 50, 0, 0, 4, 2, runs.data(), &packed.header, DIB_RGB_COLORS, SRCCOPY);
    const METAFILEPICT picture{MM_ANISOTROPIC, 2540, 1270, CloseMetaFile(context)};
    STGMEDIUM medium;
    medium.kind = TYMED_MFPICT;
    medium.memory = GlobalAlloc(GMEM_MOVEABLE, sizeof picture);
    std::memcpy(GlobalLock(medium.memory), &picture, sizeof picture);
    GlobalUnlock(medium.memory);
    return medium;
}

void addStream(IStorage* storage, const char16_t* name, const std::string& bytes) {
    Counted<IStream> stream;
    storage->CreateStream(name, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
    stream->Write(bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
}

enum class Kind : uint8_t { document, link, control, last };

std::string imageOf(Kind kind) {
    Counted<IStorage> storage;
    Counted<IOleObject> object;
    StgCreateDocfile(nullptr, STGM_READWRITE, storage.out());
    OleCreateDefaultHandler(unknown_class, object.out());
    const auto stored = query<IPersistStorage>(object.get());
    stored->InitNew(storage.get());
    const FORMATETC format{CF_METAFILEPICT, DVASPECT_CONTENT, -1, TYMED_MFPICT};
    STGMEDIUM picture = somePicture();
    query<IOleCache>(object.get())->SetCachedData(&format, &picture, 1);
    OleSave(stored.get(), storage.get(), 1);
    if (kind == Kind::link) {
        const std::u16string file = u"/missing.ods";
        std::string bytes(40, 0);
        bytes[0] = 1, bytes[4] = OLEUPDATE_ONCALL, bytes[32] = static_cast<char>(file.size());
        addStream(storage.get(), u"\3Link", bytes.append(reinterpret_cast<const char*>(file.data()), 2 * file.size()));
    } else if (kind == Kind::control) {
        addStream(storage.get(), u"KZOCXSTREAM", "properties");
        Counted<IStorage> inner;
        storage->CreateStorage(u"KZOCXSTORAGE", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, inner.out());
        inner->SetClass(unknown_class);
        addStream(inner.get(), u"Contents", "more");
    }
    HGLOBAL block = 0;
    StgWriteToGlobal(storage.get(), &block);
    return bytesOf(block);
}

// Most of it stays whole: a few bytes, also those that say how long something is, or the end.
void damage(std::string& bytes) {
    constexpr uint8_t bad[] = {0, 1, 0x7F, 0x80, 0xFE, 0xFF};
    for (uint32_t times = 1 + upTo(4); times; --times) {
        const size_t at = upTo(bytes.size());
        bytes[at] = static_cast<char>(upTo(2) ? bad[upTo(std::size(bad))] : dice());
    }
    if (!upTo(20)) bytes.resize(1 + upTo(bytes.size()));
}

constexpr COLORREF red = 0x0000FF;

// Whether there was anything to be seen. `color` is that of the middle.
bool fillPlace(const std::string& bytes, COLORREF* color = nullptr) {
    const PlacedControl control;
    const auto size = static_cast<uint32_t>(bytes.size());
    const std::string image = std::string(reinterpret_cast<const char*>(&size), sizeof size) + bytes;
    if (KZROI_ControlSetBinary(control.get(), image.data())) return false;
    const COLORREF seen = control.color();
    if (color) *color = seen;
    HGLOBAL again = 0;
    control->getBinary(&again);
    if (again) GlobalFree(again);
    return true;
}

bool readDescriptor(std::string bytes) {
    damage(bytes);
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, static_cast<uint32_t>(bytes.size()));
    std::memcpy(GlobalLock(block), bytes.data(), bytes.size());
    GlobalUnlock(block);
    platform::ObjectDescriptor found;
    const bool isRead = platform::readObjectDescriptor(block, &found);
    GlobalFree(block);
    return isRead;
}

}   // namespace

int main(int count, char** words) {
    testing::InitGoogleTest();
    const int rounds = count > 1 ? std::atoi(words[1]) : 10000;
    dice.seed(count > 2 ? static_cast<uint32_t>(std::atoi(words[2])) : 1);
    const testing_platform::TemporaryFolder folder;
    testing_platform::setSettingsRoot(folder.path());
    KZROI_Init();
    std::string images[static_cast<size_t>(Kind::last)];
    for (size_t i = 0; i < std::size(images); ++i) {
        images[i] = imageOf(static_cast<Kind>(i));
        COLORREF color = 0;
        const bool isDocument = static_cast<Kind>(i) != Kind::control;   // which draws itself
        if (!fillPlace(images[i], &color) || (isDocument && color != red))
            return std::printf("image %zu shows %06X\n", i, color), 1;
    }
    platform::ObjectDescriptor whole;
    whole.type = u"Coloured Note";
    whole.source = u"/a.note";
    const std::string descriptor = bytesOf(platform::makeObjectDescriptor(whole));
    int shown = 0, read = 0;
    const auto [contexts, objects] = platform::drawing::countThings();
    for (int round = 0; round < rounds; ++round) {
        alarm(20);
        std::string image = images[upTo(std::size(images))];
        damage(image);
        shown += fillPlace(image);
        read += readDescriptor(descriptor);
        const auto [contextsLeft, objectsLeft] = platform::drawing::countThings();
        if (contextsLeft != contexts || objectsLeft != objects) {
            std::printf("round %d leaves %d contexts and %d objects\n", round, contextsLeft - contexts,
                        objectsLeft - objects);
            return 1;
        }
    }
    KZROI_Term();
    std::printf("%d images, %d shown; as many descriptors, %d read\n", rounds, shown, read);
    return 0;
}
