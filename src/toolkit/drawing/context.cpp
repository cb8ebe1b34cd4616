// The life of contexts: making and deleting them, what is selected into them, saving and restoring, and their attributes.

#include "toolkit/drawing/context.h"

#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/target.h"
#include "toolkit/drawing/tools.h"
#include "toolkit/recordings/recording.h"
#include "toolkit/screen.h"

namespace platform::drawing {

namespace {

// The object behind an HDC. Its context lies inside it, so a pointer from contextOf is good for as
// long as this object lives.
struct ContextThing : Thing {
    static constexpr uint32_t its_kind = kind_context;
    ContextThing() : Thing(its_kind) {}
    ~ContextThing() override;
    Context context;
};

// Each state, the current one and those saved, holds on to what is selected in it.
template <class Step>
void forSelected(const State& state, Step step) {
    // A window's context has no bitmap, and such empty fields must not be counted.
    for (uint32_t handle : {state.pen, state.brush, state.font, state.palette, state.bitmap})
        if (handle) step(handle);
}

// SaveDC takes a further use of each object for the state it saves, so those still saved are
// released here as well as the current one.
ContextThing::~ContextThing() {
    forSelected(context, releaseThing);
    for (const State& state : context.saved) forSelected(state, releaseThing);
}

// The handle is given out only after all fields are set. A bitmap other than 0 marks a memory
// context: SelectObject accepts bitmaps there and nowhere else.
HDC addContext(std::shared_ptr<Picture> picture, POINT origin, Region visible, HWND window, HBITMAP bitmap) {
    return withinMemory(0u, [&] {
        auto thing = std::make_unique<ContextThing>();
        Context& context = thing->context;
        context.pen = stockObject(BLACK_PEN);
        context.brush = stockObject(WHITE_BRUSH);
        context.font = stockObject(SYSTEM_FONT);
        context.palette = stockObject(DEFAULT_PALETTE);
        context.bitmap = bitmap;
        context.picture = std::move(picture);
        context.origin = origin;
        context.visible = std::move(visible);
        context.window = window;
        return addThing(std::move(thing));
    });
}

// Leads the drawing to the bitmap's picture and makes all of it visible. The uses of the old and
// the new bitmap are left to the caller, and a handle that is no bitmap changes nothing.
void drawOn(Context& context, HBITMAP bitmap) {
    if (const auto* selected = findAs<Bitmap>(bitmap)) {
        context.bitmap = bitmap;
        context.picture = selected->picture;
        context.visible = Region(RECT{0, 0, context.picture->width, context.picture->height});
        context.clipChanged();
    }
}

// The field of the state that holds the objects of a kind.
HGDIOBJ* selectedOf(Context& context, uint32_t kind) {
    // Regions are missing here because SelectObject passes them to SelectClipRgn before it asks
    // for a field.
    switch (kind) {
    case OBJ_PEN: return &context.pen;
    case OBJ_BRUSH: return &context.brush;
    case OBJ_FONT: return &context.font;
    case OBJ_PAL: return &context.palette;
    case OBJ_BITMAP: return &context.bitmap;
    default: return nullptr;
    }
}

// Sets an attribute and returns the one before, or zero for a handle that is no context. The field
// changes even while a metafile records the call, so that what is asked later, and the next value
// returned, are right.
template <class Value>
Value change(HDC handle, Value State::*field, Value value, Call call) {
    Context* context = contextOf(handle);
    if (!context) return Value{};
    // A colour is recorded as two words, the low one first: 0x00123456 gives 0x3456 and 0x0012.
    if constexpr (std::is_same_v<Value, COLORREF>)
        context->records(call, {lowWord(value), highWord(value)});
    else
        context->records(call, {value});
    return std::exchange(context->*field, value);
}

// For a handle that is no context the answer is zero, which for a colour is the same as black.
template <class Value>
Value tell(HDC handle, Value State::*field) {
    const Context* context = contextOf(handle);
    return context ? context->*field : Value{};
}

}   // namespace

Context* contextOf(HDC context) {
    auto* thing = findAs<ContextThing>(context);
    return thing ? &thing->context : nullptr;
}

// The bitmap is 0, so SelectObject will refuse to put one into this context.
HDC openContext(HWND window, std::shared_ptr<Picture> picture, POINT origin, Region visible) {
    return addContext(std::move(picture), origin, std::move(visible), window, 0);
}

// Picture, origin and visible region aren't part of State, so a later RestoreDC doesn't bring back
// those from before this call.
void setVisible(HDC handle, std::shared_ptr<Picture> picture, POINT origin, Region visible) {
    Context* context = contextOf(handle);
    if (!context) return;
    context->picture = std::move(picture);
    context->origin = origin;
    context->visible = std::move(visible);
    context->clipChanged();
}

uint32_t pixelOf(const Context& context, COLORREF color) {
    // A top byte of 1 marks an index into the selected palette, held in the low 16 bits. An index
    // beyond its entries gives black. With any other top byte the colour is taken as plain red,
    // green and blue, since colorOf drops that byte.
    if (color >> 24 == PALETTEINDEX(0) >> 24) {
        // The cast doesn't check the kind, so the field must hold nothing but palettes.
        const auto* palette = static_cast<const Palette*>(findThing(context.palette));
        const uint32_t index = color & 0xFFFF;
        color = 0;
        if (palette && index < palette->entries.size()) {
            const PALETTEENTRY& entry = palette->entries[index];
            color = RGB(entry.red, entry.green, entry.blue);
        }
    }
    const uint32_t pixel = colorOf(color);   // the same exchange of red and blue in both directions
    // On two colours the weighted brightness decides: pure green, at 5 * 255, becomes white, and
    // pure red, at 2 * 255, stays below 4 * 255 and becomes black.
    return context.picture && context.picture->twoColors ? blackOrWhite(pixel) : pixel;
}

}   // namespace platform::drawing

using namespace platform::drawing;

// Nothing is taken over from the other context, which only has to be valid if it is given. Until a
// bitmap is selected, a single pixel is visible.
HDC CreateCompatibleDC(HDC like) {
    if (like && !contextOf(like)) return 0;
    const auto* bitmap = findAs<Bitmap>(stockObject(stock_bitmap));
    return bitmap ? addContext(bitmap->picture, {}, Region(RECT{0, 0, 1, 1}), 0, stockObject(stock_bitmap)) : 0;
}

int32_t DeleteDC(HDC context) {
    return deleteThing(context, kind_context);
}

int32_t SaveDC(HDC handle) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    return withinMemory(0, [&] {
        context->records(Call::save, {});
        // Only the State part of the context is copied, without its picture, its visible region or
        // the other saved states. It goes in before the uses are counted, so if the vector can't
        // grow no use is left over.
        context->saved.push_back(*context);
        forSelected(*context, useThing);
        return static_cast<int32_t>(context->saved.size());
    });
}

int32_t RestoreDC(HDC handle, int32_t level) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    const auto levels = static_cast<int32_t>(context->saved.size());
    // A negative level counts back from the latest: with three saved, -1 means 3 and -3 means 1.
    // -4 gives 0, which is refused like any level that isn't above keptLevels.
    if (level < 0) level += levels + 1;
    if (level <= context->keptLevels || level > levels) return platform::refuse(ERROR_INVALID_PARAMETER);
    // Recorded relative to the latest state, as a player's context may have others saved below:
    // level 2 of 3 becomes -2.
    context->records(Call::restore, {level - levels - 1});
    // Ends every state from the latest down to the wanted one, which is used up too: level 2 of 3
    // takes two rounds and leaves one saved.
    while (static_cast<int32_t>(context->saved.size()) >= level) {
        // The uses that the saved state held pass to the context along with it, so only those of
        // the ended state are released.
        const State ended = std::exchange(static_cast<State&>(*context), std::move(context->saved.back()));
        context->saved.pop_back();
        // A saved state knows its bitmap but not the picture or what is visible, so these are
        // found again from the bitmap.
        if (context->bitmap != ended.bitmap) drawOn(*context, context->bitmap);
        forSelected(ended, releaseThing);
    }
    // The clip came back with the state, so the paintable region is out of date even where the
    // bitmap is the same.
    context->clipChanged();
    return 1;
}

HGDIOBJ SelectObject(HDC handle, HGDIOBJ object) {
    Context* context = contextOf(handle);
    const Thing* thing = findThing(object);
    if (!context || !thing || thing->deleted) return static_cast<HGDIOBJ>(platform::refuse(ERROR_INVALID_HANDLE));
    // For a region the result is its kind, such as SIMPLEREGION, and not the object selected
    // before.
    if (thing->kind == OBJ_REGION) return static_cast<HGDIOBJ>(SelectClipRgn(handle, object));
    HGDIOBJ* field = selectedOf(*context, thing->kind);
    // Palettes have a function of their own, and only a memory context draws on a bitmap.
    if (!field || thing->kind == OBJ_PAL || (thing->kind == OBJ_BITMAP && !context->bitmap)) return 0;
    if (context->recording) context->recording->select(object);
    const HGDIOBJ before = *field;
    // The new object is counted before the old one is let go, so selecting what is already
    // selected can't bring its count down to nothing in between.
    useThing(object);
    *field = object;
    if (thing->kind == OBJ_BITMAP) drawOn(*context, object);
    releaseThing(before);
    return before;
}

int32_t GetDeviceCaps(HDC handle, int32_t index) {
    const Context* context = contextOf(handle);
    if (!context) return 0;
    // As in CreateCompatibleBitmap, no picture means full colours.
    const bool twoColors = context->picture && context->picture->twoColors;
    const Target* target = context->target.get();
    const int32_t width = target ? target->size.cx : platform::screen_width,
                  height = target ? target->size.cy : platform::screen_height, perInch = context->pixelsPerInch();
    constexpr int32_t copies = 0x1, device_bitmaps = 0x80, to_device = 0x200, stretches = 0x800,
                      stretches_to_device = 0x2000;
    switch (index) {
    case TECHNOLOGY: return target ? target->technology : DT_RASDISPLAY;
    // An inch is 25.4 mm, hence 254 over 10: 1920 pixels at 96 per inch give 1920 * 254 / 960 =
    // 508.
    case HORZSIZE: return width * 254 / (10 * perInch);   // in millimetres
    case VERTSIZE: return height * 254 / (10 * perInch);
    case HORZRES: return width;
    case VERTRES: return height;
    case BITSPIXEL: return twoColors ? 1 : platform::screen_color_bits;
    case PLANES: return 1;
    case NUMCOLORS: return twoColors ? 2 : -1;   // more than can be told
    case RASTERCAPS: return copies | device_bitmaps | to_device | stretches | stretches_to_device;
    case LOGPIXELSX:
    case LOGPIXELSY: return perInch;
    case PHYSICALOFFSETX:
    case PHYSICALOFFSETY: return target ? target->edge : 0;
    default: return 0;
    }
}

// 0 for a context without a picture, such as one of the screen, so callers must not divide by it
// unchecked.
int32_t platform::pixelScale(HDC handle) {
    const Context* context = contextOf(handle);
    return context && context->picture ? context->picture->scale : 0;
}

COLORREF SetTextColor(HDC context, COLORREF color) {
    return change(context, &State::textColor, color, Call::set_text_color);
}

COLORREF SetBkColor(HDC context, COLORREF color) {
    return change(context, &State::backColor, color, Call::set_back_color);
}

COLORREF GetTextColor(HDC context) {
    return tell(context, &State::textColor);
}

COLORREF GetBkColor(HDC context) {
    return tell(context, &State::backColor);
}

int32_t SetBkMode(HDC context, int32_t mode) {
    // Checked before the change, so a bad mode is neither stored nor recorded. The 0 that is
    // returned then is no valid mode, which lets the caller tell it from a former one; the three
    // functions below keep to the same.
    if (mode != TRANSPARENT && mode != OPAQUE) return platform::refuse(ERROR_INVALID_PARAMETER);
    return change(context, &State::backMode, mode, Call::set_back_mode);
}

int32_t SetROP2(HDC context, int32_t mode) {
    if (mode < R2_BLACK || mode > R2_WHITE) return platform::refuse(ERROR_INVALID_PARAMETER);
    return change(context, &State::mixMode, mode, Call::set_mix_mode);
}

int32_t SetPolyFillMode(HDC context, int32_t mode) {
    if (mode != ALTERNATE && mode != WINDING) return platform::refuse(ERROR_INVALID_PARAMETER);
    return change(context, &State::fillMode, mode, Call::set_fill_mode);
}

int32_t SetStretchBltMode(HDC context, int32_t mode) {
    if (mode < BLACKONWHITE || mode > HALFTONE) return platform::refuse(ERROR_INVALID_PARAMETER);
    return change(context, &State::stretchMode, mode, Call::set_stretch_mode);
}

// The origin is part of State, so SaveDC and RestoreDC carry it. The former one is written only
// when the handle is good.
int32_t SetBrushOrgEx(HDC handle, int32_t x, int32_t y, POINT* before) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    if (before) *before = context->brushOrigin;
    context->brushOrigin = {x, y};
    return 1;
}

int32_t UnrealizeObject(HGDIOBJ object) {
    return findThing(object) != nullptr;   // a pattern always begins at the context's brush origin
}
