// A picture: the pixels of a top-level window or of a bitmap.
//
// A pixel is 0x00RRGGBB; the highest byte may hold anything and is ignored when pixels are compared. A picture in two
// colours keeps only black and white. Everything outside this room speaks of pixels at 96 dots per inch; a dense screen has
// `scale` real ones each way for each of them, and only the code that touches `pixels` knows.

#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "toolkit/drawing/region.h"

namespace platform::drawing {

class Picture {
public:
    // Null when there is no memory for it, or a size is not between 1 and 32,767. All pixels are black at first.
    static std::shared_ptr<Picture> make(int32_t width, int32_t height, int32_t scale, bool twoColors = false);
    ~Picture();
    Picture& operator=(Picture&&) = delete;

    const int32_t width, height, scale;
    const int32_t stride;   // real pixels from row to row
    const bool twoColors;
    uint32_t* const pixels;

    uint32_t* row(int32_t real) const { return pixels + static_cast<ptrdiff_t>(real) * stride; }

    // What was drawn since the presenter last took it; the first time all of it. Whoever changes pixels says where.
    void changed(const RECT& box);
    Region takeChanges();

private:
    Picture(int32_t width, int32_t height, int32_t scale, bool twoColors, uint32_t* pixels);
    bool watched_ = false;
    std::vector<RECT> changes_;
};

// 1, or more on dense screens: what $VELMORANDINE_SCALE says, else what the display told.
int32_t screenScale();
int32_t scaleSetting();   // 0 without one
void setDisplayScale(int32_t scale);

}   // namespace platform::drawing
