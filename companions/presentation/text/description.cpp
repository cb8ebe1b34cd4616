/*
 * Keeps the bands, groups and columns of a Description consistent, finds parts by name or number,
 * and converts measures. Parts refer to bands by place, so addGroup moves those references when it
 * inserts bands. Measures go through one conversion, chosen by the presentation's units, and only
 * results in pixels are limited.
 */
#include "text/description.h"

#include <algorithm>
#include <charconv>

#include "text/attributes.h"
#include "toolkit/layout_units.h"
#include "toolkit/screen.h"

namespace presentation {

Description::Description() : bands{Band(BandKind::header), Band(BandKind::detail), Band(BandKind::footer)} {}

uint32_t Description::bandOf(BandKind kind, uint32_t group) const {
    const auto found = std::find_if(bands.begin(), bands.end(),
                                    [&](const Band& band) { return band.kind == kind && band.group == group; });
    // Without such a band this is bands.size(), which is no valid place.
    return static_cast<uint32_t>(found - bands.begin());
}

uint32_t Description::addGroup() {
    const auto number = static_cast<uint32_t>(groups.size()) + 1;
    Group group;
    group.name = "group" + std::to_string(number);
    // The lambda refers to `group`, so it sees each name that the loop lengthens.
    const auto isTaken = [&](const Group& other) { return isSameName(other.name, group.name); };
    while (std::any_of(groups.begin(), groups.end(), isTaken)) group.name += '_';
    groups.push_back(std::move(group));
    // Around the detail band, within the groups that are there.
    const uint32_t detail = bandOf(BandKind::detail);
    // The footer goes in first, because the header would move the detail band. With one group
    // present, the order becomes header, header 1, header 2, detail, footer 2, footer 1, footer.
    bands.insert(bands.begin() + detail + 1, Band(BandKind::group_footer, number));
    bands.insert(bands.begin() + detail, Band(BandKind::group_header, number));
    // Parts of the detail band move by one for the new header, those behind it by two.
    for (Part& part : parts) part.band += part.band > detail ? 2 : part.band == detail ? 1 : 0;
    return number;
}

const Part* Description::column(uint32_t number) const {
    // For 0 the unsigned subtraction wraps to the largest number, so one comparison refuses it,
    // too.
    return number - 1 < columns.size() ? &columnPart(number) : nullptr;
}

const Part* Description::findPart(std::string_view name) const {
    if (name.starts_with('#')) return column(findColumn(name));
    // Otherwise an empty name would match the first part without one.
    if (name.empty()) return nullptr;
    const auto found =
        std::find_if(parts.begin(), parts.end(), [&](const Part& part) { return isSameName(part.name, name); });
    return found == parts.end() ? nullptr : &*found;
}

uint32_t Description::findColumn(std::string_view name) const {
    if (name.starts_with('#')) {
        uint32_t number = 0;
        const char* const end = name.data() + name.size();
        // "#3x" stops before the end and gives 0; "#" alone, or a number too large, leaves
        // `number` at 0.
        return std::from_chars(name.data() + 1, end, number).ptr == end && number <= columnCount() ? number : 0;
    }
    const Part* part = findPart(name);
    return part ? part->column : 0;
}

namespace {

// Units of an inch; 0 for those that aren't a part of one.
int32_t perInch(Units units) {
    switch (units) {
    case Units::inches: return 1000;
    case Units::centimetres: return 2540;
    case Units::window:
    case Units::pixels: break;
    }
    return 0;
}

int32_t changed(const Description& description, int32_t measure, bool toPixels, int32_t windowUnits) {
    if (description.units == Units::pixels) return measure;
    if (description.units == Units::window) return FN_ConvertUnits(measure, windowUnits);
    // 500 thousandths of an inch are 48 pixels at 96 per inch. MulDiv multiplies in 64 bits and
    // rounds.
    const int32_t units = perInch(description.units), pixels = platform::screen_pixels_per_inch;
    return toPixels ? MulDiv(measure, pixels, units) : MulDiv(measure, units, pixels);
}

// A text may have any numbers. A few places and sizes can be added without running over.
int32_t addable(int32_t pixels) {
    // Ten of these make 2,000,000,000, still below the limit of int32_t.
    constexpr int32_t farthest = 200'000'000;
    return std::clamp(pixels, -farthest, farthest);
}

}   // namespace

int32_t pixelsAcross(const Description& description, int32_t measure) {
    return addable(changed(description, measure, true, horizontal_units_to_pixels));
}
int32_t pixelsDown(const Description& description, int32_t measure) {
    return addable(changed(description, measure, true, vertical_units_to_pixels));
}
int32_t measureAcross(const Description& description, int32_t pixels) {
    return changed(description, pixels, false, horizontal_pixels_to_units);
}
int32_t measureDown(const Description& description, int32_t pixels) {
    return changed(description, pixels, false, vertical_pixels_to_units);
}

}   // namespace presentation
