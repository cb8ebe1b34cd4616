// The operations name what becomes of each pixel from source (S), pattern (P) and destination (D). A mask in two colours is
// white where it is 1 and black where it is 0, or whatever colours the destination has for both.

#include "controls/pictures/image_list.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/look.h"
#include "toolkit/pictures.h"

// Keeps pictures of one size in a wide colour bitmap, with a monochrome bitmap of the same layout
// for masks, and draws them with grounds, blends and overlays. A list holds both bitmaps selected
// into two memory contexts, and reserve replaces them when more room is needed. Between calls,
// transparent pixels of a masked picture hold the list's background colour, or black for CLR_NONE;
// fillTransparent sets this up, and prepare and draw count on it. To draw, prepare composes in the
// spare place where needed, and draw copies the result before the next prepare overwrites it.
struct KZ_BITMAPLIST {
    static constexpr uint32_t its_tag = 0x47414D49;
    static constexpr int32_t overlay_count = 4;

    uint32_t tag = its_tag;
    int32_t width, height;
    uint32_t flags;
    int32_t grow;
    int32_t count = 0, capacity = 0;   // the bitmaps have one place more, for composing
    HBITMAP images = 0, masks = 0;
    HDC imageContext = 0, maskContext = 0;
    COLORREF background = CLR_NONE;
    int32_t overlays[overlay_count] = {};

    bool hasMasks() const { return flags & ILC_MASK; }
    bool has(int32_t index) const { return index >= 0 && index < count; }
    // Side by side, and in more rows once a bitmap can't be wider. Where a picture stands doesn't depend on their number.
    int32_t inRow() const { return INT16_MAX / width; }
    // A row takes 32767 / 16 = 2047 pictures that are 16 wide, so index 2046 stands at (32736, 0)
    // and index 2047 begins the second row.
    POINT placeOf(int32_t index) const { return {index % inRow() * width, index / inRow() * height}; }
    SIZE sizeFor(int32_t pictures) const {
        return {std::min(pictures, inRow()) * width, (pictures + inRow() - 1) / inRow() * height};
    }
    // One place is held back for composing, so that reserve can ask for wanted + 1 within 32767
    // pixels each way.
    int32_t mostPictures() const { return inRow() * (INT16_MAX / height) - 1; }

    // The sizes aren't checked here; reserve must refuse a bad one before inRow divides by the
    // width.
    KZ_BITMAPLIST(int32_t width, int32_t height, uint32_t flags, int32_t grow)
        : width(width), height(height), flags(flags), grow(std::max(grow, 1)) {}
    ~KZ_BITMAPLIST() {
        drop();
        tag = 0;
    }
    // A deleted move assignment also rules out copying, so two lists can't come to delete the same
    // bitmaps.
    KZ_BITMAPLIST& operator=(KZ_BITMAPLIST&&) = delete;

    void drop() {
        // The contexts go first, because a bitmap can't be deleted while it is selected into one.
        // The handles become 0, which makes a second call harmless and tells reserve to build
        // anew.
        for (HDC* context : {&imageContext, &maskContext})
            if (*context) DeleteDC(std::exchange(*context, 0));
        for (HBITMAP* bitmap : {&images, &masks})
            if (*bitmap) DeleteObject(std::exchange(*bitmap, 0));
    }

    // False when there is no memory; nothing has changed then.
    bool reserve(int32_t wanted) {
        // Capacity alone isn't enough: a new list, or one after drop, has no context and needs
        // bitmaps even for 0 pictures.
        if (imageContext && wanted <= capacity) return true;
        // The width is tested before mostPictures divides by it. A height above 32767 needs no
        // test of its own: mostPictures is then -1, which refuses even 0.
        if (width <= 0 || height <= 0 || width > INT16_MAX || wanted > mostPictures()) return false;
        const SIZE size = sizeFor(wanted + 1);
        const platform::WindowContext screen;
        const HBITMAP newImages = CreateCompatibleBitmap(screen, size.cx, size.cy),
                      newMasks = hasMasks() ? CreateBitmap(size.cx, size.cy, 1, 1, nullptr) : 0;
        const HDC newImageContext = CreateCompatibleDC(screen),
                  newMaskContext = hasMasks() ? CreateCompatibleDC(screen) : 0;
        // The old bitmaps are still untouched here, so deleting the new handles undoes everything.
        if (!newImages || !newImageContext || (hasMasks() && (!newMasks || !newMaskContext))) {
            for (const HDC context : {newImageContext, newMaskContext})
                if (context) DeleteDC(context);
            for (const HBITMAP bitmap : {newImages, newMasks})
                if (bitmap) DeleteObject(bitmap);
            return false;
        }
        SelectObject(newImageContext, newImages);
        if (newMaskContext) SelectObject(newMaskContext, newMasks);
        // Both layouts put a picture at the same place, so the filled rectangle moves over in one
        // copy. What stood in the spare place isn't needed again.
        if (count) {
            const auto [filledWidth, filledHeight] = sizeFor(count);
            BitBlt(newImageContext, 0, 0, filledWidth, filledHeight, imageContext, 0, 0, SRCCOPY);
            if (newMaskContext) BitBlt(newMaskContext, 0, 0, filledWidth, filledHeight, maskContext, 0, 0, SRCCOPY);
        }
        drop();
        images = newImages;
        masks = newMasks;
        imageContext = newImageContext;
        maskContext = newMaskContext;
        capacity = wanted;
        return true;
    }
};

using platform::OnBitmap;
using platform::WindowContext;

namespace {

// Destination and not source, destination or pattern, destination and not pattern. White blackens
// with the first and the third, and black leaves the destination as it is with all three.
constexpr uint32_t d_without_s = 0x00220326, d_or_p = 0x00FA0089, d_without_p = 0x000A0329;

COLORREF orBlack(COLORREF color) {
    return color == CLR_NONE ? 0 : color;
}

bool isList(const KZ_BITMAPLIST* list) {
    return list && list->tag == KZ_BITMAPLIST::its_tag;
}

class Owned {
public:
    explicit Owned(HBITMAP bitmap) : bitmap_(bitmap) {}
    ~Owned() {
        if (bitmap_) DeleteObject(bitmap_);
    }
    Owned& operator=(Owned&&) = delete;
    operator HBITMAP() const { return bitmap_; }

private:
    HBITMAP bitmap_;
};

SIZE sizeOf(HBITMAP bitmap) {
    BITMAP measures{};
    GetObjectA(bitmap, sizeof measures, &measures);
    return {measures.width, measures.height};
}

// Mixes a mask into a picture, with this colour where the mask is 1.
void mixMask(const KZ_BITMAPLIST& list, POINT to, POINT from, uint32_t operation, COLORREF color) {
    // Where the mask is 0, the source has the context's text colour, black by default, which the
    // list's contexts keep. The background colour is put back because the context outlives the
    // call and the blend brush is drawn with it too.
    const COLORREF before = SetBkColor(list.imageContext, color);
    BitBlt(list.imageContext, to.x, to.y, list.width, list.height, list.maskContext, from.x, from.y, operation);
    SetBkColor(list.imageContext, before);
}

// What is transparent has the list's background colour.
void fillTransparent(const KZ_BITMAPLIST& list, POINT place) {
    // Pixels masked 1 are made black before the colour is laid on with OR. Otherwise an old
    // background would mix in: 0x0000FF or 0x00FF00 gives 0x00FFFF.
    mixMask(list, place, place, d_without_s, 0xFFFFFF);
    mixMask(list, place, place, SRCPAINT, orBlack(list.background));
}

// ---- drawing

// Every fourth or every second pixel, shifted from row to row.
HBRUSH patternOf(bool isHalf) {
    // For the half pattern the rows alternate between 10101010 and 01010101, a chequerboard. Rows
    // of such a bitmap are padded to 16 bits, hence the uint16_t.
    const uint16_t rows[2] = {static_cast<uint16_t>(isHalf ? 0xAA : 0x77), static_cast<uint16_t>(isHalf ? 0x55 : 0xDD)};
    uint16_t bits[8];
    for (int32_t i = 0; i < 8; ++i) bits[i] = rows[i % 2];
    const Owned bitmap(CreateBitmap(8, 8, 1, 1, bits));
    return CreatePatternBrush(bitmap);
}

struct Prepared {
    POINT place;   // in the bitmaps
    bool isOpaque;
};

// The picture as the style wants it: its own place, or the one for composing.
Prepared prepare(KZ_BITMAPLIST& list, int32_t index, COLORREF background, COLORREF foreground, uint32_t style) {
    const bool blends = style & (ILD_BLEND25 | ILD_BLEND50);
    if (blends && foreground == CLR_DEFAULT) foreground = GetSysColor(COLOR_HIGHLIGHT);
    // Blending with no colour lets the destination show through the pattern, so the ground must be
    // left open too.
    if (blends && foreground == CLR_NONE) background = CLR_NONE;
    // Resolved before the test for CLR_NONE, because the list's own background may be CLR_NONE,
    // and then the picture is drawn transparent.
    if (background == CLR_DEFAULT) background = list.background;
    if (background == CLR_NONE) style |= ILD_TRANSPARENT;
    if (style & ILD_IMAGE) style &= ~ILD_TRANSPARENT;
    const COLORREF ground = style & ILD_IMAGE ? list.background : style & ILD_TRANSPARENT ? CLR_NONE : background;
    // A style with 0x200 gives 2, which reads overlays[1] below. Numbers 5 to 15 fit into the
    // style but have no entry and count as no overlay.
    uint32_t overlay = (style & ILD_OVERLAYMASK) >> 8;
    if (overlay > KZ_BITMAPLIST::overlay_count) overlay = 0;
    const POINT own = list.placeOf(index);
    // The stored pixels already stand on the wanted ground, so nothing has to be composed. Without
    // masks the picture is copied whole, whatever ground, blend or overlay is asked for.
    if (!list.hasMasks() || (!blends && !overlay && ground == list.background))
        return {own, !list.hasMasks() || !(style & ILD_TRANSPARENT)};

    const int32_t width = list.width, height = list.height;
    // Index capacity is the extra place that reserve makes; the next prepare that composes for
    // this list writes over it.
    const POINT spare = list.placeOf(list.capacity),
                over = overlay ? list.placeOf(list.overlays[overlay - 1]) : POINT{};
    const HBRUSH brush = blends ? patternOf(style & ILD_BLEND50) : 0;
    if (ground == CLR_NONE || style & ILD_MASK) {
        BitBlt(list.maskContext, spare.x, spare.y, width, height, list.maskContext, own.x, own.y, SRCCOPY);
        if (blends && foreground == CLR_NONE) {
            const platform::WithObject with(list.maskContext, brush);
            PatBlt(list.maskContext, spare.x, spare.y, width, height, d_or_p);
        }
        // A 0 in either mask makes the pixel opaque, so the overlay also shows where the picture
        // itself is transparent.
        if (overlay)
            BitBlt(list.maskContext, spare.x, spare.y, width, height, list.maskContext, over.x, over.y, SRCAND);
    }
    BitBlt(list.imageContext, spare.x, spare.y, width, height, list.imageContext, own.x, own.y, SRCCOPY);
    if (blends) {
        {
            const platform::WithObject with(list.imageContext, brush);
            // Pixels under the brush's white become black, and the foreground then goes into them
            // with OR. A black foreground needs no second step.
            PatBlt(list.imageContext, spare.x, spare.y, width, height, d_without_p);
            if (orBlack(foreground)) {
                const COLORREF before = SetBkColor(list.imageContext, foreground);
                PatBlt(list.imageContext, spare.x, spare.y, width, height, d_or_p);
                SetBkColor(list.imageContext, before);
            }
        }
        // The pattern ran over the transparent part too, so that is blackened again through the
        // picture's own mask. XOR into black then gives the ground itself.
        mixMask(list, spare, own, d_without_s, 0xFFFFFF);
        if (orBlack(ground)) mixMask(list, spare, own, SRCINVERT, ground);
        // The blocks that select the brush have ended, so it can be deleted.
        DeleteObject(brush);
    } else if (ground != list.background) {
        // Transparent pixels hold the list's background, and XOR with both colours swaps it for
        // the ground: for 0x0000FF and 0xFF0000 the mix is 0xFF00FF, and 0x0000FF ^ 0xFF00FF is
        // 0xFF0000.
        mixMask(list, spare, own, SRCINVERT, orBlack(list.background) ^ orBlack(ground));
    }
    if (overlay) {
        // The overlay's opaque part is cut out in black and its picture put in with XOR. Where the
        // overlay is transparent, its pixels hold the list's background and disturb the picture,
        // so the last step XORs that colour there once more and restores it.
        mixMask(list, spare, over, SRCAND, 0xFFFFFF);
        BitBlt(list.imageContext, spare.x, spare.y, width, height, list.imageContext, over.x, over.y, SRCINVERT);
        if (orBlack(list.background)) mixMask(list, spare, over, SRCINVERT, list.background);
    }
    return {spare, ground != CLR_NONE};
}

void draw(KZ_BITMAPLIST& list, const Prepared& prepared, HDC context, int32_t x, int32_t y, int32_t width,
          int32_t height, uint32_t style) {
    const auto [place, isOpaque] = prepared;
    // Mask pixels become white for 1 and black for 0, so AND keeps the target where the mask is 1
    // and clears it elsewhere. The caller's colours are put back at the end.
    const COLORREF back = SetBkColor(context, 0xFFFFFF), text = SetTextColor(context, 0);
    if (list.hasMasks() && style & ILD_MASK) {
        BitBlt(context, x, y, width, height, list.maskContext, place.x, place.y, isOpaque ? SRCCOPY : SRCAND);
    } else {
        // OR then fills the cleared pixels and leaves the others, because the picture is black
        // where it is transparent. prepare answers opaque for a list without masks, so maskContext
        // isn't used for one.
        if (!isOpaque) BitBlt(context, x, y, width, height, list.maskContext, place.x, place.y, SRCAND);
        BitBlt(context, x, y, width, height, list.imageContext, place.x, place.y, isOpaque ? SRCCOPY : SRCPAINT);
    }
    SetBkColor(context, back);
    SetTextColor(context, text);
}

// The icon as it looks on a ground of that colour.
HBITMAP drawn(HICON icon, SIZE size, COLORREF ground) {
    const HBITMAP bitmap = CreateCompatibleBitmap(WindowContext(), size.cx, size.cy);
    if (!bitmap) return 0;
    const OnBitmap context(bitmap);
    platform::fill(context, {0, 0, size.cx, size.cy}, ground);
    DrawIcon(context, 0, 0, icon, size.cx, size.cy);
    return bitmap;
}

}   // namespace

// ---- lists

KZ_BITMAPLIST* KZImageList_Create(int32_t width, int32_t height, uint32_t flags, int32_t initial, int32_t grow) {
    return withinMemory(static_cast<KZ_BITMAPLIST*>(nullptr), [&] {
        auto list = std::make_unique<KZ_BITMAPLIST>(width, height, flags, grow);
        // The list goes to the caller once its bitmaps exist and is deleted otherwise. An initial
        // count of 0 or less still makes the spare place.
        return list->reserve(std::max(initial, 0)) ? list.release() : nullptr;
    });
}
int32_t KZImageList_Destroy(KZ_BITMAPLIST* list) {
    if (isList(list)) delete list;
    return 1;
}
int32_t KZImageList_GetImageCount(const KZ_BITMAPLIST* list) {
    return isList(list) ? list->count : 0;
}

int32_t KZImageList_Add(KZ_BITMAPLIST* list, HBITMAP bitmap, HBITMAP mask) {
    if (!isList(list)) return -1;
    // A bitmap 50 wide in a list of 16 holds 3 pictures, and its last 2 columns are left out.
    const int32_t first = list->count, added = sizeOf(bitmap).cx / list->width;
    if (!added) return -1;
    // Each new bitmap takes over all pictures, so a long list grows by more at once.
    const int32_t atOnce = std::min(list->capacity + std::max(list->grow, list->capacity / 2), list->mostPictures());
    // With capacity 100 and grow 4 this asks for 150 places; if they can't be had, just what is
    // needed is tried.
    if (first + added > list->capacity && !list->reserve(std::max(first + added, atOnce)) &&
        !list->reserve(first + added))
        return -1;
    // Replace checks the index against count and stops there, so the new places must be counted
    // before it fills them.
    list->count += added;
    KZImageList_Replace(list, first, bitmap, mask);
    return first;
}

int32_t KZImageList_Replace(KZ_BITMAPLIST* list, int32_t index, HBITMAP bitmap, HBITMAP mask) {
    if (!isList(list) || !list->has(index)) return 0;
    const OnBitmap pictures(bitmap), masks(mask);
    const int32_t width = list->width, height = list->height,
                  replaced = std::min(sizeOf(bitmap).cx / width, list->count - index);
    for (int32_t each = 0; each < replaced; ++each) {
        const POINT place = list->placeOf(index + each);
        BitBlt(list->imageContext, place.x, place.y, width, height, pictures, each * width, 0, SRCCOPY);
        if (!list->hasMasks()) continue;
        if (mask)
            BitBlt(list->maskContext, place.x, place.y, width, height, masks, each * width, 0, SRCCOPY);
        else
            PatBlt(list->maskContext, place.x, place.y, width, height, BLACKNESS);
        // The copy brought the bitmap's own colours under the mask; they give way to the
        // background that drawing relies on.
        fillTransparent(*list, place);
    }
    return 1;
}

int32_t KZImageList_AddMasked(KZ_BITMAPLIST* list, HBITMAP bitmap, COLORREF transparent) {
    if (!isList(list)) return -1;
    if (!list->hasMasks()) return KZImageList_Add(list, bitmap, 0);
    const SIZE size = sizeOf(bitmap);
    const Owned mask(CreateBitmap(size.cx, size.cy, 1, 1, nullptr));
    if (!mask) return -1;
    {
        // The block ends before Add selects the bitmap into another context, as a bitmap can be in
        // one at a time.
        const OnBitmap from(bitmap);
        // Copying colour to one bit per pixel gives 1 where the source has its context's
        // background colour and 0 elsewhere, which makes the mask.
        SetBkColor(from, transparent);
        BitBlt(OnBitmap(mask), 0, 0, size.cx, size.cy, from, 0, 0, SRCCOPY);
    }
    return KZImageList_Add(list, bitmap, mask);
}

// Where the icon looks different on white and on black, it is transparent.
int32_t KZImageList_ReplaceIcon(KZ_BITMAPLIST* list, int32_t index, HICON icon) {
    if (!isList(list)) return -1;
    const SIZE size{list->width, list->height};
    const Owned onBlack(drawn(icon, size, 0)), onWhite(drawn(icon, size, 0xFFFFFF)),
        mask(CreateBitmap(size.cx, size.cy, 1, 1, nullptr));
    if (!onBlack || !onWhite || !mask) return -1;
    {
        const OnBitmap difference(onWhite);
        // Opaque pixels are the same in both and XOR to black, while untouched ones give 0 ^
        // 0xFFFFFF, white. The copy below turns pure white alone into 1, so a pixel that lets the
        // ground through in part counts as opaque.
        BitBlt(difference, 0, 0, size.cx, size.cy, OnBitmap(onBlack), 0, 0, SRCINVERT);
        SetBkColor(difference, 0xFFFFFF);
        BitBlt(OnBitmap(mask), 0, 0, size.cx, size.cy, difference, 0, 0, SRCCOPY);
    }
    if (index == -1) return KZImageList_Add(list, onBlack, mask);
    return KZImageList_Replace(list, index, onBlack, mask) ? index : -1;
}

int32_t KZImageList_Remove(KZ_BITMAPLIST* list, int32_t index) {
    if (!isList(list)) return 0;
    if (index == -1) return list->count = 0, 1;
    if (!list->has(index)) return 0;
    // With count lowered first, index + 1 ends at the old last picture. When index 2 of 5 goes, 3
    // moves to 2 and 4 to 3; going upwards, a picture is read before its place is overwritten.
    --list->count;
    for (; index < list->count; ++index) {
        const POINT to = list->placeOf(index), from = list->placeOf(index + 1);
        for (const HDC context : {list->imageContext, list->maskContext})
            if (context) BitBlt(context, to.x, to.y, list->width, list->height, context, from.x, from.y, SRCCOPY);
    }
    return 1;
}

COLORREF KZImageList_SetBkColor(KZ_BITMAPLIST* list, COLORREF color) {
    if (!isList(list)) return CLR_NONE;
    const COLORREF before = std::exchange(list->background, color);
    // The stored transparent pixels still have the old colour, so they are refilled at once, with
    // black for CLR_NONE.
    for (int32_t index = 0; list->hasMasks() && index < list->count; ++index)
        fillTransparent(*list, list->placeOf(index));
    return before;
}
COLORREF KZImageList_GetBkColor(const KZ_BITMAPLIST* list) {
    return isList(list) ? list->background : CLR_NONE;
}

int32_t KZImageList_SetOverlayImage(KZ_BITMAPLIST* list, int32_t index, int32_t overlay) {
    if (!isList(list) || !list->has(index) || overlay < 1 || overlay > KZ_BITMAPLIST::overlay_count) return 0;
    list->overlays[overlay - 1] = index;
    return 1;
}

int32_t KZImageList_GetIconSize(const KZ_BITMAPLIST* list, int32_t* width, int32_t* height) {
    if (!isList(list)) return 0;
    if (width) *width = list->width;
    if (height) *height = list->height;
    return 1;
}
int32_t KZImageList_SetIconSize(KZ_BITMAPLIST* list, int32_t width, int32_t height) {
    if (!isList(list) || width <= 0 || height <= 0) return 0;
    // After drop, reserve builds new bitmaps although the capacity is the same. count must be 0
    // before that, or it would copy from the deleted contexts.
    list->drop();
    list->count = 0;
    list->width = width;
    list->height = height;
    return list->reserve(list->capacity);
}

int32_t KZImageList_GetImageInfo(const KZ_BITMAPLIST* list, int32_t index, IMAGEINFO* info) {
    if (!isList(list) || !list->has(index)) return 0;
    // The handles remain the list's own, and reserve replaces them when the list grows.
    const auto [left, top] = list->placeOf(index);
    *info = {list->images, list->masks, {}, {left, top, left + list->width, top + list->height}};
    return 1;
}

// ---- drawing

int32_t KZImageList_Draw(KZ_BITMAPLIST* list, int32_t index, HDC context, int32_t x, int32_t y, uint32_t style) {
    return KZImageList_DrawEx(list, index, context, x, y, 0, 0, CLR_DEFAULT, CLR_DEFAULT, style);
}

int32_t KZImageList_DrawEx(KZ_BITMAPLIST* list, int32_t index, HDC context, int32_t x, int32_t y, int32_t width,
                           int32_t height, COLORREF background, COLORREF foreground, uint32_t style) {
    if (!isList(list) || !list->has(index)) return 0;
    // 0 or a size beyond the picture means the whole of it; a smaller one cuts off the right or
    // lower part and doesn't scale.
    if (width <= 0 || width > list->width) width = list->width;
    if (height <= 0 || height > list->height) height = list->height;
    draw(*list, prepare(*list, index, background, foreground, style), context, x, y, width, height, style);
    return 1;
}

HICON KZImageList_GetIcon(KZ_BITMAPLIST* list, int32_t index, uint32_t style) {
    if (!isList(list) || !list->has(index)) return 0;
    const auto [place, isOpaque] = prepare(*list, index, CLR_DEFAULT, CLR_DEFAULT, style);
    const Owned color(CreateCompatibleBitmap(WindowContext(), list->width, list->height)),
        mask(CreateBitmap(list->width, list->height, 1, 1, nullptr));
    if (!color || !mask) return 0;
    const bool showsMask = list->hasMasks() && style & ILD_MASK;
    BitBlt(OnBitmap(color), 0, 0, list->width, list->height, showsMask ? list->maskContext : list->imageContext,
           place.x, place.y, SRCCOPY);
    if (!isOpaque)
        BitBlt(OnBitmap(mask), 0, 0, list->width, list->height, list->maskContext, place.x, place.y, SRCCOPY);
    // CreateIconIndirect copies both bitmaps, so they can be deleted on return.
    const ICONINFO icon{1, 0, 0, mask, color};
    return CreateIconIndirect(&icon);
}

KZ_BITMAPLIST* KZImageList_LoadImage(HMODULE module, const char* name, int32_t width, int32_t grow,
                                     COLORREF transparent, uint32_t kind, uint32_t) {
    if (kind == IMAGE_BITMAP) {
        const Owned bitmap(LoadBitmapA(module, name));
        const SIZE size = bitmap ? sizeOf(bitmap) : SIZE{};
        if (!size.cx || width <= 0) return nullptr;
        const bool hasMask = transparent != CLR_NONE;
        KZ_BITMAPLIST* list = KZImageList_Create(width, size.cy, hasMask ? ILC_MASK : 0, size.cx / width, grow);
        if (list) KZImageList_AddMasked(list, bitmap, transparent);
        return list;
    }
    if (kind != IMAGE_ICON && kind != IMAGE_CURSOR) return nullptr;
    const bool isIcon = kind == IMAGE_ICON;
    const HICON icon = isIcon ? LoadIconA(module, name) : LoadCursorA(module, name);
    if (!icon) return nullptr;
    // Keeps the system's proportions and multiplies before dividing: a width of 16 with icons of
    // 32 by 32 gives 16 * 32 / 32 = 16.
    const int32_t height =
        width * GetSystemMetrics(isIcon ? SM_CYICON : SM_CYCURSOR) / GetSystemMetrics(isIcon ? SM_CXICON : SM_CXCURSOR);
    KZ_BITMAPLIST* list = KZImageList_Create(width, height, ILC_MASK, 1, grow);
    if (list) KZImageList_ReplaceIcon(list, -1, icon);
    if (isIcon)
        DestroyIcon(icon);
    else
        DestroyCursor(icon);
    return list;
}

KZ_BITMAPLIST* KZImageList_Merge(KZ_BITMAPLIST* one, int32_t index, KZ_BITMAPLIST* other, int32_t otherIndex,
                                 int32_t right, int32_t down) {
    if (!isList(one) || !isList(other) || !one->has(index) || !other->has(otherIndex)) return nullptr;
    // Turns the offset into two places that aren't negative: right = 5 puts the second picture at
    // x = 5, and right = -3 puts the first at x = 3. Two pictures 16 wide then need 21 or 19
    // pixels.
    const POINT first{std::max(-right, 0), std::max(-down, 0)}, second{std::max(right, 0), std::max(down, 0)};
    KZ_BITMAPLIST* merged =
        KZImageList_Create(std::max(first.x + one->width, second.x + other->width),
                           std::max(first.y + one->height, second.y + other->height), ILC_MASK, 1, 1);
    if (!merged) return nullptr;
    // The picture is drawn straight into place 0, so it is counted by hand. The background is set
    // without a refill, which fillTransparent does at the end.
    merged->count = 1;
    merged->background = one->background;
    // Starts out transparent, so corners that neither picture covers stay so. The AND in add then
    // makes opaque what either mask has as 0.
    PatBlt(merged->maskContext, 0, 0, merged->width, merged->height, WHITENESS);
    PatBlt(merged->imageContext, 0, 0, merged->width, merged->height, BLACKNESS);
    const auto add = [&](KZ_BITMAPLIST* list, int32_t from, POINT place, uint32_t style) {
        KZImageList_Draw(list, from, merged->imageContext, place.x, place.y, style);
        const POINT own = list->placeOf(from);
        if (list->hasMasks())
            BitBlt(merged->maskContext, place.x, place.y, list->width, list->height, list->maskContext, own.x, own.y,
                   SRCAND);
        else
            PatBlt(merged->maskContext, place.x, place.y, list->width, list->height, BLACKNESS);
    };
    add(one, index, first, ILD_NORMAL);
    // Drawn second and transparently, to let the first show through. The first may bring its own
    // ground along, which the last step overwrites where the merged mask is 1.
    add(other, otherIndex, second, ILD_TRANSPARENT);
    fillTransparent(*merged, {});
    return merged;
}
