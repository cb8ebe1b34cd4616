/*
 * Turns pictures from one form into another and draws them: metafiles with a size, METAFILEPICT
 * blocks, bitmaps, and what an object gives or draws itself. Picture::draw is the centre. On a
 * device it maps the picture's units onto the target rectangle, but into another metafile it
 * passes on either records or pixels. The functions that read a foreign block or bitmap make a
 * copy, so each Picture owns its metafile and the source stays with its owner. viewOf walks
 * through the records to find pictures that are just pixels, and redraws these smaller.
 */
#include "toolkit/embedding/pictures.h"

#include <algorithm>
#include <vector>

#include "platform/components.h"
#include "platform/counted.h"
#include "platform/global.h"
#include "toolkit/contexts.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/recordings/call.h"
#include "toolkit/screen.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

namespace platform::embedding {

namespace {

constexpr int32_t units_per_inch = 2540;   // hundredths of a millimetre

// The caller has to delete the bitmap. White comes first because a metafile needn't paint its
// whole area, and a side that was rounded to 0 still gets one pixel.
HBITMAP drawnOnWhite(const Picture& picture, SIZE size) {
    const HBITMAP bitmap = CreateCompatibleBitmap(WindowContext(0), std::max(size.cx, 1), std::max(size.cy, 1));
    const OnBitmap canvas(bitmap);
    const RECT all{0, 0, size.cx, size.cy};
    FillRect(canvas, &all, GetStockObject(WHITE_BRUSH));
    picture.draw(canvas, all);
    return bitmap;
}

// Goes through the bytes of the records, so the copy shares nothing with the original and has to
// be deleted on its own.
HMETAFILE copyOf(HMETAFILE metafile) {   // 0 for none
    const std::vector<char> records = recordsOf(metafile);
    return records.empty() ? 0 : SetMetaFileBitsEx(static_cast<uint32_t>(records.size()), records.data());
}

// ---- into another metafile

using drawing::Call;

bool setsMapping(Call call) {
    switch (call) {
    case Call::set_map_mode:
    case Call::set_window_origin:
    case Call::set_window_extent:
    case Call::set_viewport_origin:
    case Call::set_viewport_extent: return true;
    default: return false;
    }
}

struct Window {
    POINT origin;
    SIZE extent;
};
// Records keep their parameters in reverse, so y or height is at 0 and x or width at 1. The size
// counts 16-bit words with three for the head, so one below 5 has no two parameters. A later
// record replaces what an earlier one said.
int32_t findWindow(HDC, HANDLETABLE*, const METARECORD* record, int32_t, intptr_t value) {
    auto& window = *reinterpret_cast<Window*>(value);
    const auto call = static_cast<Call>(record->function);
    const auto at = [&](uint32_t index) { return static_cast<int16_t>(record->parameters[index]); };
    if (record->size < 5) return 1;
    if (call == Call::set_window_origin) window.origin = {at(1), at(0)};
    if (call == Call::set_window_extent) window.extent = {at(1), at(0)};
    return 1;
}
// Leaves out the mapping records, as they would change the units of everything that the recording
// gets afterwards.
int32_t playWithinWindow(HDC context, HANDLETABLE* table, const METARECORD* record, int32_t objects, intptr_t) {
    if (!setsMapping(static_cast<Call>(record->function)))
        PlayMetaFileRecord(context, table, record, static_cast<uint32_t>(objects));
    return 1;
}

// The recording is played later, at a size that nobody knows yet. So records may go into it only when they count in its own units.
void drawIntoRecording(const Picture& picture, HDC context, const RECT& bounds) {
    // Starts with what Picture::draw sets for a metafile without a window of its own: origin 0 and
    // the picture's size.
    Window window{{}, picture.size()};
    EnumMetaFile(0, picture.metafile(), findWindow, reinterpret_cast<intptr_t>(&window));
    // Records can be passed on when the target is exactly their window. With a window from 0, 0 to
    // 2540, 1270 the same bounds take the records, while bounds moved by 10 get pixels.
    if (bounds == RECT{window.origin.x, window.origin.y, window.origin.x + window.extent.cx,
                       window.origin.y + window.extent.cy}) {
        EnumMetaFile(context, picture.metafile(), playWithinWindow, 0);
        return;
    }
    constexpr int32_t finer = 2;
    const SIZE pixels = pixelsOf(picture.size());
    const HBITMAP drawn = drawnOnWhite(picture, {pixels.cx * finer, pixels.cy * finer});
    // The recording takes the pixels into its own record, so the bitmap can go right after.
    StretchBlt(context, bounds.left, bounds.top, bounds.width(), bounds.height(), OnBitmap(drawn), 0, 0,
               pixels.cx * finer, pixels.cy * finer, SRCCOPY);
    DeleteObject(drawn);
}

// ---- pictures that are nothing but pixels: a page, and photographs on it

struct OnlyPixels {
    Window window;
    SIZE pixels;           // of the first one, which covers the window
    bool others = false;   // something else is drawn
};
// Returning 0 ends the walk with `others` still set, which rejects the picture. The first image
// has to be the page, and later ones may lie anywhere.
int32_t findPixels(HDC context, HANDLETABLE* table, const METARECORD* record, int32_t objects, intptr_t value) {
    auto& found = *reinterpret_cast<OnlyPixels*>(value);
    const auto call = static_cast<Call>(record->function);
    if (call == Call::end || call == Call::set_stretch_mode) return 1;
    if (setsMapping(call))
        return findWindow(context, table, record, objects, reinterpret_cast<intptr_t>(&found.window));
    found.others = true;   // unless it turns out otherwise
    // The operation, the colours' kind, height, width, top and left of the source, then the same of the target.
    constexpr uint32_t head = 3, parameters = 11;
    // Eleven parameters and the three words of the head make 14, the least size with which all the
    // reads below stay within the record.
    if (call != Call::stretch_dib || record->size < head + parameters) return 0;
    const auto at = [&](uint32_t index) { return static_cast<int16_t>(record->parameters[index]); };
    const RECT target{at(10), at(9), at(10) + at(8), at(9) + at(7)};
    const auto& [origin, extent] = found.window;
    // The low word comes first: SRCCOPY, 0x00CC0020, lies there as 0x0020 and 0x00CC.
    const bool copies = (record->parameters[0] | record->parameters[1] << 16) == SRCCOPY;
    const bool isPage =
        at(5) == 0 && at(6) == 0 && target == RECT{origin.x, origin.y, origin.x + extent.cx, origin.y + extent.cy};
    if (!copies || (found.pixels.cx <= 0 && !isPage)) return 0;
    if (found.pixels.cx <= 0) found.pixels = {at(4), at(3)};
    found.others = false;
    return 1;
}

}   // namespace

SIZE screenPixels(HDC context, const RECT& bounds) {
    const int32_t scale = pixelScale(context);
    POINT corners[] = {{bounds.left, bounds.top}, {bounds.right, bounds.bottom}};
    LPtoDP(context, corners, 2);
    // The mapping may run upwards or to the left, so the differences can be negative.
    return {std::abs(corners[1].x - corners[0].x) * scale, std::abs(corners[1].y - corners[0].y) * scale};
}

Picture viewOf(const Picture& picture, SIZE pixels) {
    constexpr int64_t fewer = 2;   // else it saves too little
    OnlyPixels found;
    EnumMetaFile(0, picture.metafile(), findPixels, reinterpret_cast<intptr_t>(&found));
    // A page of 2000 by 1000 has 2,000,000 pixels. For a window of 1000 by 500 twice its 500,000
    // is less, so there is a view; for 1500 by 1000 it would be 3,000,000, and there is none. The
    // products are 64 bits wide so that they don't overflow.
    if (pixels.cx < 1 || pixels.cy < 1 || found.others ||
        int64_t{found.pixels.cx} * found.pixels.cy < fewer * pixels.cx * pixels.cy)
        return {};
    const auto view = drawing::Picture::make(pixels.cx, pixels.cy, 1);
    const HBITMAP bitmap = drawing::addBitmap(view, screen_color_bits);
    picture.draw(OnBitmap(bitmap), {0, 0, pixels.cx, pixels.cy});
    // The pixels belong to `view` and outlast the bitmap through which they were drawn.
    DeleteObject(bitmap);
    // Keeps the size of the original, so that the view fills the same place with fewer pixels.
    return view ? Picture(metafileOfPixels(view->row(0), pixels), picture.size()) : Picture();
}

SIZE unitsOf(SIZE pixels) {
    return {MulDiv(pixels.cx, units_per_inch, screen_pixels_per_inch),
            MulDiv(pixels.cy, units_per_inch, screen_pixels_per_inch)};
}

// MulDiv rounds to the nearest. With 96 pixels to an inch, 2646 units are 100 pixels, but 13 units
// are 0, so callers must expect an empty size.
SIZE pixelsOf(SIZE size) {
    return {MulDiv(size.cx, screen_pixels_per_inch, units_per_inch),
            MulDiv(size.cy, screen_pixels_per_inch, units_per_inch)};
}

void Picture::draw(HDC context, const RECT& bounds) const {
    if (!metafile_ || bounds.isEmpty()) return;
    if (GetDeviceCaps(context, TECHNOLOGY) == DT_METAFILE) return drawIntoRecording(*this, context, bounds);
    const int32_t level = SaveDC(context);
    if (!level) return;
    // Clipping and corners are worked out while the caller's mapping still holds. The viewport
    // below counts in device units, so the corners must be converted before the mode changes.
    IntersectClipRect(context, bounds.left, bounds.top, bounds.right, bounds.bottom);
    POINT corners[] = {{bounds.left, bounds.top}, {bounds.right, bounds.bottom}};
    LPtoDP(context, corners, 2);
    SetMapMode(context, MM_ANISOTROPIC);
    SetWindowOrgEx(context, 0, 0, nullptr);   // for a metafile that says nothing of its units
    SetWindowExtEx(context, std::max(size_.cx, 1), std::max(size_.cy, 1), nullptr);
    SetViewportOrgEx(context, corners[0].x, corners[0].y, nullptr);
    // The extents keep their sign, so a mapping that is flipped stays flipped.
    SetViewportExtEx(context, corners[1].x - corners[0].x, corners[1].y - corners[0].y, nullptr);
    PlayMetaFile(context, metafile_);
    // Also undoes whatever the metafile selected or changed while it played.
    RestoreDC(context, level);
}

std::vector<char> recordsOf(HMETAFILE metafile) {
    std::vector<char> records(GetMetaFileBitsEx(metafile, 0, nullptr));
    if (!records.empty()) GetMetaFileBitsEx(metafile, static_cast<uint32_t>(records.size()), records.data());
    return records;
}

// The block owns the copied metafile, and OleFreeMetafilePict frees both.
HGLOBAL Picture::block() const {
    return withinMemory(HGLOBAL{0}, [&] {
        const METAFILEPICT picture{MM_ANISOTROPIC, size_.cx, size_.cy, copyOf(metafile_)};
        if (!picture.metafile) return HGLOBAL{0};
        const HGLOBAL block = platform::blockWith({reinterpret_cast<const char*>(&picture), sizeof picture},
                                                  GMEM_MOVEABLE | GMEM_DDESHARE);
        if (!block) DeleteMetaFile(picture.metafile);
        return block;
    });
}

HBITMAP Picture::bitmap() const {
    return drawnOnWhite(*this, pixelsOf(size_));
}

Picture pictureInBlock(HGLOBAL block) {
    const auto* const there = static_cast<const METAFILEPICT*>(block ? GlobalLock(block) : nullptr);
    if (!there) return {};
    // A block that is too small gives an empty METAFILEPICT, whose missing metafile then makes an
    // empty Picture. A width of -2540 is taken as 2540.
    const METAFILEPICT picture = GlobalSize(block) >= sizeof picture ? *there : METAFILEPICT{};
    GlobalUnlock(block);
    return withinMemory(Picture(), [&] {
        return Picture(copyOf(picture.metafile), {std::abs(picture.width), std::abs(picture.height)});
    });
}

// The Picture in between deletes its own copy, and the block has a second one.
HGLOBAL copyOfPicture(HGLOBAL block) {
    return pictureInBlock(block).block();
}

Picture pictureOfBitmap(HBITMAP bitmap) {
    BITMAP shape{};
    if (!GetObjectA(bitmap, sizeof shape, &shape) || shape.width < 1 || shape.height < 1) return {};
    const HDC recording = CreateMetaFile(nullptr);
    SetWindowOrgEx(recording, 0, 0, nullptr);
    // The window counts in the bitmap's pixels, so that the image fills it exactly, while the size
    // is kept in hundredths of a millimetre.
    SetWindowExtEx(recording, shape.width, shape.height, nullptr);
    BitBlt(recording, 0, 0, shape.width, shape.height, OnBitmap(bitmap), 0, 0, SRCCOPY);
    return {CloseMetaFile(recording), unitsOf({shape.width, shape.height})};
}

Picture pictureOf(IUnknown* object, uint32_t aspect) {
    const auto data = query<IDataObject>(object);
    for (const auto& [format, media] : {std::pair{CF_METAFILEPICT, TYMED_MFPICT}, {CF_BITMAP, TYMED_GDI}}) {
        const FORMATETC wanted{format, aspect, -1, media};
        STGMEDIUM got;
        if (!data || callOutside(E_UNEXPECTED, [&] { return data->GetData(&wanted, &got); }) < 0) continue;
        // Goes by the kind that came, not the one that was asked for. Both ways make copies, so
        // the medium can be released before the picture is returned, and an empty one leads on to
        // the next format.
        Picture picture = got.kind == TYMED_MFPICT ? pictureInBlock(got.memory)
                          : got.kind == TYMED_GDI  ? pictureOfBitmap(got.bitmap)
                                                   : Picture();
        ReleaseStgMedium(&got);
        if (picture) return picture;
    }
    // Objects draw in pixels, whatever they are drawn on.
    const auto view = query<IViewObject>(object);
    SIZE size;
    if (!view || callOutside(E_UNEXPECTED, [&] { return view->GetExtent(aspect, &size); }) < 0) return {};
    const SIZE pixels = pixelsOf(size);
    const RECT all{0, 0, pixels.cx, pixels.cy};
    // An extent that rounds to no pixels counts as showing nothing.
    if (all.isEmpty()) return {};
    const HDC recording = CreateMetaFile(nullptr);
    SetWindowOrgEx(recording, 0, 0, nullptr);
    SetWindowExtEx(recording, pixels.cx, pixels.cy, nullptr);
    const HRESULT drawn = callOutside(E_UNEXPECTED, [&] { return view->Draw(aspect, recording, &all); });
    // The recording is closed even when drawing failed, so that the Picture deletes its metafile.
    Picture picture(CloseMetaFile(recording), size);
    return drawn < 0 ? Picture() : std::move(picture);
}

}   // namespace platform::embedding

void OleFreeMetafilePict(HGLOBAL block) {
    if (const auto* const there = static_cast<const METAFILEPICT*>(block ? GlobalLock(block) : nullptr)) {
        // The metafile goes first, since its handle is known only from the block.
        if (GlobalSize(block) >= sizeof *there) DeleteMetaFile(there->metafile);
        GlobalUnlock(block);
    }
    GlobalFree(block);
}
