/*
 * Builds a metafile in memory as one growing list of 16-bit words: room for the header, then one
 * record after another, and an end record. Public calls run inside attempt, where record frames
 * what the small put functions append, and object does the same for records that create something
 * and gives them numbers. Whatever needs an object must have it written before its own record
 * begins, since records cannot nest. Fills and pictures arrive in pixels and are converted to the
 * context's logical units on their way. The first failure stops all later writing, and finish then
 * gives back an empty list.
 */
#include "toolkit/recordings/recording.h"

#include <algorithm>
#include <cstring>
#include <exception>

#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/tools.h"
#include "toolkit/font.h"
#include "toolkit/fonts/selected_font.h"
#include "toolkit/metafile.h"
#include "toolkit/screen.h"

namespace platform::drawing {

namespace {

// Object numbers run from 0 to 65,534 at most, so their count fits the header's word and 65,535
// stays free to mean no object in selectClip.
constexpr size_t header_words = sizeof(METAHEADER) / 2, most_objects = UINT16_MAX;

// The whole code of a raster operation, of which drawing itself looks only at the third byte.
uint32_t operationOf(uint8_t code) {
    // The low word cannot be worked out from the code, so it is looked up: 0xCC gives SRCCOPY,
    // 0x00CC0020. An operation without a name here keeps a low word of zero.
    for (const uint32_t known : {SRCCOPY, SRCPAINT, SRCAND, SRCINVERT, SRCERASE, NOTSRCCOPY, NOTSRCERASE, MERGECOPY,
                                 MERGEPAINT, PATCOPY, PATPAINT, PATINVERT, DSTINVERT, BLACKNESS, WHITENESS})
        if (known >> 16 == code) return known;
    return static_cast<uint32_t>(code) << 16;
}

// From an operation on paint and pixel, to one that also has a source and ignores it.
uint8_t withSource(int32_t operation) {
    // Bits 0 and 1 of the operation are the results where the paint is 0, bits 2 and 3 where it is
    // 1. Times 5 repeats a pair, once for each value of the source. So 12 (binary 1100) gives
    // 0xF0, the code of PATCOPY, and 6 (0110) gives 0x5A, that of PATINVERT.
    return static_cast<uint8_t>((operation & 3) * 5 | (operation >> 2 & 3) * 5 << 4);
}

// A mapping may turn an axis round, so the corners are sorted again after the conversion.
RECT logicalBox(const Context& context, const RECT& box) {
    const POINT from = context.toLogical(POINT{box.left, box.top}),
                to = context.toLogical(POINT{box.right, box.bottom});
    return {std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x), std::max(from.y, to.y)};
}

}   // namespace

// The words of the header are zeros until finish knows the sizes and counts that belong there.
Recording::Recording()
    : Target(DT_METAFILE, screen_pixels_per_inch, {screen_width, screen_height}), words_(header_words) {}

// Once something has failed, later steps are skipped, so none of them builds on a half-written
// record.
template <class Step>
void Recording::attempt(Step step) {
    if (failed_) return;
    try {
        step();
    } catch (const std::exception&) {
        failed_ = true;   // what is half written counts for nothing
    }
}

// The head is two words of size and one of the call. The size is known only after fill has run, so
// it is put in afterwards, low word first, and it counts the head too: a fill_pattern with six
// parameters has 9 words. The start is kept as an index because growing may move the words.
template <class Fill>
void Recording::record(Call call, Fill fill) {
    const size_t start = words_.size();
    words_.insert(words_.end(), {0, 0, static_cast<uint16_t>(call)});
    fill();
    const size_t size = words_.size() - start;
    words_[start] = static_cast<uint16_t>(size);
    words_[start + 1] = static_cast<uint16_t>(size >> 16);
    largest_ = std::max(largest_, size);
}

// Writes the record first and then uses its own words as the key. If an equal one exists, the new
// words are taken off again; largest_ needs no correction, as the equal record had the same size.
// The size of the map is read before the insertion, so the first object is number 0. As no record
// here deletes an object, numbers in order of creation match those that playback hands out.
template <class Fill>
size_t Recording::object(Call call, Fill fill) {
    const auto start = static_cast<ptrdiff_t>(words_.size());
    record(call, fill);
    const auto [place, isNew] = objects_.try_emplace({words_.begin() + start, words_.end()}, objects_.size());
    if (!isNew) words_.resize(static_cast<size_t>(start));
    if (objects_.size() > most_objects) failed_ = true;
    return place->second;
}

void Recording::put(int64_t value) {
    // 40,000 becomes 32,767 instead of wrapping to a negative number. A value that needs all 16
    // bits unsigned has to go through putCount.
    words_.push_back(static_cast<uint16_t>(std::clamp<int64_t>(value, INT16_MIN, INT16_MAX)));
}

void Recording::putCount(size_t count) {   // up to 65,535
    words_.push_back(static_cast<uint16_t>(count));
}

void Recording::putAll(std::initializer_list<int32_t> values) {
    for (const int32_t value : values) put(value);
}

void Recording::putBytes(const void* bytes, size_t size) {
    const size_t start = words_.size();
    // Three bytes take two words, and resize has zeroed the byte that is left over.
    words_.resize(start + (size + 1) / 2);
    if (size) std::memcpy(&words_[start], bytes, size);
}

void Recording::add(Call call, std::initializer_list<int32_t> parameters) {
    attempt([&] { record(call, [&] { putAll(parameters); }); });
}

void Recording::addPoints(Call call, std::span<const POINT> points) {
    attempt([&] {
        // The exception is caught by attempt, so too many points fail the whole recording instead
        // of writing a count that has wrapped.
        if (points.size() > UINT16_MAX) throw std::bad_alloc();   // a record has no room for them
        record(call, [&] {
            putCount(points.size());
            for (const POINT& point : points) putAll({point.x, point.y});
        });
    });
}

void Recording::addText(const Context& context, POINT place, const Writing& writing) {
    attempt([&] {
        // The length goes through put, which stops at 32,767, so the text is cut to what its count
        // can say. The distances below follow the cut text, one for each byte.
        const std::string_view text = writing.text.substr(0, INT16_MAX);
        const POINT at = context.toLogical(place);
        record(Call::extended_text_out, [&] {
            // The vertical place comes before the horizontal one. The four words of a clip follow
            // only if ETO_CLIPPED is set, which is how a reader knows where the text begins.
            putAll({at.y, at.x, static_cast<int32_t>(text.size()), writing.clip ? int32_t{ETO_CLIPPED} : 0});
            if (writing.clip) {
                const RECT clip = logicalBox(context, *writing.clip);
                putAll({clip.left, clip.top, clip.right, clip.bottom});
            }
            putBytes(text.data(), text.size());
            for (size_t i = 0; writing.distances && i < text.size(); ++i) put(writing.distances[i]);
        });
    });
}

void Recording::addComment(std::string_view text) {
    attempt([&] {
        text = text.substr(0, INT16_MAX);
        record(Call::escape, [&] {
            putAll({escape_comment, static_cast<int32_t>(text.size())});
            putBytes(text.data(), text.size());
        });
    });
}

// ---- objects -------------------------------------------------------------------------------------------------------

size_t Recording::brush(const Brush& brush) {
    const auto& [style, color, hatch] = brush.values;
    // The hatch counts only for a hatched brush; zero in the others keeps a meaningless value from
    // making two numbers of one brush.
    if (style != BS_PATTERN)
        return object(Call::create_brush, [&] {
            putAll({static_cast<int32_t>(style), lowWord(color), highWord(color),
                    static_cast<int32_t>(style == BS_HATCHED ? hatch : 0)});
        });
    return object(Call::create_pattern_brush, [&] {
        putAll({brush.twoColors ? pattern_of_context : pattern_of_dib, DIB_RGB_COLORS});
        putDib({8, 8, {std::begin(brush.pattern), std::end(brush.pattern)}});
    });
}

void Recording::select(HGDIOBJ handle) {
    const Thing* thing = findThing(handle);
    // An unknown handle records nothing and is no failure, and neither is a kind that the switch
    // below does not name.
    if (!thing) return;
    attempt([&] {
        size_t number = 0;
        Call call = Call::select;
        switch (thing->kind) {
        case OBJ_PEN: {
            const LOGPEN& pen = static_cast<const Pen*>(thing)->values;
            number = object(Call::create_pen, [&] {
                putAll({static_cast<int32_t>(pen.style), pen.width.x, pen.width.y, lowWord(pen.color),
                        highWord(pen.color)});
            });
            break;
        }
        case OBJ_BRUSH: number = brush(*static_cast<const Brush*>(thing)); break;
        case OBJ_FONT: {
            const LOGFONTA& font = static_cast<const Font*>(thing)->values;
            number = object(Call::create_font, [&] {
                putAll({font.height, font.width, font.escapement, font.orientation, font.weight});
                // The five leading numbers shrink from 32 bits to words, and the remaining bytes
                // are copied as they are. Fonts share a number only if all these bytes agree,
                // including those behind the end of the name.
                constexpr size_t sizes = 5 * sizeof(int32_t);   // the rest has the same form in both
                putBytes(reinterpret_cast<const char*>(&font) + sizes, sizeof font - sizes);
            });
            break;
        }
        case OBJ_PAL: {
            const auto& entries = static_cast<const Palette*>(thing)->entries;
            call = Call::select_palette;
            number = object(Call::create_palette, [&] {
                putAll({0x300, static_cast<int32_t>(entries.size())});
                putBytes(entries.data(), entries.size() * sizeof entries[0]);
            });
            break;
        }
        default: return;
        }
        // Comes after the object's own record, which must be complete by now. Numbers above 32,767
        // are possible, hence putCount.
        record(call, [&] { putCount(number); });
    });
}

// Each rectangle is a row with one part: its top and bottom between two counts of its ends.
void Recording::selectClip(const Context& context, const Region* region) {
    attempt([&] {
        size_t number = UINT16_MAX;   // of no object
        if (region) {
            const auto rows = region->rectangles();
            number = object(Call::create_region, [&] {
                constexpr size_t kind = 6, words_of_head = 11, words_of_row = 6;
                // The fifth count is the size of the region's data in words: these seven, four for
                // the box around it and six for each rectangle. Two rectangles make 11 + 12 = 23.
                for (const size_t count : {size_t{0}, kind, size_t{0}, size_t{0},
                                           words_of_head + rows.size() * words_of_row, rows.size(), size_t{2}})
                    putCount(count);
                const RECT whole = logicalBox(context, region->box());
                putAll({whole.left, whole.top, whole.right, whole.bottom});
                for (const RECT& row : rows) {
                    const RECT box = logicalBox(context, row);
                    putAll({2, box.top, box.bottom, box.left, box.right, 2});
                }
            });
        }
        record(Call::select_clip, [&] { putCount(number); });
    });
}

// ---- boxes and pictures ------------------------------------------------------------------------------------------------

void Recording::fill(Context& context, const Region& region, const Paint& paint, int32_t operation) {
    // The paint matters only if the two pairs of bits in the operation differ. For 12 they are 11
    // and 00, so it does; for 10 (1010) they are equal, and no brush needs to be selected.
    const bool paints = (operation >> 2 ^ operation) & 3, isOther = paints && paint.brush != context.brush;
    if (isOther && paint.brush) {
        select(paint.brush);
    } else if (isOther) {
        // Its values are copied into the record, so this brush may go at the end of the block.
        const Brush plain(LOGBRUSH{BS_SOLID, colorOf(paint.color), 0});
        attempt([&] {
            const size_t number = brush(plain);
            record(Call::select, [&] { putCount(number); });
        });
    }
    const uint32_t code = operationOf(withSource(operation));
    constexpr int32_t far = INT16_MAX;
    // A box from -20,000 to 20,000 is 40,000 wide, too much for a word, and becomes two of 20,000.
    // The quarters meet at zero without overlapping, as right and bottom edges lie outside a box;
    // otherwise an inverting operation would undo itself there.
    for (const RECT& quarter : {RECT{-far, -far, 0, 0}, {0, -far, far, 0}, {-far, 0, 0, far}, {0, 0, far, far}}) {
        for (const RECT& box : region.rectangles()) {   // so a width always has room in its word
            const RECT part = box.within(quarter);
            if (part.isEmpty()) continue;
            const RECT units = logicalBox(context, part);
            add(Call::fill_pattern,
                {lowWord(code), highWord(code), units.height(), units.width(), units.top, units.left});
        }
    }
    // Playback keeps the last brush selected, so later records that rely on the context's brush
    // need it back.
    if (isOther) select(context.brush);
}

void Recording::copy(Context& context, const RECT& box, const Origin& origin, const Copying& copying) {
    const Picture& picture = *origin.picture;
    const RECT& read = origin.box;
    // The box to read may be mirrored or reach beyond the picture. This is the sorted part that
    // exists, and only its pixels are stored.
    const RECT part = RECT{std::min(read.left, read.right), std::min(read.top, read.bottom),
                           std::max(read.left, read.right), std::max(read.top, read.bottom)}
                          .within({0, 0, picture.width, picture.height});
    if (part.isEmpty()) return;
    attempt([&] {
        const uint32_t text = pixelOf(context, context.textColor), back = pixelOf(context, context.backColor);
        const auto copyAs = [&](uint32_t operation, auto pixelFrom) {
            Pixels pixels{part.width(), part.height(), {}};
            pixels.rows.reserve(static_cast<size_t>(part.width()) * static_cast<size_t>(part.height()));
            for (int32_t y = part.top; y < part.bottom; ++y)
                for (int32_t x = part.left; x < part.right; ++x)
                    pixels.rows.push_back(pixelFrom(picture.row(y * picture.scale)[x * picture.scale]));
            // The box keeps its own direction and size and only moves to the corner of the stored
            // part, so mirroring and stretching survive.
            copyPixels(context, box, read.movedBy(-part.left, -part.top), pixels,
                       static_cast<uint8_t>(operation >> 16));
        };
        const auto isOpen = [](uint32_t pixel) { return pixel >> 24 < 128; };   // what is below stays
        // The mask has to come first: it keeps what is below under open pixels and blackens the
        // rest. The exclusive or then leaves the former alone and puts the colour on the black. A
        // top byte of 127 counts as open and 128 as solid, as there is nothing between.
        if (copying.hasShares) {                                                // an icon becomes mask and picture
            copyAs(SRCAND, [&](uint32_t pixel) { return isOpen(pixel) ? white : 0; });
            copyAs(SRCINVERT, [&](uint32_t pixel) { return isOpen(pixel) ? 0 : pixel & white; });
        } else {
            copyAs(static_cast<uint32_t>(copying.code) << 16, [&](uint32_t pixel) {
                // The record carries its own colours, so those of the context are fixed now: a 1
                // becomes the background colour, a 0 the text colour.
                return !picture.twoColors ? pixel & white : pixel & 1 ? back : text;
            });
        }
    });
}

void Recording::copyPixels(const Context& context, const RECT& box, const RECT& from, const Pixels& pixels,
                           uint8_t code) {
    const POINT start = context.toLogical(POINT{box.left, box.top}),
                end = context.toLogical(POINT{box.right, box.bottom});
    // These may be negative, unlike in logicalBox: the sign tells playback to mirror. Equal sizes,
    // signs included, allow the shorter record without a source size.
    const int32_t width = end.x - start.x, height = end.y - start.y;
    const bool sameSize = width == from.width() && height == from.height();
    const uint32_t operation = operationOf(code);
    record(sameSize ? Call::copy_dib : Call::stretch_copy_dib, [&] {
        putAll({lowWord(operation), highWord(operation)});
        if (!sameSize) putAll({from.height(), from.width()});
        putAll({from.top, from.left, height, width, start.y, start.x});
        putDib(pixels);
    });
}

// With as few bits for a pixel as keep all colours.
void Recording::putDib(const Pixels& pixels) {
    // Stays sorted, with 0 first and white last. Pixels must lie between the two, so that
    // lower_bound finds a place before the end.
    std::vector<uint32_t> colors{0, white};
    for (const uint32_t pixel : pixels.rows) {
        if (pixel == colors[0] || pixel == colors.back()) continue;
        const auto place = std::ranges::lower_bound(colors, pixel);
        if (*place != pixel) colors.insert(place, pixel);
        if (colors.size() > 256) break;
    }
    // Only black and white together fit one bit. A picture of just red and blue has four entries
    // with those two and takes 8 bits.
    const uint16_t bits = colors.size() == 2 ? 1 : colors.size() <= 256 ? 8 : 24;
    BITMAPINFOHEADER header{sizeof header, pixels.width, pixels.height, 1, bits, BI_RGB, 0, 0, 0, 0, 0};
    if (bits == 8) header.colorsUsed = static_cast<uint32_t>(colors.size());
    putBytes(&header, sizeof header);
    if (bits <= 8) putBytes(colors.data(), colors.size() * sizeof colors[0]);
    const auto width = static_cast<size_t>(pixels.width);
    // Rows are filled up to a multiple of four bytes: 5 pixels of 24 bits are 15 bytes and take
    // 16.
    std::vector<uint8_t> row((width * bits + 31) / 32 * 4);
    for (auto end = pixels.rows.end(); end != pixels.rows.begin(); end -= pixels.width) {   // from the bottom
        const uint32_t* from = &*(end - pixels.width);
        // The one-bit case only sets bits, so those of the row before have to go.
        std::ranges::fill(row, uint8_t{0});
        for (size_t x = 0; x < width; ++x) {
            if (bits == 24)
                std::memcpy(&row[3 * x], &from[x], 3);
            else if (bits == 8)
                row[x] = static_cast<uint8_t>(std::ranges::lower_bound(colors, from[x]) - colors.begin());
            else if (from[x])
                row[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
        }
        putBytes(row.data(), row.size());
    }
}

// The last call on a recording, as it gives the words away. The end record goes in before the
// header is made, so that the total size and the largest record include it.
std::vector<uint16_t> Recording::finish() {
    attempt([&] {
        record(Call::end, [] {});
        const METAHEADER header{1,
                                header_words,
                                0x300,
                                static_cast<uint32_t>(words_.size()),
                                static_cast<uint16_t>(objects_.size()),
                                static_cast<uint32_t>(largest_),
                                0};
        std::memcpy(words_.data(), &header, sizeof header);
    });
    return failed_ ? std::vector<uint16_t>() : std::move(words_);
}

// Needs a context whose recording is set.
void Context::record(Call call, std::initializer_list<int32_t> parameters) {
    recording->add(call, parameters);
}

}   // namespace platform::drawing
