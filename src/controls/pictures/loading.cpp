// A picture's bytes come from a library or a file, and the form that its name tells is tried first. What can't be read leaves the
// record as it was.

#include <strings.h>

#include <cstring>

#include "controls/pictures/picture.h"
#include "foundation/files/whole_file.h"
#include "objmgr/library/open.h"
#include "platform/resources.h"
#include "platform/within_memory.h"
#include "toolkit/drawing/dib.h"
#include "toolkit/picture_files.h"
#include "toolkit/user.h"

namespace pictures {

// Makes OS_PICTURE records from bitmaps, GIFs, JPEGs, metafiles or a copy of the screen. An
// attempt to read bytes runs inside load, which undoes a failed one, so osLoadPicture and
// osImageCreateMemory can chain several on the same record. The bitmap, GIF and JPEG readers turn
// their data into header, colours and rows and hand the first image to takeFirst. The pieces come
// from the record's context and pool, which must be set before the first is allocated;
// osImageDestroy gives back the pieces and the record.
const char* extensionOf(const char* name) {
    const char* point = std::strrchr(name, '.');
    return point ? point + 1 : "";
}

std::vector<uint8_t> entryOf(STG_CONTEXT* context, const char* name, const char* const* libraries, obThis* session) {
    std::string content;
    if (!libraries || !*libraries) return {};
    const auto isIn = [&](LMI_LIBRARY* opened) {
        const library::OpenLibrary library(opened);
        return library::readWhole(opened, name, content) == 0 && !content.empty();
    };
    // With a session and at least two libraries the search is left to the session, and the entry
    // it opens is closed because isIn reads it by name. Otherwise the libraries are tried in order
    // until one gives content; an empty entry counts as not found.
    if (session && libraries[1]) {
        LMI_LIBRARY* const library =
            LMI_SearchForRuntimeLibrary(session, context, std::string(name).data(), lmi_read, nullptr);
        LMI_CloseEntry(library);
        isIn(library);
    } else {
        constexpr int32_t buffer_size = 16384;
        while (*libraries && !isIn(session ? LMI_OpenRuntimeLibrary(session, context, *libraries)
                                           : LMI_OpenLibrary(context, *libraries, lmi_read, buffer_size)))
            ++libraries;
    }
    return {content.begin(), content.end()};
}

std::vector<uint8_t> fileOf(const char* name) {
    std::string content;
    if (!readWholeFile(name, content)) return {};
    return {content.begin(), content.end()};
}

std::vector<uint8_t> contentOf(STG_CONTEXT* context, const char* name, const char* const* libraries, obThis* session) {
    // An entry in a library wins over a file of the same name.
    std::vector<uint8_t> content = entryOf(context, name, libraries, session);
    return content.empty() ? fileOf(name) : content;
}

namespace {

using platform::PictureRows;

constexpr int32_t longest_name = 259;

void* copied(const OS_PICTURE& image, const void* data, size_t size) {
    // The allocator takes 32 bits, so a larger size is refused like a lack of memory. The
    // exception ends in the withinMemory around the attempt, after which clear frees what the
    // record already holds.
    void* piece = size <= INT32_MAX ? kzstg_alc(image.context, static_cast<uint32_t>(size), image.pool) : nullptr;
    return piece ? std::memcpy(piece, data, size) : throw std::bad_alloc();
}

// Header, colours and rows as `CreateDIBitmap` takes them.
struct Dib {
    void* bits;
    BITMAPINFOHEADER* header;
};

BITMAPINFOHEADER headOf(int32_t width, int32_t height, uint16_t bitsPerPixel) {
    return {sizeof(BITMAPINFOHEADER), width, height, 1, bitsPerPixel, BI_RGB, 0, 0, 0, 0, 0};
}

Dib dibOf(const OS_PICTURE& image, const PictureRows& rows, uint32_t colorsUsed) {
    // 256 colours give 40 + 256 * 4 = 1064 bytes. The vector starts as zeros, so stepping over the
    // fourth byte of a colour leaves it 0.
    std::vector<uint8_t> head(sizeof(BITMAPINFOHEADER) + rows.colors.size() * 4);
    BITMAPINFOHEADER header = headOf(rows.width, rows.height, rows.bitsPerPixel);
    header.imageSize = static_cast<uint32_t>(rows.pixels.size());
    header.colorsUsed = colorsUsed;
    std::memcpy(head.data(), &header, sizeof header);
    uint8_t* color = head.data() + sizeof header;
    for (const PALETTEENTRY& entry : rows.colors) {
        *color++ = entry.blue;
        *color++ = entry.green;
        *color++ = entry.red;
        ++color;
    }
    return {copied(image, rows.pixels.data(), rows.pixels.size()),
            static_cast<BITMAPINFOHEADER*>(copied(image, head.data(), head.size()))};
}

// The first image: with its bitmap, which shows it, and its palette.
bool takeFirst(OS_PICTURE& image, const Dib& dib, int32_t width, int32_t height) {
    // Bits and header go into the record before the calls that may fail, so that clear finds them.
    // A missing palette is no failure; the bitmap decides.
    image.bits = dib.bits;
    image.header = dib.header;
    image.palette = osCreateDIBPalette(image.context, image.pool, image.header);
    image.bitmap = CreateDIBitmap(image.bits, image.header);
    image.naturalWidth = width;
    image.naturalHeight = height;
    return image.bitmap != 0;
}

void dropDib(OS_PICTURE& image) {
    // The pointers are emptied because clear comes here again, also after the DIB was dropped on
    // loading.
    kzstg_fee(image.context, image.bits);
    kzstg_fee(image.context, image.header);
    image.bits = nullptr;
    image.header = nullptr;
}

// A .bmp file. What its header says is checked before anything trusts it.
bool takeBitmapFile(OS_PICTURE& image, const uint8_t* data, size_t size) {
    const auto file = platform::drawing::readDibFile(data, size);
    // info and bits are offsets into the data: an info of 0 means that no file header stands
    // before it, and bits equal to the size that no rows follow.
    if (!file || !file->info || file->bits == size) return false;
    const platform::drawing::Dib* const dib = &file->dib;
    const uint8_t* const info = data + file->info;
    const size_t begin = file->bits;
    // Plain rows must be there in full; packed ones simply take the rest of the data.
    if (!dib->isPacked() && size - begin < dib->bytes()) return false;
    std::vector<uint8_t> head(info, info + dib->headSize);
    BITMAPCOREHEADER core;
    std::memcpy(&core, info, sizeof core);
    if (core.size == sizeof core) {   // the older form, whose colours have three bytes
        // A head of 780 bytes has (780 - 12) / 3 = 256 colours and grows to 40 + 256 * 4 = 1064.
        // assign fills it with zeros, so the fourth byte of a colour stays 0.
        const size_t colors = (head.size() - sizeof core) / 3;
        const BITMAPINFOHEADER header = headOf(core.width, core.height, core.bitCount);
        head.assign(sizeof header + colors * 4, 0);
        std::memcpy(head.data(), &header, sizeof header);
        for (size_t i = 0; i < colors; ++i)
            std::memcpy(head.data() + sizeof header + i * 4, info + sizeof core + i * 3, 3);
    }
    const size_t length = dib->isPacked() ? size - begin : dib->bytes();
    BITMAPINFOHEADER header;
    std::memcpy(&header, head.data(), sizeof header);
    header.imageSize = static_cast<uint32_t>(length);   // which many writers leave out
    std::memcpy(head.data(), &header, sizeof header);
    const Dib kept = {copied(image, data + begin, length),
                      static_cast<BITMAPINFOHEADER*>(copied(image, head.data(), head.size()))};
    if (!takeFirst(image, kept, dib->width, dib->height)) return false;
    // Comes after takeFirst, which makes the palette and the bitmap from these pieces.
    if (image.flags & picture_without_dib) dropDib(image);
    return true;
}

// Where the frame lets show what is below it.
HBITMAP maskOf(const platform::GifImage& frame) {
    // Rows are padded to 16 bits: a width of 17 takes (17 + 15) / 16 * 2 = 4 bytes. The leftmost
    // pixel is the highest bit, so x = 10 sets 0x80 >> 2 = 0x20 in byte 1.
    const auto rowBytes = static_cast<size_t>((frame.width + 15) / 16 * 2);
    std::vector<uint8_t> bits(rowBytes * static_cast<size_t>(frame.height));
    for (int32_t y = 0; y < frame.height; ++y) {
        const uint8_t* row = const_cast<platform::GifImage&>(frame).rowFromTop(y);
        for (int32_t x = 0; x < frame.width; ++x)
            if (row[x] == frame.transparent)
                bits[static_cast<size_t>(y) * rowBytes + static_cast<size_t>(x / 8)] |=
                    static_cast<uint8_t>(0x80 >> x % 8);
    }
    return CreateBitmap(frame.width, frame.height, 1, 1, bits.data());
}

// In a GIF, disposal 2 goes back to the background and 3 to what was there before. Such a frame
// gets no mask; takeGif gives its transparent pixels a plain colour instead.
bool isTakenAway(const platform::GifImage& image) {
    return image.disposal == 2 || image.disposal == 3;
}

void addFrame(OS_PICTURE& image, const platform::GifImage& rows) {
    void* piece = kzstg_alc(image.context, sizeof(OS_PICTURE_FRAME), image.pool);
    if (!piece) throw std::bad_alloc();
    auto* frame = new (piece) OS_PICTURE_FRAME{};
    // Hung at the end, which keeps the file's order, and before dibOf can throw, so that clear
    // finds the frame. Being zeroed, its handles can be tested there.
    OS_PICTURE_FRAME** last = &image.frames;
    while (*last) last = &(*last)->next;
    *last = frame;
    frame->delay = rows.delay;
    frame->left = rows.left;
    frame->top = rows.top;
    frame->width = rows.width;
    frame->height = rows.height;
    const Dib dib = dibOf(image, rows, rows.colorsUsed);
    frame->bits = dib.bits;
    frame->header = dib.header;
    frame->bitmap = CreateDIBitmap(frame->bits, frame->header);
    if (rows.transparent >= 0 && !isTakenAway(rows)) frame->mask = maskOf(rows);
}

bool takeGif(OS_PICTURE& image, const void* data, size_t size) {
    platform::Gif gif;
    platform::readGif(data, size, image.flags & picture_animated, gif);
    if (gif.images.empty()) return false;   // a file may end after its first picture
    bool hasSetColor = false;
    for (platform::GifImage& one : gif.images) {
        const bool isFirst = &one == &gif.images.front();
        if (one.transparent >= 0) {
            // Changing this one entry recolours the transparent pixels, as they share its index.
            PALETTEENTRY& none = one.colors[static_cast<size_t>(one.transparent)];
            if (isTakenAway(one)) {
                const COLORREF color =
                    image.flags & picture_has_transparent_color ? image.transparentColor : GetSysColor(COLOR_BTNFACE);
                // A COLORREF has red in its lowest byte: 0x00C08040 gives red 0x40, green 0x80 and
                // blue 0xC0.
                none = {static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8),
                        static_cast<uint8_t>(color >> 16), 0};
            } else if (!isFirst) {
                none = {};
            } else if (!(image.flags & picture_has_transparent_color)) {
                image.flags |= picture_has_transparent_color;
                image.transparentColor = RGB(none.red, none.green, none.blue);
                hasSetColor = true;
            }
        }
        if (!isFirst) {
            // When a second image follows, the flag set from the first is taken back. One given by
            // the caller stays, because hasSetColor is false then.
            if (hasSetColor) image.flags &= ~picture_has_transparent_color;
            hasSetColor = false;
            addFrame(image, one);
            continue;
        }
        image.delay = one.delay;
        // A negative count gives 1, 0 stays 0, and 3 gives 4.
        image.loops = gif.loops < 0 ? 1 : gif.loops ? gif.loops + 1 : 0;
        if (!takeFirst(image, dibOf(image, one, one.colorsUsed), one.width, one.height)) return false;
    }
    return true;
}

bool takeJpeg(OS_PICTURE& image, const void* data, size_t size) {
    PictureRows rows;
    std::string problem;
    if (!platform::readJpeg(data, size, rows, problem)) {
        // The message box holds up the caller until it is closed, which this flag prevents.
        if (image.flags & picture_without_messages) return false;
        char caption[100] = "";
        constexpr uint32_t text_jpeg = 778;
        LoadStringA(text_jpeg, caption, sizeof caption);
        MessageBoxA(0, problem.c_str(), caption, MB_OK);
        return false;
    }
    return takeFirst(image, dibOf(image, rows, 0), rows.width, rows.height);
}

void clear(OS_PICTURE& image) {
    dropDib(image);
    // Handles and pointers are emptied as they are freed, so the record can be cleared again or
    // destroyed afterwards.
    if (OS_METAFILE* metafile = std::exchange(image.metafile, nullptr)) {
        DeleteMetaFile(metafile->metafile);
        kzstg_fee(image.context, metafile);
    }
    for (HGDIOBJ* object : {&image.bitmap, &image.palette, &image.firstImage})
        if (const HGDIOBJ old = std::exchange(*object, 0)) DeleteObject(old);
    while (OS_PICTURE_FRAME* frame = image.frames) {
        // The list moves on before the frame is freed, since next lies inside it.
        image.frames = frame->next;
        for (const HGDIOBJ object : {frame->bitmap, frame->mask})
            if (object) DeleteObject(object);
        for (void* piece : {frame->bits, static_cast<void*>(frame->header), static_cast<void*>(frame)})
            kzstg_fee(image.context, piece);
    }
}

// What a failed attempt leaves is taken away, so that the next one begins anew.
template <class Attempt>
int32_t load(STG_CONTEXT* context, STG_POOL* pool, OS_PICTURE* image, Attempt attempt) {
    // The record must come in without a picture, since clear deletes whatever it holds after a
    // failure. Context and pool are set before the copy is taken, so they are still there once it
    // is put back.
    image->context = context;
    image->pool = pool;
    const OS_PICTURE before = *image;
    const bool done = withinMemory(false, [&] { return attempt(*image); });
    if (done) return 1;
    // clear doesn't touch flags, colour or sizes, which an attempt may have changed; the copy
    // brings those back.
    clear(*image);
    *image = before;
    return 0;
}

OS_PICTURE* newImage(const OS_PICTURE_SOURCE& source) {
    void* piece = kzstg_alc(source.context, sizeof(OS_PICTURE), source.pool);
    if (!piece) return nullptr;
    auto* image = new (piece) OS_PICTURE{};
    image->context = source.context;
    image->pool = source.pool;
    // Flags and transparent colour must be in place before loading, because the readers go by
    // them.
    image->flags = source.flags;
    image->transparentColor = source.transparentColor;
    image->width = source.width;
    image->height = source.height;
    return image;
}

OS_PICTURE* finished(OS_PICTURE* image, bool isLoaded) {
    // Takes over the record: after a failure it is gone and must not be used again.
    if (!isLoaded) return osImageDestroy(image), nullptr;
    if (image->flags & picture_in_its_size) {
        image->width = image->naturalWidth;
        image->height = image->naturalHeight;
    }
    return image;
}

}   // namespace
}   // namespace pictures

using namespace pictures;

HPALETTE osCreateDIBPalette(STG_CONTEXT*, STG_POOL*, const BITMAPINFOHEADER* header) {
    if (!header || header->size < sizeof *header) return 0;
    return withinMemory(0u, [&] {
        const uint32_t most = header->bitCount <= 8 ? 1u << header->bitCount : 0;
        // Up to 8 bits have a full table unless colorsUsed says otherwise; more bits have one just
        // when it does. The limit of 1024 bounds what is read behind the header, where the caller
        // must have that many colours.
        const uint32_t count = header->colorsUsed ? std::min(header->colorsUsed, 1024u) : most;
        std::vector<PALETTEENTRY> entries;
        // Steps by the size the header states, because longer headers have their table further on.
        const auto* color = reinterpret_cast<const uint8_t*>(header) + header->size;
        for (uint32_t i = 0; i < count; ++i, color += 4) entries.push_back({color[2], color[1], color[0], 0});
        // 24 bits without a table get a made palette of 8 reds, 8 greens and 4 blues. i = 77 gives
        // red 77 % 8 * 32 = 160, green 9 % 8 * 32 = 32 and blue 1 * 64 = 64.
        for (uint32_t i = 0; !count && header->bitCount == 24 && i < 256; ++i)
            entries.push_back({static_cast<uint8_t>(i % 8 * 32), static_cast<uint8_t>(i / 8 % 8 * 32),
                               static_cast<uint8_t>(i / 64 * 64), 0});
        return entries.empty() ? 0 : CreatePalette(entries.data(), static_cast<uint32_t>(entries.size()));
    });
}

int32_t osLoadPictureMemory(STG_CONTEXT* context, STG_POOL* pool, HDC, const void* data, OS_PICTURE* image,
                            uint32_t size) {
    return load(context, pool, image,
                [&](OS_PICTURE& out) { return takeBitmapFile(out, static_cast<const uint8_t*>(data), size); });
}
int32_t osLoadGifMemory(STG_CONTEXT* context, STG_POOL* pool, HDC, const void* data, uint32_t size, OS_PICTURE* image) {
    return load(context, pool, image, [&](OS_PICTURE& out) { return takeGif(out, data, size); });
}
int32_t osLoadJpegMemory(STG_CONTEXT* context, STG_POOL* pool, HDC, const void* data, uint32_t size,
                         OS_PICTURE* image) {
    return load(context, pool, image, [&](OS_PICTURE& out) { return takeJpeg(out, data, size); });
}

int32_t osLoadPicture(STG_CONTEXT* context, STG_POOL* pool, HDC reference, const char* name, OS_PICTURE* image,
                      const char* const* libraries, obThis* session) {
    return withinMemory(0, [&] {
        // Reads at most 259 characters, so a longer name is cut off there.
        std::string path = name ? std::string(name, strnlen(name, longest_name)) : "";
        // For a name of blanks alone npos + 1 is 0, and all of it is erased. A blank in front is
        // refused below, not trimmed.
        path.erase(path.find_last_not_of(' ') + 1);
        if (path.empty() || path[0] == ' ') return 0;
        // Points into path, which must stay unchanged from here on.
        const char* extension = extensionOf(path.c_str());
        const auto is = [&](const char* other) { return strcasecmp(extension, other) == 0; };
        const auto take = [&](const std::vector<uint8_t>& content, auto how) {
            const auto size = static_cast<uint32_t>(content.size());
            return size && how(context, pool, reference, content.data(), size, image);
        };
        const auto bitmap = [](STG_CONTEXT* context, STG_POOL* pool, HDC reference, const void* data, uint32_t size,
                               OS_PICTURE* image) {
            return osLoadPictureMemory(context, pool, reference, data, image, size);
        };
        // The file is read if the library gave nothing, and also for the forms that try it after
        // an entry that can't be read. With another extension a found entry spares the disk.
        const std::vector<uint8_t> entry = entryOf(context, path.c_str(), libraries, session),
                                   file = entry.empty() || is("wmf") || is("gif") || is("jpg") || is("jpeg")
                                              ? fileOf(path.c_str())
                                              : std::vector<uint8_t>();
        const auto metafile = [](STG_CONTEXT* context, STG_POOL* pool, HDC reference, const void* data, uint32_t size,
                                 OS_PICTURE* image) {
            return load(context, pool, image,
                        [&](OS_PICTURE& out) { return takeMetafile(out, reference, data, size, true); });
        };
        if (is("wmf") && (take(entry, metafile) || take(file, metafile))) {
            image->flags |= picture_from_metafile;
            return 1;
        }
        if (is("gif") && (take(entry, osLoadGifMemory) || take(file, osLoadGifMemory))) return 1;
        const auto isBitmap = [](const std::vector<uint8_t>& content) {   // so that no message comes for it
            return content.size() > 2 && content[0] == 'B' && content[1] == 'M';
        };
        // If neither can be read as a JPEG, control goes on to the last line, which finds a bitmap
        // under whatever extension it has.
        if (is("jpg") || is("jpeg"))
            for (const auto* content : {&entry, &file})
                if (!isBitmap(*content) && take(*content, osLoadJpegMemory)) return 1;
        return static_cast<int32_t>(take(entry, bitmap) || take(file, bitmap));
    });
}

OS_PICTURE* osImageCreate(const OS_PICTURE_SOURCE* source) {
    OS_PICTURE* image = newImage(*source);
    if (!image) return nullptr;
    const auto load = [&](const char* name, const char* const* libraries) {
        return osLoadPicture(source->context, source->pool, source->reference, name, image, libraries, source->session);
    };
    bool isLoaded = load(source->name, source->libraries);
    char path[longest_name + 1] = "";
    // The resolver turns the name into a path. No libraries are passed with it, so this second try
    // reads a file.
    if (!isLoaded && source->resolver && source->resolver->find(source->name, path, sizeof path) >= 0)
        isLoaded = load(path, nullptr);
    return finished(image, isLoaded);
}

OS_PICTURE* osImageCreateMemory(const OS_PICTURE_SOURCE* source, const void* data, uint32_t size) {
    OS_PICTURE* image = newImage(*source);
    if (!image) return nullptr;
    STG_CONTEXT* context = source->context;
    STG_POOL* pool = source->pool;
    const HDC reference = source->reference;
    const auto metafile = [&](OS_PICTURE& out) { return takeMetafile(out, reference, data, size, false); };
    // Only a damaged photograph is told of. Whoever hands in what is no picture hears it from the answer.
    const bool isJpeg = size > 2 && std::memcmp(data, "\xFF\xD8", 2) == 0;
    // There is no name to go by, so the forms are tried in turn, and a failed load leaves the
    // record ready for the next. JPEG has a test of its own in front, because takeJpeg shows a
    // message when it fails.
    const bool isLoaded = osLoadPictureMemory(context, pool, reference, data, image, size) ||
                          load(context, pool, image, metafile) ||
                          osLoadGifMemory(context, pool, reference, data, size, image) ||
                          (isJpeg && osLoadJpegMemory(context, pool, reference, data, size, image));
    image = finished(image, isLoaded);
    if (!image || image->metafile || image->flags & picture_in_its_size) return image;
    // The bitmap alone is replaced by one of the wanted size; bits and header keep the natural
    // one. If none can be made, the unscaled bitmap stays.
    const HBITMAP sized = osPictureSize(reference, image->bitmap, static_cast<int16_t>(image->width),
                                        static_cast<int16_t>(image->height));
    if (sized) DeleteObject(std::exchange(image->bitmap, sized));
    return image;
}

void osImageDestroy(OS_PICTURE* image) {
    if (!image) return;
    // The pieces go first, as they are reached through the record and freed with its context.
    clear(*image);
    kzstg_fee(image->context, image);
}

OS_PICTURE* osImageCreateWindow(const OS_PICTURE_SOURCE* source, HWND window) {
    OS_PICTURE* image = newImage(*source);
    // A window that isn't visible gives an empty record, not null, and so does one that lies
    // wholly off the screen.
    if (!image || (window && !IsWindowVisible(window))) return image;
    const bool done = withinMemory(false, [&] {
        const RECT screen{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
        RECT box = screen;
        if (window) {
            // Pending painting is done first, so that the copy shows the window's present content.
            UpdateWindow(window);
            GetWindowRect(window, &box);
            box = box.within(screen);
        }
        if (box.isEmpty()) return true;
        const HDC from = window ? platform::openScreenWith(window) : GetDC(0), to = CreateCompatibleDC(from);
        image->bitmap = CreateCompatibleBitmap(from, box.width(), box.height());
        const HGDIOBJ before = SelectObject(to, image->bitmap);
        BitBlt(to, 0, 0, box.width(), box.height(), from, box.left, box.top, SRCCOPY);
        // GetDIBits needs a bitmap that isn't selected into a context, so the earlier one goes
        // back before it.
        SelectObject(to, before);
        PictureRows rows;
        rows.width = image->naturalWidth = box.width();
        rows.height = image->naturalHeight = box.height();
        // dibOf copies these zeros to get a block of the right size, which GetDIBits then fills
        // from the bitmap.
        rows.pixels.resize(static_cast<size_t>(rows.rowBytes()) * static_cast<size_t>(rows.height));
        const Dib dib = dibOf(*image, rows, 0);
        image->bits = dib.bits;
        image->header = dib.header;
        GetDIBits(image->bitmap, dib.bits, dib.header);
        DeleteDC(to);
        ReleaseDC(0, from);
        return true;
    });
    if (done) return image;
    osImageDestroy(image);
    return nullptr;
}
