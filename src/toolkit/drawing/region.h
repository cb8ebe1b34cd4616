// A set of pixels, kept as rectangles that lie in rows.
//
// Coordinates are pixels at 96 dots per inch; what they count from is up to the user of the region. An empty region costs
// nothing and does not need the drawing libraries.

#pragma once

#include <cstddef>
#include <span>

#include "toolkit/rectangle.h"

namespace platform::drawing {

class Region {
public:
    Region() = default;   // empty
    explicit Region(const RECT& rectangle);
    explicit Region(std::span<const RECT> rectangles);   // all at once: much quicker than one by one
    Region(const Region& other);
    Region(Region&& other) noexcept;
    Region& operator=(Region other) noexcept;
    ~Region();

    bool isEmpty() const;
    bool isRectangle() const;
    RECT box() const;   // the smallest rectangle around it
    bool contains(POINT point) const;
    bool touches(const RECT& rectangle) const;
    bool holds(const RECT& rectangle) const;    // all of it
    std::span<const RECT> rectangles() const;   // sorted by rows; valid until the region changes
    bool operator==(const Region& other) const;

    void add(const Region& other);
    void add(const RECT& rectangle);
    void remove(const Region& other);
    void remove(const RECT& rectangle);
    void keep(const Region& other);   // only what both hold
    void keep(const RECT& rectangle);
    void toggle(const Region& other);   // what exactly one of them holds
    void move(int32_t x, int32_t y);
    void clear();

private:
    alignas(8) std::byte storage_[24]{};   // the library's record; all zeros while it was never used
};

}   // namespace platform::drawing
