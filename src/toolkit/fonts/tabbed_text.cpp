// Lines with tabs: the text after one begins at the next tab stop.

#include "platform/within_memory.h"
#include "toolkit/fonts/writing.h"

namespace platform::drawing {

namespace {

// Stops in pixels from the line's beginning. One is repeated; after the last of several, and without any, those of every
// eight characters hold.
class Stops {
public:
    // Eight average characters hold until a usable position replaces them.
    Stops(const Selected& selected, int32_t count, const int32_t* positions) : usual_(8 * selected.font->averageWidth) {
        const auto pixels = [&](int32_t i) { return selected.context->widthInPixels(positions[i]); };
        // Without positions the usual stops stay, whatever `count` says. The lambda reads
        // `positions`, so it must not run before this test.
        if (!positions) return;
        // A single position of 0 is passed over: as a step it would make `after` divide by 0.
        if (count == 1 && pixels(0)) usual_ = pixels(0);
        for (int32_t i = 0; count > 1 && i < count; ++i) stops_.push_back(pixels(i));
    }
    int32_t after(int32_t place) const {
        // A stop must lie beyond the place, not on it, or a tab there would not move the text on.
        for (int32_t stop : stops_)
            if (stop > place) return stop;
        // With stops every 64 pixels, 63 leads to 64, but 64 leads to 128.
        return (place / usual_ + 1) * usual_;
    }

private:
    int32_t usual_;
    std::vector<int32_t> stops_;
};

// Calls `write(text, left)` for each piece; returns where the last one ends.
template <class Write>
int32_t layOut(const Selected& selected, std::string_view text, const Stops& stops, int32_t shift, Write write) {
    const Line line(*selected.context, *selected.font);
    int32_t place = 0;
    for (;;) {
        // Without another tab `find` gives `npos`, which the minimum turns into the text's size,
        // so the last piece goes the same way as the others.
        const size_t tab = std::min(text.find('\t'), text.size());
        write(text.substr(0, tab), place);
        place += line.width(text.substr(0, tab));
        if (tab == text.size()) return place;
        // Places count from the text's beginning, stops from a point `shift` pixels before it.
        // With a shift of 10 and stops every 64, text that ends at 50 goes on at 54: 60 leads to
        // 64, less 10.
        place = stops.after(place + shift) - shift;
        text.remove_prefix(tab + 1);
    }
}

uint32_t sizeOf(const Selected& selected, int32_t width) {
    // Only the lower 16 bits of the width are kept, so that it can't reach into the height above
    // them.
    return static_cast<uint16_t>(widthInUnits(*selected.context, width)) |
           static_cast<uint32_t>(heightInUnits(*selected.context, selected.font->height())) << 16;
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

uint32_t GetTabbedTextExtentA(HDC context, const char* text, int32_t length, int32_t stops, const int32_t* positions) {
    const Selected selected(context);
    if (!selected || !text || length < 0) return 0;
    return withinMemory(0u, [&] {
        const int32_t width = layOut(selected, {text, static_cast<size_t>(length)}, Stops(selected, stops, positions),
                                     0, [](std::string_view, int32_t) {});
        return sizeOf(selected, width);
    });
}

uint32_t TabbedTextOutA(HDC context, int32_t x, int32_t y, const char* text, int32_t length, int32_t stops,
                        const int32_t* positions, int32_t origin) {
    const Selected selected(context);
    if (!selected || !text || length < 0) return 0;
    return withinMemory(0u, [&] {
        // Both points are converted before they are subtracted, as `layOut` wants their distance
        // in pixels.
        const POINT start = selected.context->toPixels(POINT{x, y}),
                    zero = selected.context->toPixels(POINT{origin, y});
        const int32_t width = layOut(selected, {text, static_cast<size_t>(length)}, Stops(selected, stops, positions),
                                     start.x - zero.x, [&](std::string_view piece, int32_t left) {
                                         writeLine(selected, {start.x + left, start.y}, {piece});
                                     });
        return sizeOf(selected, width);
    });
}
