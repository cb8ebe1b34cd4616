/*
 * Passes data between programs over X selections, in both directions. `offer` claims a selection
 * for a hidden window; from then on the requests of others come through `handleEvent` to `giveTo`,
 * which answers in one property or starts a transfer that `givePiece` carries on. The other way,
 * `fetch` blocks its thread while `ask`, in the display's thread, sends the question, `takePart`
 * gathers what arrives and `finish` wakes the waiting thread. A number for each question ties
 * these steps together, so a late answer isn't taken for the current one.
 */
#include "clipboard.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <utility>

namespace display {

namespace {

// Data of up to 262144 bytes is handed over in a single property; anything longer goes in pieces
// of at most this size.
constexpr size_t largest_piece = 1 << 18;
constexpr char plain_text[] = "text/plain;charset=utf-8";   // the other name of `text_type`

}   // namespace

// The window is never mapped. It exists to own the selections and to receive answers in its
// properties; without the property events the pieces of a long answer would go unnoticed.
Clipboard::Clipboard(Connection& connection) : connection_(connection), window_(xcb_generate_id(connection.server)) {
    const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    const xcb_screen_t* screen = connection.screen;
    xcb_create_window(connection.server, 0, window_, screen->root, -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      screen->root_visual, XCB_CW_EVENT_MASK, &events);
}

xcb_atom_t Clipboard::selectionOf(Exchange through) {
    return connection_.atom(through == Exchange::clipboard ? "CLIPBOARD" : "XdndSelection");
}

// A script copies and reads long after the person's last action here. By that time the server would keep what another program has
// copied since, and that program would refuse to hand it out.
xcb_timestamp_t Clipboard::timeFor(Exchange through) const {
    return through == Exchange::clipboard ? XCB_CURRENT_TIME : connection_.time;
}

bool Clipboard::isOwner(xcb_atom_t selection) const {
    const auto reply = answer(xcb_get_selection_owner_reply(
        connection_.server, xcb_get_selection_owner(connection_.server, selection), nullptr));
    return reply && reply->owner == window_;
}

Clipboard::Offer* Clipboard::offerOf(xcb_atom_t selection) {
    for (const Exchange each : {Exchange::clipboard, Exchange::drag})
        if (selection == selectionOf(each)) return &offers_[static_cast<size_t>(each)];
    return nullptr;
}

// ---- ours

void Clipboard::offer(Exchange through, std::vector<TypedData> data) {
    offers_[static_cast<size_t>(through)] = {std::move(data), true};
    xcb_set_selection_owner(connection_.server, window_, selectionOf(through), timeFor(through));
}

std::vector<xcb_atom_t> Clipboard::typesOf(Exchange through) {
    std::vector<xcb_atom_t> types;
    for (const TypedData& each : offers_[static_cast<size_t>(through)].data) {
        types.push_back(connection_.atom(each.type.c_str()));
        if (each.type == platform::presenting::text_type) types.push_back(connection_.atom(plain_text));
    }
    return types;
}

// The asker waits for the notify event, so it is sent in each case: with the property's name when
// something was put there, with none when the request is refused.
void Clipboard::giveTo(const xcb_selection_request_event_t& request) {
    xcb_selection_notify_event_t reply{};
    reply.response_type = XCB_SELECTION_NOTIFY;
    reply.time = request.time;
    reply.requestor = request.requestor;
    reply.selection = request.selection;
    reply.target = request.target;
    // Older programs name no property; by the convention for selections the target's name then
    // serves as one.
    reply.property = request.property ? request.property : request.target;
    const auto put = [&](xcb_atom_t type, uint8_t bits, size_t count, const void* items) {
        xcb_change_property(connection_.server, XCB_PROP_MODE_REPLACE, request.requestor, reply.property, type, bits,
                            static_cast<uint32_t>(count), items);
    };
    const Offer* const offer = offerOf(request.selection);
    // The second name for text leads to the same data, which is stored under `text_type`.
    const xcb_atom_t wanted = request.target == connection_.atom(plain_text)
                                  ? connection_.atom(platform::presenting::text_type)
                                  : request.target;
    const TypedData* found = nullptr;
    for (size_t i = 0; offer && i < offer->data.size(); ++i)
        if (connection_.atom(offer->data[i].type.c_str()) == wanted) found = &offer->data[i];
    if (offer && request.target == connection_.atom("TARGETS")) {
        std::vector<xcb_atom_t> targets = typesOf(offer == &offers_[0] ? Exchange::clipboard : Exchange::drag);
        targets.push_back(request.target);
        put(XCB_ATOM_ATOM, 32, targets.size(), targets.data());
    } else if (!found) {
        reply.property = XCB_ATOM_NONE;
    } else if (found->data.size() <= largest_piece) {
        put(request.target, 8, found->data.size(), found->data.data());
    } else {
        // These events have to be chosen before INCR is written: each deletion of the property
        // calls for the next piece, and the end of the asker's window drops the transfer.
        const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        const auto size = static_cast<uint32_t>(found->data.size());
        xcb_change_window_attributes(connection_.server, request.requestor, XCB_CW_EVENT_MASK, &events);
        put(connection_.atom("INCR"), 32, 1, &size);
        // The data is copied, so a new offer in the meantime doesn't change what is under way.
        passing_[request.requestor] = {found->data, reply.property, request.target, 0};
    }
    xcb_send_event(connection_.server, 0, request.requestor, 0, reinterpret_cast<const char*>(&reply));
}

// Sends the next piece from `done` on. Data of 600000 bytes goes as 262144, 262144 and 75712, then
// as a piece of 0, after which the entry is dropped.
void Clipboard::givePiece(xcb_window_t asker) {   // the one before was taken; an empty one ends it
    Passing& passing = passing_[asker];
    const size_t size = std::min(largest_piece, passing.data.size() - passing.done);
    xcb_change_property(connection_.server, XCB_PROP_MODE_REPLACE, asker, passing.property, passing.type, 8,
                        static_cast<uint32_t>(size), passing.data.data() + passing.done);
    passing.done += size;
    if (size == 0) passing_.erase(asker);
}

// ---- that of others

std::optional<std::string> Clipboard::fetch(bool isLong, const std::function<void(uint32_t number)>& begin) {
    const std::lock_guard turn(asking_);
    std::unique_lock guard(lock_);
    const uint32_t number = ++number_;
    // An answer that came after the last wait ran out may have left this set.
    isAnswered_ = false;
    // `lock_` is free while `begin` runs, so `finish` can store the answer even before the wait
    // starts; the wait then sees `isAnswered_` and returns at once.
    guard.unlock();
    begin(number);
    guard.lock();
    // Many a program makes a document only when somebody asks for it.
    arrived_.wait_for(guard, std::chrono::seconds(isLong ? 10 : 1), [this] { return isAnswered_; });
    // Without an answer in time the result is an empty text, not nothing, since nothing means that
    // our own data is current.
    return std::exchange(isAnswered_, false) ? std::exchange(answer_, std::string()) : std::string();
}

void Clipboard::finish(uint32_t number, std::optional<std::string> data) {
    if (asked_ == number) asked_ = 0;
    const std::lock_guard guard(lock_);
    if (number != number_) return;   // came too late
    answer_ = std::move(data);
    isAnswered_ = true;
    arrived_.notify_one();
}

// Each of some questions has a property of its own, so a late answer isn't taken for that to the next one.
xcb_atom_t Clipboard::arrivalOf(uint32_t number) {
    // Number 9 shares its property with number 1. A new name for each question would leave the
    // server with ever more atoms, which it keeps until it restarts.
    return connection_.atom(("VELMORANDINE_DATA" + std::to_string(number % 8)).c_str());
}

void Clipboard::ask(uint32_t number, Exchange through, const std::string& type) {
    if (offers_[static_cast<size_t>(through)].isOurs) return finish(number, std::nullopt);
    asked_ = number;
    comesInPieces_ = false;
    asksForTypes_ = type.empty();
    arriving_.clear();
    // A late answer to the question eight numbers back may still lie in this property.
    xcb_delete_property(connection_.server, window_, arrivalOf(number));
    xcb_convert_selection(connection_.server, window_, selectionOf(through),
                          connection_.atom(type.empty() ? "TARGETS" : type.c_str()), arrivalOf(number),
                          timeFor(through));
}

std::string Clipboard::namesOf(const std::vector<xcb_atom_t>& types) {
    constexpr size_t most = 256;
    // All names are requested before the first reply is read, so the list costs about one round
    // trip instead of one for each type. Types after the 256th are left out, as are those whose
    // name the server refuses.
    std::vector<xcb_get_atom_name_cookie_t> asked;
    for (size_t i = 0; i < std::min(types.size(), most); ++i)
        asked.push_back(xcb_get_atom_name(connection_.server, types[i]));
    std::string names;
    for (const auto& each : asked)
        if (const auto name = answer(xcb_get_atom_name_reply(connection_.server, each, nullptr)))
            names.append(xcb_get_atom_name_name(name.get()), static_cast<size_t>(name->name_len)) += '\n';
    return names;
}

// Reading deletes the property, and that deletion makes the sender write the next piece. A short
// answer is done in one call; one in pieces takes a call for each, until an empty one ends it.
void Clipboard::takePart() {
    const uint32_t number = asked_;
    const auto reply = answer(xcb_get_property_reply(
        connection_.server,
        xcb_get_property(connection_.server, 1, window_, arrivalOf(number), XCB_ATOM_ANY, 0, 1 << 26), nullptr));
    if (!reply) return finish(number, "");
    if (reply->type == connection_.atom("INCR")) {
        comesInPieces_ = true;   // each follows when the last one was deleted
        return;
    }
    const size_t size = static_cast<size_t>(xcb_get_property_value_length(reply.get()));
    arriving_.append(static_cast<const char*>(xcb_get_property_value(reply.get())), size);
    if (comesInPieces_ && size) return;
    std::string all = std::exchange(arriving_, {});
    if (!asksForTypes_) return finish(number, std::move(all));
    std::vector<xcb_atom_t> types(all.size() / sizeof(xcb_atom_t));
    if (!types.empty()) std::memcpy(types.data(), all.data(), types.size() * sizeof(xcb_atom_t));
    finish(number, namesOf(types));
}

// ---- both

bool Clipboard::handleEvent(const xcb_generic_event_t& event) {
    switch (event.response_type & 0x7F) {
    case XCB_SELECTION_REQUEST: giveTo(reinterpret_cast<const xcb_selection_request_event_t&>(event)); return true;
    case XCB_SELECTION_CLEAR: {
        const xcb_atom_t selection = reinterpret_cast<const xcb_selection_clear_event_t&>(event).selection;
        Offer* const offer = offerOf(selection);
        if (offer && !isOwner(selection)) *offer = {};   // else it is about an earlier offer
        return true;
    }
    case XCB_SELECTION_NOTIFY: {
        const xcb_atom_t property = reinterpret_cast<const xcb_selection_notify_event_t&>(event).property;
        if (asked_ && property == arrivalOf(asked_))
            takePart();
        else if (asked_ && !property)
            finish(asked_, "");   // nobody offers this
        return true;
    }
    case XCB_DESTROY_NOTIFY:
        return passing_.erase(reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window) != 0;
    case XCB_PROPERTY_NOTIFY: {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        const auto asker = passing_.find(change.window);
        // In an asker's window a deletion calls for the next piece. In our own window only new
        // values count, and only after INCR was read: the first one is announced by
        // SelectionNotify, and our own deletions are reported here as well.
        if (asker != passing_.end() && change.state == XCB_PROPERTY_DELETE && change.atom == asker->second.property)
            givePiece(change.window);
        else if (change.window != window_)
            return asker != passing_.end();
        else if (asked_ && comesInPieces_ && change.state == XCB_PROPERTY_NEW_VALUE && change.atom == arrivalOf(asked_))
            takePart();
        return true;
    }
    default: return false;
    }
}

}   // namespace display
