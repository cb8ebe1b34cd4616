// All copies go row by row: the row's source is brought into the form of the destination, where that is needed, and then
// mixed under each rectangle of the paintable region. Within one picture the order of the rows is chosen so that none is
// overwritten before it was read.

#include "toolkit/drawing/copy.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/fill.h"
#include "toolkit/drawing/target.h"
#include "toolkit/drawing/tools.h"

namespace platform::drawing {

namespace {

// Decides each bit by itself: where `by` has a 1 the result takes the bit of `one`, elsewhere that
// of `zero`.
uint32_t pick(uint32_t by, uint32_t zero, uint32_t one) {
    return (zero & ~by) | (one & by);
}

// The operation's eight answers as whole words, so that 32 of its cases are decided at once.
template <class Pattern>
void mixTernary(uint8_t code, uint32_t* to, const uint32_t* source, Pattern pattern, int32_t count) {
    // Bit i of the code is the answer for pattern * 4 + source * 2 + destination. SRCAND, 0x88,
    // has bits 3 and 7 set: the result is 1 where source and destination both are, whatever the
    // pattern.
    uint32_t bit[8];
    for (int32_t i = 0; i < 8; ++i) bit[i] = code >> i & 1 ? ~0u : 0;
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t d = to[i], s = source[i];
        to[i] = pick(pattern(i), pick(s, pick(d, bit[0], bit[1]), pick(d, bit[2], bit[3])),
                     pick(s, pick(d, bit[4], bit[5]), pick(d, bit[6], bit[7])));
    }
}

// One axis of a copy: which source pixels become the destination pixel `i`, both counted in real pixels.
struct Axis {
    // The start is the lower edge in the source, even when the axis is turned. 64 bits leave room
    // for the products of positions and lengths.
    int64_t start, length, count;   // of the source, and of the destination
    bool turned;

    int64_t at(int64_t i) const { return length == count && !turned ? start + i : begin(i); }
    // Growing takes the source pixel under the middle of the destination pixel: from 2 to 4, the
    // pixels 0 to 3 read 0, 0, 1, 1. Shrinking takes the first of the run that falls together:
    // from 5 to 2, the runs begin at 0 and 2.
    int64_t begin(int64_t i) const {
        if (turned) i = count - 1 - i;
        return start + (length <= count ? (2 * i + 1) * length / (2 * count) : i * length / count);
    }
    // One past the run, so that runs meet without gaps: from 5 to 2 they are 0 to 2 and 2 to 5.
    // Without shrinking a run is a single pixel.
    int64_t end(int64_t i) const {   // of those that shrink to one
        if (!shrinks()) return begin(i) + 1;
        if (turned) i = count - 1 - i;
        return start + std::max((i + 1) * length / count, i * length / count + 1);
    }
    bool shrinks() const { return length > count; }
    bool isPlain() const { return length == count && !turned; }
};

// Each side is measured with the scale of its own picture, so equal boxes at different scales
// still count as a change of size. The axis is turned only if one box is reversed and the other
// isn't, as two reversals cancel out.
Axis axisOf(int32_t from, int32_t to, int32_t scale, int32_t begin, int32_t end, int32_t toScale) {
    return {int64_t(std::min(from, to)) * scale, std::abs(int64_t(to) - from) * scale,
            std::abs(int64_t(end) - begin) * toScale, (to < from) != (end < begin)};
}

// The pixels that have a source, as a range of the destination.
std::pair<int64_t, int64_t> covered(const Axis& axis, int64_t limit, int64_t first, int64_t last) {
    // Source positions only rise or only fall along an axis, so the pixels without a source lie at
    // the ends and trimming from both sides finds them all.
    const auto isThere = [&](int64_t i) { return axis.at(i) >= 0 && axis.at(i) < limit; };
    if (axis.length == 0 || axis.count == 0) return {0, 0};
    // An unchanged axis is solved directly: with a start of -3 the first pixel that has a source
    // is 3, and with a start of 40 and a limit of 100 the range ends at 60.
    if (axis.isPlain()) return {std::max(first, -axis.start), std::min(last, limit - axis.start)};
    while (first < last && !isThere(first)) ++first;
    while (first < last && !isThere(last - 1)) --last;
    return {first, last};
}

// One copy from picture to picture: the constructor settles the geometry and the colours, and
// copy() runs the rows. It keeps references to everything it is given, so these must outlive it,
// and the context must have a picture.
class Copier {
public:
    Copier(Context& context, const RECT& box, const Origin& origin, const Copying& copying)
        : context_(context),
          to_(*context.picture),
          from_(*origin.picture),
          copying_(copying),
          across_(axisOf(origin.box.left, origin.box.right, from_.scale, box.left, box.right, to_.scale)),
          down_(axisOf(origin.box.top, origin.box.bottom, from_.scale, box.top, box.bottom, to_.scale)),
          left_((std::min(box.left, box.right) + context.origin.x) * to_.scale),
          top_((std::min(box.top, box.bottom) + context.origin.y) * to_.scale) {
        converts_ = to_.twoColors != from_.twoColors;
        const int32_t mode = context.stretchMode;
        // Only a shrinking copy merges: in HALFTONE for any source, in the two modes of black and
        // white for a source of two colours. A coloured source in those modes gets its pixels
        // picked.
        merges_ =
            (across_.shrinks() || down_.shrinks()) && (mode == HALFTONE || (mode != COLORONCOLOR && from_.twoColors));
        // Going from two colours to full ones, black becomes the text colour and white the
        // background colour of the destination's context.
        const bool text = from_.twoColors && !to_.twoColors;
        black_ = text ? pixelOf(context, context.textColor) : 0;
        white_ = text ? pixelOf(context, context.backColor) : white;
        // The high four bits of the code answer for a set pattern bit, the low four for a clear
        // one. If they agree, the brush has no influence and isn't prepared: 0xCC, SRCCOPY, needs
        // none, while 0xC0, MERGECOPY, does.
        if (((copying.code >> 4 ^ copying.code) & 0x0F) != 0) {
            prepareBrush(context, context.brush, brush_);
            usesPattern_ = true;
        }
    }

    // Takes the part to draw in unscaled pixels of the picture, and narrows it to what the source
    // can fill.
    void copy(const RECT& open) {
        // In real pixels of the destination, counted from its box.
        const auto columns = covered(across_, int64_t(from_.width) * from_.scale, open.left * to_.scale - left_,
                                     open.right * to_.scale - left_);
        const auto rows = covered(down_, int64_t(from_.height) * from_.scale, open.top * to_.scale - top_,
                                  open.bottom * to_.scale - top_);
        if (columns.first >= columns.second || rows.first >= rows.second) return;
        first_ = columns.first;
        count_ = static_cast<int32_t>(columns.second - columns.first);
        row_.resize(static_cast<size_t>(count_));
        pattern_.resize(usesPattern_ ? row_.size() : 0);
        // The divisions for the columns are the same in every row, so they are done once. The end
        // of a run is cut at the stride, as covered() only made sure of where a run begins.
        if (!across_.isPlain() || merges_) {
            columns_.resize(row_.size());
            for (size_t i = 0; i < columns_.size(); ++i) {
                const int64_t column = first_ + static_cast<int64_t>(i);
                columns_[i] = {static_cast<int32_t>(across_.begin(column)),
                               static_cast<int32_t>(std::min<int64_t>(across_.end(column), from_.stride))};
            }
        }

        const auto boxes = context_.paintable().rectangles();
        // Within one picture, rows that move down are copied from the last to the first. Moving
        // rows 0 to 9 down by 5 the other way would overwrite row 5 before it is read for row 10.
        const bool upward = &from_ == &to_ && down_.at(rows.first) < top_ + rows.first;
        for (int64_t i = rows.first; i < rows.second; ++i)
            copyRow(upward ? rows.first + rows.second - 1 - i : i, boxes);
    }

private:
    void copyRow(int64_t row, std::span<const RECT> boxes) {
        const auto line = static_cast<int32_t>(top_ + row);
        // The region knows nothing of the scale, so the line is first taken back to an unscaled
        // row.
        const int32_t y = line / to_.scale;
        // Relies on the rectangles being sorted from top to bottom in bands. Those that end above
        // the row are skipped by bisection, and a band that begins below it means there is nothing
        // to paint here.
        auto box = std::partition_point(boxes.begin(), boxes.end(), [=](const RECT& box) { return box.bottom <= y; });
        if (box == boxes.end() || box->top > y) return;
        const uint32_t* source = sourceOf(row, line);
        if (usesPattern_) fetchPattern(line);
        uint32_t* to = to_.row(line) + left_ + first_;
        const int64_t start = left_ + first_;
        for (; box != boxes.end() && box->top <= y; ++box) {
            // Both ends are counted from the first covered pixel of the row and cut to its length,
            // since a rectangle may reach beyond the copy on either side.
            const auto begin = static_cast<int32_t>(std::max<int64_t>(0, box->left * to_.scale - start));
            const auto end = static_cast<int32_t>(std::min<int64_t>(count_, box->right * to_.scale - start));
            if (begin < end) mix(to + begin, source + begin, begin, end - begin);
        }
    }

    // The offset is passed on so that the pattern, fetched for the whole row, stays in step with
    // the rectangle. Without a pattern 0 stands in for it, which is right because the constructor
    // found both halves of the code equal.
    void mix(uint32_t* to, const uint32_t* source, int32_t begin, int32_t count) {
        if (copying_.code == (SRCCOPY >> 16))
            std::memmove(to, source, static_cast<size_t>(count) * sizeof *to);
        else if (usesPattern_)
            mixTernary(
                copying_.code, to, source, [pattern = pattern_.data() + begin](int32_t i) { return pattern[i]; },
                count);
        else
            mixTernary(
                copying_.code, to, source, [](int32_t) { return 0u; }, count);
    }

    // The row's source pixels; copied aside only when they change on the way, or lie where the row is written.
    const uint32_t* sourceOf(int64_t row, int32_t line) {
        // A pointer into the picture itself is returned only when size and colours stay as they
        // are. In the other cases the pixels are gathered in row_, where convert() can change them
        // without touching the source.
        const uint32_t* from = from_.row(static_cast<int32_t>(down_.at(row)));
        if (merges_) {
            mergeRow(row);
        } else if (across_.isPlain()) {
            from += across_.start + first_;
            // A row that is copied onto itself is painted one rectangle after another, so the
            // first could overwrite what the next has yet to read.
            const bool overlaps = &from_ == &to_ && down_.at(row) == line;
            if (!converts_ && !overlaps) return from;
            std::copy_n(from, count_, row_.data());
        } else {
            for (size_t i = 0; i < row_.size(); ++i) row_[i] = from[columns_[i].begin];
        }
        if (converts_) convert();
        return row_.data();
    }

    // What shrinks to one pixel is averaged, or black or white wins in two colours.
    void mergeRow(int64_t row) {
        // The lower end is cut at the last line of the picture, as a run may begin inside it and
        // end outside.
        const RECT rows{0, static_cast<int32_t>(down_.begin(row)), 0,
                        static_cast<int32_t>(std::min<int64_t>(down_.end(row), int64_t{from_.height} * from_.scale))};
        const bool averages = context_.stretchMode == HALFTONE;
        for (size_t i = 0; i < row_.size(); ++i) {
            const RECT box{columns_[i].begin, rows.top, columns_[i].end, rows.bottom};
            // The test for an empty box also keeps average() from dividing by a count of 0.
            row_[i] = box.isEmpty() ? 0 : averages ? average(box) : winner(box);
        }
    }

    // Of a photograph that is shown small, up to four pixels in each direction are enough: one of many millions stays quick. Every second row of
    // them stands a pixel further, or a fine pattern would be met in the same half each time.
    uint32_t average(const RECT& box) const {
        // The step is a quarter of the side, rounded up: a width of 10 gives 3, which reads the
        // columns 0, 3, 6 and 9. Up to a width of 4 each pixel is read, and then there is no shift
        // either.
        const int32_t across = (box.width() + 3) / 4, down = (box.height() + 3) / 4;
        uint32_t redAndBlue = 0, green = 0, count = 0;   // 16 times 255 has room in two bytes
        const int32_t further = across > 1 ? 1 : 0;
        int32_t shift = 0;
        for (int32_t y = box.top; y < box.bottom; y += down) {
            const uint32_t* const pixels = from_.row(y);
            for (int32_t x = box.left + shift; x < box.right; x += across, ++count) {
                redAndBlue += pixels[x] & 0xFF00FF;
                green += pixels[x] >> 8 & 0xFF;
            }
            shift = further - shift;
        }
        // Half the count is added to round to the nearest: 255 and 0 give (255 + 1) / 2 = 128.
        const uint32_t half = count / 2, red = redAndBlue >> 16, blue = redAndBlue & 0xFFFF;
        const uint32_t mean = (red + half) / count << 16 | (green + half) / count << 8 | (blue + half) / count;
        // A mean of black and white is grey, but a picture of two colours may hold only those two,
        // and convert() looks at nothing but the lowest bit.
        return from_.twoColors ? blackOrWhite(mean) : mean;
    }

    // Black is all zeros and white all ones, so "and" gives black as soon as one pixel is black,
    // and "or" gives white as soon as one is white. This holds only for two colours, which merges_
    // ensures outside HALFTONE.
    uint32_t winner(const RECT& box) const {
        uint32_t all = white, any = 0;
        for (int32_t y = box.top; y < box.bottom; ++y)
            for (int32_t x = box.left; x < box.right; ++x) {
                all &= from_.row(y)[x];
                any |= from_.row(y)[x];
            }
        return context_.stretchMode == BLACKONWHITE ? all : any;
    }

    // Runs only when just one of the pictures has two colours. Towards two colours, the pixels of
    // the background colour become white and all others black if that was asked for; otherwise
    // brightness decides.
    void convert() {
        const uint32_t black = black_, light = white_, back = copying_.backPixel;
        if (from_.twoColors)
            for (uint32_t& pixel : row_) pixel = pixel & 1 ? light : black;
        else if (copying_.toBackColor)
            for (uint32_t& pixel : row_) pixel = (pixel & white) == back ? white : 0;
        else
            for (uint32_t& pixel : row_) pixel = blackOrWhite(pixel);
    }

    void fetchPattern(int32_t line) {
        const Paint& paint = brush_.paint;
        if (!paint.pattern) {
            std::fill(pattern_.begin(), pattern_.end(), paint.color);
            return;
        }
        // The pattern is counted from its own origin and not from the box, so neighbouring copies
        // join without a seam. "& 7" also wraps to the left of the origin: -2 becomes 6. Dividing
        // by the scale makes each of its pixels a whole square.
        const uint32_t* pixels = paint.pattern + ((line / to_.scale - paint.origin.y) & 7) * 8;
        auto x = static_cast<int32_t>(left_ + first_);
        for (uint32_t& pixel : pattern_) pixel = pixels[(x++ / to_.scale - paint.origin.x) & 7];
    }

    Context& context_;
    // These references must stay declared before the axes, since members are initialized in the
    // order of declaration and the axes read both scales.
    const Picture &to_, &from_;
    const Copying& copying_;
    const Axis across_, down_;
    // The upper left corner of the box in real pixels of the destination picture, whichever way
    // the box runs.
    const int64_t left_, top_;
    bool converts_ = false, merges_ = false, usesPattern_ = false;
    uint32_t black_ = 0, white_ = 0;
    Prepared brush_;
    // The first column that has a source, counted from left_. row_, pattern_ and columns_ all
    // begin there.
    int64_t first_ = 0;
    int32_t count_ = 0;
    std::vector<uint32_t> row_, pattern_;
    struct Columns {
        int32_t begin, end;
    };
    std::vector<Columns> columns_;   // where each pixel of a row comes from, when its length changes
};

// A copy of the part that is read, for copies within a picture that change the size.
Origin apart(const Origin& origin) {
    // Only the part within the picture is copied. The box is shifted along with it but keeps its
    // size and direction, so what lay outside still does and covered() drops it.
    const Picture& whole = *origin.picture;
    const RECT& box = origin.box;
    const RECT part = RECT{std::min(box.left, box.right), std::min(box.top, box.bottom), std::max(box.left, box.right),
                           std::max(box.top, box.bottom)}
                          .within({0, 0, whole.width, whole.height});
    auto copy = Picture::make(part.width(), part.height(), whole.scale, whole.twoColors);
    // Without a picture in the result, copyPixels draws nothing.
    if (!copy) return {};
    for (int32_t y = 0; y < copy->height * copy->scale; ++y)
        std::copy_n(whole.row(part.top * whole.scale + y) + part.left * whole.scale, copy->stride, copy->row(y));
    return {copy, box.movedBy(-part.left, -part.top)};
}

}   // namespace

void copyPixels(Context& context, const RECT& box, const Origin& origin, const Copying& copying) {
    if ((!context.picture && !context.target) || !origin.picture) return;
    // A target takes the copy as it was asked for, before any clipping.
    if (context.target) return context.target->copy(context, box, origin, copying);
    const RECT ordered{std::min(box.left, box.right), std::min(box.top, box.bottom), std::max(box.left, box.right),
                       std::max(box.top, box.bottom)};
    // The box around the paintable region is enough here, as copyRow looks at the single
    // rectangles.
    const RECT open = context.paintable().box().within(ordered.movedBy(context.origin.x, context.origin.y));
    if (open.isEmpty()) return;
    const bool sameSize = box.width() == origin.box.width() && box.height() == origin.box.height();
    // When the size changes, no order of the rows is sure to help: stretching rows 0 to 9 to twice
    // their height writes row 1 before row 2 needs it. The source is therefore copied first.
    if (origin.picture == context.picture && !sameSize) {
        const Origin copy = apart(origin);
        if (copy.picture) Copier(context, box, copy, copying).copy(open);
    } else {
        Copier(context, box, origin, copying).copy(open);
    }
    context.picture->changed(open);
}

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t PatBlt(HDC handle, int32_t x, int32_t y, int32_t width, int32_t height, uint32_t operation) {
    Context* context = contextOf(handle);
    if (!context || needsSource(operation)) return 0;
    return withinMemory(0, [&] {
        const uint32_t code = operation >> 16;
        // Drops the source from the code and leaves four answers for pattern and destination: bits
        // 0, 1, 4 and 5. PATINVERT, 0x5A, gives 2 from the low half and 1 from the high one,
        // together 6, an exclusive or.
        const auto twoOperands = static_cast<int32_t>((code & 3) | (code >> 4 & 3) << 2);
        Prepared brush;
        // If both pairs of answers agree, as in DSTINVERT, where the result is 5, the brush
        // doesn't matter.
        if ((twoOperands >> 2 ^ twoOperands) & 3) prepareBrush(*context, context->brush, brush);
        fillBox(*context, context->toPixels(RECT{x, y, endOf(x, width), endOf(y, height)}), brush.paint, twoOperands);
        return 1;
    });
}

int32_t BitBlt(HDC context, int32_t x, int32_t y, int32_t width, int32_t height, HDC source, int32_t sourceX,
               int32_t sourceY, uint32_t operation) {
    // Equal sizes in logical units may still differ in pixels when the two contexts map them
    // differently, and then this stretches too.
    return StretchBlt(context, x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

int32_t StretchBlt(HDC handle, int32_t x, int32_t y, int32_t width, int32_t height, HDC source, int32_t sourceX,
                   int32_t sourceY, int32_t sourceWidth, int32_t sourceHeight, uint32_t operation) {
    // Comes before the look at the source, which may be null for such an operation.
    if (!needsSource(operation)) return PatBlt(handle, x, y, width, height, operation);
    Context* context = contextOf(handle);
    Context* from = contextOf(source);
    if (!context || !from) return 0;
    if (!from->picture && (from->window || from->target))
        return platform::refuse(ERROR_INVALID_HANDLE);   // nothing of it is to be seen
    return withinMemory(0, [&] {
        // A context with neither picture, window nor target stands for the screen, so it is read
        // as it looks now.
        const auto picture = from->picture ? from->picture : pictureOfScreen();
        if (!picture) return 0;
        // Converts two corners one by one, because toPixels of a rectangle would put them in order
        // and lose the reversal that mirrors the copy.
        const auto boxOf = [](const Context& context, int32_t x, int32_t y, int32_t width, int32_t height) {
            const POINT a = context.toPixels(POINT{x, y}),
                        b = context.toPixels(POINT{endOf(x, width), endOf(y, height)});
            return RECT{a.x, a.y, b.x, b.y};
        };
        Copying copying;
        copying.code = static_cast<uint8_t>(operation >> 16);
        copying.toBackColor = true;
        // The source's background colour decides what turns white when colours are copied to a
        // picture of two.
        copying.backPixel = pixelOf(*from, from->backColor);
        // The source box is moved to coordinates of its picture here, whereas the destination box
        // stays in the context's pixels, as copyPixels adds that origin itself.
        const RECT read =
            boxOf(*from, sourceX, sourceY, sourceWidth, sourceHeight).movedBy(from->origin.x, from->origin.y);
        copyPixels(*context, boxOf(*context, x, y, width, height), {picture, read}, copying);
        return 1;
    });
}
