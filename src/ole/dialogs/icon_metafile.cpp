#include "ole/dialogs/icon_metafile.h"

#include <cstdlib>
#include <cstring>
#include <span>
#include <vector>

#include "ole/dialogs/toolbox_pictures.h"
#include "platform/global.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"

using namespace platform;

namespace {

constexpr uint16_t copy_of_bitmap = 0x0940, stretched_copy = 0x0B41, escape = 0x0626, text_out = 0x0A32;
constexpr uint16_t comment = 15;

struct Content {
    std::vector<HBITMAP> bitmaps;        // the icon's mask, then its colours
    std::vector<std::string> comments;   // from "IconOnly" on
    std::string label;

    ~Content() {
        for (const HBITMAP each : bitmaps) DeleteObject(each);
    }
};

HBITMAP bitmapIn(std::span<const std::byte> packed, bool isMask) {
    const size_t start = ole::rowsOffset(packed);
    if (!start) return 0;
    BITMAPINFOHEADER header;
    std::memcpy(&header, packed.data(), sizeof header);
    const int32_t height = std::abs(header.height);
    const HBITMAP bitmap = isMask ? CreateBitmap(header.width, height, 1, 1, nullptr)
                                  : CreateCompatibleBitmap(platform::WindowContext(), header.width, height);
    SetDIBits(bitmap, packed.data() + start, packed.data());
    return bitmap;
}

std::string textIn(std::span<const std::byte> bytes, size_t start, size_t length) {
    if (start > bytes.size()) return "";
    return {reinterpret_cast<const char*>(bytes.data()) + start, std::min(length, bytes.size() - start)};
}

void read(const METARECORD* record, Content& content) {
    const std::span bytes(reinterpret_cast<const std::byte*>(record), size_t{record->size} * 2);
    const auto parameter = [&](size_t index) {
        uint16_t word = 0;
        if (6 + index * 2 + 2 <= bytes.size()) std::memcpy(&word, bytes.data() + 6 + index * 2, sizeof word);
        return word;
    };
    const bool isBehindIcon = !content.comments.empty();
    switch (record->function) {
    case copy_of_bitmap:
    case stretched_copy: {
        const size_t start = record->function == copy_of_bitmap ? 22 : 26;
        if (isBehindIcon || content.bitmaps.size() == 2 || bytes.size() <= start) break;
        if (const HBITMAP bitmap = bitmapIn(bytes.subspan(start), content.bitmaps.empty()))
            content.bitmaps.push_back(bitmap);
        break;
    }
    case escape:
        if (parameter(0) != comment) break;
        if (std::string text = textIn(bytes, 10, parameter(1)); isBehindIcon || _stricmp(text.c_str(), "IconOnly") == 0)
            content.comments.push_back(std::move(text));
        break;
    case text_out:
        if (isBehindIcon && content.label.empty()) content.label = textIn(bytes, parameter(3) ? 22 : 14, parameter(2));
        break;
    default: break;
    }
}

Content contentOf(HGLOBAL block) {
    Content content;
    const auto* const there = static_cast<const METAFILEPICT*>(block ? GlobalLock(block) : nullptr);
    if (!there) return content;
    const HMETAFILE metafile = GlobalSize(block) >= sizeof *there ? there->metafile : 0;
    GlobalUnlock(block);
    EnumMetaFile(
        0, metafile,
        [](HDC, HANDLETABLE*, const METARECORD* record, int32_t, intptr_t value) {
            return withinMemory(0, [&] { return read(record, *reinterpret_cast<Content*>(value)), 1; });
        },
        reinterpret_cast<intptr_t>(&content));
    return content;
}

}   // namespace

HICON KZOLE_MetafileExtractIcon(HGLOBAL picture) {
    const Content content = contentOf(picture);
    if (content.bitmaps.size() != 2) return 0;
    const ICONINFO icon{1, 0, 0, content.bitmaps[0], content.bitmaps[1]};
    return CreateIconIndirect(&icon);
}

std::string KZOLE_MetafileExtractLabel(HGLOBAL picture) {
    return contentOf(picture).label;
}

bool KZOLE_MetafileExtractIconSource(HGLOBAL picture, ole::IconSource* out) {
    const Content content = contentOf(picture);
    if (content.comments.size() < 3) return false;
    *out = {content.comments[1], static_cast<uint32_t>(std::strtoul(content.comments[2].c_str(), nullptr, 10))};
    return true;
}
