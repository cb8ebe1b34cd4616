// What the server and the window manager tell, and what becomes of it.

#include <algorithm>
#include <cstring>

#include <xcb/xcb_icccm.h>

#include "display.h"

namespace display {

namespace {

constexpr uint64_t answer_time = 250;   // milliseconds that a window manager has to answer a request
constexpr uint64_t focus_pause = 50;    // before a lost focus counts as lost

template <class Event>
const Event& as(const xcb_generic_event_t& event) {
    return reinterpret_cast<const Event&>(event);
}

// Halves are rounded down, also left of the screen.
int32_t divided(int32_t value, int32_t by) {
    return value >= 0 ? value / by : -((by - 1 - value) / by);
}

}   // namespace

HWND Display::numberOf(xcb_window_t window) const {
    const auto found = numbers_.find(window);
    return found == numbers_.end() ? 0 : found->second;
}

template <class Event>
MousePlace Display::mousePlace(const Event& event) const {
    constexpr uint16_t held = XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3;
    const bool isTaken = grabs_ > 0 || event.state & held;   // also from what other windows would get
    return {{divided(event.event_x, scale_), divided(event.event_y, scale_)},
            {divided(event.root_x, scale_), divided(event.root_y, scale_)},
            isTaken ? seenAt(event.root_x, event.root_y) : numberOf(event.event)};
}

Box Display::fromScreen(int32_t x, int32_t y, int32_t width, int32_t height) const {
    return {divided(x, scale_), divided(y, scale_), width / scale_, height / scale_};
}

void Display::settle(HWND window, ShownWindow& shown) {
    const bool wantsMore = shown.isWaiting && shown.wanted != shown.asked;
    shown.isWaiting = false;
    if (wantsMore) return requestPlace(shown);
    if (shown.real == shown.wanted) return;
    shown.wanted = shown.real;
    desk_.placed(window, shown.real, shown.serial);
}

// A window manager that is just starting may have read the request to show a window and then sleep until it hears of something else. Any
// message will do; this one changes nothing.
void Display::wakeManager(ShownWindow& shown) {
    connection_.tellManager(shown.window, "_NET_REQUEST_FRAME_EXTENTS", 0);
    shown.showAskedAt = now();
}

// The window manager has taken the window, perhaps minimised or on another desktop, or has given it back, as it was asked to. What the program
// has shown again meanwhile has to be shown once more: such a request is lost while the manager still has the window.
void Display::followManager(ShownWindow& shown) {
    shown.showAskedAt = 0;
    const auto state = connection_.property(shown.window, "WM_STATE", 1);
    const bool isTaken =
        state && xcb_get_property_value_length(state.get()) > 0 &&
        *static_cast<const uint32_t*>(xcb_get_property_value(state.get())) != XCB_ICCCM_WM_STATE_WITHDRAWN;
    if (shown.isMapped && !isTaken) map(shown);
}

int32_t Display::settleDue() {
    int32_t pause = -1;
    for (const auto& [id, window] : numbers_) {
        const auto shown = find(window);
        if (!shown || (!shown->isWaiting && !shown->showAskedAt)) continue;
        if (shown->isWaiting && now() - shown->requestedAt > answer_time) settle(window, *shown);
        if (shown->showAskedAt && now() - shown->showAskedAt > answer_time) wakeManager(*shown);
        pause = static_cast<int32_t>(focus_pause);
    }
    if (!focusIsLeaving_) return pause;
    if (now() < focusLeavesAt_) return 10;
    focusIsLeaving_ = false;
    left_ = std::exchange(focus_, 0);
    desk_.focused(0);
    return pause;
}

// Some compositors move a window and say nothing. Every mouse event tells where it is.
void Display::foundAt(HWND window, ShownWindow& shown, int32_t x, int32_t y) {
    if (shown.look.kind == Kind::popup || shown.isWaiting) return;
    Box place = shown.real;
    place.x = divided(x, scale_);
    place.y = divided(y, scale_);
    if (place == shown.real && place == shown.wanted) return;
    shown.real = shown.wanted = place;
    desk_.placed(window, place, shown.serial);
}

void Display::handleConfigure(const xcb_configure_notify_event_t& event, bool byManager) {
    const HWND window = numberOf(event.window);
    const auto shown = find(window);
    if (!shown || shown->look.kind == Kind::popup) return;
    int32_t x = event.x, y = event.y;
    if (!byManager) {   // it counts from the frame then
        const auto real = connection_.placeIn(connection_.screen->root, shown->window);
        if (!real) return;
        x = real->dst_x;
        y = real->dst_y;
    }
    shown->real = fromScreen(x, y, event.width, event.height);
    const bool isOlder = static_cast<int16_t>(event.sequence - static_cast<uint16_t>(shown->request)) < 0;
    if (!shown->isWaiting || (!isOlder && shown->real == shown->asked)) settle(window, *shown);
}

void Display::handleState(xcb_window_t id) {
    const HWND window = numberOf(id);
    const auto shown = find(window);
    const auto states = shown && shown->isMapped ? connection_.property(id, "_NET_WM_STATE", 64) : nullptr;
    if (!states) return;
    const auto* atoms = static_cast<const xcb_atom_t*>(xcb_get_property_value(states.get()));
    const auto* end = atoms + static_cast<size_t>(xcb_get_property_value_length(states.get())) / sizeof *atoms;
    const auto has = [&](const char* name) { return std::find(atoms, end, connection_.atom(name)) != end; };
    const State state = has("_NET_WM_STATE_HIDDEN")                                                  ? State::minimized
                        : has("_NET_WM_STATE_MAXIMIZED_HORZ") && has("_NET_WM_STATE_MAXIMIZED_VERT") ? State::maximized
                                                                                                     : State::normal;
    if (std::exchange(shown->state, state) != state) desk_.shown(window, state);
}

void Display::handleFocus(const xcb_focus_in_event_t& event, bool in) {
    if (event.mode == XCB_NOTIFY_MODE_GRAB && !in) desk_.interrupted();
    if (event.mode == XCB_NOTIFY_MODE_GRAB || event.mode == XCB_NOTIFY_MODE_UNGRAB ||
        event.detail == XCB_NOTIFY_DETAIL_POINTER || event.detail == XCB_NOTIFY_DETAIL_INFERIOR)
        return;
    const HWND window = numberOf(event.event);
    if (!window) return;   // closed before the window manager gave it the keyboard
    method_->focus(in ? event.event : 0);
    if (!in) {
        if (window != focus_) return;
        focusIsLeaving_ = true;
        focusLeavesAt_ = now() + focus_pause;
        return;
    }
    focusIsLeaving_ = false;
    left_ = 0;
    active_ = window;
    if (std::exchange(focus_, window) != window) desk_.focused(window);
}

void Display::handleKey(const xcb_key_press_event_t& event, bool down) {
    connection_.time = event.time;
    heldKeys_[event.detail] = down;
    if (const auto taken = keyboard_->take(event.detail, down, event.state))
        desk_.key(numberOf(event.event), taken->number, taken->text, event.state, down);
}

// A key that closes a window may be let go before the next one has the keyboard, and nobody hears of it. Pressed again, it would count as
// held all the time. The server tells what is held whenever a window gets the keyboard.
void Display::letGoUnheard(const xcb_keymap_notify_event_t& now) {
    constexpr uint32_t first = 8;   // the first byte is left out
    for (uint32_t code = first; code < heldKeys_.size(); ++code) {
        if (!heldKeys_[code] || now.keys[code / 8 - 1] >> code % 8 & 1) continue;
        heldKeys_[code] = false;
        if (const auto key = keyboard_->take(static_cast<uint8_t>(code), false, 0))
            desk_.key(focus_, key->number, "", 0, false);
    }
}

void Display::handleMessage(const xcb_client_message_event_t& event) {
    if (dragging_->handleAnswer(event)) return;
    if (event.type != connection_.atom("WM_PROTOCOLS")) return handleDragOfOthers(event);
    const xcb_atom_t what = event.data.data32[0];
    if (what == connection_.atom("WM_DELETE_WINDOW")) {
        connection_.time = event.data.data32[1];
        desk_.closing(numberOf(event.window));
    } else if (what == connection_.atom("_NET_WM_PING")) {
        xcb_client_message_event_t reply = event;
        reply.window = connection_.screen->root;
        connection_.tellManager(reply);
    }
}

void Display::tellDrag(DragStep step) {
    const Dragging::Position at = dragging_->lastPosition();
    desk_.dragged(numberOf(dragging_->target()), step, divided(at.x, scale_), divided(at.y, scale_), at.effect);
}

void Display::handleDragOfOthers(const xcb_client_message_event_t& event) {
    const xcb_window_t source = event.data.data32[0];
    if (event.type == connection_.atom("XdndEnter")) {
        if (dragging_->target()) tellDrag(DragStep::leave);
        dragging_->enter(event);
    } else if (!dragging_->isFrom(source)) {
        return;
    } else if (event.type == connection_.atom("XdndPosition")) {
        dragging_->positionOf(event);
        tellDrag(DragStep::over);
    } else if (event.type == connection_.atom("XdndDrop")) {
        connection_.time = event.data.data32[2];
        tellDrag(DragStep::drop);
    } else if (event.type == connection_.atom("XdndLeave")) {
        tellDrag(DragStep::leave);
        dragging_->forgetSource();
    }
}

// While a menu or a list has the mouse, the root gets what it does outside our windows: that counts for the one in which the person is.
template <class Event>
Event Display::ofOurs(Event event) {
    const auto active = event.event == connection_.screen->root ? find(focus_) : nullptr;
    if (!active) return event;
    event.event = active->window;
    event.event_x = static_cast<int16_t>(event.root_x - active->real.x * scale_);
    event.event_y = static_cast<int16_t>(event.root_y - active->real.y * scale_);
    return event;
}

template <class Event>
HWND Display::followMouse(const Event& event) {
    connection_.time = event.time;
    const HWND window = numberOf(event.event);
    if (const auto shown = find(window))
        foundAt(window, *shown, event.root_x - event.event_x, event.root_y - event.event_y);
    if (dragging_->isDragging())
        dragging_->moveTo(event.root_x, event.root_y, [this](xcb_window_t over) { return numberOf(over) != 0; });
    return window;
}

// Other programs' windows may cover ours, which may also be minimised or on another desktop.
HWND Display::seenAt(int16_t x, int16_t y) const {
    const xcb_window_t root = connection_.screen->root;
    for (xcb_window_t window = root;;) {
        const auto under = connection_.placeIn(window, root, x, y);
        if (!under || !under->child) return 0;
        window = under->child;
        if (const HWND ours = numberOf(window)) return ours;
    }
}

void Display::handleButton(const xcb_button_press_event_t& event, bool down) {
    const HWND window = followMouse(event);
    MousePlace place = mousePlace(event);
    constexpr POINT nowhere{-0x4000, -0x4000};
    constexpr uint8_t wheel_up = 4, wheel_down = 5;
    // A menu or a list that has the mouse also hears of presses on other programs' windows, and on the frames that the window manager draws. They
    // close it, and then do there what they always do.
    const bool isElsewhere = down && grabs_ > 0 && place.seen != window;
    if (isElsewhere) place = {nowhere, nowhere, place.seen};
    if (grabs_ > 0)
        xcb_allow_events(connection_.server,
                         isElsewhere && event.detail < wheel_up ? XCB_ALLOW_REPLAY_POINTER : XCB_ALLOW_SYNC_POINTER,
                         XCB_CURRENT_TIME);
    if (event.detail < wheel_up)
        desk_.mouse(window, place, event.detail, down, event.state);
    else if (down && event.detail <= wheel_down)
        desk_.wheel(window, place, event.detail == wheel_up ? 1 : -1, event.state);
}

void Display::handle(const xcb_generic_event_t& event) {
    if (method_->takes(event)) return;
    const uint8_t kind = event.response_type & 0x7F;
    switch (kind) {
    case XCB_EXPOSE: {
        const auto& part = as<xcb_expose_event_t>(event);
        if (const auto shown = find(numberOf(part.window))) {
            const std::lock_guard guard(shown->lock);
            shown->copy.put(shown->window, context_, {part.x, part.y, part.width, part.height});
        }
        return;
    }
    case XCB_CONFIGURE_NOTIFY:
        if (as<xcb_configure_notify_event_t>(event).window == connection_.screen->root) return readScreen();
        return handleConfigure(as<xcb_configure_notify_event_t>(event), event.response_type & 0x80);
    case XCB_MAP_NOTIFY:
        if (const auto shown = find(numberOf(as<xcb_map_notify_event_t>(event).window))) {
            shown->showAskedAt = 0;
            keepInFront(*shown);
        }
        return;
    case XCB_CLIENT_MESSAGE: return handleMessage(as<xcb_client_message_event_t>(event));
    case XCB_FOCUS_IN:
    case XCB_FOCUS_OUT: return handleFocus(as<xcb_focus_in_event_t>(event), kind == XCB_FOCUS_IN);
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE: return handleKey(as<xcb_key_press_event_t>(event), kind == XCB_KEY_PRESS);
    case XCB_KEYMAP_NOTIFY: return letGoUnheard(as<xcb_keymap_notify_event_t>(event));
    case XCB_BUTTON_PRESS:
    case XCB_BUTTON_RELEASE: return handleButton(ofOurs(as<xcb_button_press_event_t>(event)), kind == XCB_BUTTON_PRESS);
    case XCB_MOTION_NOTIFY: {
        const auto move = ofOurs(as<xcb_motion_notify_event_t>(event));
        const HWND window = followMouse(move);
        return desk_.mouse(window, mousePlace(move), 0, false, move.state);
    }
    case XCB_LEAVE_NOTIFY: {   // a last move, to a place outside. Another window may also have come between
        const auto& leaving = as<xcb_leave_notify_event_t>(event);
        const HWND window = numberOf(leaving.event);
        const MousePlace place = mousePlace(leaving);
        const auto shown = find(window);
        const bool isOutside = shown && !RECT{0, 0, shown->real.width, shown->real.height}.contains(place.inWindow);
        if (isOutside && leaving.mode == XCB_NOTIFY_MODE_NORMAL) desk_.mouse(window, place, 0, false, leaving.state);
        return;
    }
    case XCB_DESTROY_NOTIFY:   // of another program
        if (dragging_->isFrom(as<xcb_destroy_notify_event_t>(event).window)) {
            tellDrag(DragStep::leave);
            dragging_->forgetSource();
        }
        break;
    default: break;
    }
    if (keyboard_->handleEvent(event)) return;
    if (clipboard_->handleEvent(event)) return dragging_->noteData();
    if (kind != XCB_PROPERTY_NOTIFY) return;
    const auto& change = as<xcb_property_notify_event_t>(event);
    if (change.window == connection_.screen->root && change.atom == connection_.atom("_NET_WORKAREA")) readScreen();
    if (const auto shown = find(numberOf(change.window)); shown && change.atom == connection_.atom("WM_STATE"))
        followManager(*shown);
    if (change.atom == connection_.atom("_NET_WM_STATE") || change.atom == connection_.atom("WM_STATE"))
        handleState(change.window);
}

}   // namespace display
