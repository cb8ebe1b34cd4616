// Moving, sizing, ordering, showing and hiding: all of it is one change with one order of messages.
//
// The window may correct the wish (WM_WINDOWPOSCHANGING) and says where its client area lies (WM_NCCALCSIZE). Then the record
// changes at one moment, what became visible is marked to be painted, the window is activated if it was asked for, and
// WM_WINDOWPOSCHANGED tells what really changed. From it the default procedure makes WM_MOVE and WM_SIZE.

#include "toolkit/windows/placing.h"

#include <algorithm>
#include <optional>

#include "toolkit/message.h"
#include "toolkit/windows/activation.h"
#include "toolkit/windows/painting.h"
#include "toolkit/windows/showing.h"
#include "toolkit/windows/thread_state.h"

namespace platform::windows {

namespace {

// Two bits, tested with &, so an answer with either of them is enough.
constexpr intptr_t redraw_all = 0x300;   // in the answer to WM_NCCALCSIZE: the client area keeps no pixels

// Null counts as shown, so the parent of a top-level window can be passed as it is.
bool areShown(const Window* window) {   // this and all above it; none at all is shown
    for (; window; window = window->parent)
        if (!window->isVisible()) return false;
    return true;
}

// Walks forward from `other`, starting at its neighbour: a window is not in front of itself.
bool isInFrontOf(const Window& window, const Window& other) {
    const Window* each = other.above;
    while (each && each != &window) each = each->above;
    return each;
}

// Changes the style only, down the whole chain of owned windows. The order is left to `putBehind`,
// which has to follow with `withAllOwned`.
void setTopmost(Window& window, bool topmost) {   // with all that it owns
    const uint32_t others = window.extendedStyle & ~WS_EX_TOPMOST;
    window.extendedStyle = topmost ? others | WS_EX_TOPMOST : others;
    for (Window* each = window.parent ? nullptr : frontOfDesktop(); each; each = each->below)
        if (each->owner == &window) setTopmost(*each, topmost);
}

// Windows stay in front of their owners. Those that are already may stay where they are, unless `all` have to move.
void bringOwnedWith(Window& owner, bool all) {
    Window* taken = nullptr;   // in their order, linked by `below`
    Window** end = &taken;
    // Collects first and links afterwards, because linking while walking would change the list
    // under the walk. Without `all` it starts behind the owner, so owned windows in front of it
    // are not touched.
    eachSibling(all ? frontOfDesktop() : owner.below, [&](Window& each) {
        if (each.owner != &owner) return;
        unlink(each);
        *end = &each;
        end = &each.below;
    });
    while (Window* each = taken) {
        // Has to be read before `link`, which gives `below` a new value.
        taken = each->below;
        // `owner.above` is read anew each time, so each window lands directly in front of the
        // owner and behind the one linked before it. With X in front of the owner and A, B taken,
        // the order becomes X, A, B, owner.
        link(*each, owner.above);
        bringOwnedWith(*each, all);
    }
}

// The sibling that the window goes behind; null: in front of all.
Window* newPlaceInOrder(Window& window, HWND insertAfter) {
    Window* last = window.parent ? window.parent->back : backOfDesktop();
    // A window can't go behind itself: if it is the last already, its place is behind the one
    // above it.
    if (last == &window) last = window.above;
    Window* after = nullptr;
    switch (insertAfter) {
    case HWND_BOTTOM: after = last; break;
    case HWND_TOP:
    case HWND_TOPMOST:
    // Looks at the window's present style, so `changeRecord` must set or clear WS_EX_TOPMOST
    // before it asks for the place.
    case HWND_NOTOPMOST: after = behindTopmost(window); break;
    default:
        after = find(insertAfter);
        // A window that doesn't exist or has another parent is no valid neighbour; the window then
        // keeps its place.
        if (!after || after->parent != window.parent) return window.above;
    }
    return after == &window ? window.above : after;
}

// Carries one wish through all steps. `wish_` is the common state: the window may edit it during
// WM_WINDOWPOSCHANGING, `settle` reduces it to real changes, the later steps read its flags, and
// WM_WINDOWPOSCHANGED shows the result. Messages are sent without the lock, so the window may be
// gone after each of them and is looked up again.
class Change {
public:
    explicit Change(const WINDOWPOS& wish) : wish_(wish) {}

    bool run() {
        if (!IsWindow(wish_.window)) return false;
        if (!has(SWP_NOSENDCHANGING)) tell(WM_WINDOWPOSCHANGING);
        // Comes after the message, so that what the window wrote into the wish is completed and
        // clamped as well.
        if (!settle()) return false;
        if (has(SWP_FRAMECHANGED) || !has(SWP_NOSIZE)) askForClient();
        carryOut();
        if (!has(SWP_NOACTIVATE)) activate();
        constexpr uint32_t none = SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER;
        // Equal to `none` means that neither size, place nor order changed and no other flag in
        // the mask is set. `MoveWindow` to the present place starts with SWP_NOZORDER, `settle`
        // adds SWP_NOMOVE and SWP_NOSIZE, and nothing is told. The result is still true.
        if ((wish_.flags & (none | SWP_FRAMECHANGED | SWP_SHOWWINDOW | SWP_HIDEWINDOW | state_changed)) != none)
            tell(WM_WINDOWPOSCHANGED);
        if (has(SWP_HIDEWINDOW)) giveUpFocus(wish_.window);
        return true;
    }

private:
    // True if at least one of the given bits is set, so `!has(a | b)` means none of them.
    bool has(uint32_t flag) const { return wish_.flags & flag; }
    void tell(uint32_t message) { SendMessageA(wish_.window, message, 0, reinterpret_cast<intptr_t>(&wish_)); }
    bool settle();
    void askForClient();
    void carryOut();
    void changeRecord(Window& window);
    void activate();

    WINDOWPOS wish_;
    RECT before_, beforeClient_, place_, client_;   // client areas count from their windows
    bool isSeen_ = false;                           // before, afterwards or both
    bool keepsPixels_ = true, isTop_ = false;
};

// Leaves only those wishes that change something.
bool Change::settle() {
    Locked guard(tables_lock);
    Window* window = find(wish_.window);
    if (!window) return false;
    uint32_t& flags = wish_.flags;
    before_ = window->place;
    // Fills in what the caller left out, so that the steps after this can use all four numbers
    // whatever the flags say.
    if (flags & SWP_NOMOVE) wish_.x = before_.left, wish_.y = before_.top;
    if (flags & SWP_NOSIZE) wish_.width = before_.width(), wish_.height = before_.height();
    wish_.width = std::clamp(wish_.width, 0, largest_size);
    wish_.height = std::clamp(wish_.height, 0, largest_size);
    if (wish_.x == before_.left && wish_.y == before_.top) flags |= SWP_NOMOVE;
    if (wish_.width == before_.width() && wish_.height == before_.height()) flags |= SWP_NOSIZE;
    // Showing what is visible and hiding what is hidden are dropped here; later steps can take
    // either flag as a real change.
    flags &= window->isVisible() ? ~SWP_SHOWWINDOW : ~SWP_HIDEWINDOW;

    const bool isVisible = window->isVisible() || flags & SWP_SHOWWINDOW;
    if (!isVisible || flags & SWP_HIDEWINDOW || thread_state.active == window->handle) flags |= SWP_NOACTIVATE;
    if (!(flags & SWP_NOACTIVATE) && !isChildStyle(window->style)) {   // what is activated comes to the front
        flags &= ~SWP_NOZORDER;
        wish_.insertAfter = HWND_TOP;
    }
    const bool changesLayer = wish_.insertAfter == HWND_TOPMOST || wish_.insertAfter == HWND_NOTOPMOST;
    // The two layer wishes are left out of the comparison: the style is still the old one here, so
    // the place it yields would not be the final one.
    if (!(flags & SWP_NOZORDER) && !changesLayer && newPlaceInOrder(*window, wish_.insertAfter) == window->above)
        flags |= SWP_NOZORDER;

    place_ = {wish_.x, wish_.y, wish_.x + wish_.width, wish_.y + wish_.height};
    // Stays the answer if `askForClient` is skipped because neither size nor frame changes.
    client_ = beforeClient_ = window->client;
    isTop_ = !window->parent;
    // A window about to be hidden still counts as visible here, so what it uncovers gets painted.
    isSeen_ = isVisible && areShown(window->parent);
    return true;
}

// The window gets three rectangles in its parent's coordinates, or the screen's: new place, old
// place, old client area. It overwrites the first with the new client area. For a place of {100,
// 100, 500, 400} and an answer of {104, 123, 496, 396}, `client_` becomes {4, 23, 396, 296}.
void Change::askForClient() {
    const RECT oldClient = beforeClient_.movedBy(before_.left, before_.top);
    NCCALCSIZE_PARAMS sizes{{place_, before_, oldClient}, &wish_};
    const intptr_t answer = SendMessageA(wish_.window, WM_NCCALCSIZE, 1, reinterpret_cast<intptr_t>(&sizes));
    client_ = sizes.rectangles[0].movedBy(-place_.left, -place_.top);
    // An answer turned inside out becomes an empty area instead of a negative size.
    client_.right = std::max(client_.left, client_.right);
    client_.bottom = std::max(client_.top, client_.bottom);
    const auto style = static_cast<uint32_t>(GetClassLongA(wish_.window, GCL_STYLE));
    const bool isWider = client_.width() != beforeClient_.width(),
               isHigher = client_.height() != beforeClient_.height();
    keepsPixels_ = !(answer & redraw_all) && !(isWider && style & CS_HREDRAW) && !(isHigher && style & CS_VREDRAW);
}

// Needs the lock, which `carryOut` holds. Place, client area, visibility and order change
// together, so no other thread that takes the lock sees half of it.
void Change::changeRecord(Window& window) {
    window.place = place_;
    window.client = window.style & WS_MINIMIZE ? RECT{} : client_;
    // A minimised window has an empty client area; copied back so that `carryOut` compares with
    // what was really stored.
    client_ = window.client;
    if (has(SWP_SHOWWINDOW)) window.style |= WS_VISIBLE;
    if (has(SWP_HIDEWINDOW)) window.style &= ~WS_VISIBLE;
    if (has(SWP_NOZORDER)) return;
    // Has to be worked out before `setTopmost`, which clears the style that the last condition
    // asks for. When the layer changes, all owned windows must move along, not just those behind.
    const bool changesLayer = wish_.insertAfter == HWND_TOPMOST || wish_.insertAfter == HWND_NOTOPMOST ||
                              (wish_.insertAfter == HWND_BOTTOM && window.extendedStyle & WS_EX_TOPMOST);
    if (wish_.insertAfter == HWND_TOPMOST) setTopmost(window, true);
    if (wish_.insertAfter == HWND_NOTOPMOST || wish_.insertAfter == HWND_BOTTOM) setTopmost(window, false);
    putBehind(window, newPlaceInOrder(window, wish_.insertAfter), changesLayer);
}

void Change::carryOut() {
    std::optional<VisibleChange> change;
    // Remembers what was visible, so it must come before the record changes. It takes the lock for
    // itself, as `finish` does, and therefore both stand outside the guarded block.
    if (isSeen_) change.emplace(wish_.window);
    {
        Locked guard(tables_lock);
        Window* window = find(wish_.window);
        if (!window) return;
        changeRecord(*window);
        if (isSeen_ && isTop_) window->wasShown = true;
    }
    // Set before the return for unseen windows, so that WM_WINDOWPOSCHANGED carries these flags
    // for them too.
    if (client_.width() == beforeClient_.width() && client_.height() == beforeClient_.height())
        wish_.flags |= same_client_size;
    // Compares the client area's corner in the parent, not the window's. A window that moves from
    // 100 to 104 while its client offset shrinks from 4 to 0 has kept it.
    if (place_.left + client_.left == before_.left + beforeClient_.left &&
        place_.top + client_.top == before_.top + beforeClient_.top)
        wish_.flags |= same_client_place;
    if (!isSeen_) return;
    change->finish(keepsPixels_ && !has(SWP_NOCOPYBITS), !has(SWP_NOREDRAW));
    if (has(SWP_FRAMECHANGED) && !has(SWP_NOREDRAW | SWP_SHOWWINDOW | SWP_HIDEWINDOW))
        SendMessageA(wish_.window, WM_NCPAINT, 1, 0);
    if (!isTop_) return;
    thread_state.showsWindows = true;
    showChanges(wish_.window);
}

void Change::activate() {
    if (isChildStyle(platform::styleOf(wish_.window)))
        SendMessageA(wish_.window, WM_CHILDACTIVATE, 0, 0);
    else
        SetForegroundWindow(wish_.window);
}

struct Sizes {
    uintptr_t state = SIZE_RESTORED;
    RECT client;   // in the parent's client area, or on the screen
};

// WS_MINIMIZE is asked first, so a window with both styles counts as minimised. One that is gone
// yields SIZE_RESTORED.
Sizes sizesOf(HWND window) {
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return {};
    const uintptr_t state = found->style & WS_MINIMIZE   ? SIZE_MINIMIZED
                            : found->style & WS_MAXIMIZE ? SIZE_MAXIMIZED
                                                         : SIZE_RESTORED;
    return {state, found->client.movedBy(found->place.left, found->place.top)};
}

}   // namespace

// The last topmost window, behind which an ordinary one may go at the earliest. Null, and so the
// very front, for children, for topmost windows and when there is no topmost one.
Window* behindTopmost(const Window& window) {
    if (window.parent || window.extendedStyle & WS_EX_TOPMOST) return nullptr;
    Window* last = nullptr;
    for (Window* each = frontOfDesktop(); each; each = each->below)
        if (each->extendedStyle & WS_EX_TOPMOST) last = each;
    return last;
}

// `above` must not be the window itself, which is unlinked first; `newPlaceInOrder` sees to that.
// An owned window that would end up behind its owner is put directly in front of it instead, and
// then its own owned windows follow.
void putBehind(Window& window, Window* above, bool withAllOwned) {
    unlink(window);
    link(window, above);
    if (window.parent) return;
    if (window.owner && !window.owner->parent && isInFrontOf(*window.owner, window)) {
        unlink(window);
        link(window, window.owner->above);
    }
    bringOwnedWith(window, withAllOwned);
}

// False if the window doesn't exist at the start or is gone after WM_WINDOWPOSCHANGING; a wish
// that changes nothing still gives true.
bool setPosition(WINDOWPOS wish) {
    return Change(wish).run();
}

MINMAXINFO limitsOf(HWND window) {
    const auto style = platform::styleOf(window);
    const int32_t frame = style & WS_THICKFRAME ? GetSystemMetrics(SM_CXFRAME) : GetSystemMetrics(SM_CXBORDER);
    RECT room = workArea();
    if (isChildStyle(style)) GetClientRect(GetParent(window), &room);
    // With a work area of {0, 0, 1920, 1040} and a frame of 4, the maximised size is 1928 by 1048
    // at -4, -4.
    room = room.grownBy(frame, frame);   // the frame of a maximised window lies outside
    MINMAXINFO limits{.reserved = {},
                      .maximumSize = {room.width(), room.height()},
                      .maximumPosition = {room.left, room.top},
                      .minimumTrack = {},
                      .maximumTrack = {largest_size, largest_size}};
    // WS_CAPTION consists of two bits, one of them WS_BORDER, so a mere border must not pass.
    if ((style & WS_CAPTION) == WS_CAPTION)
        limits.minimumTrack = {GetSystemMetrics(SM_CXMIN), GetSystemMetrics(SM_CYMIN)};
    SendMessageA(window, WM_GETMINMAXINFO, 0, reinterpret_cast<intptr_t>(&limits));
    // The window may have written anything into the limits. The minimum is corrected first because
    // the maximum is measured by it: a minimum of 200 with a maximum of 150 gives 200 for both.
    limits.minimumTrack = {std::max(limits.minimumTrack.x, 0), std::max(limits.minimumTrack.y, 0)};
    limits.maximumTrack = {std::max(limits.maximumTrack.x, limits.minimumTrack.x),
                           std::max(limits.maximumTrack.y, limits.minimumTrack.y)};
    return limits;
}

// Asks with 0 as the word, so the message carries a single rectangle and no old places. It changes
// only the stored client area: nothing is painted and no size is told. The window is looked up a
// second time because it may have been destroyed while it answered.
void calculateClient(HWND window) {
    RECT place;
    {
        Locked guard(tables_lock);
        const Window* found = find(window);
        if (!found) return;
        place = found->place;
    }
    RECT client = place;
    SendMessageA(window, WM_NCCALCSIZE, 0, reinterpret_cast<intptr_t>(&client));
    client = client.movedBy(-place.left, -place.top);
    Locked guard(tables_lock);
    if (Window* found = find(window))
        found->client = {client.left, client.top, std::max(client.left, client.right),
                         std::max(client.top, client.bottom)};
}

void tellSize(HWND window) {
    const Sizes sizes = sizesOf(window);
    SendMessageA(window, WM_SIZE, sizes.state, halves(sizes.client.width(), sizes.client.height()));
}

void tellPlace(HWND window) {
    const RECT client = sizesOf(window).client;
    SendMessageA(window, WM_MOVE, 0, halves(client.left, client.top));
}

void tellSizeAndPlace(HWND window) {
    tellSize(window);
    tellPlace(window);
}

}   // namespace platform::windows

using namespace platform::windows;

int32_t SetWindowPos(HWND window, HWND insertAfter, int32_t x, int32_t y, int32_t width, int32_t height,
                     uint32_t flags) {
    // The two client flags are results of `carryOut`; taken from a caller they would claim that
    // nothing changed.
    return setPosition({window, insertAfter, x, y, width, height, flags & ~(same_client_size | same_client_place)});
}

int32_t MoveWindow(HWND window, int32_t x, int32_t y, int32_t width, int32_t height, int32_t repaint) {
    return SetWindowPos(window, 0, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

// Without SWP_NOACTIVATE this also activates a visible top-level window that isn't active yet.
int32_t BringWindowToTop(HWND window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}
