// What takes drawing in the place of pixels, such as a page of a printer.
//
// A context draws on a picture or on a target. Units, clip regions, brushes and the layout of text are the context's own:
// everything arrives in its pixels, whose size the target says. Lines and shapes arrive as such while the mixing mode is
// R2_COPYPEN; in others, where no pixel may be mixed twice, as the regions that they cover.

#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "toolkit/drawing/copy.h"
#include "toolkit/drawing/outlines.h"

namespace platform::drawing {

class SizedFont;

struct Stroke {
    int32_t width = 0;   // 0 draws nothing
    uint32_t color = 0;
    const Dashes* dashes = nullptr;   // their lengths are those of the screen
    std::optional<uint32_t> gaps;     // the colour between the dashes
};

struct PlacedLetter {
    uint32_t code;
    double x, y;              // its beginning on the base line
    std::string_view typed;   // the characters of the text that it stands for
};

class Target {
public:
    Target(int32_t technology, int32_t pixelsPerInch, SIZE size, int32_t edge = 0)
        : technology(technology), pixelsPerInch(pixelsPerInch), size(size), edge(edge) {}
    virtual ~Target() = default;
    Target& operator=(Target&&) = delete;

    const int32_t technology, pixelsPerInch;
    const SIZE size;      // in pixels
    const int32_t edge;   // around it, of paper that can't be drawn on

    virtual void drawLines(Context& context, std::span<const POINT> points, const Stroke& stroke) = 0;
    // A null paint leaves the inside as it is. The stroke of a rounded shape lies within its box.
    virtual void drawRounded(Context& context, const Rounded& shape, const Stroke& stroke, const Paint* inside) = 0;
    virtual void drawPolygon(Context& context, std::span<const POINT> points, const Stroke& stroke,
                             const Paint* inside) = 0;
    virtual void fill(Context& context, const Region& region, const Paint& paint, int32_t operation) = 0;
    virtual void copy(Context& context, const RECT& box, const Origin& origin, const Copying& copying) = 0;
    // A null clip is none beside that of the context.
    virtual void write(Context& context, const SizedFont& font, std::span<const PlacedLetter> letters, const RECT* clip,
                       uint32_t color) = 0;
};

}   // namespace platform::drawing
