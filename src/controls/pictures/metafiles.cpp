// Vector pictures (.wmf): a header of 22 bytes tells which part of the units is to be seen and how many make an inch; a metafile
// follows it.

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "controls/pictures/picture.h"
#include "toolkit/screen.h"

namespace pictures {

namespace {

// Turns the bytes of a vector picture into a metafile handle with its box and pixel size, and
// plays that handle into a rectangle of a context. takeMetafile fills the record; osMetafileDraw
// later stretches the stored box over the rectangle it is given. The header is packed because file
// bytes are copied straight over it: padded to 24 bytes, it would shift the metafile's own header
// by two.
struct __attribute__((packed)) PlaceableHeader {
    uint32_t key;
    uint16_t handle;
    int16_t left, top, right, bottom;
    uint16_t unitsPerInch;
    uint32_t reserved;
    uint16_t checksum;
};
static_assert(sizeof(PlaceableHeader) == 22);
constexpr uint32_t placeable_key = 0x9AC6CDD7;

}   // namespace

bool takeMetafile(OS_PICTURE& image, HDC reference, const void* data, size_t size, bool mayEndEarly) {
    struct __attribute__((packed)) {
        PlaceableHeader placeable;
        METAHEADER metafile;
    } head;
    if (size < sizeof head) return false;
    std::memcpy(&head, data, sizeof head);
    const auto& [key, handle, left, top, right, bottom, unitsPerInch, reserved, checksum] = head.placeable;
    // The metafile gives its size in 16-bit words: 500 words are 1000 bytes. With 900 there, the
    // picture is refused unless it may end early, and then 900 are passed on. The sum is done in
    // 64 bits since doubling a large count would wrap in 32.
    const uint64_t wanted = uint64_t{head.metafile.size} * 2, there = size - sizeof head.placeable;
    if (key != placeable_key || !unitsPerInch || left == right || top == bottom || (wanted > there && !mayEndEarly))
        return false;
    const HDC context = reference ? reference : GetDC(0);
    const int32_t perInchAcross = GetDeviceCaps(context, LOGPIXELSX), perInchDown = GetDeviceCaps(context, LOGPIXELSY);
    if (!reference) ReleaseDC(0, context);

    void* piece = kzstg_alc(image.context, sizeof(OS_METAFILE), image.pool);
    if (!piece) return false;
    image.metafile = new (piece) OS_METAFILE{};
    image.metafile->box = {left, top, right, bottom};
    // A box may run backwards, hence the absolute value. 2880 units at 1440 per inch on a 96 dpi
    // context give 192 pixels.
    image.metafile->width = image.naturalWidth = MulDiv(std::abs(right - left), perInchAcross, unitsPerInch);
    image.metafile->height = image.naturalHeight = MulDiv(std::abs(bottom - top), perInchDown, unitsPerInch);
    image.metafile->metafile = SetMetaFileBitsEx(static_cast<uint32_t>(std::min(wanted, there)),
                                                 static_cast<const char*>(data) + sizeof head.placeable);
    return image.metafile->metafile != 0;
}

}   // namespace pictures

void osMetafileDraw(const OS_METAFILE* metafile, HDC context, int32_t x, int32_t y, int32_t width, int32_t height) {
    const int32_t level = metafile ? SaveDC(context) : 0;
    if (!level) return;
    IntersectClipRect(context, x, y, x + width, y + height);
    POINT corners[] = {{x, y}, {x + width, y + height}};
    // The corners must become device pixels before the mapping changes, since the viewport below
    // is set in pixels.
    LPtoDP(context, corners, 2);
    const auto& [from, to] = corners;
    const RECT& box = metafile->box;
    SetMapMode(context, MM_ANISOTROPIC);
    SetWindowOrgEx(context, box.left, box.top, nullptr);
    SetWindowExtEx(context, std::abs(box.width()), std::abs(box.height()), nullptr);
    SetViewportOrgEx(context, from.x, from.y, nullptr);
    SetViewportExtEx(context, to.x - from.x, to.y - from.y, nullptr);
    PlayMetaFile(context, metafile->metafile);
    // Takes back the clipping, the mapping and whatever the played records selected.
    RestoreDC(context, level);
}

int32_t osImageMetaEnumProc(HDC context, HANDLETABLE* table, const METARECORD* record, int32_t objects, intptr_t) {
    PlayMetaFileRecord(context, table, record, static_cast<uint32_t>(objects));
    // Anything but 0 keeps the enumeration going.
    return 1;
}
