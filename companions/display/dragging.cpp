/*
 * Speaks the XDND messages for drags in both directions. Outwards, moveTo finds the target under
 * the mouse, handleAnswer takes its replies, and finish reports the result to end, which waits for
 * it in the calling thread while the steps run as jobs. Inwards, enter notes the source and its
 * types, positionOf unpacks each place, and answerSource replies. The place and the outcome of a
 * drag are guarded by lock_, since waiter and jobs share them.
 */
#include "dragging.h"

#include <algorithm>
#include <chrono>
#include <cstring>

namespace display {

namespace {

constexpr uint32_t version = 5;
constexpr uint32_t copy = 1, link = 4;   // DROPEFFECT_…. What goes between programs is never moved

}   // namespace

void Dragging::send(xcb_window_t to, const char* type, uint32_t own, uint32_t first, uint32_t second, uint32_t third,
                    uint32_t fourth) {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = to;
    event.type = connection_.atom(type);
    const uint32_t words[] = {own, first, second, third, fourth};
    std::copy(std::begin(words), std::end(words), event.data.data32);
    // With an event mask of 0 the server hands the event to the client that created the window.
    xcb_send_event(connection_.server, 0, to, 0, reinterpret_cast<const char*>(&event));
}

// ---- from here to others

void Dragging::setPlace(DragPlace place) {
    const std::lock_guard guard(lock_);
    place_ = place;
}

DragPlace Dragging::place() {
    const std::lock_guard guard(lock_);
    return place_;
}

void Dragging::begin() {
    isDragging_ = true;
    target_ = 0;
    isAsked_ = isMoved_ = isDropping_ = false;
    setPlace(DragPlace::ours);
}

void Dragging::leave() {
    if (target_) send(target_, "XdndLeave", clipboard_.window());
    target_ = 0;
    isAsked_ = isMoved_ = false;
}

// Only one position is on its way at a time: isAsked_ stays set until the status arrives, and
// moves made meanwhile just set isMoved_.
void Dragging::tellPosition() {
    isAsked_ = true;
    isMoved_ = false;
    // Both coordinates share one word: x 300, y 200 gives 300 * 65536 + 200 = 19661000. The cast
    // of y keeps a negative one from filling the half of x.
    send(target_, "XdndPosition", clipboard_.window(), 0, static_cast<uint32_t>(x_) << 16 | static_cast<uint16_t>(y_),
         connection_.time, connection_.atom("XdndActionCopy"));
}

void Dragging::moveTo(int32_t x, int32_t y, const std::function<bool(xcb_window_t)>& isOurs) {
    if (!isDragging_ || isDropping_) return;
    x_ = x;
    y_ = y;
    // Down from the root, through the window manager's frame, to the first window that takes part.
    const xcb_window_t root = connection_.screen->root;
    xcb_window_t window = root, found = 0;
    for (int depth = 0; depth < 16 && !found; ++depth) {
        const auto under = connection_.placeIn(window, root, x, y);
        if (!under || !under->child) break;
        window = under->child;
        // Tested before XdndAware, so a drag over our own windows sends no messages and a former
        // target is told that it left.
        if (isOurs(window)) {
            leave();
            return setPlace(DragPlace::ours);
        }
        const auto aware = connection_.property(window, "XdndAware", 1);
        if (aware && xcb_get_property_value_length(aware.get()) >= 4) found = window;
    }
    // The old target must hear the leave before the new one hears the enter; until its first
    // answer the new one counts as refusing.
    if (found != target_) {
        leave();
        setPlace(found ? DragPlace::refused : DragPlace::nowhere);
        target_ = found;
        if (!found) return;
        std::vector<xcb_atom_t> types = clipboard_.typesOf(Exchange::drag);
        connection_.setProperty(clipboard_.window(), "XdndTypeList", XCB_ATOM_ATOM, 32, types.data(), types.size());
        const bool hasMore = types.size() > 3;
        // The message has room for three types: one type is padded with two zeros, and of five the
        // last two are found only in XdndTypeList.
        types.resize(3);
        send(found, "XdndEnter", clipboard_.window(), version << 24 | hasMore, types[0], types[1], types[2]);
    }
    if (!found) return setPlace(DragPlace::nowhere);
    isMoved_ = true;
    if (!isAsked_) tellPosition();
}

bool Dragging::handleAnswer(const xcb_client_message_event_t& event) {
    const auto* const words = event.data.data32;
    if (event.type == connection_.atom("XdndFinished")) {
        if (isDropping_ && words[0] == target_) finish(words[1] & 1);
        return true;
    }
    if (event.type != connection_.atom("XdndStatus")) return false;
    // A late answer from a window already left is swallowed without changing anything.
    if (!isAsked_ || words[0] != target_) return true;
    isAsked_ = false;
    const bool isAccepted = words[1] & 1;
    setPlace(isAccepted ? DragPlace::accepted : DragPlace::refused);
    // A newer position goes out before any drop, so the target has answered for the very place
    // where the button was let go.
    if (isMoved_) {
        tellPosition();
    } else if (isDropping_) {
        if (isAccepted) return send(target_, "XdndDrop", clipboard_.window(), 0, connection_.time), true;
        leave();
        finish(false);
    }
    return true;
}

void Dragging::finish(bool isTaken) {
    isDragging_ = isDropping_ = false;
    target_ = 0;
    // Set directly, as setPlace would take the same lock again.
    const std::lock_guard guard(lock_);
    place_ = DragPlace::ours;
    isEnded_ = true;
    isTaken_ = isTaken;
    ended_.notify_one();
}

bool Dragging::end(bool drops, const std::function<void(std::function<void()>)>& begin) {
    std::unique_lock guard(lock_);
    // Cleared before the job is handed over, or its result could be wiped out, or that of an
    // earlier drag returned.
    isEnded_ = isTaken_ = false;
    dataTaken_.reset();
    guard.unlock();
    begin([this, drops] {
        const bool isAccepted = place() == DragPlace::accepted;
        // Gives up without a target or after a refusal; while an answer is still due, handleAnswer
        // decides.
        if (!drops || !target_ || (!isAsked_ && !isAccepted)) {
            leave();
            return finish(false);
        }
        isDropping_ = true;   // the answer to the last position comes first
        if (!isAsked_) send(target_, "XdndDrop", clipboard_.window(), 0, connection_.time);
    });
    guard.lock();
    // Some programs never say that they are done. Once they have the data, that hardly matters.
    constexpr std::chrono::seconds longest{10}, longest_with_data{1};
    // Data taken after 4 seconds ends the wait at 5; taken after 9.5 it still ends at 10.
    const auto began = std::chrono::steady_clock::now();
    const auto last = [&] {
        return dataTaken_ ? std::min(began + longest, *dataTaken_ + longest_with_data) : began + longest;
    };
    while (!isEnded_ && std::chrono::steady_clock::now() < last()) ended_.wait_until(guard, last());
    if (isEnded_) return isTaken_;
    const bool hasData = dataTaken_.has_value();
    // Released first because finish takes this lock itself.
    guard.unlock();
    begin([this, hasData] { finish(hasData); });
    return hasData;
}

void Dragging::noteData() {
    if (!isDropping_) return;
    const std::lock_guard guard(lock_);
    dataTaken_ = std::chrono::steady_clock::now();
    ended_.notify_one();   // it waits less now
}

// ---- from others to here

bool Dragging::enter(const xcb_client_message_event_t& event) {
    const auto* const words = event.data.data32;
    if (words[1] >> 24 < 3) return false;
    source_ = words[0];
    above_ = event.window;
    types_.assign(words + 2, words + 5);
    // Bit 0 says that there are more than three types; if the property can't be read, the three
    // from the message stay.
    if (words[1] & 1) {
        const auto all = connection_.property(source_, "XdndTypeList", 256);
        const auto* const first = all ? static_cast<const xcb_atom_t*>(xcb_get_property_value(all.get())) : nullptr;
        const size_t size =
            all && all->format == 32 ? static_cast<size_t>(xcb_get_property_value_length(all.get())) : 0;
        if (first) types_.assign(first, first + size / sizeof *first);
    }
    std::erase(types_, XCB_ATOM_NONE);
    // When the other program dies, nobody says that its data has left.
    const uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE;
    // Selecting events replaces this client's earlier mask on a window, so our own is left out.
    if (source_ != clipboard_.window())
        xcb_change_window_attributes(connection_.server, source_, XCB_CW_EVENT_MASK, &events);
    return true;
}

Dragging::Position Dragging::positionOf(const xcb_client_message_event_t& event) {
    const auto* const words = event.data.data32;
    connection_.time = words[3];
    const uint32_t effect = words[4] == connection_.atom("XdndActionLink") ? link : copy;
    // The signed casts bring back places left of or above the origin: a low half of 0xFFFB is -5.
    // Any action but link counts as copy.
    position_ = {static_cast<int16_t>(words[2] >> 16), static_cast<int16_t>(words[2]), effect};
    return position_;
}

std::string Dragging::types() {
    return clipboard_.namesOf(types_);
}

void Dragging::answerSource(uint32_t effect, bool isDropped) {
    if (!source_) return;
    const xcb_atom_t action = !effect          ? xcb_atom_t{XCB_ATOM_NONE}
                              : effect == link ? connection_.atom("XdndActionLink")
                                               : connection_.atom("XdndActionCopy");
    if (isDropped) {
        send(source_, "XdndFinished", above_, effect != 0, action);
        return forgetSource();
    }
    constexpr uint32_t wants_every_position = 2;
    // Accepting sends 3, refusing sends 2 with no action.
    send(source_, "XdndStatus", above_, (effect != 0) | wants_every_position, 0, 0, action);
}

}   // namespace display
