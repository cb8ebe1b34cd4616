/*
 * Lays out a graph in a box and draws it on a Surface: ground, title, legend, labels and texts of
 * the axes, grid, and at last the shapes, which other methods of Painter draw. The free rectangle
 * rest_ ties the steps together: each one takes its room from it, so their order decides where
 * everything stands. Series and categories are walked through series_ and categories_, lists of
 * numbers from 1 in the chosen order, while the graph itself stays as it is. Before a piece is
 * drawn, mark tells the surface what it belongs to. So the same run also answers what is at a
 * point, when it gets a Finder as its surface.
 */
#include "graph/painting.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>

#include "conversion.h"
#include "view/painting.h"

namespace presentation::graphs {

namespace {

constexpr double margin = 12, gap = 8, sample_size = 10;
constexpr COLORREF grid_color = RGB(0xE2, 0xE4, 0xE8), axis_color = RGB(0x8A, 0x8A, 0x8A);

// Downwards swaps the two sides of the comparison instead of turning the result round, so equal
// ones keep their first order both ways. Each direction other than 0 and 1 counts as downwards.
template <class Before>
void sort(std::vector<uint32_t>& numbers, int32_t direction, Before before) {
    if (direction == 0) return;
    std::ranges::stable_sort(numbers,
                             [&](uint32_t a, uint32_t b) { return direction == 1 ? before(a, b) : before(b, a); });
}

// A category without a value is a text, so its name takes part in the comparison instead.
Value shownValue(const Category& category) {
    return category.value.isNull ? Value::of(category.name) : category.value;
}

}   // namespace

// ---- scales ------------------------------------------------------------------------------------------------------------------

Scale roundScale(double least, double greatest, const GraphAxis& axis, int32_t steps) {
    // Limits count only when the minimum is below the maximum. Equal or reversed ones leave the
    // scale to the values.
    const bool isGiven = axis.minimum < axis.maximum;
    if (isGiven) least = axis.minimum, greatest = axis.maximum;
    constexpr double smallest = 1e-280;   // no steps can be told from each other
    // Written as a negation, so that NaN ends up here too. A flat range is stretched to zero: only
    // values of 5 give 0 to 5, only zeros give 0 to 1. Without this the logarithm below would get
    // a zero.
    if (!(greatest - least > smallest)) {
        greatest = std::max(least, 0.0);
        least = std::min(least, 0.0);
        if (!(greatest - least > smallest)) greatest = 1;
    }
    // The step becomes the next 1, 2, 5 or 10 times a power of ten. From 3 to 47 in 10 steps, 4.4
    // is wanted: the power is 1, the factor 4.4, the step 5, and the scale runs from 0 to 50.
    const double wanted = (greatest - least) / std::max(steps, 1);
    const double power = std::pow(10, std::floor(std::log10(wanted)));
    const double factor = wanted / power;
    Scale scale{least, greatest, power * (factor <= 1 ? 1 : factor <= 2 ? 2 : factor <= 5 ? 5 : 10)};
    // A chosen step that would cut the range into more than 100 pieces is passed over for the
    // computed one. This also bounds the loops that make a text and a line for each step.
    constexpr double most_steps = 100;
    if (axis.step > 0 && (greatest - least) / axis.step <= most_steps) scale.step = axis.step;
    // Given limits stay exact, so steps count from the minimum: 3, 8, 13 for a minimum of 3 and a
    // step of 5. Others move outwards to multiples of the step. The 1e-9 keeps a limit that
    // already is one: 0.3 / 0.1 comes out just below 3, and floor alone would make it 2.
    if (!isGiven) {
        scale.least = std::floor(least / scale.step + 1e-9) * scale.step;
        scale.greatest = std::ceil(greatest / scale.step - 1e-9) * scale.step;
    }
    return scale;
}

std::string textOf(double value, const Scale& scale, const std::string& format) {
    // Steps are computed as least + step * i, which may miss zero by a hair: -0.3 + 0.1 * 3 gives
    // about 5.6e-17. It is to read as 0.
    if (std::abs(value) < scale.step * 1e-6) value = 0;
    if (!format.empty()) return Format(format, Type::real).shown(Value::of(value));
    const double largest = std::max(std::abs(scale.least), std::abs(scale.greatest));
    if (largest >= 1e12 || scale.step < 1e-6) {
        char text[32];
        std::snprintf(text, sizeof text, "%.4g", value);
        return text;
    }
    std::string mask = "#,##0";
    // One decimal for each power of ten that the step is below 1. A step of 0.05 grows to 0.5 and
    // then to 5, which makes two decimals, "#,##0.00". The bound just under 1 stops a product such
    // as 0.99999999999 from adding one more.
    for (double step = scale.step; step < 0.9999999 && mask.size() < 14; step *= 10)
        mask += mask.size() == 5 ? ".0" : "0";
    return Format(mask, Type::real).shown(Value::of(value));
}

// ---- texts -------------------------------------------------------------------------------------------------------------------

Painter::Painter(const Graph& graph, Surface& surface, Box box)
    : graph_(graph),
      surface_(surface),
      whole_(box),
      rest_(box),
      series_(graph.series.size()),
      categories_(graph.categories.size()) {
    // The lists hold numbers, not places, so each access to the graph's vectors takes 1 off. Only
    // these lists are sorted; marks therefore still carry the numbers that scripts use.
    std::iota(series_.begin(), series_.end(), 1);
    std::iota(categories_.begin(), categories_.end(), 1);
    sort(series_, graph.seriesOrder, [&](uint32_t a, uint32_t b) {
        return order(Value::of(graph.series[a - 1].name), Value::of(graph.series[b - 1].name)) < 0;
    });
    sort(categories_, graph.categoryOrder, [&](uint32_t a, uint32_t b) {
        return order(shownValue(graph.categories[a - 1]), shownValue(graph.categories[b - 1])) < 0;
    });
    hasChosenLine_ = std::ranges::any_of(graph.series, &Series::isLine);
    GetObjectA(platform::messageFont(), sizeof usualFont_, &usualFont_);
    // Heights below zero are those of the characters. The sign matters, since writing makes a font
    // larger by subtracting: -12 less 4 gives -16.
    if (usualFont_.height >= 0) usualFont_.height = -12;
}

// A font with a height of its own is taken as it is, neither enlarged nor made bold. With a height
// of 0 the usual font steps in, and of the look's font only the turning is kept.
Writing Painter::writing(const TextLook& look, int32_t larger, bool isBold) const {
    Writing result{look.font, look.color.value_or(graph_.color)};
    if (result.font.height == 0) {
        result.font = usualFont_;
        result.font.height -= larger;
        if (isBold) result.font.weight = FW_BOLD;
        result.font.escapement = look.font.escapement;
    }
    return result;
}

// Halves the range of lengths in bytes until the longest beginning is found that fits together
// with its dots. The result is empty when there is no room even for that.
std::string Painter::fitted(std::string text, const LOGFONTA& font, double width) {
    if (surface_.measure(text, font).cx <= width) return text;
    size_t least = 0, most = text.size();   // as much as has room with the dots
    // A cut inside a UTF-8 character moves back to its first byte, as bytes of the form 10xxxxxx
    // only continue one.
    const auto cut = [&](size_t length) {
        while (length > 0 && (static_cast<uint8_t>(text[length]) & 0xC0) == 0x80) --length;
        return text.substr(0, length) + "…";
    };
    // Throughout, least is 0 or a length that fits, and most is one taken as too long. They end up
    // next to each other, so least is the answer.
    while (least + 1 < most) {
        const size_t middle = (least + most) / 2;
        (surface_.measure(cut(middle), font).cx <= width ? least : most) = middle;
    }
    return least ? cut(least) : "";
}

// Of thousands only the longest are measured.
SIZE Painter::widest(std::span<const std::string> texts, const LOGFONTA& font) {
    // The eight texts with the most bytes stand for all, which makes the width an estimate: a
    // shorter text of wide letters may be wider. Callers cut texts or leave gaps, so they can live
    // with that.
    constexpr size_t most = 8;
    std::vector<const std::string*> longest;
    for (const std::string& text : texts) longest.push_back(&text);
    const size_t count = std::min(most, longest.size());
    std::ranges::partial_sort(longest, longest.begin() + static_cast<ptrdiff_t>(count), std::greater(),
                              [](const std::string* text) { return text->size(); });
    // The height comes from a digit, so it is there without any texts as well; the width is 0
    // then.
    SIZE size{0, surface_.measure("0", font).cy};
    for (size_t i = 0; i < count; ++i) size.cx = std::max(size.cx, surface_.measure(*longest[i], font).cx);
    return size;
}

// ---- around the shapes -------------------------------------------------------------------------------------------------------

void Painter::paint() {
    // An empty mark, so that the ground belongs to no piece of the graph.
    surface_.mark({});
    surface_.fill(whole_, {graph_.ground});
    rest_ = {whole_.left + margin, whole_.top + margin, whole_.right - margin, whole_.bottom - margin};
    paintTitle();
    paintLegend();
    // Title and legend are drawn by now. What is left may be too small for shapes, or even
    // negative in size, and the methods below divide by lengths taken from it.
    if (rest_.width() < 20 || rest_.height() < 20 || graph_.series.empty()) return;
    isPie() ? paintPies() : paintAxes();
    surface_.mark({});
}

void Painter::paintTitle() {
    if (graph_.title.empty()) return;
    Writing own = writing(graph_.titleLook, 4, true);
    const std::string text = fitted(graph_.title, own.font, rest_.width());
    surface_.mark({Mark::title});
    const double x[] = {rest_.left, (rest_.left + rest_.right) / 2, rest_.right};
    // The alignment picks the place from x and the side from Across alike, so Across has to list
    // left, middle and right in that order. The clamp keeps other numbers from reaching beyond x.
    const int32_t alignment = std::clamp(graph_.titleLook.alignment, 0, 2);
    own.across = static_cast<Across>(alignment);
    surface_.write(text, {x[alignment], rest_.top}, own);
    rest_.top += surface_.measure(text, own.font).cy + gap;
}

// Pies get an entry for each category, with a series of 0; all other kinds get one for each
// series, with a value of 0. paintSample tells the two apart by that 0.
std::vector<Painter::LegendEntry> Painter::legendEntries() const {
    std::vector<LegendEntry> entries;
    if (!isPie()) {
        if (series_.size() > 1)   // one needs no legend
            for (const uint32_t each : series_) entries.push_back({graph_.series[each - 1].name, each, 0});
        return entries;
    }
    for (const uint32_t each : categories_) {
        // What is below zero has no piece, so it is told here.
        std::string below;
        for (const uint32_t series : series_)
            if (const GraphValue* value = valueOf(series, each); value && value->value < 0)
                below += (below.empty() ? ": " : ", ") + typedText(Value::of(value->value));
        entries.push_back({categoryText(each) + below, 0, each});
    }
    return entries;
}

// Draws the little picture in front of an entry, under the same mark as the shapes it stands for.
// Scatter graphs show a symbol without a line, since their points aren't joined in the sample.
void Painter::paintSample(const LegendEntry& entry, Dot place) {
    const bool showsLine = entry.series && (isLine(entry.series) || graph_.isScatter());
    surface_.mark(entry.series ? Mark{Mark::series, entry.series, 0} : Mark{Mark::category, 0, entry.value});
    if (showsLine) {
        if (!graph_.isScatter())
            surface_.stroke(std::vector<Dot>{{place.x - 3, place.y}, {place.x + sample_size + 3, place.y}},
                            lineOf(entry.series));
        const std::pair<Dot, uint32_t> symbol{{place.x + sample_size / 2, place.y}, 0};
        paintSymbols(entry.series, {&symbol, 1}, graph_.isScatter() ? 4 : 3);
        return;
    }
    // An entry of a pie has no series, so its color is asked from the first one shown, for the
    // number of the category. paintLegend has made sure that there is one.
    Ink ink = inkOf(entry.series ? entry.series : series_.front(), entry.value);
    ink.share = 1;
    surface_.fill(Box{place.x, place.y - sample_size / 2, place.x + sample_size, place.y + sample_size / 2}, ink);
}

// Places the entries in rows first, then takes the room from rest_, then draws. The size of the
// legend is known only after the first pass, and a legend on the right or at the bottom needs it
// to find its corner.
void Painter::paintLegend() {
    if (graph_.legend == LegendPlace::none || series_.empty()) return;
    std::vector<LegendEntry> entries = legendEntries();
    if (entries.empty()) return;
    Writing own = writing(graph_.legendLook);
    own.down = Down::middle;
    const double line = surface_.measure("0", own.font).cy + 5, before = sample_size + 6;
    const bool isBeside = graph_.legend == LegendPlace::left || graph_.legend == LegendPlace::right;
    constexpr double for_dots = 14;
    // Beside the shapes the legend gets at most 35 percent of the width, above or below them 35
    // percent of the height. There, 14 stay free at the end of a row for the dots of a legend that
    // is cut.
    const double room = isBeside ? rest_.width() * 0.35 : rest_.width() - for_dots;

    // Each entry stands somewhere in the legend's own box, of which only so many lines are shown.
    const auto lines = static_cast<size_t>(std::max(rest_.height() * (isBeside ? 1 : 0.35) / line, 1.0));
    // Every entry has to be measured, so their number is limited. The full one stays in count,
    // which still tells that some are left out.
    constexpr size_t most_entries = 200;
    const size_t count = entries.size();
    if (count > most_entries) entries.resize(most_entries);
    std::vector<std::vector<std::pair<size_t, double>>> rows;   // entries with their places
    std::vector<double> widths;
    double next = 0;
    size_t shown = 0;
    // shown rises only after an entry has found its place, so the break leaves it at the number of
    // placed ones. With 30 entries and 12 lines beside the shapes it stops at 12, and the entry at
    // index 11 gets the dots.
    for (size_t i = 0; i < entries.size(); shown = ++i) {
        entries[i].text = fitted(std::move(entries[i].text), own.font, room - before);
        const double width = before + surface_.measure(entries[i].text, own.font).cx;
        // Beside the shapes each entry begins a row. Otherwise entries go on in the row until the
        // next one would pass the room; 18 separate them.
        if (rows.empty() || isBeside || next + width > room) {
            if (rows.size() == lines) break;
            rows.emplace_back();
            widths.push_back(0);
            next = 0;
        }
        rows.back().emplace_back(i, next);
        widths.back() = next + width;
        next += width + 18;
    }
    // There is at least one row here, as entries isn't empty and lines is at least 1; the maximum
    // of no widths would be undefined.
    const double width = std::ranges::max(widths), height = line * static_cast<double>(rows.size());
    Dot corner{rest_.left, rest_.top};
    switch (graph_.legend) {
    case LegendPlace::left: rest_.left += width + 2 * gap; break;
    case LegendPlace::right:
        corner.x = rest_.right - width;
        rest_.right -= width + 2 * gap;
        break;
    case LegendPlace::top: rest_.top += height + gap; break;
    case LegendPlace::bottom:
        corner.y = rest_.bottom - height;
        rest_.bottom -= height + gap;
        break;
    case LegendPlace::none: break;
    }
    // Left and right legends leave the height of rest_ alone, so it still serves to center them.
    if (isBeside) corner.y += std::max((rest_.height() - height) / 2, 0.0);
    for (size_t row = 0; row < rows.size(); ++row)
        for (const auto& [entry, x] : rows[row]) {
            const double middle = isBeside ? 0 : std::floor((room - widths[row]) / 2);
            const Dot place{corner.x + middle + x, corner.y + line * (static_cast<double>(row) + 0.5)};
            paintSample(entries[entry], place);
            const bool isCut = entry + 1 == shown && shown < count;   // there are more
            surface_.write(entries[entry].text + (isCut ? " …" : ""), {place.x + before, place.y}, own);
        }
}

// ---- axes --------------------------------------------------------------------------------------------------------------------

std::string Painter::categoryText(uint32_t category) const {
    const Category& it = graph_.categories[category - 1];
    const std::string& format = graph_.axes[0].textLook.format;
    // A format needs a value to work on, so a category that is only a text shows its name.
    return format.empty() || it.value.isNull ? it.name : Format(format, it.value.type).shown(it.value);
}

// Adds up sizes without their signs, so that percentages stay between -100 and 100: 30 and -10
// make 40, and come out as 75 and -25.
double Painter::sumOf(uint32_t category) const {
    double sum = 0;
    for (const uint32_t each : series_)
        if (const GraphValue* value = valueOf(each, category)) sum += std::abs(value->value);
    return sum;
}

std::pair<double, double> Painter::range() const {
    const bool beginsAnywhere = graph_.kind == GraphKind::lines || graph_.isScatter();
    double least = INFINITY, greatest = -INFINITY;
    const auto add = [&](double value) {
        least = std::min(least, value);
        greatest = std::max(greatest, value);
    };
    // Stacked bars have two piles, one up and one down from zero. Stacked areas have a single one,
    // in which a negative value lowers the height. So above is looked at after each value: 5 and
    // then -3 reach 5 before they end at 2. The pile below only grows, and its end is enough.
    if (isPiled()) {
        const bool isArea = graph_.kind == GraphKind::area_stacked;
        for (const uint32_t category : categories_) {
            double above = 0, below = 0;
            const double whole = isPercent() ? sumOf(category) / 100 : 1;
            for (const uint32_t series : series_) {
                const GraphValue* value = valueOf(series, category);
                if (!value || whole == 0) continue;
                (value->value < 0 && !isArea ? below : above) += value->value / whole;
                add(above);
            }
            add(below);
        }
    } else {
        for (const Series& series : graph_.series)
            for (const GraphValue& value : series.values)
                if (!value.isNull) add(value.value);
    }
    // Nothing was added, as all values are null or there are none.
    if (least > greatest) return {0, 1};
    // Shapes begin at zero. Lines may leave it out when they would be flat.
    if (!beginsAnywhere || (least > 0 && least < (greatest - least) * 2)) least = std::min(least, 0.0);
    // The mirror of the line before, for values below zero. Lines from -20 to -10 are extended to
    // zero, since 10 is less than twice their span; from -110 to -100 they keep their own range.
    if (!beginsAnywhere || (greatest < 0 && -greatest < (greatest - least) * 2)) greatest = std::max(greatest, 0.0);
    return {least, greatest};
}

// From the front to the back, as it is seen from above and from the left.
Dot Painter::depth() const {
    // Flat kinds get no offset, so callers can add the result without asking for the kind.
    if (!isSolid()) return {};
    const double across = std::clamp(graph_.rotation ? graph_.rotation : 35, -80, 80) * M_PI / 180,
                 up = std::clamp(graph_.elevation ? graph_.elevation : 25, 0, 80) * M_PI / 180;
    // About as deep as a bar is wide.
    const double length = graph_.kind == GraphKind::solid_bars ? rest_.height() : rest_.width(),
                 bar = length / static_cast<double>(std::max<size_t>(categories_.size() * (series_.size() + 1), 1));
    // With 4 categories of 3 series on a width of 400, a bar has 400 / 16 = 25. A height of 300
    // would allow 45, so 25 is taken. At the usual angles this moves the back about 14 to the
    // right and 11 up, which is negative, as y grows downwards.
    const double size = std::min(std::min(rest_.width(), rest_.height()) * 0.15, bar) *
                        std::clamp(graph_.depth ? graph_.depth : 100, 10, 400) / 100;
    return {size * std::sin(std::abs(across)), -size * std::sin(up)};
}

void Painter::paintGrid(const Frame& frame) {
    const Box& box = frame.box;
    const Dot back = frame.back;
    surface_.mark({});
    if (isSolid()) {   // walls and a floor
        surface_.fill(Box{box.left + back.x, box.top + back.y, box.right + back.x, box.bottom + back.y},
                      {mixed(graph_.shade, 0xFFFFFF, 0.6)});
        surface_.fill(Outline{{box.left, box.top},
                              {box.left + back.x, box.top + back.y},
                              {box.left + back.x, box.bottom + back.y},
                              {box.left, box.bottom}},
                      {graph_.shade});
        surface_.fill(Outline{{box.left, box.bottom},
                              {box.left + back.x, box.bottom + back.y},
                              {box.right + back.x, box.bottom + back.y},
                              {box.right, box.bottom}},
                      {mixed(graph_.shade, 0, 0.94)});
    }
    // The middle of a pixel: a line of width 1 then fills one row instead of half of two.
    const auto straight = [](double place) { return std::floor(place) + 0.5; };
    const COLORREF soft = isSolid() ? RGB(0xD0, 0xD0, 0xD0) : grid_color;
    // The small addition saves the last line, when a quotient such as 0.3 / 0.1 falls just short
    // of 3 and would be cut to 2.
    const int32_t steps = static_cast<int32_t>((frame.values.greatest - frame.values.least) / frame.values.step + 1e-6);
    for (int32_t i = 0; i <= steps; ++i) {
        const double value = frame.values.least + frame.values.step * i;
        const bool isZero = std::abs(value) < frame.values.step * 1e-6;
        const LineInk ink{isZero && !isSolid() ? axis_color : soft, 1, 0};
        const Dot begin = frame.at(0, value), end = frame.at(frame.slots, value);
        const Dot from{frame.isSideways ? straight(begin.x) : begin.x, frame.isSideways ? begin.y : straight(begin.y)},
            to{frame.isSideways ? straight(end.x) : end.x, frame.isSideways ? end.y : straight(end.y)};
        // In solid graphs the lines lie on the back wall. The short stroke before joins each to
        // the front edge, over the left wall, or over the floor when bars lie sideways.
        const Dot moved[] = {{from.x + back.x, from.y + back.y}, {to.x + back.x, to.y + back.y}};
        if (isSolid())
            surface_.stroke(std::vector<Dot>{frame.isSideways ? to : from, frame.isSideways ? moved[1] : moved[0]},
                            ink);
        surface_.stroke(moved, ink);
    }
}

void Painter::paintCategories(const Frame& frame, std::span<const std::string> texts, const Writing& own,
                              bool isSlanted) {
    const SIZE size = widest(texts, own.font);
    // Texts below each other, or turned, need their height; those side by side need their width.
    // With 46 needed and 20 for a slot, every third one is shown.
    const double slot = frame.slotSize(), needed = frame.isSideways || isSlanted ? size.cy * 1.1 : size.cx + 6.0;
    auto every = static_cast<size_t>(std::max(std::ceil(needed / slot), 1.0));
    // Numbers that go on by one are shown in round steps.
    size_t first = 0;
    const auto number = [&](size_t place) {
        const Value& value = graph_.categories[categories_[place] - 1].value;
        return value.type == Type::whole && !value.isNull ? value.whole : -1;
    };
    // Only the first two numbers are looked at. An every of 3 is rounded to 5, and for years from
    // 2003 first becomes (5 - 3) % 5 = 2, so 2005 is the first one shown. Negative numbers stay
    // out, as the remainder is taken without a sign.
    if (every > 1 && texts.size() > 1 && number(0) >= 0 && number(1) == number(0) + 1) {
        every = static_cast<size_t>(roundScale(0, static_cast<double>(every), {}, 1).step);
        first = (every - static_cast<size_t>(number(0)) % every) % every;
    }
    // The limits 110 and 0.3 return in paintAxes, which reserves the room for turned texts. Change
    // them together, or the texts run out of their place.
    const double room = std::min(110.0, whole_.height() * 0.3);
    Writing writing = own;
    for (size_t i = first; i < texts.size(); i += every) {
        surface_.mark({Mark::category, 0, categories_[i]});
        const Dot place = frame.at(static_cast<double>(i) + 0.5, frame.values.least);
        if (frame.isSideways) {
            writing.across = Across::right;
            writing.down = Down::middle;
            surface_.write(fitted(texts[i], own.font, whole_.width() * 0.3), {frame.box.left - 6, place.y}, writing);
        } else {
            writing.across = isSlanted ? Across::right : Across::middle;
            writing.down = Down::top;
            // In tenths of a degree, so 45 degrees upwards. Aligned to the right, the text ends
            // below its slot.
            if (isSlanted) writing.font.escapement = 450;
            const std::string text = fitted(texts[i], own.font, isSlanted ? room : slot * static_cast<double>(every));
            // Keeps the end of a centered text inside the graph; the last category would otherwise
            // pass the right edge.
            const double farthest = whole_.right - 2 - surface_.measure(text, own.font).cx / 2.0;
            surface_.write(text,
                           isSlanted ? Dot{place.x + 4, frame.box.bottom + 2}
                                     : Dot{std::min(place.x, farthest), frame.box.bottom + 5},
                           writing);
        }
    }
}

// It stands outside the texts of its axis.
void Painter::paintAxisLabel(const GraphAxis& axis, bool isBelow) {
    // The label takes its strip from rest_, so this has to run before paintAxes makes the frame's
    // box from it.
    if (axis.label.empty()) return;
    Writing own = writing(axis.labelLook);
    surface_.mark({Mark::axis});
    own.across = Across::middle;
    const double height = surface_.measure(axis.label, own.font).cy;
    if (isBelow) {
        own.down = Down::bottom;
        surface_.write(fitted(axis.label, own.font, rest_.width()), {(rest_.left + rest_.right) / 2, rest_.bottom},
                       own);
        rest_.bottom -= height + 4;
    } else {
        // A quarter turn, reading upwards. The height measured before is what the text now takes
        // in width.
        own.font.escapement = 900;
        surface_.write(fitted(axis.label, own.font, rest_.height()), {rest_.left, (rest_.top + rest_.bottom) / 2}, own);
        rest_.left += height + 6;
    }
}

// Where a script has chosen many steps, only some have a text.
void Painter::paintValues(const Frame& frame, std::span<const std::string> texts, Writing own) {
    const SIZE size = widest(texts, own.font);
    // The distance between two neighboring steps. A single text would make this a division by
    // zero, hence the 1.
    const double length = (frame.isSideways ? frame.box.width() : frame.box.height()) /
                          static_cast<double>(std::max<size_t>(texts.size() - 1, 1));
    const auto every =
        static_cast<size_t>(std::max(std::ceil((frame.isSideways ? size.cx + 6 : size.cy) / length), 1.0));
    own.across = frame.isSideways ? Across::middle : Across::right;
    own.down = frame.isSideways ? Down::top : Down::middle;
    surface_.mark({Mark::axis});
    for (size_t i = 0; i < texts.size(); i += every) {
        const Dot place = frame.at(frame.isSideways ? frame.slots : 0,
                                   frame.values.least + frame.values.step * static_cast<double>(i));
        surface_.write(texts[i], frame.isSideways ? Dot{place.x, place.y + 5} : Dot{place.x - 6, place.y}, own);
    }
}

// The lower axis of a scatter graph.
void Painter::paintAcross(const Frame& frame, std::span<const std::string> texts, Writing own) {
    // Sets no mark: that of paintValues, which runs just before, still holds, so this axis is
    // found as one too. All lines are drawn, but only as many texts as have room.
    const Box& box = frame.box;
    const double length = box.width() / static_cast<double>(std::max<size_t>(texts.size() - 1, 1));
    const auto every = static_cast<size_t>(std::max(std::ceil((widest(texts, own.font).cx + 6) / length), 1.0));
    own.across = Across::middle;
    for (size_t i = 0; i < texts.size(); ++i) {
        const double value = frame.across.least + frame.across.step * static_cast<double>(i),
                     x = std::floor(box.left + box.width() * frame.across.share(value)) + 0.5;
        surface_.stroke(std::vector<Dot>{{x, box.top}, {x, box.bottom}}, {grid_color});
        if (i % every == 0) surface_.write(texts[i], {x, box.bottom + 5}, own);
    }
}

void Painter::paintAxes() {
    Frame frame;
    frame.isSideways = graph_.kind == GraphKind::bars || graph_.kind == GraphKind::bars_stacked ||
                       graph_.kind == GraphKind::bars_percent || graph_.kind == GraphKind::solid_bars;
    frame.back = depth();
    const bool isScatter = graph_.isScatter();
    if (categories_.empty() && !isScatter) return;
    const GraphAxis &categoryAxis = graph_.axes[0], &valueAxis = graph_.axes[1];
    // One step for so many units of length, between 1 and 12. A height of 300 with 32 for each
    // gives 9.
    const auto stepsFor = [](double length, double each) {
        return static_cast<int32_t>(std::clamp(length / each, 1.0, 12.0));
    };

    // What the values need decides on the room for the texts, which leaves room for steps.
    const auto [least, greatest] = range();
    frame.values = roundScale(least, greatest, valueAxis,
                              frame.isSideways ? stepsFor(rest_.width(), 64) : stepsFor(rest_.height(), 32));
    const Writing valueWriting = writing(valueAxis.textLook), categoryWriting = writing(categoryAxis.textLook);
    const auto textsOf = [&](const Scale& scale, const std::string& format) {
        std::vector<std::string> texts;
        // Multiplies instead of adding up, so errors don't grow from step to step. The tolerance
        // lets the last step in, as in paintGrid.
        for (int32_t i = 0; scale.least + scale.step * i <= scale.greatest + scale.step * 1e-6; ++i) {
            texts.push_back(textOf(scale.least + scale.step * i, scale, format));
            if (isPercent() && format.empty()) texts.back() += "%";
        }
        return texts;
    };
    const std::vector<std::string> valueTexts = textsOf(frame.values, valueAxis.textLook.format);
    const SIZE valueSize = widest(valueTexts, valueWriting.font);

    // The label below goes first, so the upright one is centered on the height that remains.
    paintAxisLabel(frame.isSideways ? valueAxis : categoryAxis, true);
    paintAxisLabel(frame.isSideways ? categoryAxis : valueAxis, false);

    std::vector<std::string> categoryTexts;
    if (isScatter) {
        double first = INFINITY, last = -INFINITY;
        for (const Series& series : graph_.series)
            for (const GraphValue& value : series.values)
                if (!value.isNull) first = std::min(first, value.across), last = std::max(last, value.across);
        if (first > last) first = 0, last = 1;
        // Points near zero get an axis from zero: 2 to 10 begins at 0, as 2 is less than half the
        // span, while 6 to 10 stays.
        if (first > 0 && first < (last - first) / 2) first = 0;
        frame.across = roundScale(first, last, categoryAxis, stepsFor(rest_.width(), 64));
        categoryTexts = textsOf(frame.across, categoryAxis.textLook.format);
    } else {
        for (const uint32_t each : categories_) categoryTexts.push_back(categoryText(each));
        frame.slots = static_cast<double>(categories_.size());
    }
    const SIZE categorySize = widest(categoryTexts, categoryWriting.font);
    bool isSlanted = false;
    // A reference into the frame, so the margins taken below change the frame itself, while rest_
    // stays as it is.
    Box& box = frame.box = rest_;
    // The topmost text is centered on its line and needs half its height above it. back.y is zero
    // or negative, so subtracting it adds room for the back wall.
    box.top += valueSize.cy / 2.0 - frame.back.y;
    if (frame.isSideways) {
        box.left += std::min<double>(categorySize.cx, whole_.width() * 0.3) + 8;
        box.right -= valueSize.cx / 2.0 + frame.back.x;
        box.bottom -= valueSize.cy + 6;
    } else {
        box.left += valueSize.cx + 8;
        box.right -= 4 + frame.back.x;
        // Names that don't fit side by side are turned. Numbers and dates go on by themselves, so some are enough.
        const bool areNames = !isScatter && graph_.categories.front().value.isNull;
        // The first category decides whether they are names. Texts 70 wide and 12 high are turned
        // in slots of 40; in slots of 3, below a third of the height, they stay level and
        // paintCategories leaves some out.
        isSlanted = areNames && categorySize.cx + 6 > frame.slotSize() && frame.slotSize() > categorySize.cy / 3.0;
        // At 45 degrees both the length and the height of a text count with about 0.71 of their
        // size.
        box.bottom -= isSlanted ? std::min({double(categorySize.cx), 110.0, whole_.height() * 0.3}) * 0.71 +
                                      categorySize.cy * 0.71 + 4
                                : categorySize.cy + 6.0;
        if (isScatter) box.right -= categorySize.cx / 2.0;
    }
    box = {std::floor(box.left), std::floor(box.top), std::floor(box.right), std::floor(box.bottom)};
    if (box.width() < 10 || box.height() < 10) return;

    // From the back to the front: the grid lies under everything, and lines come after the columns
    // they share a graph with.
    paintGrid(frame);
    paintValues(frame, valueTexts, valueWriting);
    if (isScatter) {
        paintAcross(frame, categoryTexts, categoryWriting);
        return paintScatter(frame);
    }
    paintCategories(frame, categoryTexts, categoryWriting, isSlanted);
    if (graph_.kind == GraphKind::area || graph_.kind == GraphKind::area_stacked) return paintAreas(frame);
    if (graph_.kind != GraphKind::lines) paintBars(frame);
    if (!isSolid()) paintLines(frame);
}

}   // namespace presentation::graphs

namespace presentation {

using namespace graphs;

void paintGraph(const Graph& graph, HDC context, const RECT& box, bool isPrinted) {
    if (box.isEmpty()) return;
    const std::unique_ptr<Surface> surface = surfaceFor(context, box, isPrinted);
    // The painter counts from the corner of the box, so its coordinates begin at 0; where the box
    // lies is left to the surface.
    Painter(graph, *surface, {0, 0, double(box.width()), double(box.height())}).paint();
    surface->finish();
}

// Goes through the whole painting again with a Finder, so the answer follows the same layout as
// the picture, provided the box has the same size. The half moves the point to the middle of its
// pixel.
Mark whatIsAt(const Graph& graph, HDC context, const RECT& box, POINT point) {
    Finder finder(context, {point.x + 0.5, point.y + 0.5});
    Painter(graph, finder, {0, 0, double(box.width()), double(box.height())}).paint();
    return finder.found();
}

}   // namespace presentation
