// Where windows lie, and points between them and the screen.

#include "toolkit/windows/window_record.h"

using namespace platform::windows;

namespace {

// The client area on the screen; for the desktop and for 0 that is the screen itself. False for no window.
bool clientOf(HWND window, RECT& client) {
    client = {};
    if (!window) return true;
    if (window == desktop_window) {
        client = {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
        return true;
    }
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return false;
    client = clientOnScreen(*found);
    return true;
}

}   // namespace

int32_t GetWindowRect(HWND window, RECT* rectangle) {
    if (window == desktop_window) return clientOf(window, *rectangle);
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return 0;
    *rectangle = placeOnScreen(*found);
    return 1;
}

int32_t GetClientRect(HWND window, RECT* rectangle) {
    RECT client;
    if (!window || !clientOf(window, client)) return 0;
    *rectangle = {0, 0, client.width(), client.height()};
    return 1;
}

RECT platform::windowPlace(HWND window) {
    RECT place;
    GetWindowRect(window, &place);
    return place;
}

RECT platform::clientArea(HWND window) {
    RECT client;
    GetClientRect(window, &client);
    return client;
}

RECT platform::mapped(RECT place, HWND from, HWND to) {
    MapWindowPoints(from, to, reinterpret_cast<POINT*>(&place), 2);
    return place;
}

POINT platform::mapped(POINT point, HWND from, HWND to) {
    MapWindowPoints(from, to, &point, 1);
    return point;
}

int32_t ClientToScreen(HWND window, POINT* point) {
    RECT client;
    if (!window || !clientOf(window, client)) return 0;
    *point = {point->x + client.left, point->y + client.top};
    return 1;
}

int32_t ScreenToClient(HWND window, POINT* point) {
    RECT client;
    if (!window || !clientOf(window, client)) return 0;
    *point = {point->x - client.left, point->y - client.top};
    return 1;
}

int32_t MapWindowPoints(HWND from, HWND to, POINT* points, uint32_t count) {
    RECT origin, target;
    if (!clientOf(from, origin) || !clientOf(to, target)) return 0;
    const int32_t x = origin.left - target.left, y = origin.top - target.top;
    for (uint32_t i = 0; i < count; ++i) points[i] = {points[i].x + x, points[i].y + y};
    return static_cast<int32_t>(platform::halves(x, y));
}
