// A page of paper: what is drawn on it becomes text, lines and pictures of a document, with Cairo.
//
// Between two pages nothing is drawn, but everything can be measured. Pages are white from the start, since mixing modes ask
// for what is below.

#pragma once

#include <set>
#include <vector>

#include "toolkit/drawing/target.h"

struct _cairo;

namespace platform::printing {

struct Layer;

class Page : public drawing::Target {
public:
    Page(int32_t pixelsPerInch, SIZE size, int32_t edge, bool isGray);

    void begin(_cairo* canvas);   // one whose units are this page's pixels
    void end() { canvas_ = nullptr; }
    bool hasInk = false;         // whatever is drawn on it
    std::set<size_t> pictures;   // that the document has already

    void drawLines(drawing::Context& context, std::span<const POINT> points, const drawing::Stroke& stroke) override;
    void drawRounded(drawing::Context& context, const drawing::Rounded& shape, const drawing::Stroke& stroke,
                     const drawing::Paint* inside) override;
    void drawPolygon(drawing::Context& context, std::span<const POINT> points, const drawing::Stroke& stroke,
                     const drawing::Paint* inside) override;
    void fill(drawing::Context& context, const drawing::Region& region, const drawing::Paint& paint,
              int32_t operation) override;
    void copy(drawing::Context& context, const RECT& box, const drawing::Origin& origin,
              const drawing::Copying& copying) override;
    void write(drawing::Context& context, const drawing::SizedFont& font,
               std::span<const drawing::PlacedLetter> letters, const RECT* clip, uint32_t color) override;

private:
    bool takesInk() { return canvas_ && (hasInk = true); }
    void keepTo(const drawing::Region& region);   // all that follows
    void keepNothingBack();
    void setColor(uint32_t pixel);
    void addLines(std::span<const POINT> points);
    void finishShape(const drawing::Stroke& stroke, const drawing::Paint* inside);
    Layer layerOf(const drawing::Paint& paint) const;
    template <class PixelAt>
    void setSource(const Layer& layer, PixelAt pixelAt);
    template <class MixAt>
    void mix(drawing::Context& context, const drawing::Region& region, const Layer& layer, MixAt mixAt);

    const bool isGray_;
    _cairo* canvas_ = nullptr;
    std::optional<drawing::Region> clip_;   // as Cairo has it now
};

}   // namespace platform::printing
