// Shapes as level spans: lines, polygons, and what has a straight or round edge all around.
//
// Coordinates are pixels of the context. `limits` says which pixels matter: spans elsewhere may be left out, so that a line
// over millions of pixels costs no more than what is seen of it.

#pragma once

#include <vector>

#include "toolkit/drawing/fill.h"

namespace platform::drawing {

using Spans = std::vector<Span>;

void addLine(Spans& spans, POINT from, POINT to, const RECT& limits);   // without its last pixel
// With the given width and round ends, also at its last pixel. Each row has one span.
void addWideLine(Spans& spans, POINT from, POINT to, int32_t width, const RECT& limits);

// The pattern of a dotted line: lengths of ink and gap in turns. It goes on from line to line.
struct Dashes {
    const uint8_t* lengths;
    int32_t count, total;
    int32_t done = 0;
};
const Dashes* dashesOf(uint32_t style);   // null for solid lines
void addDashedLine(Spans& ink, Spans& gaps, POINT from, POINT to, Dashes& dashes, const RECT& limits);

void addPolygon(Spans& spans, const POINT* points, int32_t count, int32_t fillMode, const RECT& limits);

// A rectangle with elliptical corners of the given size: none for a plain one, its whole size for an ellipse.
struct Rounded {
    RECT box;
    int32_t cornerWidth = 0, cornerHeight = 0;

    int32_t inset(int32_t row) const;   // how many pixels of a row lie outside at each end
    Rounded shrunkBy(int32_t pixels) const;
};
// The outline has the given width and lies inside the box; 0 gives no outline.
void addRounded(Spans& outline, Spans& inside, const Rounded& shape, int32_t width, const RECT& limits);

Region regionOf(std::span<const Span> spans);

}   // namespace platform::drawing
