// Device contexts of windows: where they lie in the picture of the top-level window, and what they may reach there.
//
// A context that is open while windows move, appear or vanish is told at once (`refreshContexts`), since programs keep
// some for long. It is released by whoever got it.

#include "toolkit/windows/window_contexts.h"

#include <algorithm>
#include <vector>

#include "platform/lasting.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/drawing/context.h"
#include "toolkit/windows/showing.h"

namespace platform::windows {

using drawing::Picture;
using drawing::Region;

namespace {

struct Open {
    HDC context;
    HWND window;
    uint32_t thread;
    Reach reach;
};
struct AllOpen : std::vector<Open> {};   // under the tables' lock

struct View {
    std::shared_ptr<Picture> picture;
    POINT origin;
    Region visible;
};

// Without a picture while nothing of the window is to be seen: such windows never need the drawing libraries.
View viewOf(Window& window, const Reach& reach) {
    if (!isShown(window) || (isFrozen(window) && !reach.lockedToo)) return {};
    View view;
    view.picture = pictureOf(window);
    const RECT place = placeInPicture(window);
    const RECT part = reach.frame ? place : clientInPicture(window);
    view.origin = {part.left, part.top};
    view.visible = visibleOf(window, reach.frame, reach.covered);
    if (reach.limit) {
        Region limit = *reach.limit;
        limit.move(place.left, place.top);
        view.visible.keep(limit);
    }
    return view;
}

// What the old picture has stays, from the upper left corner on; the rest gets a colour.
void copyInto(Picture& to, const Picture* from, uint32_t background) {
    const bool same = from && from->scale == to.scale;
    const int32_t rows = to.height * to.scale, keptRows = same ? std::min(rows, from->height * from->scale) : 0;
    const int32_t width = to.width * to.scale, keptWidth = same ? std::min(width, from->width * from->scale) : 0;
    const std::vector<uint32_t> line(static_cast<size_t>(width), background);
    for (int32_t row = 0; row < rows; ++row) {
        const int32_t kept = row < keptRows ? keptWidth : 0;
        if (kept) std::copy_n(from->row(row), kept, to.row(row));
        std::copy_n(line.data(), width - kept, to.row(row) + kept);
    }
}

}   // namespace

std::shared_ptr<Picture> pictureOf(Window& window) {
    Window* top = window.top();
    const RECT shown = shownPart(*top);
    std::shared_ptr<Picture>& picture = paintOf(*top).picture;
    if (picture && picture->width == shown.width() && picture->height == shown.height()) return picture;
    if (shown.isEmpty()) return nullptr;
    if (auto made = Picture::make(shown.width(), shown.height(), drawing::screenScale())) {
        // What is new has a quiet colour until it is painted, however long that takes.
        copyInto(*made, picture.get(), drawing::colorOf(GetSysColor(COLOR_BTNFACE)));
        made->changed({0, 0, made->width, made->height});
        picture = std::move(made);
    }
    return picture;
}

HDC openWindowContext(HWND handle, Reach reach) {
    return withinMemory(0u, [&]() -> HDC {
        View view;
        {
            Locked guard(tables_lock);
            Window* window = find(handle);
            if (!window) return 0;
            view = viewOf(*window, reach);
        }
        const HDC context = drawing::openContext(handle, std::move(view.picture), view.origin, std::move(view.visible));
        if (!context) return 0;
        Locked guard(tables_lock);
        lasting<AllOpen>().push_back({context, handle, GetCurrentThreadId(), std::move(reach)});
        return context;
    });
}

int32_t closeWindowContext(HDC context) {
    showPixelsInTime();
    {
        Locked guard(tables_lock);
        auto& open = lasting<AllOpen>();
        const auto found = std::ranges::find(open, context, &Open::context);
        if (found == open.end()) return 0;
        std::swap(*found, open.back());
        open.pop_back();
    }
    return DeleteDC(context);
}

void refreshContexts(HWND top) {
    struct Changed {
        HDC context;
        View view;
    };
    std::vector<Changed> changed;
    {
        Locked guard(tables_lock);
        const uint32_t thread = GetCurrentThreadId();   // contexts of others are in use there
        for (const Open& open : lasting<AllOpen>()) {
            Window* window = open.thread == thread ? find(open.window) : nullptr;
            if (window && (!top || window->top()->handle == top))
                changed.push_back({open.context, viewOf(*window, open.reach)});
        }
    }
    for (auto& [context, view] : changed)
        setVisible(context, std::move(view.picture), view.origin, std::move(view.visible));
}

void PaintStateEnd::operator()(PaintState* state) const {
    delete state;
}

}   // namespace platform::windows

using namespace platform::windows;

HDC GetDC(HWND window) {
    if (!window) return platform::drawing::openContext(0, nullptr, {}, {});
    return openWindowContext(window, {});
}

HDC GetWindowDC(HWND window) {
    return window ? openWindowContext(window, {.frame = true}) : GetDC(0);
}

HDC GetDCEx(HWND window, uint32_t flags) {
    using platform::windows::Covered;
    if (!window) return GetDC(0);
    return openWindowContext(window, {.frame = (flags & DCX_WINDOW) != 0,
                                      .covered = flags & DCX_CLIPCHILDREN   ? Covered::by_children
                                                 : flags & DCX_CLIPSIBLINGS ? Covered::by_others
                                                                            : Covered::by_nothing,
                                      .lockedToo = (flags & DCX_LOCKWINDOWUPDATE) != 0});
}

int32_t ReleaseDC(HWND, HDC context) {
    const platform::drawing::Context* released = platform::drawing::contextOf(context);
    if (!released) return 0;
    return released->window ? closeWindowContext(context) : DeleteDC(context);
}
