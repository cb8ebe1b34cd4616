// Putting the shape of a character on a picture: each pixel takes as much of the colour as the shape covers of it.

#pragma once

#include "toolkit/drawing/picture.h"
#include "toolkit/fonts/typeface.h"

namespace platform::drawing {

// All in real pixels of the picture. `clip` lies within it.
void fillShape(const Picture& picture, const Shape& shape, int32_t x, int32_t y, const RECT& clip, uint32_t pixel);

}   // namespace platform::drawing
