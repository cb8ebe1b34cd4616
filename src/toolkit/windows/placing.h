// Place, size, order and visibility of windows: the one way in which they change, and what goes with it.

#pragma once

#include "toolkit/windows/window_record.h"

namespace platform::windows {

inline constexpr int32_t largest_size = 32767;   // of a window, in each direction

// More flags of WINDOWPOS, in WM_WINDOWPOSCHANGED: what stayed of the client area, and whether the window was minimised,
// maximised or restored.
inline constexpr uint32_t same_client_size = 0x0800, same_client_place = 0x1000, state_changed = 0x8000;

constexpr bool isChildStyle(uint32_t style) {   // with both bits it is a pop-up window
    return (style & (WS_CHILD | WS_POPUP)) == WS_CHILD;
}
constexpr bool hasSizingLimits(uint32_t style) {
    return style & WS_THICKFRAME || !(style & (WS_CHILD | WS_POPUP));
}

// Changes a window as `SetWindowPos` does, with all messages. False when there is no such window.
bool setPosition(WINDOWPOS wish);

MINMAXINFO limitsOf(HWND window);   // as its procedure wants them
void calculateClient(HWND window);
void tellSizeAndPlace(HWND window);   // WM_SIZE and WM_MOVE
void tellSize(HWND window);
void tellPlace(HWND window);

// Under the lock: the last of the top-level windows that stay in front of this one; null for none.
Window* behindTopmost(const Window& window);

// Under the lock: among its siblings, or if that is behind its owner, right in front of that. What it owns comes along.
void putBehind(Window& window, Window* above, bool withAllOwned = false);

// Where a minimised child stands: a short caption, the n-th in rows from its parent's lower left corner.
RECT iconPlace(HWND window, int32_t index);

// Minimises, maximises or restores: `state` is WS_MINIMIZE, WS_MAXIMIZE or 0. `flags` are those of `SetWindowPos`.
void setState(HWND window, uint32_t state, uint32_t flags);
// The same after the window manager has done it; it tells the new place separately.
void followState(HWND window, uint32_t state);

}   // namespace platform::windows
