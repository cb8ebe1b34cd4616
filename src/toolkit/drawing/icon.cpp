/*
 * Makes, copies, draws and takes apart icons and cursors, which share one type and one kind of
 * handle. An icon either has a mask, and is drawn by an AND and then an XOR, or has a share for
 * each pixel, and is mixed with what lies below. Creating one reads the caller's bitmaps into
 * plain arrays of pixels, and asking for its details writes such arrays back into new bitmaps. The
 * system's own are painted on first request and then kept in a map for each sort, under a lock.
 */
#include "toolkit/drawing/icon.h"

#include <algorithm>
#include <map>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/copy.h"
#include "toolkit/drawing/fill.h"
#include "toolkit/drawing/tools.h"

namespace platform::drawing {

namespace {

constexpr int32_t largest_icon = 1024;

// Calls `pixelAt` with the index of each pixel, rows from the top, and builds a picture of scale
// 1; stretching is left to `copyPixels`.
std::shared_ptr<Picture> pictureOf(const Icon& icon, auto pixelAt) {
    auto picture = Picture::make(icon.width, icon.height, 1);
    if (!picture) throw std::bad_alloc();
    for (size_t i = 0; i < icon.pixels.size(); ++i) picture->pixels[i] = pixelAt(i);
    return picture;
}

// Pixels that cover what is below by a share are mixed with it in a copy, which then goes to its place as it is.
void drawWithShares(Context& context, const Icon& icon, const RECT& box) {
    if (context.target) {   // mixes by itself
        const auto whole = pictureOf(icon, [&](size_t i) { return icon.pixels[i]; });
        return copyPixels(context, box, {whole, {0, 0, icon.width, icon.height}}, {.hasShares = true});
    }
    const int32_t scale = context.picture->scale;
    auto mixed = Picture::make(box.width(), box.height(), scale);
    if (!mixed) throw std::bad_alloc();
    // From here on positions count stored pixels of the context's picture, so parts of the box
    // beyond its edges can be left out before anything is read from there.
    const int32_t left = (box.left + context.origin.x) * scale, top = (box.top + context.origin.y) * scale;
    const int32_t right = context.picture->stride, bottom = context.picture->height * scale;
    for (int32_t y = 0; y < mixed->height * scale; ++y) {
        if (top + y < 0 || top + y >= bottom) continue;
        const uint32_t* below = context.picture->row(top + y);
        uint32_t* row = mixed->row(y);
        const size_t line =
            static_cast<size_t>(y) * static_cast<size_t>(icon.height) / static_cast<size_t>(box.height() * scale);
        // Starts at -left if the box begins left of the picture, so `left + x` is never below 0.
        for (int32_t x = std::max(0, -left); x < std::min(mixed->stride, right - left); ++x) {
            const size_t column =
                static_cast<size_t>(x) * static_cast<size_t>(icon.width) / static_cast<size_t>(mixed->stride);
            const uint32_t pixel = icon.pixels[line * static_cast<size_t>(icon.width) + column], share = pixel >> 24;
            // Mixes each channel by itself and rounds: 200 with a share of 128 over 100 gives (200
            // * 128 + 100 * 127 + 127) / 255 = 150. The result never exceeds 255, so it can't
            // spill into the next channel. The OR relies on the new picture starting out as zeros.
            for (int32_t shift = 0; shift < 24; shift += 8) {
                const uint32_t sum =
                    (pixel >> shift & 0xFF) * share + (below[left + x] >> shift & 0xFF) * (255 - share);
                row[x] |= (sum + 127) / 255 << shift;
            }
        }
    }
    copyPixels(context, box, {mixed, {0, 0, mixed->width, mixed->height}}, {});
}

void drawIcon(Context& context, const Icon& icon, const RECT& box) {
    if (icon.hasShares) return drawWithShares(context, icon, box);
    const RECT whole{0, 0, icon.width, icon.height};
    const auto mask = pictureOf(icon, [&](size_t i) { return icon.keeps[i] ? white : 0; }),
               image = pictureOf(icon, [&](size_t i) { return icon.pixels[i] & white; });
    // The order matters. The AND blackens what the icon covers and keeps the rest; the XOR then
    // puts the colours on the black. Where the mask keeps the pixel, a black one in the image
    // leaves it as it is and a white one inverts it.
    copyPixels(context, box, {mask, whole}, {.code = SRCAND >> 16});
    copyPixels(context, box, {image, whole}, {.code = SRCINVERT >> 16});
}

// The system's own, made when they are first asked for. Icons and cursors have numbers of their own.
struct SystemIcons {
    CRITICAL_SECTION lock;
    std::map<uint32_t, HICON> icons;
};

HICON systemOne(uint32_t number, std::unique_ptr<Icon> (*paint)(uint32_t), SystemIcons& known) {
    return withinMemory(0u, [&] {
        // Held while painting too, so two threads that ask for the same number get one icon.
        Locked locked(known.lock);
        // An unknown number leaves a 0 here, so it is tried and refused again the next time.
        HICON& icon = known.icons[number];
        if (!icon) {
            auto painted = paint(number);
            if (!painted) return static_cast<HICON>(refuse(ERROR_INVALID_PARAMETER));
            painted->number = number;
            icon = addThing(std::move(painted));
            giveToSystem(icon);
        }
        return icon;
    });
}

}   // namespace

// Icons with shares pass unchanged. Otherwise a covered pixel becomes opaque in its colour, a kept
// one with colour 0 fully transparent, and a kept one with any other colour opaque black, as a
// share can't express an exchange.
std::vector<uint32_t> coveringPixels(const Icon& icon) {
    std::vector<uint32_t> pixels = icon.pixels;
    if (icon.hasShares) return pixels;
    for (size_t i = 0; i < pixels.size(); ++i) {
        const uint32_t color = pixels[i] & white;
        pixels[i] = !icon.keeps[i] ? 0xFF000000 | color : color ? 0xFF000000 : 0;
    }
    return pixels;
}

}   // namespace platform::drawing

using namespace platform::drawing;

HICON CreateIconIndirect(const ICONINFO* info) {
    const auto* mask = info ? findAs<Bitmap>(info->mask) : nullptr;
    const auto* color = mask && info->color ? findAs<Bitmap>(info->color) : nullptr;
    // A mask is required, colours are optional; but a handle given for colours must be a bitmap,
    // or the icon would silently turn into one of two colours.
    if (!mask || (info->color && !color)) return static_cast<HICON>(platform::refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [&]() -> HICON {
        // Without a bitmap of colours the mask's lower half says what is exchanged.
        const Picture &keeps = *mask->picture, &image = color ? *color->picture : keeps;
        // A mask of 32 by 64 without colours makes an icon of 32 by 32. With colours their size
        // counts, and the mask may be larger but not smaller.
        const int32_t width = image.width, height = color ? image.height : keeps.height / 2;
        if (width > largest_icon || height < 1 || height > largest_icon || keeps.width < width || keeps.height < height)
            return static_cast<HICON>(platform::refuse(ERROR_INVALID_PARAMETER));
        auto icon = std::make_unique<Icon>(width, height);
        icon->isCursor = !info->isIcon;
        icon->twoColors = !color;
        // Only cursors take the caller's hot spot; an icon's is its middle.
        icon->hotX = icon->isCursor ? info->hotX : static_cast<uint32_t>(width / 2);
        icon->hotY = icon->isCursor ? info->hotY : static_cast<uint32_t>(height / 2);
        for (int32_t y = 0; y < height; ++y)
            for (int32_t x = 0; x < width; ++x) {
                const auto i = static_cast<size_t>(y * width + x);
                icon->keeps[i] = pixelAt(keeps, x, y) != 0;
                icon->pixels[i] = pixelAt(image, x, color ? y : y + height);
            }
        return addThing(std::move(icon));
    });
}

// The reverse of CreateIconIndirect, with the same double height of the mask for two colours. The
// bitmaps are new ones, which the caller has to delete.
int32_t GetIconInfo(HICON handle, ICONINFO* info) {
    const auto* icon = findAs<Icon>(handle);
    if (!icon || !info) return 0;
    return withinMemory(0, [&] {
        const int32_t height = icon->twoColors ? 2 * icon->height : icon->height;
        auto mask = Picture::make(icon->width, height, screenScale(), true);
        auto color = icon->twoColors ? nullptr : Picture::make(icon->width, height, screenScale());
        if (!mask || (!icon->twoColors && !color)) return platform::refuse(ERROR_NOT_ENOUGH_MEMORY);
        std::vector<uint32_t> row(static_cast<size_t>(icon->width));
        for (int32_t y = 0; y < icon->height; ++y) {
            const size_t from = static_cast<size_t>(y) * row.size();
            for (size_t x = 0; x < row.size(); ++x) {
                // Shares have to become yes or no here: up to 127 the pixel below stays, from 128
                // on it is covered.
                const bool keeps = icon->hasShares ? icon->pixels[from + x] >> 24 < 128 : icon->keeps[from + x];
                row[x] = keeps ? white : 0;
            }
            writeRow(*mask, y, row.data());
            const uint32_t* pixels = &icon->pixels[from];
            if (icon->twoColors)
                writeRow(*mask, icon->height + y, pixels);
            else
                writeRow(*color, y, pixels);
        }
        *info = {!icon->isCursor, icon->hotX, icon->hotY, addBitmap(std::move(mask), 1), 0};
        if (color) info->color = addBitmap(std::move(color), 24);
        return 1;
    });
}

// The copy has pixels and a handle of its own, so either can be destroyed without the other.
HICON CopyIcon(HICON handle) {
    const auto* icon = findAs<Icon>(handle);
    return icon ? withinMemory(0u, [&] { return addThing(std::make_unique<Icon>(*icon)); }) : 0;
}

int32_t DestroyIcon(HICON icon) {
    return deleteThing(icon, kind_icon);
}

// Cursors are of the same kind as icons, so this and DestroyIcon accept both.
int32_t DestroyCursor(HCURSOR cursor) {
    return deleteThing(cursor, kind_icon);
}

int32_t DrawIcon(HDC handle, int32_t x, int32_t y, HICON which, int32_t width, int32_t height) {
    Context* context = contextOf(handle);
    const auto* icon = findAs<Icon>(which);
    if (!context || !icon) return 0;
    // With nothing to draw on, a valid call still counts as a success.
    if (!context->picture && !context->target) return 1;
    return withinMemory(0, [&] {
        const POINT at = context->toPixels(POINT{x, y});
        // A width or height of 0 stands for the icon's own, taken directly as pixels of the
        // context; other values are converted from logical units.
        const int32_t wide = width ? context->widthInPixels(width) : icon->width,
                      high = height ? context->heightInPixels(height) : icon->height;
        const RECT box{at.x, at.y, at.x + wide, at.y + high};
        if (box.isEmpty() || wide > 32767 || high > 32767) return 0;
        drawIcon(*context, *icon, box);
        return 1;
    });
}

HICON platform::systemIcon(uint32_t number) {
    // A type of its own here and in `systemCursor` makes `lasting` a separate instance for each,
    // so an icon and a cursor with equal numbers don't meet in one map.
    struct Icons : SystemIcons {};
    return systemOne(number, paintSystemIcon, lasting<Icons>());
}

HCURSOR platform::systemCursor(uint32_t number) {
    struct Cursors : SystemIcons {};
    return systemOne(number, paintSystemCursor, lasting<Cursors>());
}
