// Small signs such as arrows, crosses and check marks, drawn from strokes with smooth edges at every scale.

#pragma once

#include <span>

#include "toolkit/drawing.h"

namespace platform::windows {

struct
    Stroke {   // a line with round ends, or with a radius a circle around its first point; in pixels from the middle; on a page in the units of its context
    float fromX, fromY, toX, toY;
    float radius = 0;
};

// `width` is that of the pen. The signs stay where the box has its middle, whatever lies around it.
void drawStrokes(HDC context, const RECT& box, std::span<const Stroke> strokes, float width, COLORREF color);

}   // namespace platform::windows
