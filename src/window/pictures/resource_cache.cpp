/*
 * Hands out bitmaps, icons, cursors, brushes and fonts so that equal requests within a session
 * share one handle. Requests by name go through named(), which searches the session's list, raises
 * the count of a match or else loads and enters the handle; brushes and fonts do the same with
 * their own keys. FN_ResRelease is the counterpart: every successful request needs one release,
 * and the last one destroys what is not shared. Names with an exclamation mark are looked up in
 * the stock tables before the application's libraries and files are tried. The last part puts such
 * pictures into image lists, which keep no hold on the cache.
 */
#include "window/pictures/resource_cache.h"

#include <algorithm>
#include <cstring>
#include <list>
#include <string>

#include "controls/bitmap_colors.h"
#include "controls/fonts/fonts.h"
#include "controls/pictures/picture.h"
#include "foundation/process/attach.h"
#include "foundation/text/names.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "sessions/runtime_data.h"
#include "toolkit/contexts.h"
#include "toolkit/input.h"
#include "toolkit/pictures.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"
#include "window/pictures/stock_pictures.h"

namespace {

enum class Kind { bitmap = 1, brush, cursor, font, icon, small_icon, bitmap_3d };

// One handle with the number of its holders. The key depends on the kind: the name, the colour
// word in `brush`, or the whole `font`.
struct Entry {
    Kind kind;
    HGDIOBJ handle;
    bool isShared;   // the system's or the application's own: never destroyed
    int32_t count = 1;
    uint32_t transparency = 0;   // of a bitmap: its colour and `color_transparent`, or 0
    std::string name;
    uint32_t brush = 0;
    LOGFONTA font{};
};

struct ResourceCache {   // a part of the session
    std::list<Entry> entries;
};

std::list<Entry>& entriesOf(obThis* session) {
    return partOf<ResourceCache>(session).entries;
}

// The kind belongs to the key, so a bitmap and its 3D variant, or a large and a small icon, are
// separate handles under one name. The comparison is exact. `name` must not be null; named() tests
// that before it calls.
Entry* findNamed(obThis* session, Kind kind, const char* name) {
    for (Entry& entry : entriesOf(session))
        if (entry.kind == kind && entry.name == name) return &entry;
    return nullptr;
}

struct Loaded {
    HGDIOBJ handle = 0;
    bool isShared = false;
    uint32_t transparency = 0;
};

// Two requests for the same name load once and leave a count of 2, so the handle lives until the
// second release. A failed load is not entered, and the next request tries again.
template <class Load>
HGDIOBJ named(obThis* session, Kind kind, const char* name, Load&& load) {
    if (!name) return 0;
    if (Entry* entry = findNamed(session, kind, name)) {
        ++entry->count;
        return entry->handle;
    }
    const Loaded loaded = load();
    if (loaded.handle)
        entriesOf(session).push_back({.kind = kind,
                                      .handle = loaded.handle,
                                      .isShared = loaded.isShared,
                                      .transparency = loaded.transparency,
                                      .name = name});
    return loaded.handle;
}

bool isStockName(const char* name) {
    return std::strchr(name, '!');
}

const char* resourceName(uint32_t id) {
    return platform::atomName(static_cast<uint16_t>(id));
}

// Identifiers from IDI_APPLICATION up are loaded without a module, as Windows demands for its own.
// IDC_NO and IDC_HAND lie in that range, while 300 for the missing symbol does not and comes from
// the library.
bool isOfSystem(uint32_t id) {
    return id >= IDI_APPLICATION;
}

constexpr int32_t stock_size = 16;   // pixels of the library's pictures

Loaded loadBitmap(obThis* session, HWND window, const char* name) {
    // A stock name that the table lacks is not an error here; it goes on to the search in
    // libraries and files.
    if (isStockName(name))
        if (const uint32_t id = FN_ResGetBitmapID(name))
            return {.handle = platform::bitmapOfIcon(process::libraryModule(), resourceName(id), stock_size, stock_size,
                                                     GetSysColor(COLOR_BTNFACE))};
    OS_PICTURE image{};
    if (!osLoadPicture(session->heap, nullptr, platform::WindowContext(window), name, &image,
                       LibraryNames(session).list(), session))
        return {};
    Loaded result{.handle = image.bitmap};
    // The flag beside the 24 bits of colour tells a transparent black, whose colour is 0, from no
    // transparency at all.
    if (image.flags & picture_has_transparent_color)
        result.transparency = (image.transparentColor & 0xFFFFFF) | color_transparent;
    // Only the bitmap is handed on; the palette and the two blocks from the session's heap end
    // here.
    if (image.palette) DeleteObject(image.palette);
    kzstg_fee(session->heap, image.bits);
    kzstg_fee(session->heap, image.header);
    return result;
}

HBITMAP bitmapOf(obThis* session, HWND window, const char* name, Kind kind) {
    return named(session, kind, name, [&] {
        const Loaded loaded = loadBitmap(session, window, name);
        // The colours are changed in the bitmap itself, once when it is loaded. This is why 3D
        // bitmaps have a kind of their own: plain requests must not get the changed one.
        if (loaded.handle && kind == Kind::bitmap_3d) shBitmapColorMap3D(session->heap, nullptr, loaded.handle);
        return loaded;
    });
}

Loaded loadIcon(obThis* session, HWND window, const char* name, bool isSmall) {
    const FN_RUNTIME_DATA* data = session->window_data;
    if (text::isSameName(name, "none!")) return {};
    // These icons belong to the application, so they are marked as shared and a release never
    // destroys them. Without runtime data the names go on to the stock table.
    if (data && (text::isSameName(name, "application!") || text::isSameName(name, "appicon!")))
        return {.handle = isSmall ? data->smallIcon : data->icon, .isShared = true};
    const int32_t width = GetSystemMetrics(isSmall ? SM_CXSMICON : SM_CXICON);
    const int32_t height = GetSystemMetrics(isSmall ? SM_CYSMICON : SM_CYICON);
    constexpr uint32_t no_symbol = 300;
    const uint32_t id = text::isSameName(name, "nosymbol!") ? no_symbol : isStockName(name) ? FN_ResGetIconID(name) : 0;
    if (id) {
        const HMODULE module = isOfSystem(id) ? nullptr : process::libraryModule();
        return {.handle = LoadIconA(module, resourceName(id), width, height), .isShared = true};
    }
    // Icons loaded by name from here belong to the cache and are destroyed with their last
    // release.
    const LibraryNames libraries(session);
    return {.handle = isSmall ? osLoadIconEx(session->heap, nullptr, window, name, 0, libraries.list(), width, height)
                              : osLoadIcon(session->heap, nullptr, window, name, 0, libraries.list())};
}

Loaded loadCursor(obThis* session, HWND window, const char* name) {
    // The two special names are tested before the stock table, so they win over a row of the same
    // name there.
    const uint32_t id = text::isSameName(name, "nosymbol!")    ? IDC_NO
                        : text::isSameName(name, "hyperlink!") ? IDC_HAND   // as the person's desktop shows it
                        : isStockName(name)                    ? FN_ResGetCursorID(name)
                                                               : 0;
    if (id)
        return {.handle = LoadCursorA(isOfSystem(id) ? nullptr : process::libraryModule(), resourceName(id)),
                .isShared = true};
    return {.handle = osLoadCursor(session->heap, nullptr, window, name, 0, LibraryNames(session).list())};
}

// Fonts for other alphabets, by what their names end in.
void chooseAlphabet(LOGFONTA& font) {
    static constexpr struct {
        const char* ending;
        uint8_t characters;
    } alphabets[] = {{" CE", 238}, {" CYR", 204}, {" Greek", 161}, {" TUR", 162}};
    const size_t length = strnlen(font.face, sizeof font.face);
    for (const auto& [ending, characters] : alphabets) {
        const size_t size = std::strlen(ending);
        // The ending must follow at least one other character. In "Arial CYR" the length is 9 and
        // the ending 4, so the text from position 5 is compared and the character set becomes 204.
        // The face name itself keeps its ending.
        if (length <= size || !text::isSameName(font.face + length - size, ending)) continue;
        font.charSet = characters;
        return;
    }
}

}   // namespace

// ---- stock names

int32_t FN_ResDestroy(obThis* session, HGDIOBJ handle) {
    // Gives back one hold only; the handle stays valid for other holders until the count reaches
    // 0.
    return FN_ResRelease(session, handle);
}

namespace {

uint32_t idOf(std::span<const FN_STOCK_PICTURE> table, const char* name) {
    for (const FN_STOCK_PICTURE& row : table)
        if (text::isSameName(row.name, name)) return row.id;
    // 0 stands for "not found", so no row may use it as its identifier.
    return 0;
}

const FN_STOCK_PICTURE* tableOf(std::span<const FN_STOCK_PICTURE> table, uint32_t* count) {
    *count = static_cast<uint32_t>(table.size());
    // The caller gets the table itself, not a copy, and `count` must not be null.
    return table.data();
}

}   // namespace

uint32_t FN_ResGetBitmapID(const char* name) {
    return idOf(stock_pictures::bitmaps(), name);
}
uint32_t FN_ResGetIconID(const char* name) {
    return idOf(stock_pictures::icons(), name);
}
uint32_t FN_ResGetCursorID(const char* name) {
    return idOf(stock_pictures::cursors(), name);
}
const char* FN_ResGetBitmapName(uint32_t row) {
    const std::span<const FN_STOCK_PICTURE> table = stock_pictures::bitmaps();
    // Null past the last row is what ends a caller's walk through the table, as in the image
    // browser.
    return row < table.size() ? table[row].name : nullptr;
}
const FN_STOCK_PICTURE* FN_ResGetBitmapTable(uint32_t* count) {
    return tableOf(stock_pictures::bitmaps(), count);
}
const FN_STOCK_PICTURE* FN_ResGetIconTable(uint32_t* count) {
    return tableOf(stock_pictures::icons(), count);
}
const FN_STOCK_PICTURE* FN_ResGetCursorTable(uint32_t* count) {
    return tableOf(stock_pictures::cursors(), count);
}

inline namespace application {

// ---- handles

HBITMAP FN_ResCreateBitmap(obThis* session, HWND window, const char* name) {
    return bitmapOf(session, window, name, Kind::bitmap);
}
HBITMAP FN_ResCreateBitmap3D(obThis* session, HWND window, const char* name) {
    return bitmapOf(session, window, name, Kind::bitmap_3d);
}

// Always a new one. The icon stands on the colour of buttons.
HBITMAP FN_ResCreateBitmapFromIcon(obThis* session, HWND window, const char* name) {
    HICON icon = FN_ResGetSmallIcon(session, window, name);
    if (!icon) icon = FN_ResGetIcon(session, window, name);
    if (!icon) return 0;
    const int32_t width = GetSystemMetrics(SM_CXSMICON), height = GetSystemMetrics(SM_CYSMICON);
    const HBITMAP bitmap = CreateCompatibleBitmap(platform::WindowContext(window), width, height);
    const platform::OnBitmap memory(bitmap);
    const RECT all{0, 0, width, height};
    FillRect(memory, &all, COLOR_BTNFACE + 1);
    DrawIcon(memory, 0, 0, icon, width, height);
    // The bitmap holds a drawn copy, so the icon's hold can end here.
    FN_ResRelease(session, icon);
    // Entered in the list so that FN_ResRelease can find and delete it.
    entriesOf(session).push_back({.kind = Kind::bitmap_3d, .handle = bitmap, .isShared = false, .name = name});
    return bitmap;
}

HICON FN_ResGetIcon(obThis* session, HWND window, const char* name) {
    return named(session, Kind::icon, name, [&] { return loadIcon(session, window, name, false); });
}
HICON FN_ResGetSmallIcon(obThis* session, HWND window, const char* name) {
    return named(session, Kind::small_icon, name, [&] { return loadIcon(session, window, name, true); });
}
HCURSOR FN_ResGetCursor(obThis* session, HWND window, const char* name) {
    return named(session, Kind::cursor, name, [&] { return loadCursor(session, window, name); });
}

HBRUSH FN_ResGetBrush(obThis* session, uint32_t word) {
    for (Entry& entry : entriesOf(session))
        if (entry.kind == Kind::brush && entry.brush == word) return ++entry.count, entry.handle;
    // The order of the tests matters, as a transparent word may also exceed 0xFFFFFF. Of a larger
    // word the top byte less 1 is the hatch style and the rest the colour: 0x030000FF, if not
    // transparent, gives style 2 in 0x0000FF.
    const HBRUSH brush = word & color_transparent ? GetStockObject(NULL_BRUSH)
                         : word > 0xFFFFFF ? CreateHatchBrush(static_cast<int32_t>(word >> 24) - 1, word & 0xFFFFFF)
                                           : CreateSolidBrush(word);
    if (brush)
        entriesOf(session).push_back({.kind = Kind::brush,
                                      .handle = brush,
                                      .isShared = (word & color_transparent) != 0,
                                      .name = {},
                                      .brush = word});
    return brush;
}

// The caller's `font` may come back with another character set. All its bytes are compared, also
// those behind the end of the face name, so callers should clear the structure before they fill
// it.
HFONT FN_ResGetFont(obThis* session, LOGFONTA* font) {
    for (Entry& entry : entriesOf(session))
        if (entry.kind == Kind::font && !std::memcmp(&entry.font, font, sizeof *font))
            return ++entry.count, entry.handle;
    chooseAlphabet(*font);
    // The height is converted in a copy, so the entry keeps the points that later requests are
    // compared with.
    LOGFONTA wanted = *font;
    if (wanted.height < 0) {   // in points
        constexpr int32_t points_per_inch = 72;
        // 12 points, given as -12, become -16 at 96 dots per inch. Heights of 0 or more are passed
        // on unchanged.
        wanted.height = -MulDiv(-wanted.height, GetDeviceCaps(platform::WindowContext(0), LOGPIXELSY), points_per_inch);
    }
    const HFONT made = shCreateFontIndirect(&wanted);
    if (made)
        entriesOf(session).push_back(
            {.kind = Kind::font, .handle = made, .isShared = false, .name = {}, .font = *font});
    return made;
}

// Answers 0 for a null handle or one that the cache does not hold, and 1 otherwise. addPictureTo
// relies on this to learn whether it must delete a bitmap itself.
int32_t FN_ResRelease(obThis* session, HGDIOBJ handle) {
    std::list<Entry>& entries = entriesOf(session);
    const auto entry = std::find_if(entries.begin(), entries.end(), [&](const Entry& e) { return e.handle == handle; });
    if (!handle || entry == entries.end()) return 0;
    if (--entry->count > 0) return 1;
    if (!entry->isShared) {
        if (entry->kind == Kind::cursor)
            DestroyCursor(handle);
        else if (entry->kind == Kind::icon || entry->kind == Kind::small_icon)
            DestroyIcon(handle);
        else
            DeleteObject(handle);
    }
    entries.erase(entry);
    return 1;
}

// Looks only among the entries present and loads nothing, so ask while the bitmap is still held. 0
// means no transparency or no such entry.
uint32_t FN_ResGetTransparentColor(obThis* session, HWND, const char* name, int32_t in3D) {
    const Entry* entry = findNamed(session, in3D ? Kind::bitmap_3d : Kind::bitmap, name);
    return entry ? entry->transparency : 0;
}

// ---- pictures in image lists

namespace {

// Holds either a bitmap or an icon, and neither when nothing was found. `isOwn` decides who
// deletes the bitmap.
struct NamedPicture {
    HBITMAP bitmap = 0;
    HICON icon = 0;   // or a pointer
    int32_t width = 0, height = 0;
    uint32_t transparency = 0;
    bool isOwn = false;   // not the cache's
};

// One of the library's own, on a ground that no picture has, so that this becomes transparent.
NamedPicture stockPicture(uint32_t id, int32_t width, int32_t height) {
    constexpr COLORREF ground = RGB(0xFE, 0xFE, 0xFF);   // its edges are mixed with white
    NamedPicture picture;
    picture.width = width ? width : stock_size;
    picture.height = height ? height : stock_size;
    picture.bitmap =
        platform::bitmapOfIcon(process::libraryModule(), resourceName(id), picture.width, picture.height, ground);
    picture.transparency = ground | color_transparent;
    picture.isOwn = true;
    return picture;
}

// Tries the stock bitmaps, then a bitmap by name, then icons and at last a pointer. Except for a
// stock picture, the handle is a hold in the cache that the caller must release.
NamedPicture pictureNamed(obThis* session, HWND window, const char* name, int32_t width, int32_t height, bool isSmall) {
    if (const uint32_t id = isStockName(name) ? FN_ResGetBitmapID(name) : 0) return stockPicture(id, width, height);
    NamedPicture picture;
    if ((picture.bitmap = FN_ResCreateBitmap(session, window, name))) {
        // A loaded bitmap need not have the size that was asked for, so its real one is read for
        // the caller to compare.
        BITMAP size{};
        GetObjectA(picture.bitmap, sizeof size, &size);
        picture.width = size.width;
        picture.height = size.height;
        picture.transparency = FN_ResGetTransparentColor(session, window, name, 0);
        return picture;
    }
    const int32_t smallWidth = GetSystemMetrics(SM_CXSMICON), smallHeight = GetSystemMetrics(SM_CYSMICON);
    // Small icons are also preferred when no size is given at all, or when it is just that of
    // small icons.
    isSmall |= (width == smallWidth && height == smallHeight) || (!width && !height);
    picture.width = isSmall ? smallWidth : GetSystemMetrics(SM_CXICON);
    picture.height = isSmall ? smallHeight : GetSystemMetrics(SM_CYICON);
    if (isSmall) picture.icon = FN_ResGetSmallIcon(session, window, name);
    if (!picture.icon) picture.icon = FN_ResGetIcon(session, window, name);
    // Only the small icon exists, so the size chosen for a large one above is corrected.
    if (!picture.icon && !isSmall && (picture.icon = FN_ResGetSmallIcon(session, window, name))) {
        picture.width = smallWidth;
        picture.height = smallHeight;
    }
    if (!picture.icon && (picture.icon = FN_ResGetCursor(session, window, name))) {
        picture.width = GetSystemMetrics(SM_CXCURSOR);
        picture.height = GetSystemMetrics(SM_CYCURSOR);
    }
    return picture;
}

// A masked picture is changed when it is added, so the shared one is never handed over.
HBITMAP copyInSize(HWND window, HBITMAP bitmap, int32_t oldWidth, int32_t oldHeight, int32_t width, int32_t height) {
    // The copy is unknown to the cache, so the caller must delete it. With equal sizes the
    // stretching is a plain copy.
    const HBITMAP copy = CreateCompatibleBitmap(platform::WindowContext(window), width, height);
    const platform::OnBitmap from(bitmap), to(copy);
    StretchBlt(to, 0, 0, width, height, from, 0, 0, oldWidth, oldHeight, SRCCOPY);
    return copy;
}

}   // namespace

// Adds one picture and answers its place counted from 1, or -1. The first picture creates the
// list, in the size asked for or, where that is 0, in its own.
int32_t addPictureTo(KZ_BITMAPLIST** list, obThis* session, HWND window, const char* name, SIZE size, uint32_t mask,
                     bool isSmall) {
    const NamedPicture picture = pictureNamed(session, window, name, size.cx, size.cy, isSmall);
    if (!picture.bitmap && !picture.icon) return -1;
    if (!*list) {
        constexpr uint32_t masked_in_all_colors = 33;
        constexpr int32_t pictures_at_once = 32;   // all are copied when the list grows
        *list = KZImageList_Create(size.cx ? size.cx : picture.width, size.cy ? size.cy : picture.height,
                                   masked_in_all_colors, 1, pictures_at_once);
    }
    int32_t index;
    if (picture.icon) {
        index = KZImageList_ReplaceIcon(*list, -1, picture.icon);
        FN_ResRelease(session, picture.icon);
    } else {
        int32_t listWidth = 0, listHeight = 0;
        KZImageList_GetIconSize(*list, &listWidth, &listHeight);
        // A mask colour given by the caller wins over the picture's own transparency, but never
        // applies to stock pictures, which bring their own ground.
        const bool hasMask = !picture.isOwn && !(mask & color_transparent);
        HBITMAP bitmap = picture.bitmap;
        if (hasMask || picture.transparency || listWidth != picture.width || listHeight != picture.height) {
            // A stock bitmap of the right size has no other holder and may be changed itself, so
            // it needs no copy.
            if (!picture.isOwn || listWidth != picture.width || listHeight != picture.height)
                bitmap = copyInSize(window, bitmap, picture.width, picture.height, listWidth, listHeight);
            // The original is no longer needed once copied: a cached one is released, a stock one
            // deleted. A 16 by 16 stock picture for a list of 32 by 32 is deleted here, and its
            // stretched copy after it was added.
            if (bitmap != picture.bitmap && !FN_ResRelease(session, picture.bitmap)) DeleteObject(picture.bitmap);
        }
        index = hasMask                ? KZImageList_AddMasked(*list, bitmap, FN_ColorFromWord(mask))
                : picture.transparency ? KZImageList_AddMasked(*list, bitmap, picture.transparency & 0xFFFFFF)
                                       : KZImageList_Add(*list, bitmap, 0);
        if (!FN_ResRelease(session, bitmap)) DeleteObject(bitmap);
    }
    // The list counts from 0, so its first picture is reported as 1.
    return index == -1 ? -1 : index + 1;
}

// Reads width, height and mask colour from three fields in a row, starting at `field`.
int32_t FN_ImageListAddPicture(obThis* session, ob_obinst* instance, uint32_t field, HWND window, const char* name,
                               KZ_BITMAPLIST** list, bool isSmall) {
    SIZE size{ob_get_int_field(session, instance, field), ob_get_int_field(session, instance, field + 1)};
    const auto mask = static_cast<uint32_t>(ob_get_long_field(session, instance, field + 2));
    // Must be noted before the call, which may create the list.
    const bool isNew = !*list;
    const int32_t place = addPictureTo(list, session, window, name, size, mask, isSmall);
    // Writes the size of a new list back to the object: fields of 0 and 0 with a first bitmap of
    // 24 by 24 become 24 and 24, and later pictures are asked for in that size.
    if (isNew && KZImageList_GetIconSize(*list, &size.cx, &size.cy)) {
        ob_set_int_field(session, instance, field, size.cx);
        ob_set_int_field(session, instance, field + 1, size.cy);
    }
    return place;
}

}   // namespace application
