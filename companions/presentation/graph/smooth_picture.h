// A picture of real pixels in which shapes have smooth edges.

#pragma once

#include "graph/surface.h"

namespace presentation::graphs {

class SmoothPicture {
public:
    SmoothPicture(int32_t width, int32_t height);   // white

    // In real pixels.
    void fill(std::span<const Outline> outlines, const Ink& ink, double scale);
    void stroke(std::span<const Dot> line, double width, COLORREF color);

    const std::vector<uint32_t>& pixels() const { return pixels_; }   // 0x00RRGGBB, rows from the top

private:
    void edge(Dot from, Dot to);
    void cover(double from, double to, double height, float* row) const;
    void paint(size_t place, float share, uint32_t pixel);
    float* rowOf(int32_t y) { return covered_.data() + static_cast<size_t>(y) * (static_cast<size_t>(width_) + 2); }

    const int32_t width_, height_;
    std::vector<uint32_t> pixels_;
    std::vector<float> covered_;   // all 0 between shapes; two more in each row than pixels
    RECT reached_;                 // by the current shape
};

}   // namespace presentation::graphs
