// The tree of windows: parents and owners, the z-order, finding and enumerating.
//
// Enumerations go over a list that was made at their beginning: their procedures may create and destroy windows.

#include "toolkit/windows/tree.h"

#include <algorithm>

#include "platform/within_memory.h"
#include "toolkit/message.h"
#include "toolkit/windows/activation.h"
#include "toolkit/windows/placing.h"

using namespace platform;
using namespace platform::windows;

namespace {

HWND handleOf(const Window* window) {
    return window ? window->handle : 0;
}

Window* parentOf(HWND window) {   // under the lock; null also for the desktop
    return window && window != desktop_window ? find(window) : nullptr;
}

// `origin` is the upper left corner of the siblings' client area.
void addWindowsAt(const Window* front, POINT point, std::vector<HWND>& found) {
    for (const Window* each = front; each; each = each->below) {
        const bool isPassedOver = !each->isVisible() || (each->style & WS_DISABLED && isChildStyle(each->style));
        if (isPassedOver || !each->place.contains(point)) continue;
        const POINT inside{point.x - each->place.left, point.y - each->place.top};
        if (!(each->style & (WS_DISABLED | WS_MINIMIZE)) && each->client.contains(inside))
            addWindowsAt(each->front, {inside.x - each->client.left, inside.y - each->client.top}, found);
        found.push_back(each->handle);
    }
}

void addBelow(const Window& parent, std::vector<HWND>& found) {
    for (const Window* each = parent.front; each; each = each->below) {
        found.push_back(each->handle);
        addBelow(*each, found);
    }
}

int32_t enumerate(const std::vector<HWND>& windows, WNDENUMPROC procedure, intptr_t value) {
    for (const HWND each : windows)
        if (IsWindow(each) && !procedure(each, value)) return 0;
    return 1;
}

// Only top-level windows own others or are owned.
void passOwnershipOn(Window& moved) {
    moved.owner = nullptr;
    eachSibling(frontOfDesktop(), [&](Window& each) {
        if (each.owner != &moved) return;
        each.owner = moved.top();
        putBehind(each, each.above);
    });
}

}   // namespace

std::vector<HWND> platform::windows::windowsAt(POINT point, HWND top) {
    return withinMemory(std::vector<HWND>(), [&] {
        std::vector<HWND> found;
        Locked guard(tables_lock);
        const Window* only = top ? find(top) : nullptr;
        addWindowsAt(only ? only : frontOfDesktop(), point, found);
        if (only) {   // the list went on to those behind it
            const auto end = std::ranges::find(found, top);
            found.erase(end == found.end() ? found.begin() : end + 1, found.end());
        }
        return found;
    });
}

std::vector<HWND> platform::windows::childrenAt(HWND parent, const RECT& part) {
    return withinMemory(std::vector<HWND>(), [&] {
        std::vector<HWND> found;
        Locked guard(tables_lock);
        const Window* above = find(parent);
        for (const Window* child = above ? above->front : nullptr; child; child = child->below)
            if (child->isVisible() && !child->place.within(part).isEmpty()) found.push_back(child->handle);
        return found;
    });
}

HWND GetDesktopWindow() {
    return desktop_window;
}

HWND GetWindow(HWND window, uint32_t way) {
    Locked guard(tables_lock);
    if (window == desktop_window) return way == GW_CHILD ? handleOf(frontOfDesktop()) : 0;
    const Window* found = find(window);
    if (!found) return 0;
    switch (way) {
    case GW_HWNDFIRST: return handleOf(found->parent ? found->parent->front : frontOfDesktop());
    case GW_HWNDLAST: return handleOf(found->parent ? found->parent->back : backOfDesktop());
    case GW_HWNDNEXT: return handleOf(found->below);
    case GW_HWNDPREV: return handleOf(found->above);
    case GW_OWNER: return handleOf(found->owner);
    case GW_CHILD: return handleOf(found->front);
    default: return 0;
    }
}

HWND GetParent(HWND window) {
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return 0;
    return handleOf(found->parent ? found->parent : found->style & WS_POPUP ? found->owner : nullptr);
}

HWND SetParent(HWND window, HWND parent) {
    const bool wasVisible = ShowWindow(window, SW_HIDE);
    giveUpFocus(window);
    HWND before = 0;
    {
        Locked guard(tables_lock);
        Window* moved = find(window);
        Window* above = parentOf(parent);
        if (!moved || (parent && parent != desktop_window && !above) || dependsOn(above, *moved)) return 0;
        before = moved->parent ? moved->parent->handle : desktop_window;
        unlink(*moved);
        moved->parent = above;
        putBehind(*moved, behindTopmost(*moved));
        if (above) passOwnershipOn(*moved);
    }
    if (wasVisible) ShowWindow(window, SW_SHOW);
    return before;
}

int32_t IsChild(HWND parent, HWND window) {
    Locked guard(tables_lock);
    const Window *inner = find(window), *outer = find(parent);
    return inner && outer && inner != outer && isWithin(inner, *outer);
}

HWND GetDlgItem(HWND parent, int32_t id) {
    Locked guard(tables_lock);
    const Window* above = find(parent);
    const Window* child = above ? above->front : nullptr;
    while (child && child->id != static_cast<uint32_t>(id)) child = child->below;
    return handleOf(child);
}

int32_t GetDlgCtrlID(HWND window) {
    return static_cast<int32_t>(GetWindowLongA(window, GWL_ID));
}

HWND WindowFromPoint(POINT point) {
    const std::vector<HWND> found = windowsAt(point);
    return found.empty() ? 0 : found.front();
}

HWND ChildWindowFromPoint(HWND parent, POINT point) {
    Locked guard(tables_lock);
    const Window* above = find(parent);
    if (!above || !RECT{0, 0, above->client.width(), above->client.height()}.contains(point)) return 0;
    const Window* child = above->front;
    while (child && !child->place.contains(point)) child = child->below;
    return child ? child->handle : parent;
}

HWND FindWindowA(const char* className, const char* title) {
    Locked guard(tables_lock);
    const Window* each = frontOfDesktop();
    while (each && ((className && _stricmp(each->windowClass->name.c_str(), className) != 0) ||
                    (title && _stricmp(each->title.c_str(), title) != 0)))
        each = each->below;
    return handleOf(each);
}

int32_t EnumWindows(WNDENUMPROC procedure, intptr_t value) {
    return enumerate(childrenOf(0), procedure, value);
}

int32_t EnumThreadWindows(uint32_t thread, WNDENUMPROC procedure, intptr_t value) {
    for (const HWND each : childrenOf(0))
        if (GetWindowThreadId(each) == thread && !procedure(each, value)) return 0;
    return 1;
}

int32_t EnumChildWindows(HWND parent, WNDENUMPROC procedure, intptr_t value) {
    const auto all = withinMemory(std::vector<HWND>(), [&] {
        std::vector<HWND> found;
        Locked guard(tables_lock);
        if (const Window* above = find(parent)) addBelow(*above, found);
        return found;
    });
    return enumerate(all, procedure, value);
}
