// Playing: each record becomes the call that it stands for. What it says may come from anywhere, so all of it is read
// through `Parameters`, which end with the record; a missing one counts as 0. Calls that nothing here can do are left out.
//
// While records are played, the context has a saved state of before. They can't restore anything older, and it comes back at
// the end with all objects that were selected: so what the records have made can then be deleted.

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/code_page.h"
#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/copy.h"
#include "toolkit/drawing/dib.h"
#include "toolkit/drawing/regions.h"
#include "toolkit/font.h"
#include "toolkit/recordings/call.h"
#include "toolkit/recordings/metafile.h"

namespace platform::drawing {

namespace {

constexpr size_t head_words = 3;      // of a record: its size and function
constexpr size_t most_levels = 100;   // that records may save without restoring them

class Parameters {
public:
    explicit Parameters(std::span<const uint16_t> words) : words_(words) {}

    size_t size() const { return words_.size(); }
    int32_t operator[](size_t index) const { return static_cast<int16_t>(count(index)); }
    uint16_t count(size_t index) const { return index < words_.size() ? words_[index] : 0; }
    uint32_t wide(size_t index) const { return count(index) | static_cast<uint32_t>(count(index + 1)) << 16; }
    std::span<const uint16_t> from(size_t index) const { return words_.subspan(std::min(index, words_.size())); }
    std::string_view textFrom(size_t index, size_t size) const {
        const auto rest = from(index);
        return {reinterpret_cast<const char*>(rest.data()), std::min(size, rest.size_bytes())};
    }

private:
    const std::span<const uint16_t> words_;
};

class Player {
public:
    Player(HDC handle, Context& context, std::span<HGDIOBJ> table)
        : handle_(handle), context_(context), table_(table) {}

    void play(Call call, const Parameters& p);

private:
    HGDIOBJ objectAt(uint16_t index) const { return index < table_.size() ? table_[index] : 0; }
    // At the first free place. What can't be made here has one too, since the records count on.
    void keep(HGDIOBJ made) {
        const auto place = std::ranges::find(table_, 0u);
        if (place != table_.end())
            *place = made ? made : GetStockObject(NULL_BRUSH);
        else if (made)
            DeleteObject(made);
    }

    HGDIOBJ pattern(const Parameters& p) const;
    HGDIOBJ font(const Parameters& p) const;
    HGDIOBJ palette(const Parameters& p) const;
    HGDIOBJ region(const Parameters& p) const;

    void selectClip(HGDIOBJ region) const;
    void scale(const Parameters& p, SIZE State::*extent, int32_t (*set)(HDC, int32_t, int32_t, SIZE*)) const;
    void polygons(const Parameters& p) const;
    void write(const Parameters& p, bool isExtended) const;
    void copyDib(const Parameters& p, bool stretches) const;

    const HDC handle_;
    Context& context_;
    const std::span<HGDIOBJ> table_;
};

DibBytes dibIn(const Parameters& p, size_t index) {
    const auto rest = p.from(index);
    return {rest.data(), rest.size_bytes(), nullptr, 0};
}

std::vector<POINT> pointsIn(const Parameters& p, size_t index, size_t count) {
    std::vector<POINT> points(std::min(count, p.from(index).size() / 2));
    for (POINT& point : points) {
        point = {p[index], p[index + 1]};
        index += 2;
    }
    return points;
}

void Player::play(Call call, const Parameters& p) {
    switch (call) {
    case Call::end: break;
    case Call::save:
        if (context_.saved.size() < static_cast<size_t>(context_.keptLevels) + most_levels) SaveDC(handle_);
        break;
    case Call::restore: RestoreDC(handle_, p[0] > 0 ? context_.keptLevels + p[0] : p[0]); break;

    case Call::set_back_mode: SetBkMode(handle_, p[0]); break;
    case Call::set_map_mode: SetMapMode(handle_, p[0]); break;
    case Call::set_mix_mode: SetROP2(handle_, p[0]); break;
    case Call::set_fill_mode: SetPolyFillMode(handle_, p[0]); break;
    case Call::set_stretch_mode: SetStretchBltMode(handle_, p[0]); break;
    case Call::set_back_color: SetBkColor(handle_, p.wide(0)); break;
    case Call::set_text_color: SetTextColor(handle_, p.wide(0)); break;
    case Call::set_character_extra: SetTextCharacterExtra(handle_, p[0]); break;
    case Call::set_text_align: SetTextAlign(handle_, p.count(0)); break;
    case Call::set_justification: SetTextJustification(handle_, p[1], p[0]); break;
    case Call::set_window_origin: SetWindowOrgEx(handle_, p[1], p[0], nullptr); break;
    case Call::set_window_extent: SetWindowExtEx(handle_, p[1], p[0], nullptr); break;
    case Call::set_viewport_origin: SetViewportOrgEx(handle_, p[1], p[0], nullptr); break;
    case Call::set_viewport_extent: SetViewportExtEx(handle_, p[1], p[0], nullptr); break;
    case Call::offset_window_origin:
        SetWindowOrgEx(handle_, endOf(context_.windowOrigin.x, p[1]), endOf(context_.windowOrigin.y, p[0]), nullptr);
        break;
    case Call::offset_viewport_origin:
        SetViewportOrgEx(handle_, endOf(context_.viewportOrigin.x, p[1]), endOf(context_.viewportOrigin.y, p[0]),
                         nullptr);
        break;
    case Call::scale_window_extent: scale(p, &State::windowExtent, SetWindowExtEx); break;
    case Call::scale_viewport_extent: scale(p, &State::viewportExtent, SetViewportExtEx); break;

    case Call::create_pen: keep(CreatePen(p.count(0), p[1], p.wide(3))); break;
    case Call::create_brush: {
        const LOGBRUSH brush{p.count(0), p.wide(1), p.count(3)};
        keep(brush.style == BS_PATTERN ? 0 : CreateBrushIndirect(&brush));   // a pattern has a record of its own
        break;
    }
    case Call::create_pattern_brush: keep(pattern(p)); break;
    case Call::create_old_pattern_brush: keep(0); break;
    case Call::create_font: keep(font(p)); break;
    case Call::create_palette: keep(palette(p)); break;
    case Call::create_region: keep(region(p)); break;
    case Call::delete_object:
        if (const HGDIOBJ object = objectAt(p.count(0))) {
            DeleteObject(object);
            table_[p.count(0)] = 0;
        }
        break;
    case Call::select:
        if (const auto* thing = findThing(objectAt(p.count(0))); thing && thing->kind == OBJ_REGION)
            selectClip(objectAt(p.count(0)));
        else if (thing)
            SelectObject(handle_, objectAt(p.count(0)));
        break;
    case Call::select_palette: SelectPalette(handle_, objectAt(p.count(0)), 0); break;
    case Call::realize_palette: RealizePalette(handle_); break;

    case Call::select_clip: selectClip(objectAt(p.count(0))); break;
    case Call::intersect_clip: IntersectClipRect(handle_, p[3], p[2], p[1], p[0]); break;
    case Call::exclude_clip: ExcludeClipRect(handle_, p[3], p[2], p[1], p[0]); break;
    case Call::offset_clip: OffsetClipRgn(handle_, p[1], p[0]); break;
    case Call::fill_region: FillRgn(handle_, objectAt(p.count(0)), objectAt(p.count(1))); break;
    case Call::frame_region: FrameRgn(handle_, objectAt(p.count(0)), objectAt(p.count(1)), p[3], p[2]); break;
    case Call::paint_region: FillRgn(handle_, objectAt(p.count(0)), context_.brush); break;
    case Call::invert_region: InvertRgn(handle_, objectAt(p.count(0))); break;

    case Call::move_to: MoveToEx(handle_, p[1], p[0], nullptr); break;
    case Call::line_to: LineTo(handle_, p[1], p[0]); break;
    case Call::polyline:
    case Call::polygon: {
        const std::vector<POINT> points = pointsIn(p, 1, p.count(0));
        (call == Call::polygon ? Polygon : Polyline)(handle_, points.data(), static_cast<int32_t>(points.size()));
        break;
    }
    case Call::polygons: polygons(p); break;
    case Call::rectangle: Rectangle(handle_, p[3], p[2], p[1], p[0]); break;
    case Call::round_rectangle: RoundRect(handle_, p[5], p[4], p[3], p[2], p[1], p[0]); break;
    case Call::ellipse: Ellipse(handle_, p[3], p[2], p[1], p[0]); break;
    case Call::arc: Arc(handle_, p[7], p[6], p[5], p[4], p[3], p[2], p[1], p[0]); break;
    case Call::pie: Pie(handle_, p[7], p[6], p[5], p[4], p[3], p[2], p[1], p[0]); break;
    case Call::chord: Chord(handle_, p[7], p[6], p[5], p[4], p[3], p[2], p[1], p[0]); break;
    case Call::set_pixel: SetPixel(handle_, p[3], p[2], p.wide(0)); break;
    case Call::fill_pattern: PatBlt(handle_, p[5], p[4], p[3], p[2], p.wide(0)); break;

    case Call::text_out: write(p, false); break;
    case Call::extended_text_out: write(p, true); break;
    case Call::escape:
        if (context_.recording && p[0] == escape_comment) addComment(handle_, p.textFrom(2, p.count(1)));
        break;

    case Call::copy_dib: copyDib(p, false); break;
    case Call::stretch_copy_dib: copyDib(p, true); break;
    case Call::stretch_dib:
        stretchDib(context_, {p[10], p[9], p[10] + p[8], p[9] + p[7]}, {p[6], p[5], p[6] + p[4], p[5] + p[3]},
                   dibIn(p, 11), p.count(2), p.wide(0));
        break;
    case Call::set_dib_to_device:
        setDibToDevice(context_, {p[8], p[7], p[8] + std::max(0, p[6]), p[7] + std::max(0, p[5])}, {p[4], p[3]},
                       p.count(2), p.count(1), dibIn(p, 9), p.count(0));
        break;
    }
}

HGDIOBJ Player::pattern(const Parameters& p) const {
    const DibBytes bytes = dibIn(p, 2);
    const auto dib = readDibHead(bytes.info, bytes.infoSize, p.count(1), &context_);
    if (!dib) return 0;
    const auto picture =
        readDib(*dib, static_cast<const uint8_t*>(bytes.info) + dib->headSize, bytes.infoSize - dib->headSize);
    if (!picture) return 0;
    const bool twoColors = p.count(0) == pattern_of_context && dib->bitsPerPixel == 1;
    auto first = Picture::make(8, 8, 1, twoColors);   // a brush takes no more
    if (!first) return 0;
    for (int32_t i = 0; i < 64; ++i)
        first->pixels[i] = pixelAt(*picture, i % 8 % picture->width, i / 8 % picture->height);
    const HBITMAP bitmap = addBitmap(std::move(first), twoColors ? 1 : 24);
    const HBRUSH brush = bitmap ? CreatePatternBrush(bitmap) : 0;
    if (bitmap) DeleteObject(bitmap);
    return brush;
}

HGDIOBJ Player::font(const Parameters& p) const {
    LOGFONTA font;
    font.height = p[0];
    font.width = p[1];
    font.escapement = p[2];
    font.orientation = p[3];
    font.weight = p[4];
    constexpr size_t sizes = 5 * sizeof(int32_t);   // the rest has the same form in both
    const std::string_view rest = p.textFrom(5, sizeof font - sizes);
    std::copy(rest.begin(), rest.end(), reinterpret_cast<char*>(&font) + sizes);
    font.face[face_size - 1] = 0;
    return CreateFontIndirectA(&font);
}

HGDIOBJ Player::palette(const Parameters& p) const {
    const std::string_view bytes = p.textFrom(2, p.count(1) * sizeof(PALETTEENTRY));
    std::vector<PALETTEENTRY> entries(bytes.size() / sizeof(PALETTEENTRY));
    if (!entries.empty()) std::memcpy(entries.data(), bytes.data(), entries.size() * sizeof entries[0]);
    return CreatePalette(entries.data(), static_cast<uint32_t>(entries.size()));
}

// Rows: a count of ends, the row's top and bottom, the ends of its parts in pairs, and the count again.
HGDIOBJ Player::region(const Parameters& p) const {
    std::vector<RECT> boxes;
    size_t at = 11;
    for (size_t rows = p.count(5); rows && at < p.size(); --rows) {
        const size_t ends = p.count(at), next = at + 3 + ends;
        if (next > p.size()) break;
        for (size_t i = at + 3; i + 1 < next; i += 2) boxes.push_back({p[i], p[at + 1], p[i + 1], p[at + 2]});
        at = next + 1;
    }
    return addRegion(Region(boxes));
}

// The clip region of before stays around each that records select: a picture doesn't leave its frame.
void Player::selectClip(HGDIOBJ region) const {
    std::optional<Region> clip;
    if (context_.keptLevels) clip = context_.saved[static_cast<size_t>(context_.keptLevels) - 1].clip;
    if (const Thing* thing = findThing(region); thing && thing->kind == OBJ_REGION) {
        Region own = inPixels(context_, static_cast<const RegionThing*>(thing)->region);
        if (clip) own.keep(*clip);
        clip = std::move(own);
    }
    const HRGN selected = clip ? addRegion(std::move(*clip)) : 0;
    SelectClipRgn(handle_, selected);
    if (selected) DeleteObject(selected);
}

void Player::scale(const Parameters& p, SIZE State::*extent, int32_t (*set)(HDC, int32_t, int32_t, SIZE*)) const {
    const auto scaled = [](int64_t length, int64_t times, int64_t divisor) {
        return static_cast<int32_t>(std::clamp<int64_t>(divisor ? length * times / divisor : length, -65536, 65536));
    };
    const SIZE before = context_.*extent;
    set(handle_, scaled(before.cx, p[3], p[2]), scaled(before.cy, p[1], p[0]), nullptr);
}

// All are filled as one: a line leads from each to the next and, where it covers nothing, back. Then their edges are drawn.
void Player::polygons(const Parameters& p) const {
    const size_t count = p.count(0);
    std::vector<POINT> all, starts;
    std::vector<std::vector<POINT>> edges;
    size_t at = 1 + count;
    for (size_t i = 1; i <= count; ++i) {
        std::vector<POINT> points = pointsIn(p, at, p.count(i));
        if (points.empty()) break;
        at += 2 * points.size();
        points.push_back(points.front());
        all.insert(all.end(), points.begin(), points.end());
        starts.push_back(points.front());
        edges.push_back(std::move(points));
    }
    all.insert(all.end(), starts.rbegin(), starts.rend());
    const HPEN pen = SelectObject(handle_, GetStockObject(NULL_PEN));
    Polygon(handle_, all.data(), static_cast<int32_t>(all.size()));
    SelectObject(handle_, pen);
    for (const auto& edge : edges) Polyline(handle_, edge.data(), static_cast<int32_t>(edge.size()));
}

void Player::write(const Parameters& p, bool isExtended) const {
    const size_t length = p.count(isExtended ? 2 : 0), words = (length + 1) / 2;
    if (!isExtended) {
        const std::string text = inUtf8(std::string(p.textFrom(1, length)));
        TextOutA(handle_, p[2 + words], p[1 + words], text.data(), static_cast<int32_t>(text.size()));
        return;
    }
    const uint32_t options = p.count(3);
    const bool hasBox = options & (ETO_OPAQUE | ETO_CLIPPED);
    const RECT box{p[4], p[5], p[6], p[7]};
    const size_t start = hasBox ? 8 : 4;
    const std::string bytes(p.textFrom(start, length)),
        text = inUtf8(bytes);   // older files have one byte for each letter
    std::vector<int32_t> distances;
    if (p.from(start + words).size() >= length && text == bytes)
        for (size_t i = 0; i < length; ++i) distances.push_back(p[start + words + i]);
    ExtTextOutA(handle_, p[1], p[0], options, hasBox ? &box : nullptr, text.data(), static_cast<uint32_t>(text.size()),
                distances.empty() ? nullptr : distances.data());
}

void Player::copyDib(const Parameters& p, bool stretches) const {
    const uint32_t operation = p.wide(0);
    const size_t at = stretches ? 4 : 2;   // of the source's place
    if (!needsSource(operation)) {         // has no picture, but a word in its place
        const size_t box = p.size() == (stretches ? 11u : 9u) ? at + 3 : at + 2;
        PatBlt(handle_, p[box + 3], p[box + 2], p[box + 1], p[box], operation);
        return;
    }
    const int32_t height = p[at + 2], width = p[at + 3], y = p[at + 4], x = p[at + 5], sourceY = p[at],
                  sourceX = p[at + 1], sourceHeight = stretches ? p[2] : height, sourceWidth = stretches ? p[3] : width;
    stretchDib(context_, {x, y, x + width, y + height},
               {sourceX, sourceY, sourceX + sourceWidth, sourceY + sourceHeight}, dibIn(p, at + 6), DIB_RGB_COLORS,
               operation, true);
}

// The context as it is now, to come back in the end, whatever has become of it.
class Kept {
public:
    explicit Kept(HDC handle) : handle_(handle) {
        Context* context = handle ? contextOf(handle) : nullptr;
        if (!context) return;
        level_ = SaveDC(handle);
        before_ = std::exchange(context->keptLevels, level_);
    }
    ~Kept() {
        Context* context = level_ ? contextOf(handle_) : nullptr;
        if (!context) return;
        context->keptLevels = before_;
        RestoreDC(handle_, level_);
    }
    Kept& operator=(Kept&&) = delete;
    explicit operator bool() const { return level_ != 0; }

private:
    const HDC handle_;
    int32_t level_ = 0, before_ = 0;
};

struct MadeObjects : std::vector<HGDIOBJ> {
    using std::vector<HGDIOBJ>::vector;
    ~MadeObjects() {
        for (const HGDIOBJ object : *this)
            if (object) DeleteObject(object);
    }
};

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t PlayMetaFileRecord(HDC handle, HANDLETABLE* table, const METARECORD* record, uint32_t objects) {
    Context* context = contextOf(handle);
    if (!context || !record || record->size < head_words) return 0;
    return withinMemory(0, [&] {
        const auto* words = reinterpret_cast<const uint16_t*>(record);
        const std::span<HGDIOBJ> made(table ? table->objects : nullptr, table ? objects : 0);
        Player(handle, *context, made)
            .play(static_cast<Call>(record->function), Parameters({words + head_words, record->size - head_words}));
        return 1;
    });
}

int32_t EnumMetaFile(HDC handle, HMETAFILE which, MFENUMPROC procedure, intptr_t value) {
    const auto* metafile = findAs<Metafile>(which);
    if (!metafile || !procedure || (handle && !contextOf(handle))) return 0;
    return withinMemory(0, [&] {
        const auto words = metafile->words;   // stay, also when the procedure deletes the metafile
        METAHEADER header;
        std::memcpy(&header, words->data(), sizeof header);
        MadeObjects made(std::max<size_t>(1, header.objects));
        const Kept kept(handle);   // goes first: then nothing that was made is still selected
        if (handle && !kept) return 0;
        for (size_t at = sizeof header / 2; at + head_words <= words->size();) {
            const auto* record = reinterpret_cast<const METARECORD*>(&(*words)[at]);
            if (record->size < head_words || record->size > words->size() - at) break;
            if (record->function == static_cast<uint16_t>(Call::end)) return 1;
            if (!procedure(handle, reinterpret_cast<HANDLETABLE*>(made.data()), record, header.objects, value))
                return 0;
            at += record->size;
        }
        return platform::refuse(ERROR_INVALID_PARAMETER);
    });
}

int32_t PlayMetaFile(HDC context, HMETAFILE metafile) {
    if (!contextOf(context)) return 0;
    const auto play = [](HDC context, HANDLETABLE* table, const METARECORD* record, int32_t objects, intptr_t) {
        PlayMetaFileRecord(context, table, record, static_cast<uint32_t>(objects));
        return 1;
    };
    return EnumMetaFile(context, metafile, play, 0);
}
