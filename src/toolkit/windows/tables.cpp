// The table of windows, and the tree that links them.
//
// A window's number is never used again, so a stale one finds nothing.

#include <atomic>
#include <memory>
#include <new>
#include <unordered_map>

#include "platform/lasting.h"
#include "platform/within_memory.h"
#include "toolkit/windows/window_record.h"

namespace platform::windows {

// Keeps the records of all windows in one map and links siblings from front to back; those without
// a parent hang from the table itself. `link`, `unlink` and `removeWindow` keep the pointers
// between records in step, and pointers from `find` are good only while `tables_lock` is held. For
// a window's thread and procedure each thread keeps a few answers of its own, checked against a
// shared counter, so that a hit takes no lock. Whatever makes such answers stale has to call
// `forgetTargets`.
CRITICAL_SECTION tables_lock;

namespace {

struct Table {
    std::unordered_map<HWND, Window> windows;   // a record stays at its address
    // The first window gets the number after the desktop's, which has no record itself.
    HWND last = desktop_window;
    Window *front = nullptr, *back = nullptr;
};

Table& table() {
    return lasting<Table>();
}

// A null parent stands for the top level. The reference lets `link` and `unlink` set the ends of
// either list alike.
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
    // A miss changes the thread's last error, which callers that only ask must put back.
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

// Climbs in turns with `clientOnScreen`. With a parent at 100,100 whose client area starts at
// 4,23, a child at 10,10 is at 114,133 on the screen.
RECT placeOnScreen(const Window& window) {
    if (!window.parent) return window.place;
    const RECT around = clientOnScreen(*window.parent);
    return window.place.movedBy(around.left, around.top);
}

// The new record is in no order until `link` is called. The number is used up only once the record
// is in the map.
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
        // Before the parent is cleared, because `unlink` finds the ends of the list through it.
        unlink(child);
        child.parent = nullptr;
        child.onlyMessages = true;
    });
    // Without this, owned windows would keep a pointer to an erased record. A window with a parent
    // is not searched for as an owner.
    for (Window* top = table().front; top && !window.parent; top = top->below)
        if (top->owner == &window) top->owner = nullptr;
    table().windows.erase(window.handle);
    forgetTargets();
}

// Puts the window directly below `above`, or in front if that is null. With A before B, linking C
// below A gives A, C, B. The window must be in no order before.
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

bool canWork(const Window* window) {
    while (window && !(window->style & can_not_work)) window = window->parent;
    return !window;
}

bool canBeSeen(const Window* window) {
    while (window && window->isVisible()) window = window->parent;
    return !window;
}

// Follows the parent, or the owner where there is no parent. A window also depends on itself, so
// callers leave that one out.
bool dependsOn(const Window* window, const Window& other) {
    while (window && window != &other) window = window->parent ? window->parent : window->owner;
    return window;
}

namespace {

// Starts at 1 while empty entries hold 0, so an unused entry never passes for an answer about
// window 0.
std::atomic<uint64_t> target_changes{1};

struct KnownTarget {
    uint64_t changes = 0;
    HWND window = 0;
    Target target;
};

// What the thread has asked about last; good as long as nothing has changed. It lies apart, since a library has little room for
// data of threads.
struct KnownWindows {
    static constexpr size_t count = 8;
    KnownTarget targets[count];
    KnownProperty properties[count];
};
constinit thread_local KnownWindows* known_windows = nullptr;

KnownWindows* knownWindows() {   // null without memory, and at the end of the thread
    struct Own {
        std::unique_ptr<KnownWindows> block{new (std::nothrow) KnownWindows};
        Own() { known_windows = block.get(); }
        ~Own() { known_windows = nullptr; }
    };
    if (known_windows) return known_windows;
    // Built once for each thread. After its end, or without memory, the pointer stays null and
    // callers do without the block.
    thread_local const Own own;
    return known_windows;
}

}   // namespace

void forgetTargets() {
    target_changes.fetch_add(1, std::memory_order_release);
}

uint64_t targetChanges() {
    return target_changes.load(std::memory_order_acquire);
}

// Only picks the slot: window 5 with atom 3 and window 4 with atom 2 both get 6, so the caller
// must check whose entry it is.
KnownProperty* knownProperty(HWND window, uint32_t atom) {
    KnownWindows* known = knownWindows();
    return known ? &known->properties[(window ^ atom) % KnownWindows::count] : nullptr;
}

Target targetOf(HWND window) {
    // Read before the lookup: if something changes in between, the entry carries the old count and
    // is refused next time.
    const uint64_t changes = targetChanges();
    KnownWindows* all = knownWindows();
    KnownTarget* known = all ? &all->targets[window % KnownWindows::count] : nullptr;
    if (known && known->window == window && known->changes == changes) return known->target;
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return {};
    const Target target{found->thread, found->procedure};
    if (known) *known = {changes, window, target};
    return target;
}

// Numbers from front to back, copied so that callers can go on without the lock; by then some may
// be gone.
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
    // Asking about a stale window should not disturb the last error, which `find` sets.
    const uint32_t error = GetLastError();
    const bool exists = platform::windows::targetOf(window).thread != 0;
    SetLastError(error);
    return exists || window == platform::windows::desktop_window;
}

uint32_t GetWindowThreadId(HWND window) {
    return platform::windows::targetOf(window).thread;
}
