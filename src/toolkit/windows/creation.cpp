// How windows begin and end.
//
// A procedure gets messages about its window before the creator has its number, and may destroy it meanwhile. So each step
// looks the window up again. The end goes twice through the window and all below it: first everybody learns of it while all
// are still there (WM_DESTROY, parents first), then they go one by one (WM_NCDESTROY, children first).

#include "toolkit/windows/creation.h"

#include <algorithm>
#include <atomic>

#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/menu.h"
#include "toolkit/messages/message_queue.h"
#include "toolkit/windows/activation.h"
#include "toolkit/windows/classes.h"
#include "toolkit/windows/placing.h"
#include "toolkit/windows/showing.h"
#include "toolkit/windows/thread_state.h"

using namespace platform;
using namespace platform::windows;

namespace {

Window recordOf(ClassRecord& windowClass, const CREATESTRUCTA& wish) {
    return {.handle = 0,
            .windowClass = &windowClass,
            .thread = GetCurrentThreadId(),
            .procedure = windowClass.values.procedure,
            .title = wish.title ? wish.title : "",
            .style = wish.style,
            .extendedStyle = wish.extendedStyle,
            .id = wish.menu,
            .instance = wish.instance,
            .place = {wish.x, wish.y, wish.x + wish.width, wish.y + wish.height},
            .client = {0, 0, wish.width, wish.height},
            .normalPlace = {wish.x, wish.y, wish.x + wish.width, wish.y + wish.height},
            .extra = std::vector<uint8_t>(windowClass.values.extraBytes),
            .properties = {},
            .paint = nullptr};
}

// Nothing new comes into a window that ends, nor to one whose own windows go before it: else an end that makes another one never ends.
// But for a question, which goes with its answer.
bool isEnding(Window* above, const Window& wanted) {
    if (!isChildStyle(wanted.style))
        return above && above->top()->endsOwned && !(wanted.extendedStyle & WS_EX_DLGMODALFRAME);
    while (above && !above->ending) above = above->parent;
    return above;
}

// Parent and owner are one argument of the calls that create windows.
bool linkNew(Window& window, HWND given) {
    Window* above = given && given != desktop_window ? find(given) : nullptr;
    if (given && given != desktop_window && !above) return false;
    const bool isChild = isChildStyle(window.style);
    if (isEnding(above, window)) return false;
    if (isChild)
        window.parent = above;
    else if (above)
        window.owner = above->top();
    if (window.owner) window.extendedStyle |= window.owner->extendedStyle & WS_EX_TOPMOST;
    if (isChild)
        link(window, above ? above->back : backOfDesktop());
    else
        putBehind(window, behindTopmost(window));
    return true;
}

HWND insert(const CREATESTRUCTA& wish, uint32_t style, bool anywhere) {
    Locked guard(tables_lock);
    ClassRecord* windowClass = findClass(wish.className, wish.instance);
    if (!windowClass) return 0;
    Window& window = addWindow(recordOf(*windowClass, wish));
    window.style = style;
    window.anywhere = anywhere;
    ++windowClass->windows;
    if (linkNew(window, wish.parent)) return window.handle;
    --windowClass->windows;
    removeWindow(window);
    return 0;
}

// What a program leaves open: each new window a little further down and to the right.
void chooseDefaults(CREATESTRUCTA& wish) {
    static std::atomic<int32_t> windows{0};
    if (wish.x != CW_USEDEFAULT && wish.width != CW_USEDEFAULT) return;
    const RECT work = isChildStyle(wish.style) ? RECT{} : workArea();
    if (wish.x == CW_USEDEFAULT) {
        const int32_t step = GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYFRAME);
        const int32_t shift = isChildStyle(wish.style) ? 0 : step * (1 + windows++ % 8);
        wish.x = work.left + shift;
        wish.y = work.top + shift;
    }
    if (wish.width == CW_USEDEFAULT) {
        wish.width = work.width() * 3 / 4;
        wish.height = work.height() * 3 / 4;
    }
}

void finishEnd(HWND window);

HWND create(CREATESTRUCTA& wish) {
    const bool anywhere = wish.x == CW_USEDEFAULT;
    chooseDefaults(wish);
    wish.width = std::clamp(wish.width, 0, largest_size);
    wish.height = std::clamp(wish.height, 0, largest_size);
    uint32_t style = wish.style & ~(WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE);
    if (!isChildStyle(style)) style |= WS_CLIPSIBLINGS;
    if (!(style & (WS_CHILD | WS_POPUP))) style |= WS_CAPTION;
    const HWND window = withinMemory(0u, [&] { return insert(wish, style, anywhere); });
    if (!window) return 0;

    if (hasSizingLimits(style)) {
        const MINMAXINFO limits = limitsOf(window);
        wish.width = std::clamp(wish.width, limits.minimumTrack.x, limits.maximumTrack.x);
        wish.height = std::clamp(wish.height, limits.minimumTrack.y, limits.maximumTrack.y);
        Locked guard(tables_lock);
        if (Window* found = find(window)) {
            found->place.right = found->place.left + wish.width;
            found->place.bottom = found->place.top + wish.height;
        }
    }
    const auto record = reinterpret_cast<intptr_t>(&wish);
    if (!SendMessageA(window, WM_NCCREATE, 0, record)) {
        if (IsWindow(window)) finishEnd(window);
        return 0;
    }
    calculateClient(window);
    if (SendMessageA(window, WM_CREATE, 0, record) == -1) DestroyWindow(window);
    if (!IsWindow(window)) return 0;
    tellSizeAndPlace(window);
    tellParents(window, WM_CREATE);
    if (wish.style & WS_VISIBLE)
        ShowWindow(window, wish.style & WS_MAXIMIZE   ? SW_SHOWMAXIMIZED
                           : wish.style & WS_MINIMIZE ? SW_SHOWMINIMIZED
                                                      : SW_SHOW);
    return IsWindow(window) ? window : 0;
}

// ---- the end -----------------------------------------------------------------------------------------------------------

bool beginEnd(HWND window) {   // false when it is ending already, for instance when it is destroyed in its WM_DESTROY
    Locked guard(tables_lock);
    Window* found = find(window);
    return found && !std::exchange(found->ending, true);
}

const Window* firstNotEnding(const Window* around) {   // within it, at any depth
    for (const Window* child = around ? around->front : nullptr; child; child = child->below) {
        const Window* const found = child->ending ? firstNotEnding(child) : child;
        if (found) return found;
    }
    return nullptr;
}

// Of two windows that end within each other, the inner one may have begun: what it has not told yet hears of it here.
void tellEnd(HWND window) {
    const auto next = [=] {
        Locked guard(tables_lock);
        const Window* const found = firstNotEnding(find(window));
        return found ? found->handle : 0;
    };
    if (!beginEnd(window)) return;
    SendMessageA(window, WM_DESTROY, 0, 0);
    while (const HWND inner = next()) tellEnd(inner);
}

HWND firstChild(HWND window) {   // 0 for none
    Locked guard(tables_lock);
    const Window* const parent = find(window);
    return parent && parent->front ? parent->front->handle : 0;
}

struct Menus {   // of a window; they end with it
    HMENU bar = 0, system = 0;
    void end() const {
        for (const HMENU menu : {bar, system})
            if (IsMenu(menu)) DestroyMenu(menu);
    }
};

Menus menusOf(const Window& window) {
    return {isChildStyle(window.style) ? 0 : window.id, window.systemMenu};
}

void finishEnd(HWND window) {
    const uint32_t thread = GetWindowThreadId(window);
    while (const HWND child = firstChild(window)) finishEnd(child);
    SendMessageA(window, WM_NCDESTROY, 0, 0);
    while (const HWND late = firstChild(window)) {   // made in its last messages
        tellEnd(late);
        finishEnd(late);
    }
    const bool wasActive = GetActiveWindow() == window;   // it got that back in its last messages
    forgetFocus(window);
    if (wasActive) SetFocus(0);
    bool wasShown = false;
    Menus menus;
    {
        Locked guard(tables_lock);
        if (Window* gone = find(window)) {
            wasShown = gone->wasShown;
            menus = menusOf(*gone);
            --gone->windowClass->windows;
            removeWindow(*gone);
        }
    }
    menus.end();
    if (wasShown) showEnd(window);
    forgetWindow(thread, window);
}

HWND firstOwned(HWND owner) {   // 0 for none, and new ones may come again
    Locked guard(tables_lock);
    Window* const found = find(owner);
    if (!found) return 0;
    found->endsOwned = true;
    for (const Window* each = frontOfDesktop(); each; each = each->below)
        if (each->owner && each->owner->handle == owner && !each->ending && each->thread == GetCurrentThreadId())
            return each->handle;
    found->endsOwned = false;
    return 0;
}

struct Kind {
    bool onlyMessages = true, isTop = false, isVisible = false, isEnding = true;
};

Kind kindOf(HWND window) {
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return {};
    return {found->onlyMessages, !found->parent, found->isVisible(), found->ending};
}

// Hides the window, and lets another one have what it had: the focus, the mouse, the activation.
void retire(HWND window, const Kind& kind) {
    while (const HWND owned = kind.isTop ? firstOwned(window) : 0) DestroyWindow(owned);
    if (!kind.isTop) tellParents(window, WM_DESTROY);
    if (kind.isVisible) {
        if (kind.isTop)
            SetWindowPos(window, 0, 0, 0, 0, 0,
                         SWP_HIDEWINDOW | SWP_NOACTIVATE | SWP_NOZORDER | SWP_NOMOVE | SWP_NOSIZE);
        else
            ShowWindow(window, SW_HIDE);
    }
    giveUpFocus(window);
}

}   // namespace

void platform::windows::tellParents(HWND window, uint32_t message, POINT point) {
    struct Above {
        HWND parent = 0;
        uint32_t id = 0;
    };
    const auto above = [](HWND from) -> Above {
        Locked guard(tables_lock);
        const Window* found = find(from);
        if (!found || !found->parent || found->extendedStyle & WS_EX_NOPARENTNOTIFY) return {};
        return {found->parent->handle, found->id};
    };
    const bool isChild = message == WM_CREATE || message == WM_DESTROY;
    const uint32_t word = halves(static_cast<int32_t>(message), isChild ? static_cast<int32_t>(above(window).id) : 0);
    for (HWND each = above(window).parent; each; each = above(each).parent) {
        POINT inside = point;
        if (!isChild) ScreenToClient(each, &inside);
        SendMessageA(each, WM_PARENTNOTIFY, word, static_cast<int32_t>(isChild ? window : halves(inside.x, inside.y)));
    }
}

void platform::forgetWindows(uint32_t thread) {
    const auto removeOne = [&](Menus& menus, HWND& shown) {
        Locked guard(tables_lock);
        Window* gone = anyOf(thread);
        if (!gone) return false;
        menus = menusOf(*gone);
        shown = gone->wasShown ? gone->handle : 0;
        --gone->windowClass->windows;
        removeWindow(*gone);
        return true;
    };
    HWND shown = 0;
    for (Menus menus; removeOne(menus, shown);) {
        menus.end();
        if (!shown) continue;
        forgetFocus(shown);
        showEnd(shown);
    }
}

HWND CreateWindowExA(uint32_t extendedStyle, const char* className, const char* title, uint32_t style, int32_t x,
                     int32_t y, int32_t width, int32_t height, HWND parent, uint32_t menu, HMODULE instance,
                     void* creationData) {
    if (!anyMessage()) return 0;   // from here on the thread has a queue
    thread_state.hasWindows = true;
    SystemClasses::beThere();
    CREATESTRUCTA wish{creationData, instance, menu,      parent,       height, width, y, x,
                       style,        title,    className, extendedStyle};
    return create(wish);
}

HWND CreateWindowA(const char* className, const char* title, HWND parent, void* creationData) {
    if (!anyMessage()) return 0;
    CREATESTRUCTA wish{creationData, nullptr, 0, parent, 0, 0, 0, 0, 0, title, className, 0};
    const HWND window = withinMemory(0u, [&] {
        Locked guard(tables_lock);
        Window* above = parent ? find(parent) : nullptr;
        ClassRecord* windowClass = findClass(className, nullptr);
        if (!windowClass || (parent && !above)) return 0u;
        Window& made = addWindow(recordOf(*windowClass, wish));
        made.onlyMessages = true;
        made.parent = above;
        if (above) link(made, above->back);
        ++windowClass->windows;
        return made.handle;
    });
    if (!window) return 0;
    if (SendMessageA(window, WM_CREATE, 0, reinterpret_cast<intptr_t>(&wish)) == -1) DestroyWindow(window);
    return IsWindow(window) ? window : 0;
}

int32_t DestroyWindow(HWND window) {
    const uint32_t thread = GetWindowThreadId(window);
    if (!thread) return 0;
    if (thread != GetCurrentThreadId()) return refuse(ERROR_ACCESS_DENIED);
    const Kind kind = kindOf(window);
    if (kind.isEnding) return 1;
    if (!kind.onlyMessages) retire(window, kind);
    tellEnd(window);
    if (IsWindow(window)) finishEnd(window);
    return 1;
}
