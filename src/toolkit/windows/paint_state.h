// What a window needs as soon as it is seen: what waits to be painted, its scroll bars, a top-level window's picture.
//
// A top-level window has one picture for itself and all its children. The window manager draws the frame around a window
// with a caption, so the picture holds what lies inside of it: `shownPart`. A child draws its own frame.
//
// The update region counts from the window's upper left corner, frame included, and so moves with the window. It may reach
// where the window is covered: what is visible is asked for only when the window is painted. All of this is read and
// changed under the tables' lock.

#pragma once

#include <array>
#include <memory>

#include "toolkit/drawing/picture.h"
#include "toolkit/drawing/region.h"
#include "toolkit/look.h"
#include "toolkit/windows/window_record.h"

namespace platform::windows {

struct ScrollBar {
    int32_t minimum = 0, maximum = 100, position = 0;
    uint32_t page = 0;
    int32_t trackPosition = 0;
    uint32_t disabledArrows = 0;   // ESB_
    uint8_t pressed = 0;           // the part that the mouse holds down, see scroll_bars.h
    bool thumbIsUnderPointer = false;
};

struct PaintState {
    drawing::Region update;
    bool erase = false;                    // with the update region the background has to be erased
    bool paintAsked = false;               // WM_PAINT is wanted even with nothing to paint
    bool childrenWait = false;             // perhaps: one of the windows below waits to be painted
    bool frozen = false;                   // WM_SETREDRAW or a lock: nothing that is drawn now shows
    bool captionActive = false;            // as the last WM_NCACTIVATE said
    EdgeLook edgeLook = EdgeLook::usual;   // as the control chose it
    uint32_t paintedInRound = 0;           // see `waitingIn`
    drawing::Region visible;               // as styled, with the frame: see `visibleOf`
    uint64_t visibleSince = 0;
    std::array<ScrollBar, 3> bars{};             // SB_HORZ, SB_VERT, SB_CTL
    std::shared_ptr<drawing::Picture> picture;   // of a top-level window, once something was drawn in it

    bool waits() const { return paintAsked || !update.isEmpty(); }
};

PaintState& paintOf(Window& window);   // makes it; throws when there is no memory

// The part of a top-level window that its picture holds and the person sees inside the window manager's frame, on the
// screen. For one without a caption it is the whole window.
RECT shownPart(const Window& top);

// ---- what is visible, in pixels of the top-level window's picture ----------------------------------------------

enum class Covered {
    by_nothing,    // not even by siblings in front of it
    by_others,     // without what other windows cover
    by_children,   // and without its own children
    as_styled,     // by siblings with WS_CLIPSIBLINGS, by children with WS_CLIPCHILDREN
};
bool isShown(const Window& window);                                       // it and all above it are visible
bool isFrozen(const Window& window);                                      // it or one above it
RECT placeInPicture(const Window& window);                                // the whole window
RECT clientInPicture(const Window& window);                               // only its client area
drawing::Region visibleOf(Window& window, bool frame, Covered covered);   // with or without its frame

// ---- what waits to be painted -----------------------------------------------------------------------------------

// Adds a region, in pixels of the picture, to what waits in a window; with `deep` also in its children.
void invalidate(Window& window, const drawing::Region& region, bool erase, bool frame, bool deep);
void markWaiting(Window& window);           // after a change of what waits
void freeze(Window& window, bool frozen);   // while it is, nothing shows; what waits is painted afterwards

}   // namespace platform::windows
