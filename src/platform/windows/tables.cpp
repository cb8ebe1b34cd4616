// The table of windows, and the tree that links them.
//
// A window's number is never used again, so a stale one finds nothing.

#include <atomic>
#include <unordered_map>

#include "platform/lasting.h"
#include "platform/windows/window_record.h"
#include "platform/within_memory.h"

namespace platform::windows {

CRITICAL_SECTION tables_lock;

namespace {

struct Table {
    std::unordered_map<HWND, Window> windows;   // a record stays at its address
    HWND last = desktop_window;
    Window *front = nullptr, *back = nullptr;
};

Table& table() {
    return lasting<Table>();
}

Window*& frontOf(Window* parent) {
    return parent ? parent->front : table().front;
}

Window*& backOf(Window* parent) {
    return parent ? parent->back : table().back;
}

}   // namespace

Window* find(HWND window) {
    auto found = table().windows.find(window);
    if (found != table().windows.end()) return &found->second;
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

Window*& frontOfDesktop() {
    return table().front;
}

Window*& backOfDesktop() {
    return table().back;
}

RECT clientOnScreen(const Window& window) {
    const RECT place = placeOnScreen(window);
    return window.client.movedBy(place.left, place.top);
}

RECT placeOnScreen(const Window& window) {
    if (!window.parent) return window.place;
    const RECT around = clientOnScreen(*window.parent);
    return window.place.movedBy(around.left, around.top);
}

Window& addWindow(Window window) {
    const HWND number = table().last + 1;
    window.handle = number;
    Window& added = table().windows.emplace(number, std::move(window)).first->second;
    table().last = number;
    return added;
}

void removeWindow(Window& window) {
    unlink(window);
    eachSibling(window.front, [](Window& child) {   // of another thread; those of this one have ended before
        unlink(child);
        child.parent = nullptr;
        child.onlyMessages = true;
    });
    for (Window* top = table().front; top && !window.parent; top = top->below)
        if (top->owner == &window) top->owner = nullptr;
    table().windows.erase(window.handle);
    forgetTargets();
}

void link(Window& window, Window* above) {
    Window*& front = frontOf(window.parent);
    window.above = above;
    window.below = above ? above->below : front;
    (above ? above->below : front) = &window;
    (window.below ? window.below->above : backOf(window.parent)) = &window;
}

void unlink(Window& window) {
    Window *&front = frontOf(window.parent), *&back = backOf(window.parent);
    if (!window.above && front != &window) return;   // it is in no order
    (window.above ? window.above->below : front) = window.below;
    (window.below ? window.below->above : back) = window.above;
    window.above = window.below = nullptr;
}

Window* anyOf(uint32_t thread) {
    for (auto& [number, each] : table().windows)
        if (each.thread == thread) return &each;
    return nullptr;
}

bool isWithin(const Window* window, const Window& ancestor) {
    while (window && window != &ancestor) window = window->parent;
    return window;
}

bool dependsOn(const Window* window, const Window& other) {
    while (window && window != &other) window = window->parent ? window->parent : window->owner;
    return window;
}

namespace {

std::atomic<uint64_t> target_changes{1};

struct KnownTarget {   // of the window that the thread asked about last; good as long as nothing has changed
    uint64_t changes = 0;
    HWND window = 0;
    Target target;
};
constinit thread_local KnownTarget known_target;

}   // namespace

void forgetTargets() {
    target_changes.fetch_add(1, std::memory_order_release);
}

// Most messages go to the window that got the one before.
Target targetOf(HWND window) {
    const uint64_t changes = target_changes.load(std::memory_order_acquire);
    if (known_target.window == window && known_target.changes == changes) return known_target.target;
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return {};
    known_target = {changes, window, {found->thread, found->procedure}};
    return known_target.target;
}

std::vector<HWND> childrenOf(HWND parent) {
    return withinMemory(std::vector<HWND>(), [&] {
        std::vector<HWND> all;
        Locked guard(tables_lock);
        Window* above = parent ? find(parent) : nullptr;
        if (parent && !above) return all;
        for (const Window* each = frontOf(above); each; each = each->below) all.push_back(each->handle);
        return all;
    });
}

int32_t countOfWindows() {
    Locked guard(tables_lock);
    return static_cast<int32_t>(table().windows.size());
}

}   // namespace platform::windows

int32_t IsWindow(HWND window) {
    const uint32_t error = GetLastError();
    Locked guard(platform::windows::tables_lock);
    const bool exists = platform::windows::find(window);
    SetLastError(error);
    return exists || window == platform::windows::desktop_window;
}

uint32_t GetWindowThreadId(HWND window) {
    return platform::windows::targetOf(window).thread;
}
