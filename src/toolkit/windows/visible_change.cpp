// Windows that move, appear, vanish or change places keep their pixels where that is possible.
//
// What was visible of the window and still is goes to its new place in the picture. The rest of the window, and what it
// covered before, is to be painted. A window whose size changed keeps what its client area had, from the upper left corner
// on; its frame is drawn anew. Scrolling does the same with the inside of one window.

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "platform/within_memory.h"
#include "toolkit/windows/caret.h"
#include "toolkit/windows/painting.h"
#include "toolkit/windows/window_contexts.h"

namespace platform::windows {

using drawing::Picture;
using drawing::Region;

namespace {

bool sameSize(const RECT& one, const RECT& other) {
    return one.width() == other.width() && one.height() == other.height();
}

// Copies pixels to a region from where it lay before it moved.
void shiftPixels(Picture& picture, const Region& to, int32_t x, int32_t y) {
    if ((x == 0 && y == 0) || to.isEmpty()) return;
    const int32_t scale = picture.scale;
    const auto copyBox = [&](const RECT& box) {
        const size_t bytes = static_cast<size_t>(box.width() * scale) * sizeof(uint32_t);
        const int32_t rows = box.height() * scale;
        for (int32_t done = 0; done < rows; ++done) {   // away from where the pixels go, so that none is lost
            const int32_t row = box.top * scale + (y > 0 ? rows - 1 - done : done);
            std::memmove(picture.row(row) + box.left * scale, picture.row(row - y * scale) + (box.left - x) * scale,
                         bytes);
        }
        picture.changed(box);
    };
    std::vector<RECT> boxes(to.rectangles().begin(), to.rectangles().end());
    std::ranges::sort(boxes, [=](const RECT& one, const RECT& other) {   // for the same reason
        if (one.top != other.top) return y > 0 ? one.top > other.top : one.top < other.top;
        return x > 0 ? one.left > other.left : one.left < other.left;
    });
    std::ranges::for_each(boxes, copyBox);
}

// What waits to be painted goes with the pixels that were moved to `kept`.
void moveWaiting(Window& window, const RECT& from, const Region& kept, int32_t x, int32_t y) {
    if (!window.paint || window.paint->update.isEmpty()) return;
    const RECT place = placeInPicture(window);
    Region& update = window.paint->update;
    update.move(place.left, place.top);
    Region moved = update;
    moved.keep(from);
    moved.move(x, y);
    moved.keep(kept);
    update.remove(kept);
    update.add(moved);
    update.move(-place.left, -place.top);
}

}   // namespace

VisibleChange::VisibleChange(HWND handle) : window_(handle) {
    withinMemory(0, [&] {
        Locked guard(tables_lock);
        Window* window = find(handle);
        if (!window) return 0;
        if (window->parent) parent_ = window->parent->handle;
        top_ = window->top()->handle;
        if (!isShown(*window)) return 0;
        place_ = placeInPicture(*window);
        client_ = clientInPicture(*window);
        visible_ = visibleOf(*window, true, Covered::by_others);
        return 1;
    });
}

void VisibleChange::finish(bool keepPixels, bool redraw) {
    HWND top = top_;
    withinMemory(0, [&] {
        Locked guard(tables_lock);
        forgetVisible();
        Window* window = find(window_);
        Region now, toPaint;
        if (window) {
            now = visibleOf(*window, true, Covered::by_others);
            // Others draw also where siblings lie in front of them: a label in a group box that was made before it.
            toPaint = window->style & WS_CLIPSIBLINGS ? now : visibleOf(*window, true, Covered::by_nothing);
        }
        if (visible_.isEmpty() && toPaint.isEmpty()) return 0;
        if (window) top = window->top()->handle;
        std::shared_ptr<Picture> picture;
        if (!toPaint.isEmpty())
            picture = pictureOf(*window);
        else if (window && window->paint)
            window->paint->picture.reset();   // all is painted when it is shown again
        if (!redraw) return 0;

        Region kept;   // what has its pixels already
        // Nothing moves in a parent that shows no changes now. All is painted afterwards.
        const bool moves = window && !(window->parent && isFrozen(*window->parent));
        if (keepPixels && moves && top == top_ && !now.isEmpty() && !visible_.isEmpty()) {
            const RECT place = placeInPicture(*window), client = clientInPicture(*window);
            const int32_t x = client.left - client_.left, y = client.top - client_.top;
            const bool whole = sameSize(place, place_) && sameSize(client, client_) && place.left - place_.left == x &&
                               place.top - place_.top == y;
            kept = visible_;
            if (!whole) kept.keep(client_);
            kept.move(x, y);
            if (!whole) kept.keep(client);
            kept.keep(now);
            // What waits counts from the window's corner: where the client area moved against it, all is painted.
            const bool inPlace = client.left - place.left == client_.left - place_.left &&
                                 client.top - place.top == client_.top - place_.top;
            if (!inPlace && window->paint && !window->paint->update.isEmpty()) kept.clear();
            if (picture) {
                kept.keep(RECT{0, 0, picture->width, picture->height}.movedBy(
                    x, y));   // with another frame it has another size
                shiftPixels(*picture, kept, x, y);
            }
        }
        Window* parent = find(parent_);
        if (parent && isShown(*parent)) {
            Region uncovered = std::move(visible_);
            if (top == top_) uncovered.remove(now);
            if (!uncovered.isEmpty()) invalidate(*parent, uncovered, true, false, true);
        }
        toPaint.remove(kept);
        if (!toPaint.isEmpty()) invalidate(*window, toPaint, true, true, true);
        return 1;
    });
    withinMemory(0, [&] {
        refreshContexts(top);
        if (top != top_) refreshContexts(top_);
        return 1;
    });
}

}   // namespace platform::windows

using namespace platform::windows;

namespace {

// Moves what is visible of the client area; returns what has to be painted afterwards, in pixels of the picture.
Region scrollPixels(Window& window, int32_t x, int32_t y, const RECT* scrolled, const RECT* clip) {
    const Region visible = visibleOf(window, false, scrolled ? Covered::by_children : Covered::by_others);
    if (visible.isEmpty()) return {};
    const RECT client = clientInPicture(window);
    const auto named = [&](const RECT* part) {
        return part ? part->movedBy(client.left, client.top).within(client) : client;
    };
    const RECT from = named(scrolled), bounds = named(clip);

    Region kept;
    if (!isFrozen(window)) kept = visible;
    kept.keep(from);
    kept.move(x, y);
    kept.keep(bounds);
    kept.keep(visible);
    if (!kept.isEmpty()) {
        if (const auto picture = pictureOf(window)) shiftPixels(*picture, kept, x, y);
        moveWaiting(window, from, kept, x, y);
    }
    Region toPaint = visible;
    toPaint.keep(Region(std::array{from.within(bounds), from.movedBy(x, y).within(bounds)}));
    toPaint.remove(kept);
    return toPaint;
}

}   // namespace

int32_t ScrollWindow(HWND handle, int32_t x, int32_t y, const RECT* scrolled, const RECT* clip) {
    takeCaretAway(handle);
    const int32_t done = withinMemory(0, [&] {
        Region toPaint;
        std::vector<std::pair<HWND, POINT>> children;
        {
            Locked guard(tables_lock);
            Window* window = find(handle);
            if (!window) return 0;
            toPaint = scrollPixels(*window, x, y, scrolled, clip);
            for (Window* child = scrolled ? nullptr : window->front; child; child = child->below)
                children.push_back({child->handle, {child->place.left + x, child->place.top + y}});
        }
        for (const auto& [child, place] : children)
            SetWindowPos(child, 0, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOREDRAW);
        Locked guard(tables_lock);
        Window* window = find(handle);
        if (window && !toPaint.isEmpty()) invalidate(*window, toPaint, true, false, !scrolled);
        return 1;
    });
    putCaretBack(handle);
    return done;
}
