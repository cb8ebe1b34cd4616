// Regions are those of pixman, which keeps them as rows of rectangles. Its record stands in `storage_` as it is. While that
// holds only zeros the region is empty, and none of the library's functions has been called for it.

#include "toolkit/drawing/region.h"

#include <pixman.h>

#include <utility>
#include <vector>

namespace platform::drawing {

namespace {

// The header sets aside these 24 bytes so that its users need not include pixman; a larger record
// would overrun them.
static_assert(sizeof(pixman_region32_t) <= 24 && alignof(pixman_region32_t) <= 8);
// Arrays of one are read as arrays of the other below, so RECT must stay four 32-bit numbers in
// the order left, top, right, bottom.
static_assert(sizeof(pixman_box32_t) == sizeof(RECT));

// The library takes pointers that are not const even where it only reads, so the const is dropped
// here. Methods that are const must hand the result only to calls that read.
pixman_region32_t* record(const std::byte* storage) {
    return reinterpret_cast<pixman_region32_t*>(const_cast<std::byte*>(storage));
}

// Differences in wide integers: a rectangle from outside may span more than 31 bits.
pixman_box32_t boxOf(const RECT& rectangle) {
    return {rectangle.left, rectangle.top, rectangle.right, rectangle.bottom};
}

// To pixman a null data pointer means a single rectangle, given by the extents. Callers rule out
// empty rectangles first. The temporary lives to the end of the call it is passed to.
class OfRectangle {   // a rectangle as an operand; needs nothing of its own
public:
    explicit OfRectangle(const RECT& rectangle) {
        region_.extents = boxOf(rectangle);
        region_.data = nullptr;
    }
    operator pixman_region32_t*() { return &region_; }

private:
    pixman_region32_t region_;
};

}   // namespace

Region::Region(const RECT& rectangle) {
    // An empty rectangle leaves the zeros, so that there is one form of empty, whatever
    // coordinates it had.
    if (!rectangle.isEmpty()) record(storage_)->extents = boxOf(rectangle);
}

Region::Region(std::span<const RECT> rectangles) {
    std::vector<RECT> filled;
    filled.reserve(rectangles.size());
    for (const RECT& rectangle : rectangles)
        if (!rectangle.isEmpty()) filled.push_back(rectangle);
    // With nothing left the storage stays zeros and the library is not called.
    if (filled.empty()) return;
    pixman_region32_init_rects(record(storage_), reinterpret_cast<const pixman_box32_t*>(filled.data()),
                               static_cast<int>(filled.size()));
}

Region::Region(const Region& other) {
    if (other.isEmpty()) return;
    if (other.isRectangle()) {
        record(storage_)->extents = record(other.storage_)->extents;
        return;
    }
    // The library's copy expects a record that is already set up, and may need memory for the
    // boxes.
    pixman_region32_init(record(storage_));
    pixman_region32_copy(record(storage_), record(other.storage_));
}

Region::Region(Region&& other) noexcept {
    // Our storage is still zeros here, so the other region ends up empty and owns nothing. The
    // record points to its boxes but never into itself, so its bytes can change places.
    std::swap(storage_, other.storage_);
}

// The operand was copied or moved before the call, so assigning a region to itself works; the old
// boxes go when the parameter is destroyed.
Region& Region::operator=(Region other) noexcept {
    std::swap(storage_, other.storage_);
    return *this;
}

Region::~Region() {
    clear();
}

void Region::clear() {
    // Only a region of several boxes owns memory. The zeros that follow make the region usable
    // again and keep the destructor from freeing twice.
    if (record(storage_)->data) pixman_region32_fini(record(storage_));
    *record(storage_) = {};
}

bool Region::isEmpty() const {
    const pixman_box32_t& around = record(storage_)->extents;
    return around.x1 >= around.x2 || around.y1 >= around.y2;
}

bool Region::isRectangle() const {
    // The first test is needed because an empty region of zeros has no data pointer either.
    return !isEmpty() && !record(storage_)->data;
}

RECT Region::box() const {
    if (isEmpty()) return {};
    const pixman_box32_t& around = record(storage_)->extents;
    return {around.x1, around.y1, around.x2, around.y2};
}

std::span<const RECT> Region::rectangles() const {
    if (isEmpty()) return {};
    if (isRectangle()) return {reinterpret_cast<const RECT*>(&record(storage_)->extents), 1};
    int count = 0;
    const pixman_box32_t* boxes = pixman_region32_rectangles(record(storage_), &count);
    return {reinterpret_cast<const RECT*>(boxes), static_cast<size_t>(count)};
}

bool Region::contains(POINT point) const {
    if (!box().contains(point)) return false;
    return isRectangle() || pixman_region32_contains_point(record(storage_), point.x, point.y, nullptr);
}

bool Region::touches(const RECT& rectangle) const {
    if (box().within(rectangle).isEmpty()) return false;
    pixman_box32_t asked = boxOf(rectangle);
    return isRectangle() || pixman_region32_contains_rectangle(record(storage_), &asked) != PIXMAN_REGION_OUT;
}

bool Region::holds(const RECT& rectangle) const {
    if (rectangle.isEmpty()) return true;
    // The box around the region is a cheap first test, and for a region of one rectangle it is the
    // full answer.
    if (box().within(rectangle) != rectangle) return false;
    pixman_box32_t asked = boxOf(rectangle);
    return isRectangle() || pixman_region32_contains_rectangle(record(storage_), &asked) == PIXMAN_REGION_IN;
}

bool Region::operator==(const Region& other) const {
    const auto mine = rectangles(), theirs = other.rectangles();
    // The library keeps equal sets of pixels as equal lists of boxes, so comparing the lists is
    // enough.
    return std::equal(mine.begin(), mine.end(), theirs.begin(), theirs.end());
}

void Region::add(const Region& other) {
    if (other.isEmpty()) return;
    // The library would take a record of zeros for a rectangle without size and not for its own
    // empty region, so an empty region takes over the other one instead.
    if (isEmpty())
        *this = other;
    else
        pixman_region32_union(record(storage_), record(storage_), record(other.storage_));
}

void Region::add(const RECT& rectangle) {
    if (rectangle.isEmpty()) return;
    if (isEmpty())
        *this = Region(rectangle);
    else
        pixman_region32_union(record(storage_), record(storage_), OfRectangle(rectangle));
}

void Region::remove(const Region& other) {
    if (isEmpty() || other.isEmpty()) return;
    pixman_region32_subtract(record(storage_), record(storage_), record(other.storage_));
    // Back to zeros, so that an emptied region looks like one never used.
    if (isEmpty()) clear();
}

void Region::remove(const RECT& rectangle) {
    if (box().within(rectangle).isEmpty()) return;
    pixman_region32_subtract(record(storage_), record(storage_), OfRectangle(rectangle));
    if (isEmpty()) clear();
}

void Region::keep(const Region& other) {
    if (isEmpty() || other.isEmpty()) return clear();
    // Two plain rectangles can then be cut without the library.
    if (other.isRectangle()) return keep(other.box());
    pixman_region32_intersect(record(storage_), record(storage_), record(other.storage_));
    if (isEmpty()) clear();
}

void Region::keep(const RECT& rectangle) {
    const RECT both = box().within(rectangle);
    if (both.isEmpty()) return clear();
    if (isRectangle())
        record(storage_)->extents = boxOf(both);
    else
        pixman_region32_intersect(record(storage_), record(storage_), OfRectangle(both));
    // A region with a notch may meet the rectangle with its surrounding box and yet with none of
    // its pixels.
    if (isEmpty()) clear();
}

void Region::toggle(const Region& other) {
    // Both copies are made first and this region is replaced last, so each removal sees the old
    // contents. Toggling a region with itself gives an empty one.
    Region mine = *this, theirs = other;
    mine.remove(other);
    theirs.remove(*this);
    mine.add(theirs);
    *this = std::move(mine);
}

void Region::move(int32_t x, int32_t y) {
    if (isEmpty()) return;
    if (isRectangle())
        record(storage_)->extents = boxOf(box().movedBy(x, y));
    else
        pixman_region32_translate(record(storage_), x, y);
}

}   // namespace platform::drawing
