/*
 * Lays one colour over a picture through a shape's coverage bytes, within a clip rectangle.
 * `fillShape` works out the visible part, then hands each line to `mixGroups` when the whole
 * stored row may be written, otherwise to `mixRow` for the visible columns. Without SSE2 both are
 * the same function.
 */
#include "toolkit/fonts/fill_shape.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <algorithm>
#include <cstring>

namespace platform::drawing {

namespace {

// Red and blue are mixed at once, with room between them, then green.
uint32_t mixed(uint32_t below, uint32_t above, uint32_t covered) {
    // Stretches 255 to 256, so that full coverage gives exactly the new colour; 128 becomes 129
    // and 127 stays.
    const uint32_t part = covered + (covered >> 7);   // 0 to 256
    // A channel reaches at most 255 * 256, which fits 16 bits, so red and blue don't run into each
    // other.
    const uint32_t redBlue = (below & 0xFF00FF) * (256 - part) + (above & 0xFF00FF) * part,
                   green = (below & 0xFF00) * (256 - part) + (above & 0xFF00) * part;
    return (redBlue >> 8 & 0xFF00FF) | (green >> 8 & 0xFF00);
}

void mixRow(uint32_t* row, const uint8_t* coverage, int32_t count, uint32_t pixel) {
    for (int32_t i = 0; i < count; ++i)
        if (coverage[i]) row[i] = mixed(row[i], pixel, coverage[i]);
}

#ifdef __SSE2__

// The same for whole groups of four pixels, each at once, in half the time.
void mixGroups(uint32_t* row, const uint8_t* coverage, int32_t count, uint32_t pixel) {
    // Works in steps of four, so `count` must be a multiple of four, or the last step goes past
    // it.
    const __m128i zero = _mm_setzero_si128(), whole = _mm_set1_epi16(256),
                  color = _mm_unpacklo_epi8(_mm_set1_epi32(static_cast<int32_t>(pixel)), zero);
    const auto mixTwo = [&](__m128i below, __m128i covered) {   // two pixels, whose parts have 16 bits
        const __m128i part = _mm_add_epi16(covered, _mm_srli_epi16(covered, 7));
        const __m128i rest = _mm_mullo_epi16(below, _mm_sub_epi16(whole, part));
        // Sums reach 65280, so the shift has to be the unsigned one.
        return _mm_srli_epi16(_mm_add_epi16(rest, _mm_mullo_epi16(color, part)), 8);
    };
    for (int32_t i = 0; i < count; i += 4) {
        int32_t four;
        std::memcpy(&four, coverage + i, sizeof four);
        if (!four) continue;
        auto* place = reinterpret_cast<__m128i*>(row + i);
        const __m128i below = _mm_loadu_si128(place);
        __m128i covered = _mm_cvtsi32_si128(four);   // each byte four times, once for each part of its pixel
        // Bytes a b c d become aabbccdd, then aaaabbbbccccdddd.
        covered = _mm_unpacklo_epi8(covered, covered);
        covered = _mm_unpacklo_epi16(covered, covered);
        _mm_storeu_si128(place,
                         _mm_packus_epi16(mixTwo(_mm_unpacklo_epi8(below, zero), _mm_unpacklo_epi8(covered, zero)),
                                          mixTwo(_mm_unpackhi_epi8(below, zero), _mm_unpackhi_epi8(covered, zero))));
    }
}

#else
constexpr auto mixGroups = mixRow;
#endif

}   // namespace

// Only `clip` limits the writing, so it must lie inside the picture.
void fillShape(const Picture& picture, const Shape& shape, int32_t x, int32_t y, const RECT& clip, uint32_t pixel) {
    x += shape.left;
    y += shape.top;
    const int32_t left = std::max(clip.left, x), right = std::min(clip.right, x + shape.width);
    const int32_t top = std::max(clip.top, y), bottom = std::min(clip.bottom, y + shape.height);
    // The bytes that fill up a row are mixed too, so they need room as well: with `x` 10 and 8
    // bytes, `clip.right` must be at least 18.
    const bool isWhole = left == x && x + shape.rowBytes() <= clip.right;
    for (int32_t line = top; line < bottom; ++line) {
        // Lines cut off above are skipped: with `y` -3 and a clip from 0, the first row used is 3.
        const uint8_t* coverage = shape.coverage.data() + static_cast<ptrdiff_t>(line - y) * shape.rowBytes();
        if (isWhole)
            mixGroups(picture.row(line) + x, coverage, shape.rowBytes(), pixel);
        else
            mixRow(picture.row(line) + left, coverage + (left - x), right - left, pixel);
    }
}

}   // namespace platform::drawing
