#include "clipboard.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace display {

namespace {

constexpr char arrival[] = "VELMORANDINE_TEXT";   // the property in which text arrives
constexpr size_t largest_piece = 1 << 18;

}   // namespace

Clipboard::Clipboard(Connection& connection) : connection_(connection), window_(xcb_generate_id(connection.server)) {
    const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    const xcb_screen_t* screen = connection.screen;
    xcb_create_window(connection.server, 0, window_, screen->root, -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      screen->root_visual, XCB_CW_EVENT_MASK, &events);
}

void Clipboard::offer(std::string text) {
    text_ = std::move(text);
    isOurs_ = true;
    xcb_set_selection_owner(connection_.server, window_, connection_.atom("CLIPBOARD"), connection_.time);
}

void Clipboard::ask() {
    if (isOurs_) return finish(std::nullopt);
    comesInPieces_ = false;
    arriving_.clear();
    xcb_convert_selection(connection_.server, window_, connection_.atom("CLIPBOARD"), connection_.atom("UTF8_STRING"),
                          connection_.atom(arrival), connection_.time);
}

std::optional<std::string> Clipboard::fetch() {
    std::unique_lock guard(lock_);
    arrived_.wait_for(guard, std::chrono::seconds(1), [this] { return isAnswered_; });
    isAnswered_ = false;
    return std::exchange(answer_, std::string());
}

void Clipboard::finish(std::optional<std::string> text) {
    const std::lock_guard guard(lock_);
    answer_ = std::move(text);
    isAnswered_ = true;
    arrived_.notify_one();
}

void Clipboard::takePart() {
    const auto reply = answer(xcb_get_property_reply(
        connection_.server,
        xcb_get_property(connection_.server, 1, window_, connection_.atom(arrival), XCB_ATOM_ANY, 0, 1 << 26),
        nullptr));
    if (!reply) return finish("");
    if (reply->type == connection_.atom("INCR")) {
        comesInPieces_ = true;   // each follows when the last one was deleted
        return;
    }
    const size_t size = static_cast<size_t>(xcb_get_property_value_length(reply.get()));
    arriving_.append(static_cast<const char*>(xcb_get_property_value(reply.get())), size);
    if (!comesInPieces_ || size == 0) finish(std::exchange(arriving_, {}));
}

void Clipboard::giveTo(const xcb_selection_request_event_t& request) {
    xcb_selection_notify_event_t reply{};
    reply.response_type = XCB_SELECTION_NOTIFY;
    reply.time = request.time;
    reply.requestor = request.requestor;
    reply.selection = request.selection;
    reply.target = request.target;
    reply.property = request.property ? request.property : request.target;
    const xcb_atom_t text = connection_.atom("UTF8_STRING"), plain = connection_.atom("text/plain;charset=utf-8");
    const auto put = [&](xcb_atom_t type, uint8_t bits, size_t count, const void* items) {
        xcb_change_property(connection_.server, XCB_PROP_MODE_REPLACE, request.requestor, reply.property, type, bits,
                            static_cast<uint32_t>(count), items);
    };
    if (request.target == connection_.atom("TARGETS")) {
        const xcb_atom_t targets[] = {request.target, text, plain};
        put(XCB_ATOM_ATOM, 32, std::size(targets), targets);
    } else if (request.target != text && request.target != plain) {
        reply.property = XCB_ATOM_NONE;
    } else if (text_.size() <= largest_piece) {
        put(request.target, 8, text_.size(), text_.data());
    } else {
        const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE, size = static_cast<uint32_t>(text_.size());
        xcb_change_window_attributes(connection_.server, request.requestor, XCB_CW_EVENT_MASK, &events);
        put(connection_.atom("INCR"), 32, 1, &size);
        passing_[request.requestor] = {text_, reply.property, request.target, 0};
    }
    xcb_send_event(connection_.server, 0, request.requestor, 0, reinterpret_cast<const char*>(&reply));
}

void Clipboard::givePiece(xcb_window_t asker) {   // the one before was taken; an empty one ends it
    Passing& passing = passing_[asker];
    const size_t size = std::min(largest_piece, passing.text.size() - passing.done);
    xcb_change_property(connection_.server, XCB_PROP_MODE_REPLACE, asker, passing.property, passing.type, 8,
                        static_cast<uint32_t>(size), passing.text.data() + passing.done);
    passing.done += size;
    if (size == 0) passing_.erase(asker);
}

bool Clipboard::handleEvent(const xcb_generic_event_t& event) {
    switch (event.response_type & 0x7F) {
    case XCB_SELECTION_REQUEST: giveTo(reinterpret_cast<const xcb_selection_request_event_t&>(event)); return true;
    case XCB_SELECTION_CLEAR: isOurs_ = false; return true;
    case XCB_SELECTION_NOTIFY:
        if (reinterpret_cast<const xcb_selection_notify_event_t&>(event).property)
            takePart();
        else
            finish("");   // nobody offers text
        return true;
    case XCB_PROPERTY_NOTIFY: {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        const auto asker = passing_.find(change.window);
        if (asker != passing_.end() && change.state == XCB_PROPERTY_DELETE && change.atom == asker->second.property)
            givePiece(change.window);
        else if (change.window != window_)
            return asker != passing_.end();
        else if (comesInPieces_ && change.state == XCB_PROPERTY_NEW_VALUE && change.atom == connection_.atom(arrival))
            takePart();
        return true;
    }
    default: return false;
    }
}

}   // namespace display
