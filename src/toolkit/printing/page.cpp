// Every mixing of a pixel with others is `pixel & kept ^ flipped`. Paper has no such operation, but where `kept` and
// `flipped` are black and white in each colour, which is what programs mask and invert with, multiplying by the one and
// taking the difference to the other is the same.

#include "toolkit/printing/page.h"

#include <cairo.h>

#include <array>
#include <cmath>
#include <functional>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

#include "toolkit/drawing/tools.h"
#include "toolkit/picture_files.h"
#include "toolkit/screen.h"

namespace platform::printing {

using namespace drawing;

// Pixels that lie on a page: one of a single pixel is a colour everywhere.
struct Layer {
    int32_t width = 1, height = 1;
    cairo_matrix_t place{1, 0, 0, 1, 0, 0};   // from the page's pixels to these
    bool repeats = false, isSmooth = false;
};

namespace {

constexpr uint32_t white = 0xFFFFFF, opaque = 0xFF000000;

struct Mix {
    uint32_t kept, flipped;
};

// The operation as `Copying` has it: bit (4 * pattern + 2 * source + pixel) is the result.
Mix mixOf(uint32_t code, uint32_t pattern, uint32_t source) {
    uint32_t fromBlack = 0, fromWhite = 0;
    for (uint32_t i = 0; i < 4; ++i) {
        const uint32_t here = (i & 2 ? pattern : ~pattern) & (i & 1 ? source : ~source) & white;
        if (code >> (2 * i) & 1) fromBlack |= here;
        if (code >> (2 * i + 1) & 1) fromWhite |= here;
    }
    return {fromBlack ^ fromWhite, fromBlack};
}

uint32_t grayOf(uint32_t pixel) {
    const uint32_t gray = (77 * (pixel >> 16 & 0xFF) + 151 * (pixel >> 8 & 0xFF) + 28 * (pixel & 0xFF)) >> 8;
    return (pixel & opaque) | gray * 0x010101;
}

void addRegion(cairo_t* canvas, const Region& region) {
    for (const RECT& box : region.rectangles()) cairo_rectangle(canvas, box.left, box.top, box.width(), box.height());
}

// The document takes these bytes for the image.
template <class Bytes>
void attach(cairo_surface_t* image, const char* kind, Bytes bytes) {
    auto* const kept = new Bytes(std::move(bytes));
    const auto forget = [](void* kept) { delete static_cast<Bytes*>(kept); };
    const auto* const first = reinterpret_cast<const unsigned char*>(kept->data());
    if (cairo_surface_set_mime_data(image, kind, first, kept->size() * sizeof *kept->data(), forget, kept))
        forget(kept);
}

// Photographs hardly have equal pixels side by side. All else has many, and sharp edges, which JPEG would blur.
bool isPhotograph(std::span<const uint32_t> pixels) {
    constexpr size_t fewest = 1 << 15;
    if (pixels.size() < fewest) return false;
    size_t equal = 0;
    for (size_t i = 1; i < pixels.size(); ++i) {
        if (pixels[i] < opaque) return false;
        equal += pixels[i] == pixels[i - 1];
    }
    return equal < pixels.size() / 4;
}

// What has the same name is there only once: a letterhead may come on a thousand pages.
void describe(cairo_surface_t* image, std::span<const uint32_t> pixels, SIZE size, std::set<size_t>& known) {
    const std::string_view bytes(reinterpret_cast<const char*>(pixels.data()), pixels.size_bytes());
    const size_t hash = std::hash<std::string_view>()(bytes);
    attach(image, CAIRO_MIME_TYPE_UNIQUE_ID, std::array{static_cast<size_t>(size.cx), bytes.size(), hash});
    if (!known.insert(hash).second || !isPhotograph(pixels)) return;
    if (auto photograph = writeJpeg(pixels.data(), size); !photograph.empty())
        attach(image, CAIRO_MIME_TYPE_JPEG, std::move(photograph));
}

// Squares of pixels become one. More than the printer has would only make the document larger, and take their time.
template <class PixelAt>
std::vector<uint32_t> makeCoarser(Layer& layer, int32_t side, PixelAt pixelAt) {
    const int32_t width = (layer.width + side - 1) / side, height = (layer.height + side - 1) / side;
    std::vector<uint32_t> pixels;
    pixels.reserve(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int32_t top = 0; top < layer.height; top += side)
        for (int32_t left = 0; left < layer.width; left += side) {
            uint32_t red = 0, green = 0, blue = 0, count = 0;
            for (int32_t y = top; y < std::min(top + side, layer.height); ++y)
                for (int32_t x = left; x < std::min(left + side, layer.width); ++x, ++count) {
                    const uint32_t pixel = pixelAt(x, y);
                    red += pixel >> 16 & 0xFF;
                    green += pixel >> 8 & 0xFF;
                    blue += pixel & 0xFF;
                }
            pixels.push_back(red / count << 16 | green / count << 8 | blue / count);
        }
    layer.width = width;
    layer.height = height;
    for (double* const part : {&layer.place.xx, &layer.place.yy, &layer.place.x0, &layer.place.y0}) *part /= side;
    return pixels;
}

RECT ordered(const RECT& box) {
    return {std::min(box.left, box.right), std::min(box.top, box.bottom), std::max(box.left, box.right),
            std::max(box.top, box.bottom)};
}

}   // namespace

Page::Page(int32_t pixelsPerInch, SIZE size, int32_t edge, bool isGray)
    : Target(DT_RASPRINTER, pixelsPerInch, size, edge), isGray_(isGray) {}

void Page::begin(cairo_t* canvas) {
    canvas_ = canvas;
    hasInk = false;
    keepNothingBack();
    setColor(white);
    cairo_paint(canvas);
}

void Page::keepNothingBack() {
    if (!clip_) return;
    cairo_reset_clip(canvas_);
    clip_.reset();
}

void Page::keepTo(const Region& region) {
    if (clip_ && *clip_ == region) return;
    keepNothingBack();
    cairo_new_path(canvas_);
    addRegion(canvas_, region);
    cairo_clip(canvas_);
    clip_ = region;
}

void Page::setColor(uint32_t pixel) {
    if (isGray_) pixel = grayOf(pixel);
    cairo_set_source_rgb(canvas_, (pixel >> 16 & 0xFF) / 255.0, (pixel >> 8 & 0xFF) / 255.0, (pixel & 0xFF) / 255.0);
}

// ---- lines and shapes ----------------------------------------------------------------------------------------

void Page::addLines(std::span<const POINT> points) {   // through the middles of pixels
    cairo_new_path(canvas_);
    for (const POINT& point : points) cairo_line_to(canvas_, point.x + 0.5, point.y + 0.5);
}

void Page::finishShape(const Stroke& stroke, const Paint* inside) {
    if (inside) {
        setSource(layerOf(*inside), [&](int32_t x, int32_t y) {
            if (!inside->pattern) return opaque | inside->color;
            const int32_t place = y * 8 + x;
            return inside->gaps >> place & 1 ? 0 : opaque | inside->pattern[place];
        });
        cairo_fill_preserve(canvas_);
    }
    if (stroke.width) {
        cairo_set_line_width(canvas_, stroke.width);
        if (stroke.gaps) {
            setColor(*stroke.gaps);
            cairo_stroke_preserve(canvas_);
        }
        double lengths[8];
        const int32_t count = stroke.dashes ? stroke.dashes->count : 0;
        for (int32_t i = 0; i < count; ++i)
            lengths[i] = double(stroke.dashes->lengths[i]) * pixelsPerInch / screen_pixels_per_inch;
        cairo_set_dash(canvas_, lengths, count, 0);
        setColor(stroke.color);
        cairo_stroke_preserve(canvas_);
        cairo_set_dash(canvas_, lengths, 0, 0);
    }
    cairo_new_path(canvas_);
}

void Page::drawLines(Context& context, std::span<const POINT> points, const Stroke& stroke) {
    if (!takesInk()) return;
    keepTo(context.paintable());
    cairo_set_line_cap(canvas_, stroke.width > 1 ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
    cairo_set_line_join(canvas_, CAIRO_LINE_JOIN_ROUND);
    addLines(points);
    finishShape(stroke, nullptr);
}

void Page::drawPolygon(Context& context, std::span<const POINT> points, const Stroke& stroke, const Paint* inside) {
    if (!takesInk()) return;
    keepTo(context.paintable());
    cairo_set_line_join(canvas_, CAIRO_LINE_JOIN_ROUND);
    cairo_set_fill_rule(canvas_, context.fillMode == ALTERNATE ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    addLines(points);
    cairo_close_path(canvas_);
    finishShape(stroke, inside);
    cairo_set_fill_rule(canvas_, CAIRO_FILL_RULE_WINDING);
}

void Page::drawRounded(Context& context, const Rounded& shape, const Stroke& stroke, const Paint* inside) {
    if (!takesInk()) return;
    keepTo(context.paintable());
    cairo_set_line_join(canvas_, CAIRO_LINE_JOIN_MITER);
    cairo_new_path(canvas_);
    const double inset = stroke.width / 2.0;   // the line's middle
    const double left = shape.box.left + inset, top = shape.box.top + inset, right = shape.box.right - inset,
                 bottom = shape.box.bottom - inset;
    const double across = shape.cornerWidth / 2.0 - inset, down = shape.cornerHeight / 2.0 - inset;
    if (across <= 0 || down <= 0) {
        cairo_rectangle(canvas_, left, top, std::max(0.0, right - left), std::max(0.0, bottom - top));
        return finishShape(stroke, inside);
    }
    constexpr double bend = 1 - 0.5522847498;   // of the curve that is nearest to a quarter of a circle
    const double x = bend * across, y = bend * down;
    cairo_move_to(canvas_, left + across, top);
    cairo_line_to(canvas_, right - across, top);
    cairo_curve_to(canvas_, right - x, top, right, top + y, right, top + down);
    cairo_line_to(canvas_, right, bottom - down);
    cairo_curve_to(canvas_, right, bottom - y, right - x, bottom, right - across, bottom);
    cairo_line_to(canvas_, left + across, bottom);
    cairo_curve_to(canvas_, left + x, bottom, left, bottom - y, left, bottom - down);
    cairo_line_to(canvas_, left, top + down);
    cairo_curve_to(canvas_, left, top + y, left + x, top, left + across, top);
    cairo_close_path(canvas_);
    finishShape(stroke, inside);
}

// ---- paints and pictures ---------------------------------------------------------------------------------------

// A pattern keeps the size that it has on the screen: with the page's own pixels it would look gray.
Layer Page::layerOf(const Paint& paint) const {
    if (!paint.pattern) return {};
    const double size = double(screen_pixels_per_inch) / pixelsPerInch;
    return {8, 8, {size, 0, 0, size, -paint.origin.x * size, -paint.origin.y * size}, true, false};
}

template <class PixelAt>
void Page::setSource(const Layer& layer, PixelAt pixelAt) {
    if (layer.width == 1 && layer.height == 1 && !layer.repeats && pixelAt(0, 0) >= opaque)
        return setColor(pixelAt(0, 0));
    cairo_surface_t* image = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, layer.width, layer.height);
    if (unsigned char* bytes =
            cairo_image_surface_get_data(image)) {   // null without memory, which the page then tells
        const int32_t stride = cairo_image_surface_get_stride(image);
        for (int32_t y = 0; y < layer.height; ++y) {
            auto* row = reinterpret_cast<uint32_t*>(bytes + static_cast<ptrdiff_t>(y) * stride);
            for (int32_t x = 0; x < layer.width; ++x) {
                const uint32_t pixel = pixelAt(x, y);
                row[x] = isGray_ ? grayOf(pixel) : pixel;
            }
        }
        cairo_surface_mark_dirty(image);
        const size_t count = static_cast<size_t>(layer.width) * static_cast<size_t>(layer.height);
        describe(image, {reinterpret_cast<const uint32_t*>(bytes), count}, {layer.width, layer.height}, pictures);
    }
    cairo_pattern_t* pattern = cairo_pattern_create_for_surface(image);
    cairo_pattern_set_matrix(pattern, &layer.place);
    cairo_pattern_set_extend(pattern, layer.repeats ? CAIRO_EXTEND_REPEAT : CAIRO_EXTEND_NONE);
    cairo_pattern_set_filter(pattern, layer.isSmooth ? CAIRO_FILTER_GOOD : CAIRO_FILTER_NEAREST);
    cairo_set_source(canvas_, pattern);
    cairo_pattern_destroy(pattern);
    cairo_surface_destroy(image);
}

// `mixAt` says for each pixel of the layer what becomes of those below it. The region lies within what is paintable.
template <class MixAt>
void Page::mix(Context& context, const Region& region, const Layer& layer, MixAt mixAt) {
    bool covers = true, lightens = true, keepsAll = true, flipsNone = true;
    for (int32_t y = 0; y < layer.height; ++y)
        for (int32_t x = 0; x < layer.width; ++x) {
            const Mix mix = mixAt(x, y);
            const bool staysAsItIs = mix.kept == white && !mix.flipped;
            covers &= !mix.kept || staysAsItIs;
            lightens &= (mix.kept ^ mix.flipped) == white;
            keepsAll &= mix.kept == white;
            flipsNone &= !mix.flipped;
        }
    const auto draw = [&](cairo_operator_t by, auto pixelAt) {
        // A clip that is just filled by such an operation would make Cairo's next one a plain copy.
        if (by == CAIRO_OPERATOR_OVER)
            keepTo(context.paintable());
        else
            keepNothingBack();
        setSource(layer, pixelAt);
        cairo_set_operator(canvas_, by);
        cairo_new_path(canvas_);
        addRegion(canvas_, region);
        cairo_fill(canvas_);
        cairo_set_operator(canvas_, CAIRO_OPERATOR_OVER);
    };
    if (keepsAll && flipsNone) return;
    if (covers)
        return draw(CAIRO_OPERATOR_OVER, [&](int32_t x, int32_t y) {
            const Mix mix = mixAt(x, y);
            return mix.kept ? 0 : opaque | mix.flipped;
        });
    if (lightens)
        return draw(CAIRO_OPERATOR_SCREEN, [&](int32_t x, int32_t y) { return opaque | mixAt(x, y).flipped; });
    if (!keepsAll) draw(CAIRO_OPERATOR_MULTIPLY, [&](int32_t x, int32_t y) { return opaque | mixAt(x, y).kept; });
    if (!flipsNone) draw(CAIRO_OPERATOR_DIFFERENCE, [&](int32_t x, int32_t y) { return opaque | mixAt(x, y).flipped; });
}

void Page::fill(Context& context, const Region& region, const Paint& paint, int32_t operation) {
    if (!takesInk()) return;
    const uint32_t code = static_cast<uint32_t>(operation) * 0x11;   // whatever the pattern
    mix(context, region, layerOf(paint), [&](int32_t x, int32_t y) {
        if (!paint.pattern) return mixOf(code, 0, paint.color);
        const int32_t place = y * 8 + x;
        return paint.gaps >> place & 1 ? Mix{white, 0} : mixOf(code, 0, paint.pattern[place]);
    });
}

void Page::copy(Context& context, const RECT& box, const Origin& origin, const Copying& copying) {
    if (!takesInk()) return;
    const Picture& from = *origin.picture;
    const RECT& read = origin.box;
    const RECT part = ordered(read).within({0, 0, from.width, from.height});
    Region region(ordered(box));
    region.keep(context.paintable());
    if (part.isEmpty() || region.isEmpty()) return;

    const double across = double(read.width()) / box.width(), down = double(read.height()) / box.height();
    const int32_t scale = from.scale;
    Layer layer{part.width() * scale,
                part.height() * scale,
                {across * scale, 0, 0, down * scale, (read.left - box.left * across - part.left) * scale,
                 (read.top - box.top * down - part.top) * scale},
                false,
                context.stretchMode == HALFTONE};
    const auto pixelAt = [&](int32_t x, int32_t y) { return from.row(part.top * scale + y)[part.left * scale + x]; };

    if (copying.hasShares) {
        keepTo(context.paintable());
        setSource(layer, [&](int32_t x, int32_t y) {   // Cairo wants colours times their share
            const uint32_t pixel = pixelAt(x, y), share = pixel >> 24;
            uint32_t result = share << 24;
            for (int32_t shift = 0; shift < 24; shift += 8)
                result |= ((pixel >> shift & 0xFF) * share + 127) / 255 << shift;
            return result;
        });
        cairo_new_path(canvas_);
        addRegion(canvas_, region);
        cairo_fill(canvas_);
        return;
    }

    const uint32_t black = pixelOf(context, context.textColor), light = pixelOf(context, context.backColor);
    const auto sourceAt = [&](int32_t x, int32_t y) {
        const uint32_t pixel = pixelAt(x, y);
        return (from.twoColors ? (pixel & 1 ? light : black) : pixel) & white;
    };
    const auto inPagesPixel = static_cast<int32_t>(std::min(std::abs(across), std::abs(down)) * scale);
    if (copying.code == (SRCCOPY >> 16) && inPagesPixel > 1 && !from.twoColors) {
        const std::vector<uint32_t> pixels = makeCoarser(layer, inPagesPixel, sourceAt);
        return mix(context, region, layer, [&](int32_t x, int32_t y) {
            return Mix{0, pixels[static_cast<size_t>(y) * static_cast<size_t>(layer.width) + static_cast<size_t>(x)]};
        });
    }
    if (copying.code == (SRCCOPY >> 16))
        return mix(context, region, layer, [&](int32_t x, int32_t y) { return Mix{0, sourceAt(x, y)}; });
    Prepared brush;
    prepareBrush(context, context.brush, brush);
    const auto patternAt = [&](int32_t x, int32_t y) {
        const Paint& paint = brush.paint;
        if (!paint.pattern) return paint.color;
        const auto tile = [&](int32_t place, double pixels,
                              int32_t start) {   // from the layer by the page to the pattern
            return std::lround((place / (pixels * scale) + start) * screen_pixels_per_inch / pixelsPerInch) & 7;
        };
        return paint.pattern[tile(y, std::abs(down), std::min(box.top, box.bottom) - paint.origin.y) * 8 +
                             tile(x, std::abs(across), std::min(box.left, box.right) - paint.origin.x)];
    };
    mix(context, region, layer,
        [&](int32_t x, int32_t y) { return mixOf(copying.code, patternAt(x, y), sourceAt(x, y)); });
}

}   // namespace platform::printing
