/*
 * Tells the display what changes in the top-level windows, and remembers what it was told.
 * showChanges takes a snapshot under the tables' lock, compares it with the remembered one and
 * passes on just the differences; a window is opened there the first time it is found visible, and
 * showEnd closes and forgets it. Reports from the display go the other way: notePlace and
 * noteState write them into the same table, so that they aren't sent back as changes. Pixels go
 * separately, from each thread for its own windows.
 */
#include "toolkit/windows/showing.h"

#include <unordered_map>

#include "platform/clock.h"
#include "platform/code_page.h"
#include "platform/lasting.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/drawing/icon.h"
#include "toolkit/input.h"
#include "toolkit/windows/paint_state.h"
#include "toolkit/windows/placing.h"

namespace platform::windows {

using namespace presenting;

namespace {

struct Told {   // what the display knows of a window
    Look look;
    Box place;
    uint32_t serial = 0;   // of the last request for a place
    State state = State::hidden;
};

CRITICAL_SECTION told_lock;   // guards the table; held while the presenter is called, which never waits

struct ToldWindows : std::unordered_map<HWND, Told> {};

Told* find(HWND window, const ToldWindows& table) {
    const auto found = table.find(window);
    // Callers change the entry through this pointer, so it is good only while they hold told_lock.
    return found == table.end() ? nullptr : const_cast<Told*>(&found->second);
}

std::vector<uint32_t> iconPixels(HICON handle) {
    const auto* icon = handle ? drawing::findAs<drawing::Icon>(handle) : nullptr;
    return icon && icon->width == 32 && icon->height == 32 ? drawing::coveringPixels(*icon) : std::vector<uint32_t>();
}

// Menus, drop-downs and tips have no caption and never the focus.
Kind kindOf(const Window& window) {
    // WS_CAPTION consists of two bits, one of them WS_BORDER; a mere border must not count as a
    // caption.
    const bool hasCaption = (window.style & WS_CAPTION) == WS_CAPTION;
    if (isChildStyle(window.style)) return Kind::popup;
    if (!hasCaption && window.extendedStyle & (WS_EX_TOOLWINDOW | WS_EX_TOPMOST)) return Kind::popup;
    return window.owner || window.extendedStyle & WS_EX_DLGMODALFRAME ? Kind::dialog : Kind::frame;
}

Told toldOf(const Window& window) {   // under the tables' lock; without the limits of its size
    const uint32_t style = window.style;
    const HICON icon = window.icon ? window.icon : window.windowClass->values.icon;
    Told now{.look = {.kind = kindOf(window),
                      .owner = window.owner ? window.owner->handle : 0,
                      .enabled = !(style & WS_DISABLED),
                      .modal = window.owner && window.owner->style & WS_DISABLED,
                      .caption = (style & WS_CAPTION) == WS_CAPTION,
                      .resizable = (style & WS_THICKFRAME) != 0,
                      .closable = style & WS_SYSMENU && !(window.windowClass->values.style & CS_NOCLOSE),
                      .minimizable = (style & WS_MINIMIZEBOX) != 0,
                      .maximizable = (style & WS_MAXIMIZEBOX) != 0,
                      .topmost = (window.extendedStyle & WS_EX_TOPMOST) != 0,
                      .title = inUtf8(window.title),   // window managers ignore any other
                      .icon = iconPixels(icon)},
             .place = {}};
    const RECT inside = shownPart(window);
    now.place = {inside.left, inside.top, inside.width(), inside.height()};
    now.state = !window.isVisible()   ? State::hidden
                : style & WS_MINIMIZE ? State::minimized
                : style & WS_MAXIMIZE ? State::maximized
                                      : State::normal;
    return now;
}

void takeLimits(HWND window, Look& look) {
    const RECT place = windowPlace(window);
    // Asked without the lock, since the window's own procedure answers. The window may be gone
    // afterwards, so it is looked up again below.
    const MINMAXINFO limits = limitsOf(window);
    Locked guard(tables_lock);
    const Window* found = windows::find(window);
    if (!found) return;
    const RECT inside = shownPart(*found);
    // The limits are for the whole window, the display gets them for the inside. If the frame
    // takes 8 of the width, a least width of 112 becomes 104.
    const int32_t width = place.width() - inside.width(), height = place.height() - inside.height();
    look.minimumWidth = std::max(limits.minimumTrack.x - width, 1);
    look.minimumHeight = std::max(limits.minimumTrack.y - height, 1);
    look.maximumWidth = std::max(limits.maximumTrack.x - width, 1);
    look.maximumHeight = std::max(limits.maximumTrack.y - height, 1);
}

// The limits are asked for once, when a window is opened. toldOf leaves them out, so without this
// a later comparison would find a difference and the display would lose them.
void keepLimits(const Look& from, Look& to) {
    to.minimumWidth = from.minimumWidth;
    to.minimumHeight = from.minimumHeight;
    to.maximumWidth = from.maximumWidth;
    to.maximumHeight = from.maximumHeight;
}

// Another one is there for which the owner waits: what a timer opens beside it must not lie over that question.
bool isBesideDialog(HWND window) {
    // tell gets here with told_lock held, so the order is told_lock, then tables_lock. Code that
    // holds tables_lock must not wait for told_lock, or two threads could block each other.
    Locked guard(tables_lock);
    const Window* const found = windows::find(window);
    for (const Window* each = frontOfDesktop(); found && each; each = each->below)
        if (each != found && each->owner && each->owner == found->owner && canBeSeen(each) && canWork(each))
            return true;
    return false;
}

void tell(Presenter& presenter, HWND window, Told& before, Told now) {
    keepLimits(before.look, now.look);
    // One that is shown already doesn't become modal: the window manager would give it the keyboard at once.
    const bool isNew = before.state == State::hidden;
    // One that was hidden becomes modal only if it is enabled itself and no other dialog of the
    // same owner is in use. A shown one keeps what it had, and loses it when its owner is enabled
    // again.
    now.look.modal = now.look.modal && (isNew ? now.look.enabled && !isBesideDialog(window) : before.look.modal);
    if (now.look != before.look) presenter.look(window, now.look);
    now.serial = before.serial;
    const bool isPlaced =
        now.state == State::normal || now.state == State::hidden;   // else the window manager's choice
    // Each request gets a new number, by which notePlace knows late answers to earlier ones.
    if (isPlaced && now.place != before.place) presenter.place(window, now.place, ++now.serial);
    // Last, so that the window appears with its look and place already told.
    if (now.state != before.state) presenter.show(window, now.state);
    before = std::move(now);
}

}   // namespace

void showChanges(HWND window) {
    Presenter* const to = presenter();
    if (!to) return;
    withinMemory(false, [&] {
        Told now;
        bool anywhere = false;
        {
            Locked guard(tables_lock);
            const Window* found = windows::find(window);
            if (!found || found->parent || found->onlyMessages) return false;
            now = toldOf(*found);
            anywhere = found->anywhere;
        }
        auto& table = lasting<ToldWindows>();
        bool isNew = false;
        {
            Locked guard(told_lock);
            isNew = !table.contains(window);
        }
        if (isNew && now.state == State::hidden) return false;
        if (isNew && now.look.resizable) takeLimits(window, now.look);   // asks the window, so without any lock
        Locked guard(told_lock);
        if (isNew) {
            to->open(window, now.look, now.place, anywhere);
            Told& opened = table[window] = now;
            // Remembered as hidden, it differs from a visible `now`, so tell sends the state right
            // after opening.
            opened.state = State::hidden;
        }
        tell(*to, window, table[window], std::move(now));
        return true;
    });
}

void showActivation(HWND window) {
    Presenter* const to = presenter();
    Locked guard(told_lock);
    if (to && find(window, lasting<ToldWindows>())) to->activate(window);
}

void showEnd(HWND window) {
    Presenter* const to = presenter();
    Locked guard(told_lock);
    // The entry goes even when there is no display; close is called just for a window that had
    // been opened.
    if (lasting<ToldWindows>().erase(window) && to) to->close(window);
}

void showPointer(HWND window) {
    Presenter* const to = presenter();
    if (!to) return;
    withinMemory(false, [&] {
        const HCURSOR cursor = GetCursor();
        const auto* icon = cursor ? drawing::findAs<drawing::Icon>(cursor) : nullptr;
        PointerShape shape;
        if (icon) shape.number = icon->number;
        // A shape with a number goes as that number alone; one without needs its pixels and hot
        // spot.
        if (icon && !icon->number)
            shape = {0,
                     icon->width,
                     icon->height,
                     static_cast<int32_t>(icon->hotX),
                     static_cast<int32_t>(icon->hotY),
                     drawing::coveringPixels(*icon)};
        to->pointer(window, shape);
        return true;
    });
}

void showPixels() {
    Presenter* const to = presenter();
    if (!to) return;
    withinMemory(false, [&] {
        for (const HWND window : childrenOf(0)) {
            std::shared_ptr<drawing::Picture> picture;
            {
                Locked guard(tables_lock);
                const Window* found = windows::find(window);
                // Windows of other threads are left to those threads. The shared pointer keeps the
                // picture, and the pixels passed on below, alive after the lock is gone.
                if (found && found->thread == GetCurrentThreadId() && found->paint) picture = found->paint->picture;
            }
            if (!picture) continue;
            std::vector<Box> boxes;
            const drawing::Region changes = picture->takeChanges();
            for (const RECT& each : changes.rectangles())
                boxes.push_back({each.left, each.top, each.width(), each.height()});
            if (boxes.empty()) continue;
            const Pixels pixels{picture->pixels, picture->stride, picture->width, picture->height, picture->scale};
            Locked guard(told_lock);
            if (find(window, lasting<ToldWindows>())) to->changed(window, pixels, boxes);
        }
        return true;
    });
}

void showPixelsInTime() {
    constexpr uint32_t interval = 15;   // milliseconds
    thread_local uint32_t last = 0;
    // Unsigned, so it holds when the tick count wraps: from 0xFFFFFFFA to 4 are 10 ms, which is
    // less than 15.
    if (!presenter() || GetTickCount() - last < interval) return;
    showPixels();
    // Read again, so that the time spent on showing doesn't count as part of the interval.
    last = GetTickCount();
}

bool notePlace(HWND window, Box place, uint32_t serial) {
    Locked guard(told_lock);
    Told* known = find(window, lasting<ToldWindows>());
    // A report that answers an older request is dropped, as a newer place has been asked for
    // since: after request 3, one with serial 2 changes nothing.
    if (!known || serial != known->serial || place == known->place) return false;
    known->place = place;
    return true;
}

bool noteState(HWND window, State state) {
    Locked guard(told_lock);
    Told* known = find(window, lasting<ToldWindows>());
    // A window that was told to hide stays hidden here, whatever the display still reports about
    // it.
    if (!known || known->state == State::hidden || state == known->state) return false;
    known->state = state;
    return true;
}

}   // namespace platform::windows
