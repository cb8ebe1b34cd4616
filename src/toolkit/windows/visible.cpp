// Which pixels of a picture a window has.
//
// It has those of its rectangle that lie in the client areas of all windows above it, without what siblings in front of any
// of them cover. Covering rectangles are united first and taken away at once, which keeps windows with hundreds of children
// quick.

#include <vector>

#include "toolkit/windows/paint_state.h"
#include "toolkit/windows/painting.h"

namespace platform::windows {

using drawing::Region;

namespace {

POINT clientOrigin(const Window& window) {   // in the picture
    const RECT client = clientInPicture(window);
    return {client.left, client.top};
}

bool isOpaque(const Window& window) {
    return window.isVisible() && !(window.extendedStyle & WS_EX_TRANSPARENT);
}

class Cover {
public:
    explicit Cover(const RECT& box) : box_(box) {}

    // The windows from this one on towards the front, siblings in that client area. None covers its parent's frame.
    void addFrom(const Window* first, const RECT& client) {
        const RECT seen = client.within(box_);
        for (const Window* each = first; each; each = each->above) {
            if (!isOpaque(*each)) continue;
            const RECT part = each->place.movedBy(client.left, client.top).within(seen);
            if (!part.isEmpty()) boxes_.push_back(part);
        }
    }
    Region rest() const {
        Region region(box_);
        if (boxes_.size() == 1) region.remove(boxes_.front());
        if (boxes_.size() > 1) region.remove(Region(boxes_));
        return region;
    }

private:
    const RECT box_;
    std::vector<RECT> boxes_;
};

}   // namespace

bool isShown(const Window& window) {
    for (const Window* each = &window; each; each = each->parent)
        if (!each->isVisible()) return false;
    return true;
}

bool isFrozen(const Window& window) {
    for (const Window* each = &window; each; each = each->parent)
        if (each->paint && each->paint->frozen) return true;
    return false;
}

RECT placeInPicture(const Window& window) {
    if (window.parent) {
        const POINT origin = clientOrigin(*window.parent);
        return window.place.movedBy(origin.x, origin.y);
    }
    const RECT shown = shownPart(window);
    return window.place.movedBy(-shown.left, -shown.top);
}

RECT clientInPicture(const Window& window) {
    const RECT place = placeInPicture(window);
    return window.client.movedBy(place.left, place.top);
}

namespace {

uint64_t changes = 1;   // of what is visible anywhere

Region computeVisible(const Window& window, bool frame, Covered covered) {
    if (!isShown(window)) return {};
    RECT box = frame ? placeInPicture(window) : clientInPicture(window);
    const Window* top = &window;
    for (; top->parent; top = top->parent) box = box.within(clientInPicture(*top->parent));
    const RECT shown = shownPart(*top);
    box = box.within({0, 0, shown.width(), shown.height()});
    if (box.isEmpty()) return {};

    Cover cover(box);
    const bool styled = covered == Covered::as_styled;
    if (covered == Covered::by_children || (styled && window.style & WS_CLIPCHILDREN))
        cover.addFrom(window.back, clientInPicture(window));
    for (const Window* each = &window; each->parent; each = each->parent)
        if (each == &window && !styled ? covered != Covered::by_nothing : (each->style & WS_CLIPSIBLINGS) != 0)
            cover.addFrom(each->above, clientInPicture(*each->parent));
    return cover.rest();
}

}   // namespace

Region visibleOf(Window& window, bool frame, Covered covered) {
    if (covered != Covered::as_styled) return computeVisible(window, frame, covered);
    PaintState& state = paintOf(window);
    if (state.visibleSince != changes) {   // what a window has is asked for at each paint, and seldom changes
        state.visible = computeVisible(window, true, covered);
        state.visibleSince = changes;
    }
    Region visible = state.visible;
    if (!frame) visible.keep(clientInPicture(window));
    return visible;
}

void forgetVisible() {
    ++changes;
}

}   // namespace platform::windows
