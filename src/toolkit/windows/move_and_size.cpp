// The window follows the pointer or the arrow keys at once. It hears of each place before it gets there (WM_MOVING,
// WM_SIZING) and may change it; WM_GETMINMAXINFO tells its limits. Escape puts it back.

#include "toolkit/windows/move_and_size.h"

#include "toolkit/input.h"
#include "toolkit/windows/mouse_loop.h"
#include "toolkit/windows/placing.h"

namespace platform::windows {

namespace {

constexpr int32_t key_step = 8;   // pixels; 1 with the control key

struct Edges {
    bool left = false, top = false, right = false, bottom = false;
};
constexpr Edges edges_of[] = {{},
                              {.left = true},
                              {.right = true},
                              {.top = true},
                              {.left = true, .top = true},
                              {.top = true, .right = true},
                              {.bottom = true},
                              {.left = true, .bottom = true},
                              {.right = true, .bottom = true}};

MINMAXINFO limitsOf(HWND window) {
    const int32_t width = GetSystemMetrics(SM_CXSCREEN) + 2 * GetSystemMetrics(SM_CXFRAME),
                  height = GetSystemMetrics(SM_CYSCREEN) + 2 * GetSystemMetrics(SM_CYFRAME);
    MINMAXINFO limits{};
    limits.maximumSize = limits.maximumTrack = {width, height};
    limits.minimumTrack = {GetSystemMetrics(SM_CXMIN), GetSystemMetrics(SM_CYMIN)};
    SendMessageA(window, WM_GETMINMAXINFO, 0, reinterpret_cast<intptr_t>(&limits));
    return limits;
}

int32_t within(int32_t value, int32_t from, int32_t to) {
    return std::clamp(value, from, std::max(from, to));
}

// How far the corner may go from `place`: people get a window back by its title bar, beside the buttons there.
RECT wayWithin(HWND parent, const RECT& place) {
    if (!parent) return {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};
    const RECT room = mapped(clientArea(parent), parent, 0).movedBy(-place.left, -place.top);
    const int32_t title = GetSystemMetrics(SM_CYFRAME) + GetSystemMetrics(SM_CYCAPTION);
    const int32_t seen = std::min(place.width(), 5 * title);
    return {room.left + seen - place.width(), room.top, room.right - seen, room.bottom - title};
}

class Drag {
public:
    Drag(HWND window, uint32_t edge, bool moves)
        : window_(window),
          parent_(isChildStyle(styleOf(window)) ? GetParent(window) : 0),
          edge_(edge),
          moves_(moves),
          first_(windowPlace(window)),
          way_(wayWithin(parent_, first_)) {
        start_ = pointOf(static_cast<intptr_t>(GetMessagePos()));
        place_ = first_;
        if (!moves) limits_ = limitsOf(window);
    }

    void run() {
        SendMessageA(window_, WM_ENTERSIZEMOVE, 0, 0);
        const bool ended = withMouse(window_, [&](const MSG& message, POINT pointer) {
            if (message.message == WM_LBUTTONUP) return false;
            if (message.message == WM_KEYDOWN) return key(static_cast<int32_t>(message.word), pointer);
            if (message.message == WM_MOUSEMOVE) follow({pointer.x - start_.x, pointer.y - start_.y});
            return true;
        });
        if (!ended && IsWindow(window_)) place(first_);
        SendMessageA(window_, WM_EXITSIZEMOVE, 0, 0);
    }

private:
    bool key(int32_t number, POINT pointer) {
        const int32_t step = GetKeyState(VK_CONTROL) < 0 ? 1 : key_step;
        switch (number) {
        case VK_ESCAPE: place(first_); return false;
        case VK_RETURN: return false;
        case VK_LEFT:
            choose(WMSZ_LEFT);
            start_.x += step;
            break;
        case VK_RIGHT:
            choose(WMSZ_RIGHT);
            start_.x -= step;
            break;
        case VK_UP:
            choose(WMSZ_TOP);
            start_.y += step;
            break;
        case VK_DOWN:
            choose(WMSZ_BOTTOM);
            start_.y -= step;
            break;
        default: return true;
        }
        follow({pointer.x - start_.x, pointer.y - start_.y});
        return true;
    }

    void choose(uint32_t edge) {
        if (!edge_) edge_ = edge;
    }

    void follow(POINT way) {
        const Edges& edges = edges_of[edge_];
        if (moves_ || edges.left) way.x = within(way.x, way_.left, way_.right);
        if (moves_ || edges.top) way.y = within(way.y, way_.top, way_.bottom);
        RECT wanted = first_.movedBy(way.x, way.y);
        if (!moves_) {
            if (!edge_) return;
            wanted = first_;
            const POINT least = limits_.minimumTrack, most = limits_.maximumTrack;
            const int32_t width = within(first_.width() + (edges.left ? -way.x : way.x), least.x, most.x),
                          height = within(first_.height() + (edges.top ? -way.y : way.y), least.y, most.y);
            if (edges.left) wanted.left = wanted.right - width;
            if (edges.right) wanted.right = wanted.left + width;
            if (edges.top) wanted.top = wanted.bottom - height;
            if (edges.bottom) wanted.bottom = wanted.top + height;
        }
        if (wanted == place_) return;
        SendMessageA(window_, moves_ ? WM_MOVING : WM_SIZING, moves_ ? 0 : edge_, reinterpret_cast<intptr_t>(&wanted));
        place(wanted);
    }

    void place(const RECT& wanted) {
        place_ = wanted;
        const POINT corner = mapped(POINT{wanted.left, wanted.top}, 0, parent_);
        SetWindowPos(window_, 0, corner.x, corner.y, wanted.width(), wanted.height(), SWP_NOZORDER | SWP_NOACTIVATE);
    }

    const HWND window_, parent_;   // 0 for one that lies in no other
    uint32_t edge_;                // WMSZ_
    const bool moves_;
    const RECT first_, way_;
    RECT place_;
    POINT start_;   // where the pointer belongs to the first place
    MINMAXINFO limits_{};
};

}   // namespace

void moveByPerson(HWND window, uint32_t way) {
    if (IsZoomed(window)) return;
    if (way == move_by_mouse) SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    Drag(window, 0, true).run();
}

void sizeByPerson(HWND window, uint32_t edge) {
    if (IsIconic(window) || IsZoomed(window) || edge >= std::size(edges_of)) return;
    Drag(window, edge, false).run();
}

}   // namespace platform::windows
