#include "toolkit/messages/after_click.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "platform/within_memory.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/window.h"
#include "toolkit/windows/input.h"

namespace {

constexpr uint32_t look_interval = 10;   // milliseconds

struct SeenItem {
    RECT place;
    std::string name;
};

struct Moved {
    HWND window;
    std::function<void(const platform::TellSeen&)> look;
    std::function<bool(std::string_view)> hasLeft;
    std::vector<SeenItem> before;
    std::optional<uint32_t> painted = {};
    bool isNewAt(uint32_t time) const {
        return IsWindow(window) && (!painted || platform::isInputBefore(time, *painted + platform::time_to_see));
    }
};

struct Clicks {
    std::vector<std::function<void()>> waiting;
    std::vector<Moved> moved;
    POINT way{};   // from the last press or drop to what was meant
    bool isDrop = false;
};
thread_local std::unique_ptr<Clicks> clicks;

Clicks& ownClicks() {
    if (!clicks) clicks = std::make_unique<Clicks>();
    return *clicks;
}

Moved* findMoved(HWND window, uint32_t time) {
    if (!clicks) return nullptr;
    std::vector<Moved>& moved = clicks->moved;
    std::erase_if(moved, [&](const Moved& each) { return !each.isNewAt(time); });
    const auto found = std::ranges::find_if(
        moved, [&](const Moved& each) { return window == each.window || IsChild(each.window, window); });
    return found == moved.end() ? nullptr : &*found;
}

std::vector<SeenItem> seenBy(const std::function<void(const platform::TellSeen&)>& look) {
    std::vector<SeenItem> seen;
    look([&](const RECT& place, std::string_view name) {
        if (!place.isEmpty()) seen.emplace_back(place, std::string(name));
    });
    return seen;
}

// From that point to where the item is now that was seen there; nothing when it has gone.
std::optional<POINT> wayToMoved(const Moved& moved, POINT point) {
    const auto isThere = [&](const SeenItem& each) { return each.place.contains(point); };
    const auto aimed = std::ranges::find_if(moved.before, isThere);
    if (aimed == moved.before.end()) return POINT{};
    const std::vector<SeenItem> now = seenBy(moved.look);
    const auto wayTo = [&](const SeenItem& item) {
        const RECT& to = item.place;
        return POINT{std::clamp(point.x + to.left - aimed->place.left, to.left, to.right - 1) - point.x,
                     std::clamp(point.y + to.top - aimed->place.top, to.top, to.bottom - 1) - point.y};
    };
    std::optional<POINT> nearest;   // several may have one name
    for (const SeenItem& each : now) {
        if (each.name != aimed->name) continue;
        const POINT way = wayTo(each);
        if (!nearest || std::abs(way.x) + std::abs(way.y) < std::abs(nearest->x) + std::abs(nearest->y)) nearest = way;
    }
    if (nearest) return nearest;
    const auto other = std::ranges::find_if(now, isThere);
    const bool isOther = moved.hasLeft(aimed->name) ||
                         (other != now.end() && std::ranges::count(moved.before, other->name, &SeenItem::name));
    return isOther ? std::nullopt : std::optional(POINT{});
}

bool isClickOver() {
    const platform::windows::Click& last = platform::windows::thread_state.lastClick;
    const bool mayBeDoubled = last.window && GetTickCount() - last.time <= GetDoubleClickTime();
    return !platform::isClicking() && !mayBeDoubled && !GetCapture();
}

}   // namespace

bool platform::isClicking() {
    return GetKeyState(VK_LBUTTON) < 0 || GetKeyState(VK_RBUTTON) < 0 || GetKeyState(VK_MBUTTON) < 0;
}

void platform::afterClick(std::function<void()> work) {
    if (!isClicking()) return work();
    auto& waiting = ownClicks().waiting;
    waiting.push_back(std::move(work));
    if (waiting.size() > 1) return;
    // Timers come after all input.
    SetTimer(0, 0, look_interval, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        if (clicks && !clicks->waiting.empty() && !isClickOver()) return;
        KillTimer(0, timer);
        finishClick();
    });
}

void platform::finishClick() {
    if (!clicks) return;
    for (const auto& each : std::exchange(clicks->waiting, {})) each();
}

void platform::keepAim(HWND window, std::function<void(const TellSeen& tell)> look,
                       std::function<bool(std::string_view name)> hasLeft) {
    if (!isUnprompted() || findMoved(window, GetTickCount()) || !IsWindowVisible(window)) return;
    withinMemory(false, [&] {
        std::vector<SeenItem> seen = seenBy(look);
        ownClicks().moved.push_back({window, std::move(look), std::move(hasLeft), std::move(seen)});
        return true;
    });
}

platform::Drop::Drop() : isThere(windows::aim(pointOf(GetMessagePos()), static_cast<uint32_t>(GetMessageTime()))) {
    if (clicks) clicks->isDrop = true;
}

platform::Drop::~Drop() {
    if (clicks) clicks->isDrop = false;
}

POINT platform::windows::asDropped(POINT onScreen) {
    return clicks && clicks->isDrop ? asPressed(onScreen) : onScreen;
}

void platform::windows::notePainted(HWND window) {
    if (!clicks) return;
    for (Moved& each : clicks->moved)
        if (each.window == window && !each.painted) each.painted = GetTickCount();
}

POINT platform::windows::asPressed(POINT point) {
    return clicks ? POINT{point.x + clicks->way.x, point.y + clicks->way.y} : point;
}

bool platform::windows::aim(POINT point, uint32_t time) {
    if (!clicks) return true;
    clicks->way = {};
    const Moved* const there = findMoved(WindowFromPoint(point), time);
    if (!there) return true;
    const POINT inside = mapped(point, 0, there->window);
    const auto way = wayToMoved(*there, inside);
    if (way) clicks->way = *way;
    return way.has_value();
}

void platform::windows::forgetMoved() {
    if (clicks) clicks->moved.clear();
}
