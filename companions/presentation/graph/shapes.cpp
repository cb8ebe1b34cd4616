// The shapes that stand for values: bars, lines, areas, symbols, pies.

#include <algorithm>
#include <cmath>

#include "graph/painting.h"

namespace presentation::graphs {

namespace {

// For series, and for the pieces of a pie. They differ in lightness, too.
constexpr COLORREF palette[] = {
    RGB(0x00, 0x67, 0xC0), RGB(0xF0, 0x8C, 0x2E), RGB(0x2E, 0x9E, 0x73), RGB(0xC9, 0x3B, 0x5E), RGB(0x7B, 0x61, 0xC9),
    RGB(0x35, 0xB0, 0xC9), RGB(0xDD, 0xB8, 0x2A), RGB(0x7A, 0x84, 0x90), RGB(0xA3, 0x5A, 0x2E), RGB(0x8F, 0xB5, 0x3C)};
constexpr COLORREF black = 0, white = 0xFFFFFF;

// Shapes of one colour that stand for the values of one series. They are filled together, or one by one for those who want to know which
// is which.
class Batch {
public:
    // Keeps only a reference to the surface, so the surface must outlive the batch. Nothing is
    // painted here; the ink waits for the destructor.
    Batch(Surface& surface, const Ink& ink, uint32_t series) : surface_(surface), ink_(ink), series_(series) {}
    // The gathered outlines are filled only when the batch goes out of scope, so shapes that add()
    // fills at once lie beneath them. The scope of a batch therefore decides the order of
    // painting.
    ~Batch() {
        surface_.mark({Mark::series, series_, 0});
        if (!outlines_.empty()) surface_.fill(outlines_, ink_);
    }
    // Declaring this also deletes the copy constructor and copy assignment, so no second batch can
    // fill the same outlines again on destruction.
    Batch& operator=(Batch&&) = delete;

    // A shape is put aside only if it has no ink of its own and nobody wants marks. Otherwise it
    // gets its mark and is filled during this call, so the ink behind the pointer has to live no
    // longer than the call.
    void add(Outline outline, uint32_t value, const Ink* own) {
        if (!own && !surface_.wantsMarks()) return outlines_.push_back(std::move(outline));
        surface_.mark({Mark::value, series_, value});
        surface_.fill(outline, own ? *own : ink_);
    }

private:
    Surface& surface_;
    const Ink ink_;
    const uint32_t series_;
    std::vector<Outline> outlines_;
};

// COLORREF has red in its lowest byte, then green, then blue. The weights add up to 1, so the
// result goes from 0 for black to 1 for white; pure green gives 0.587.
double brightness(COLORREF color) {
    return ((color & 0xFF) * 0.299 + (color >> 8 & 0xFF) * 0.587 + (color >> 16 & 0xFF) * 0.114) / 255;
}

// Thousands of points have only some pixels: of those in the same one the first, the least, the greatest and the last are enough.
void addToLine(std::vector<Dot>& line, size_t& column, Dot dot) {
    const size_t count = line.size();
    // The column is the index in the line of the first dot that has the current whole pixel as its
    // x. An empty line fails the first test, so its first dot starts a column.
    const bool isSame = count > column && std::floor(line[column].x) == std::floor(dot.x);
    if (!isSame) column = count;
    // The first four dots of a pixel go in as they come. From the fifth on, the line no longer
    // grows within this pixel; the four places are reused.
    if (!isSame || count - column < 4) return line.push_back(dot);
    // Only the heights are exchanged, so x keeps its order. Heights 5, 9, 2, 7 and then 1 become
    // 5, 2, 9, 1: the 7 that was last is first weighed against the extremes, then replaced.
    Dot &least = line[column + 1], &greatest = line[column + 2];
    if (least.y > greatest.y) std::swap(least.y, greatest.y);
    Dot& last = line[column + 3];
    least.y = std::min(least.y, last.y);
    greatest.y = std::max(greatest.y, last.y);
    last = dot;
}

}   // namespace

// ---- colours -----------------------------------------------------------------------------------------------------------------

COLORREF Painter::colorOf(uint32_t series, uint32_t value) const {
    // Numbers of series count from 1, and a value of 0 means the series as a whole.
    const Series& it = graph_.series[series - 1];
    // The colour of the value itself goes before everything else. Next comes the colour of the
    // series, but not for the pieces of a pie, which would all look the same; the palette is the
    // last resort.
    if (const GraphStyle* own = value ? it.styleOf(value) : nullptr; own && own->color) return *own->color;
    const uint32_t number = isPie() && value ? value : series;
    if (it.style.color && !(isPie() && value)) return *it.style.color;
    constexpr double shades[] = {1, 0.7, 0.45};   // the next ten are paler
    // Number 12 takes the second colour with a share of 0.7. After three rounds of ten the colours
    // repeat, so 31 looks like 1.
    return mixed(palette[(number - 1) % std::size(palette)], white,
                 shades[(number - 1) / std::size(palette) % std::size(shades)]);
}

Ink Painter::inkOf(uint32_t series, uint32_t value) const {
    const GraphStyle& style = graph_.series[series - 1].style;
    const GraphStyle* own = value ? graph_.series[series - 1].styleOf(value) : nullptr;
    Ink ink{colorOf(series, value)};
    // Each property falls back by itself: the value's own, then that of the series, then a
    // default. A value can thus change its pattern and keep the ground of the series. The limits
    // hold for styles from either source.
    ink.pattern = std::clamp(own && own->pattern ? *own->pattern : style.pattern.value_or(0), 0, 6);
    ink.ground = own && own->patternGround ? *own->patternGround : style.patternGround.value_or(white);
    return ink;
}

// Styles of single values are not looked at here, since one stroke has one ink. Without a line
// colour the line takes the colour of the series, and the width stays between 1 and 50 with 2 as
// the default.
LineInk Painter::lineOf(uint32_t series) const {
    const GraphStyle& style = graph_.series[series - 1].style;
    return {style.lineColor.value_or(colorOf(series)), double(std::clamp(style.lineWidth.value_or(2), 1, 50)),
            std::clamp(style.lineStyle.value_or(0), 0, 5)};
}

// ---- bars --------------------------------------------------------------------------------------------------------------------

// A box with its top and its right side, which lie towards the back.
void Painter::paintSolidBar(const Frame& frame, const Box& box, const Ink& ink) {
    // The offset of the back is added to corners of the front, so top and side share their edges
    // with it.
    const Dot back = frame.back;
    const auto moved = [&](double x, double y) { return Dot{x + back.x, y + back.y}; };
    Ink top = ink, side = ink;
    top.color = mixed(ink.color, white, 0.72);
    side.color = mixed(ink.color, black, 0.74);
    surface_.fill(
        Outline{{box.left, box.top}, moved(box.left, box.top), moved(box.right, box.top), {box.right, box.top}}, top);
    surface_.fill(
        Outline{{box.right, box.top}, moved(box.right, box.top), moved(box.right, box.bottom), {box.right, box.bottom}},
        side);
    // The front comes last and covers the seams along the edges it shares with the top and the
    // side.
    surface_.fill(box, ink);
}

void Painter::paintBars(const Frame& frame) {
    std::vector<uint32_t> shown;
    for (const uint32_t each : series_)
        if (!isLine(each)) shown.push_back(each);
    // Besides saving work, this keeps a count of 0 out of the division for the width below.
    if (shown.empty()) return;
    // Side by side, or one on the other. All measures are in slots.
    const double beside = isPiled() ? 1 : static_cast<double>(shown.size());
    // The step is the distance between the beginnings of neighbouring bars, in widths of a bar: 1
    // without overlap, 0 when they hide each other completely.
    const double overlap = std::clamp(graph_.overlap, 0, 100) / 100.0, step = 1 - overlap;
    const bool isDense = frame.slotSize() < 3 * beside;
    // A negative gap means that none was chosen. Then bars with less than 3 pixels each get no
    // gap, so that they keep what little room there is.
    const double gap = graph_.gap >= 0 ? std::min(graph_.gap, 500) / 100.0 : isDense ? 0 : isSolid() ? 0.9 : 0.6;
    constexpr double widest = 90;   // pixels
    // Bars and gap together fill one slot. Three bars without overlap and with a gap of 0.6 are
    // each 1 / 3.6, or about 0.28 of a slot wide, unless that is more than 90 pixels.
    const double width = std::min(1 / (1 + (beside - 1) * step + gap), widest / frame.slotSize());
    // What the bars leave free is halved, which centres the group in its slot even where the limit
    // in pixels made it narrower.
    const double first = (1 - width * (1 + (beside - 1) * step)) / 2;

    // Positive and negative values pile up separately from 0: 3, -2 and 4 become 0 to 3, 0 to -2
    // and 3 to 7. The whole stays 1 unless percentages are wanted.
    std::vector<double> above(categories_.size()), below(categories_.size()), whole(categories_.size(), 1);
    if (isPercent())
        for (size_t i = 0; i < categories_.size(); ++i) whole[i] = sumOf(categories_[i]) / 100;
    // When bars are piled, each call moves the pile on, so it must be called once for each value
    // and in the order of the series.
    const auto boxOf = [&](size_t place, size_t slot, double value) {
        double from = 0;
        if (isPiled()) {
            double& pile = value < 0 ? below[slot] : above[slot];
            // The whole is a hundredth of the sum, so 30 out of 120 gives 30 / 1.2 = 25 percent. A
            // sum of 0 gives bars without height and no division by zero.
            value = whole[slot] > 0 ? value / whole[slot] : 0;
            from = pile;
            pile += value;
            value = pile;
        }
        const double begin =
            static_cast<double>(slot) + first + (isPiled() ? 0 : static_cast<double>(place) * width * step);
        // Bars start at 0, which may lie outside the axis. Limiting both ends lets such a bar
        // begin at the edge of the frame.
        const auto within = [&](double it) { return std::clamp(it, frame.values.least, frame.values.greatest); };
        const Dot a = frame.at(begin, within(from)), b = frame.at(begin + width, within(value));
        Box box{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
        // Only the two edges along the categories are rounded; the end that shows the value stays
        // exact. Narrow bars are left alone, as rounding would visibly change their widths.
        if (width * frame.slotSize() >= 4) {   // sharp edges
            double &near = frame.isSideways ? box.top : box.left, &far = frame.isSideways ? box.bottom : box.right;
            near = std::round(near);
            far = std::round(far);
        }
        return box;
    };

    if (isSolid()) {   // what is farther in front comes later
        for (size_t i = 0; i < categories_.size(); ++i)
            for (size_t j = 0; j < shown.size(); ++j) {
                // Sideways, both orders are reversed, so painting goes from the bottom up. Solid
                // kinds are never piled, so the reversed order cannot disturb a pile.
                const size_t slot = frame.isSideways ? categories_.size() - 1 - i : i,
                             place = frame.isSideways ? shown.size() - 1 - j : j;
                const GraphValue* value = valueOf(shown[place], categories_[slot]);
                if (!value) continue;
                // One mark serves the top, the side and the front, because paintSolidBar sets none
                // itself.
                surface_.mark({Mark::value, shown[place], categories_[slot]});
                paintSolidBar(frame, boxOf(place, slot, value->value), inkOf(shown[place], categories_[slot]));
            }
        return;
    }
    for (size_t place = 0; place < shown.size(); ++place) {
        // The batch ends with each turn of the loop, so a series is completely painted before the
        // next one begins.
        Batch batch(surface_, inkOf(shown[place]), shown[place]);
        for (size_t slot = 0; slot < categories_.size(); ++slot) {
            const GraphValue* value = valueOf(shown[place], categories_[slot]);
            if (!value) continue;
            const bool hasOwn = graph_.series[shown[place] - 1].styleOf(categories_[slot]);
            // This ink lives only for one turn. That is enough, because the batch uses an ink of
            // this kind at once and does not keep the pointer.
            const Ink own = hasOwn ? inkOf(shown[place], categories_[slot]) : Ink{};
            batch.add(outlineOf(boxOf(place, slot, value->value)), categories_[slot], hasOwn ? &own : nullptr);
        }
    }
}

// ---- lines and symbols -------------------------------------------------------------------------------------------------------

void Painter::addSymbol(std::vector<Outline>& outlines, SymbolKind kind, Dot place, double radius) const {
    // Corners are given in units of the radius, with y growing downwards. A diamond with radius 4
    // thus reaches 5 pixels from its middle.
    const auto around = [&](std::initializer_list<Dot> corners) {
        Outline outline;
        for (const Dot& each : corners) outline.push_back({place.x + each.x * radius, place.y + each.y * radius});
        outlines.push_back(std::move(outline));
    };
    switch (kind) {
    case SymbolKind::square: return around({{-0.9, -0.9}, {0.9, -0.9}, {0.9, 0.9}, {-0.9, 0.9}});
    case SymbolKind::diamond: return around({{0, -1.25}, {1.25, 0}, {0, 1.25}, {-1.25, 0}});
    case SymbolKind::triangle: return around({{0, -1.2}, {1.15, 0.9}, {-1.15, 0.9}});
    case SymbolKind::cross:
        return around({{0, -0.4},
                       {0.7, -1.1},
                       {1.1, -0.7},
                       {0.4, 0},
                       {1.1, 0.7},
                       {0.7, 1.1},
                       {0, 0.4},
                       {-0.7, 1.1},
                       {-1.1, 0.7},
                       {-0.4, 0},
                       {-1.1, -0.7},
                       {-0.7, -1.1}});
    // Nothing is added for this kind, so a caller must not expect an outline afterwards.
    case SymbolKind::none: return;
    case SymbolKind::usual:
    case SymbolKind::circle: outlines.push_back(circle(place, radius));
    }
}

void Painter::paintSymbols(uint32_t series, std::span<const std::pair<Dot, uint32_t>> places, double radius) {
    const Series& it = graph_.series[series - 1];
    const SymbolKind usual = it.style.symbol.value_or(SymbolKind::usual);
    if (!graph_.isScatter()) {   // a ring of the ground sets them apart from their line
        std::vector<Outline> rings;
        // The rings have the symbol of the series, even where a value has its own. All of them are
        // painted before the first symbol, so no ring cuts into a neighbouring symbol.
        for (const auto& [place, value] : places) addSymbol(rings, usual, place, radius + 1.2);
        surface_.mark({Mark::series, series, 0});
        surface_.fill(rings, {graph_.ground});
    }
    // Symbols on a line take the colour of the line, which may differ from that of the series.
    Batch batch(surface_,
                {graph_.isScatter() ? colorOf(series) : lineOf(series).color, 0, white, graph_.isScatter() ? 0.85 : 1},
                series);
    for (const auto& [place, value] : places) {
        const GraphStyle* own = value ? it.styleOf(value) : nullptr;
        std::vector<Outline> outline;
        addSymbol(outline, own && own->symbol ? *own->symbol : usual, place, radius);
        const Ink ink{own && own->color ? *own->color : 0};
        // The outline is empty for a symbol of kind none, and front() would then be undefined. The
        // ink is passed on only if the value has a colour; otherwise its 0 would paint black.
        if (!outline.empty()) batch.add(std::move(outline.front()), value, own && own->color ? &ink : nullptr);
    }
}

void Painter::paintLines(const Frame& frame) {
    constexpr double room_for_symbols = 14;
    for (const uint32_t series : series_) {
        if (!isLine(series)) continue;
        std::vector<std::pair<Dot, uint32_t>> places, alone;   // a value between nulls has no line
        std::vector<Dot> line;
        size_t column = 0;
        // Closes a stretch between nulls. If it has a single dot, that is the place added last,
        // and it is remembered because a stroke needs two. Several nulls in a row find an empty
        // line and paint nothing.
        const auto end = [&] {
            if (line.size() == 1) alone.push_back(places.back());
            surface_.mark({Mark::series, series, 0});
            if (line.size() > 1) surface_.stroke(line, lineOf(series));
            line.clear();
            column = 0;
        };
        for (size_t slot = 0; slot < categories_.size(); ++slot) {
            const GraphValue* value = valueOf(series, categories_[slot]);
            if (!value) {
                end();
                continue;
            }
            // The dot sits in the middle of its slot. Values beyond the axis are held at its edge,
            // so the line goes on along the border of the frame.
            const Dot dot = frame.at(static_cast<double>(slot) + 0.5,
                                     std::clamp(value->value, frame.values.least, frame.values.greatest));
            // Every value is kept here, although addToLine may fold several into one pixel;
            // symbols and marks need each of them.
            places.emplace_back(dot, categories_[slot]);
            addToLine(line, column, dot);
        }
        end();
        // Symbols appear where slots are wide enough, where the series has one chosen, or where
        // marks are wanted. Otherwise only values without neighbours get one, as they would be
        // invisible without it.
        const bool showsAll =
            frame.slotSize() >= room_for_symbols || graph_.series[series - 1].style.symbol || surface_.wantsMarks();
        const auto& shown = showsAll ? places : alone;
        if (!shown.empty()) paintSymbols(series, shown, 3.2);
    }
}

void Painter::paintScatter(const Frame& frame) {
    constexpr size_t many = 400;
    for (const uint32_t series : series_) {
        std::vector<std::pair<Dot, uint32_t>> places;
        uint32_t number = 0;
        for (const GraphValue& value : graph_.series[series - 1].values) {
            // Counted before anything is skipped, so the number stays the position in the series,
            // from 1, which styles and marks go by.
            ++number;
            const double x = frame.across.share(value.across), y = frame.values.share(value.value);
            // Points outside the axes are left out, unlike in lines, where they are held at the
            // edge.
            if (value.isNull || x < 0 || x > 1 || y < 0 || y > 1) continue;
            places.push_back(
                {{frame.box.left + x * frame.box.width(), frame.box.bottom - y * frame.box.height()}, number});
        }
        paintSymbols(series, places, places.size() > many ? 2 : 4.5);
    }
}

// ---- areas -------------------------------------------------------------------------------------------------------------------

void Painter::paintAreas(const Frame& frame) {
    const bool isPiled = graph_.kind == GraphKind::area_stacked;
    std::vector<double> pile(categories_.size());
    std::vector<uint32_t> shown = series_;
    if (!isPiled) {   // large ones behind small ones
        const auto sum = [&](uint32_t series) {
            double all = 0;
            for (const GraphValue& value : graph_.series[series - 1].values)
                all += value.isNull ? 0 : std::abs(value.value);
            return all;
        };
        // Sorted by the sum of absolute values, greatest first, so the largest is painted first
        // and ends up behind. Equal ones keep their order. Piled areas are not sorted, since their
        // order decides what lies on what.
        std::ranges::stable_sort(shown, std::greater(), sum);
    }
    struct Edge {
        std::vector<Dot> line;
        uint32_t series;
    };
    std::vector<Edge> edges;
    for (const uint32_t series : shown) {
        std::vector<Dot> upper, lower;
        size_t upperColumn = 0, lowerColumn = 0;
        const auto end = [&] {
            if (upper.empty()) return;
            if (upper.size() == 1) {   // a value alone has some width
                // A quarter of a slot to each side, but at most 40 pixels; a single dot would have
                // no area to fill.
                const double half = std::min(frame.slotSize() / 4, 40.0);
                upper = {{upper[0].x - half, upper[0].y}, {upper[0].x + half, upper[0].y}};
                lower = {{lower[0].x - half, lower[0].y}, {lower[0].x + half, lower[0].y}};
            }
            Outline outline = upper;
            // Along the upper line from first to last, then back along the lower one, which makes
            // a closed outline that does not cross itself between the two.
            outline.insert(outline.end(), lower.rbegin(), lower.rend());
            Ink ink = inkOf(series);
            ink.share = isPiled ? 0.9 : 0.55;
            surface_.mark({Mark::series, series, 0});
            surface_.fill(outline, ink);
            // The line is moved away to be stroked later. Clearing it afterwards matters, because
            // a moved vector has no guaranteed content.
            edges.push_back({std::move(upper), series});
            upper.clear();
            lower.clear();
            upperColumn = lowerColumn = 0;
        };
        for (size_t slot = 0; slot < categories_.size(); ++slot) {
            const GraphValue* value = valueOf(series, categories_[slot]);
            // In a pile a null counts as 0 and the area runs on, so those above keep their base.
            // Otherwise it ends the area, as it does a line.
            if (!value && !isPiled) {
                end();
                continue;
            }
            // With 5 and then 3 in the same slot, the second area goes from 5 to 8. Without
            // piling, the pile stays 0 and each area stands on 0.
            const double from = pile[slot], to = from + (value ? value->value : 0),
                         place = static_cast<double>(slot) + 0.5;
            if (isPiled) pile[slot] = to;
            addToLine(upper, upperColumn, frame.at(place, std::clamp(to, frame.values.least, frame.values.greatest)));
            addToLine(lower, lowerColumn, frame.at(place, std::clamp(from, frame.values.least, frame.values.greatest)));
        }
        end();
    }
    // The lines wait until all areas are filled, or a later area would cover the edge of an
    // earlier one.
    for (const Edge& edge : edges) {
        surface_.mark({Mark::series, edge.series, 0});
        surface_.stroke(edge.line, lineOf(edge.series));
    }
}

// ---- pies --------------------------------------------------------------------------------------------------------------------

// Each series has a pie of its own, with its name below when there are several.
void Painter::paintPies() {
    const size_t count = series_.size();
    const double shape = rest_.width() / std::max(rest_.height(), 1.0);
    // Aims at places that are about square: three pies in 600 by 200 give the root of 9, hence
    // three columns. Taking off 0.2 avoids another column for a slight excess: a root of 2.1 still
    // gives two.
    const size_t columns = std::clamp<size_t>(
                     static_cast<size_t>(std::ceil(std::sqrt(static_cast<double>(count) * shape) - 0.2)), 1, count),
                 rows = (count + columns - 1) / columns;
    const double width = rest_.width() / static_cast<double>(columns),
                 height = rest_.height() / static_cast<double>(rows);
    Writing own = writing(graph_.legendLook);
    own.across = Across::middle;
    own.down = Down::bottom;
    const double line = surface_.measure("0", own.font).cy;
    for (size_t i = 0; i < count; ++i) {
        Box box{rest_.left + width * static_cast<double>(i % columns),
                rest_.top + height * static_cast<double>(i / columns), 0, 0};
        box.right = box.left + width;
        box.bottom = box.top + height;
        if (count > 1) {
            surface_.mark({Mark::series, series_[i], 0});
            surface_.write(fitted(graph_.series[series_[i] - 1].name, own.font, width - 8),
                           {(box.left + box.right) / 2, box.bottom}, own);
            // The name keeps its line at the bottom, and the pie gets only what is above it.
            box.bottom -= line + 4;
        }
        paintPie(series_[i], {box.left + 4, box.top + 2, box.right - 4, box.bottom - 2});
    }
}

void Painter::paintPie(uint32_t series, const Box& box) {
    const bool isSolid = graph_.kind == GraphKind::solid_pie, isRing = graph_.kind == GraphKind::ring;
    double sum = 0;
    int32_t farthest = 0;
    // Only values above 0 count; null, zero and negative ones have no piece, so they must not
    // influence the distance either.
    for (const uint32_t each : categories_)
        if (const GraphValue* value = valueOf(series, each); value && value->value > 0) {
            sum += value->value;
            if (const GraphStyle* own = graph_.series[series - 1].styleOf(each))
                farthest = std::max(farthest, std::clamp(own->explode, 0, 100));
        }
    // A solid one is seen from the front, so it is flatter and has an edge.
    const double tilt =
        isSolid ? std::sin(std::clamp(graph_.elevation ? graph_.elevation : 35, 10, 90) * M_PI / 180) : 1;
    // The edge as a share of the radius. The steeper the view, the thinner it is: at 30 degrees
    // and usual depth 0.28 * 0.87 = 0.24, at 90 degrees nothing. An elevation or depth of 0 stands
    // for the default.
    const double thickness =
        isSolid ? 0.28 * std::cos(std::asin(tilt)) * std::clamp(graph_.depth ? graph_.depth : 100, 10, 300) / 100 : 0;
    // Leaves room for the edge and for pieces drawn out. In a flat box of 200 by 100 the radius
    // would be 50; with a piece drawn out by 25 percent it is 40, and 40 + 10 fits again.
    const double radius = std::min(box.width() / 2, box.height() / (2 * tilt + thickness)) / (1 + farthest / 100.0);
    if (radius < 4) return;
    const double edge = thickness * radius;
    // Raised by half the edge, so that the upper side and the edge together are centred.
    const Dot middle{(box.left + box.right) / 2, (box.top + box.bottom - edge) / 2};
    if (sum <= 0) {   // nothing to divide: an empty place
        Outline outline = circle(middle, radius);
        for (Dot& dot : outline) dot.y = middle.y + (dot.y - middle.y) * tilt;
        return surface_.fill(outline, {graph_.shade});
    }

    struct Piece {
        uint32_t category;
        double begin, end, value;
        Dot middle;
        Outline outline;
    };
    std::vector<Piece> pieces;
    // Without rotation the first piece begins at the top. As y grows downwards, growing angles go
    // clockwise.
    const double inner = isRing ? 0.58 : 0, start = (graph_.rotation - 90) * M_PI / 180;
    double angle = start, part = 0;
    // The tilt shortens only the vertical part, which turns circles into ellipses. Pieces, cuts
    // and texts must all go through this to stay aligned.
    const auto at = [&](Dot from, double direction, double away) {
        return Dot{from.x + std::cos(direction) * away, from.y + std::sin(direction) * away * tilt};
    };
    for (size_t i = 0; i < categories_.size(); ++i) {
        const GraphValue* value = valueOf(series, categories_[i]);
        if (value && value->value > 0) part += value->value;
        const double size = part / sum * 2 * M_PI;
        constexpr double smallest = 2;   // pixels: what is smaller goes with its neighbour
        // The part is carried on when its arc is too short. With radius 50 and a sum of 1000, a 3
        // makes 0.9 pixels and waits; a 10 after it makes a piece for 13, under the category of
        // the 10. The last category takes any remainder, so the circle closes.
        if (size * radius < (i + 1 == categories_.size() ? 1e-9 : smallest)) continue;
        const GraphStyle* own = graph_.series[series - 1].styleOf(categories_[i]);
        Piece piece{categories_[i],
                    angle,
                    angle + size,
                    part,
                    at(middle, angle + size / 2, own ? std::clamp(own->explode, 0, 100) / 100.0 * radius : 0),
                    {}};
        // About one corner for every 2 pixels of the arc, and at least two segments.
        const int32_t corners = std::max(static_cast<int32_t>(size * radius / 2), 2);
        for (int32_t j = 0; j <= corners; ++j)
            piece.outline.push_back(at(piece.middle, angle + size * j / corners, radius));
        // A ring goes back along its inner arc. Otherwise the loop runs once and adds the middle
        // of the piece, since the inner radius is 0.
        for (int32_t j = isRing ? corners : 0; j >= 0; --j)
            piece.outline.push_back(at(piece.middle, angle + size * j / corners, radius * inner));
        pieces.push_back(std::move(piece));
        angle += size;
        part = 0;
    }
    if (isSolid) {   // the edges first, those at the back before others; the upper sides lie in one plane and cover them
        std::vector<const Piece*> order;
        for (const Piece& piece : pieces) order.push_back(&piece);
        // The sine is least at the top, which is the back, and greatest at the bottom, so walls in
        // front cover those behind.
        std::ranges::stable_sort(order, {},
                                 [](const Piece* piece) { return std::sin((piece->begin + piece->end) / 2); });
        for (const Piece* piece : order) {
            std::vector<Outline> walls;
            // One wall for each part of the outline that goes to the same side.
            const std::vector<Dot>& outline = piece->outline;
            // The last two sides of the outline are the straight cuts to the middle and back.
            // Without them only the arc gets walls.
            const size_t count = outline.size() - (farthest ? 0 : 2);   // cuts are seen only when one is drawn out
            for (size_t i = 0; i < count;) {
                Outline wall{outline[i]};
                const auto next = [&] { return outline[(i + 1) % outline.size()]; };
                const bool isToRight = next().x > wall[0].x;
                // The first step always fits the direction just found, so the index moves on each
                // time and the outer loop ends.
                for (; i < count && (next().x > wall.back().x) == isToRight; ++i) wall.push_back(next());
                // All upper edges now run from left to right, so the walls, which are filled
                // together, go round the same way.
                if (!isToRight) std::ranges::reverse(wall);
                // Adds the same dots in reverse, lowered by the edge, to close the wall. The start
                // index is taken once, so dots added here are not visited.
                for (size_t j = wall.size(); j-- > 0;) wall.push_back({wall[j].x, wall[j].y + edge});
                walls.push_back(std::move(wall));
            }
            Ink ink = inkOf(series, piece->category);
            ink.color = mixed(ink.color, black, 0.72);
            surface_.mark({Mark::value, series, piece->category});
            surface_.fill(walls, ink);
        }
    }
    if (isSolid) {   // no edge is seen between two pieces
        std::vector<Outline> all;
        for (const Piece& piece : pieces) all.push_back(piece.outline);
        surface_.fill(all, {graph_.ground});
    }
    for (const Piece& piece : pieces) {
        surface_.mark({Mark::value, series, piece.category});
        surface_.fill(piece.outline, inkOf(series, piece.category));
    }
    constexpr double room_for_line = 5;
    // An empty mark, so that the dividing lines belong to no value.
    surface_.mark({});
    // A single piece would only get a needless cut, and very narrow ones would vanish under their
    // own lines.
    for (const Piece& piece : pieces)
        if (pieces.size() > 1 && (piece.end - piece.begin) * radius >= room_for_line)
            for (const double direction : {piece.begin, piece.end})
                surface_.stroke(
                    std::vector<Dot>{at(piece.middle, direction, radius * inner), at(piece.middle, direction, radius)},
                    {graph_.ground, 1.5, 0});

    // How large each one is, where there is room.
    Writing own = writing(graph_.valueLook);
    own.across = Across::middle;
    own.down = Down::middle;
    for (const Piece& piece : pieces) {
        const std::string& format = graph_.valueLook.format;
        const double share = piece.value / sum * 100;
        // Without a format the text is the share in percent, in finer steps below 1. With one it
        // is the value itself, including small neighbours that were joined to it.
        const std::string text =
            format.empty() ? textOf(share, {0, 100, share < 1 ? 0.1 : 1}, "") + "%" : textOf(piece.value, {}, format);
        const SIZE size = surface_.measure(text, own.font);
        // The text sits halfway across a ring, or at 0.68 of the radius of a pie. The room is the
        // length of the arc there: a quarter of a flat pie with radius 100 has about 107 pixels.
        const double away = radius * (isRing ? (1 + inner) / 2 : 0.68), room = (piece.end - piece.begin) * away * tilt;
        // A text that does not fit is left out entirely, not shortened. In a ring it must also fit
        // between the inner and the outer arc.
        if (room < std::max(size.cx, size.cy) + 4 || (isRing && radius * (1 - inner) < size.cx)) continue;
        const COLORREF color = colorOf(series, piece.category);
        // A chosen colour is kept. Otherwise the text contrasts with its piece: the first colour
        // of the palette has a brightness of about 0.32 and gets white, the second about 0.624 and
        // just gets black.
        if (!graph_.valueLook.color) own.color = brightness(color) > 0.62 ? black : white;
        surface_.mark({Mark::value, series, piece.category});
        surface_.write(text, at(piece.middle, (piece.begin + piece.end) / 2, away), own);
    }
}

}   // namespace presentation::graphs
