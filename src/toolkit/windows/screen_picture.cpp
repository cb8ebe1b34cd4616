// The screen as a whole, put together for programs that read it: the desktop's colour and all windows, with the frames that
// the layer would draw around them. What other programs show is not in it.

#include "platform/within_memory.h"
#include "toolkit/drawing/context.h"
#include "toolkit/drawing/copy.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/paint_state.h"

namespace platform::windows {

namespace {

using drawing::Picture;

// A copy of what painting needs, so that the lock isn't held meanwhile. The shared picture stays
// alive even if its window is destroyed.
struct Seen {
    HWND window;
    RECT place, inside;
    bool outerFrame;
    std::shared_ptr<Picture> picture;   // null until something was painted
};

std::vector<Seen> seenFromTheBack(HWND only) {
    std::vector<Seen> seen;
    const std::vector<HWND> tops = childrenOf(0);
    Locked guard(tables_lock);
    // The list was made before the lock was taken, so each window is looked up again and one that
    // has gone is left out.
    for (auto each = tops.rbegin(); each != tops.rend(); ++each) {
        const Window* window = find(*each);
        if (!window || !isShown(*window) || window->style & WS_MINIMIZE || (only && only != *each)) continue;
        seen.push_back({*each, window->place, shownPart(*window), hasOuterFrame(*window),
                        window->paint ? window->paint->picture : nullptr});
    }
    return seen;
}

}   // namespace

}   // namespace platform::windows

std::shared_ptr<platform::drawing::Picture> platform::drawing::pictureOfScreen(HWND only) {
    const RECT all{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    auto screen = Picture::make(all.right, all.bottom, screenScale());
    const HDC context = screen ? openContext(0, screen, {}, Region(all)) : 0;
    if (!context) return nullptr;
    FillRect(context, &all, GetSysColorBrush(COLOR_BACKGROUND));
    // Windows further in front are painted later and so cover the others.
    for (const auto& [window, place, inside, outerFrame, picture] : windows::seenFromTheBack(only)) {
        if (outerFrame) {
            // The frame is painted from the window's own corner, so the origin moves there and
            // then back, because `inside` below counts from the screen's corner.
            setVisible(context, screen, {place.left, place.top}, Region(all));
            windows::paintOuterFrame(window, context);
            setVisible(context, screen, {}, Region(all));
        }
        // Without a picture the inside keeps what was painted there before: the background or the
        // windows behind.
        if (picture) copyPixels(*contextOf(context), inside, {picture, {0, 0, inside.width(), inside.height()}}, {});
    }
    DeleteDC(context);
    return screen;
}

HDC platform::openScreenWith(HWND window) {
    return withinMemory(0u, [&]() -> HDC {
        std::shared_ptr<drawing::Picture> screen = drawing::pictureOfScreen(topLevelAround(window));
        if (!screen) return 0;
        // Read before the move below, which leaves `screen` null.
        const RECT all{0, 0, screen->width, screen->height};
        return drawing::openContext(0, std::move(screen), {}, drawing::Region(all));
    });
}
