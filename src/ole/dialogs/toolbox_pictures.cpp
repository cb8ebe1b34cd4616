/*
 * Finds the picture of a control's class and makes a bitmap from it for the screen.
 * toolboxPicture() looks for the person's copy first, then for the file that the class names, and
 * stores what it got from there. In between, pictures travel as packed bitmaps in byte vectors,
 * where an empty one means none. Bytes from the registry, a file or a resource pass rowsOffset()
 * before they are used, and the conversion checks them once more. The bitmaps that come out belong
 * to the caller, who has to delete them.
 */
#include "ole/dialogs/toolbox_pictures.h"

#include <cstdlib>
#include <cstring>

#include "foundation/files/whole_file.h"
#include "platform/components.h"
#include "platform/registry.h"
#include "platform/resources.h"
#include "toolkit/contexts.h"

using namespace platform;

namespace {

constexpr uint32_t usual_picture = 32337;
// One megabyte. A larger file counts as one without a bitmap.
constexpr uint32_t largest_file = 1 << 20;

std::string cacheKey(const std::string& classId) {
    constexpr uint32_t product = 32450, pictures = 32451;
    return std::string(findString(product)) + "8.0" + findString(pictures) + classId;
}

// The offset of the rows that the file header gives isn't read: the rows are taken to follow the
// colours directly, as in a packed bitmap.
KZOLE_PACKEDBITMAP withoutFileHeader(std::span<const std::byte> file) {
    if (file.size() <= sizeof(BITMAPFILEHEADER) || file.size() > largest_file || std::memcmp(file.data(), "BM", 2) != 0)
        return {};
    const auto packed = file.subspan(sizeof(BITMAPFILEHEADER));
    return ole::rowsOffset(packed) ? KZOLE_PACKEDBITMAP(packed.begin(), packed.end()) : KZOLE_PACKEDBITMAP();
}

HBITMAP fitted(HBITMAP picture, SIZE own, SIZE wanted) {   // takes it over
    const HBITMAP made = CreateCompatibleBitmap(WindowContext(), wanted.cx, wanted.cy);
    {
        const OnBitmap source(picture), context(made);
        // One side that is too small is enough for shrinking, and both sides are then scaled on
        // their own: 32 by 16 into 16 by 16 halves only the width. Otherwise the picture is
        // centred, so 16 by 16 in 24 by 24 begins at 4, 4.
        if (wanted.cx < own.cx || wanted.cy < own.cy) {
            StretchBlt(context, 0, 0, wanted.cx, wanted.cy, source, 0, 0, own.cx, own.cy, SRCCOPY);
        } else {
            const HBRUSH ground = CreateSolidBrush(ole::around_small_pictures);
            const RECT all{0, 0, wanted.cx, wanted.cy};
            FillRect(context, &all, ground);
            DeleteObject(ground);
            BitBlt(context, (wanted.cx - own.cx) / 2, (wanted.cy - own.cy) / 2, own.cx, own.cy, source, 0, 0, SRCCOPY);
        }
    }
    // The block above has ended both contexts by now. A bitmap that is still selected in one can't
    // be deleted, nor be selected in another.
    DeleteObject(picture);
    return made;
}

}   // namespace

size_t ole::rowsOffset(std::span<const std::byte> bitmap) {
    BITMAPINFOHEADER header;
    if (bitmap.size() < sizeof header) return 0;
    std::memcpy(&header, bitmap.data(), sizeof header);
    constexpr int32_t largest = 4096;
    // Widened before abs(), since the smallest 32-bit number has no positive counterpart. A
    // negative height is valid and means that the rows run from the top down.
    const int64_t height = std::abs(int64_t{header.height});
    if (header.size != sizeof header || header.compression != BI_RGB || header.width < 1 || header.width > largest ||
        height < 1 || height > largest || header.bitCount < 1 || header.bitCount > 32 || header.colorsUsed > 256)
        return 0;
    // A count of 0 means the full table for up to 8 bits, and no table above that. With 4 bits
    // that is 16 colours, so the rows begin at 40 + 64 = 104.
    const size_t colors = header.colorsUsed      ? header.colorsUsed
                          : header.bitCount <= 8 ? size_t{1} << header.bitCount
                                                 : 0;
    const size_t start = sizeof header + colors * 4;
    // Rows are filled up to whole groups of 4 bytes. 16 pixels of 4 bits take 8 bytes, 10 pixels
    // of 1 bit take 4. The limits on width and height checked above keep these products small.
    const size_t row = (static_cast<size_t>(header.width) * header.bitCount + 31) / 32 * 4;
    return bitmap.size() >= start + row * static_cast<size_t>(height) ? start : 0;
}

KZOLE_PACKEDBITMAP KZROI_GetBMPInfoFromRegistry(const std::string& classId) {
    RegistryValue value;
    if (storedValue(OpenKey(HKEY_CURRENT_USER, cacheKey(classId)), "Bitmap", &value)) return {};
    const auto bitmap = std::as_bytes(std::span(value.data));
    // A damaged copy counts as none, so toolboxPicture() goes back to the class and writes a new
    // copy over it.
    return ole::rowsOffset(bitmap) ? KZOLE_PACKEDBITMAP(bitmap.begin(), bitmap.end()) : KZOLE_PACKEDBITMAP();
}

uint32_t KZOLE_StoreToolboxBitmap(const std::string& classId, std::span<const std::byte> bitmap) {
    return RegSetValueExA(OpenKey(HKEY_CURRENT_USER, cacheKey(classId), OpenKey::creates), "Bitmap", REG_BINARY,
                          bitmap.data(), static_cast<uint32_t>(bitmap.size()));
}

std::string KZOLE_GetToolboxBitmapSpec(const std::string& classId) {
    return classesText("CLSID\\" + classId + "\\ToolboxBitmap32");
}

KZOLE_PACKEDBITMAP KZOLE_LoadToolboxBitmap(const std::string& specification) {
    // Without a comma, find() answers npos and the whole text is the name. From "tools.ocx, 5" it
    // takes "tools.ocx".
    const std::string name = specification.substr(0, specification.find(','));
    std::string file;
    if (!readWholeFile(name.c_str(), file)) return {};
    KZOLE_PACKEDBITMAP bitmap = withoutFileHeader(std::as_bytes(std::span(file)));
    return bitmap.empty() ? KZROI_GetBitmapInfo(usual_picture) : bitmap;
}

KZOLE_PACKEDBITMAP KZROI_GetBitmapInfo(uint32_t number) {
    const auto found = findResource(bitmap_resource, number);
    // The usual picture stands in only for a number that isn't found. A resource that is there but
    // can't be read gives an empty result.
    return withoutFileHeader(found.empty() ? findResource(bitmap_resource, usual_picture) : found);
}

HBITMAP KZOLE_BitmapFromDIB(std::span<const std::byte> bitmap, SIZE size, COLORREF background) {
    const size_t start = ole::rowsOffset(bitmap);
    if (!start) return 0;
    // A copy of the header and colours alone, so that changing a colour leaves the caller's bytes
    // as they are.
    KZOLE_PACKEDBITMAP info(bitmap.begin(), bitmap.begin() + static_cast<ptrdiff_t>(start));
    BITMAPINFOHEADER header;
    std::memcpy(&header, info.data(), sizeof header);
    if (header.bitCount <= 8) {
        // With fewer than 8 bits, the first pixel lies in the upper bits of the first byte: at 4
        // bits, 0x7F gives colour 7. Above 8 bits pixels have no table to change, and `background`
        // has no effect.
        const size_t color = std::to_integer<size_t>(bitmap[start]) >> (8 - header.bitCount);
        // A COLORREF has red in its lowest byte, the table has blue there, so the two change
        // places: 0x302010 becomes 0x102030.
        const uint32_t bytes = (background & 0xFF) << 16 | (background & 0xFF00) | (background >> 16 & 0xFF);
        // A pixel may name a colour beyond a shortened table. Writing that one would go past the
        // end of `info`, so it is left out.
        if (sizeof header + (color + 1) * 4 <= start)
            std::memcpy(info.data() + sizeof header + color * 4, &bytes, sizeof bytes);
    }
    const HBITMAP made = CreateDIBitmap(bitmap.data() + start, info.data());
    const SIZE own{header.width, std::abs(header.height)};
    return !made || size == SIZE{} || size == own ? made : fitted(made, own, size);
}

HBITMAP KZOLE_LoadBitmapResource(uint32_t number, SIZE size, COLORREF background) {
    return KZOLE_BitmapFromDIB(withoutFileHeader(findResource(bitmap_resource, number)), size, background);
}

HBITMAP ole::toolboxPicture(const std::string& classId, SIZE size) {
    KZOLE_PACKEDBITMAP bitmap = KZROI_GetBMPInfoFromRegistry(classId);
    if (bitmap.empty()) {
        const std::string specification = KZOLE_GetToolboxBitmapSpec(classId);
        if (specification.empty()) return 0;
        bitmap = KZOLE_LoadToolboxBitmap(specification);
        // The usual picture is stored too when the file held none that can be read, and the file
        // isn't opened again while that copy lasts. An empty result isn't stored, so a missing
        // file is looked for each time.
        if (!bitmap.empty()) KZOLE_StoreToolboxBitmap(classId, bitmap);
    }
    return KZOLE_BitmapFromDIB(bitmap, size, GetSysColor(COLOR_WINDOW));
}
