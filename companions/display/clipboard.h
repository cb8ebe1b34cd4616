// Data that goes to other programs and comes from them, through the clipboard or dragged.
//
// The server only tells who has the data; the programs pass it on themselves, much of it in pieces. All functions but `fetch` run in the
// display's thread.

#pragma once

#include <array>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "connection.h"
#include "toolkit/presenter.h"

namespace display {

using platform::presenting::Exchange;
using platform::presenting::TypedData;

class Clipboard {
public:
    explicit Clipboard(Connection& connection);

    void offer(Exchange through,
               std::vector<TypedData> data);             // ours from now on, until another program offers something
    std::vector<xcb_atom_t> typesOf(Exchange through);   // that we offer
    std::string namesOf(const std::vector<xcb_atom_t>& types);   // a line each
    xcb_window_t window() const { return window_; }

    // Has `begin` called in the display's thread, which asks, and waits for the answer. Nothing: ours is current.
    std::optional<std::string> fetch(bool isLong, const std::function<void(uint32_t number)>& begin);
    void ask(uint32_t number, Exchange through, const std::string& type);   // no type: which ones there are
    void finish(uint32_t number, std::optional<std::string> data);

    bool handleEvent(const xcb_generic_event_t& event);   // false when it is about something else

private:
    struct Offer {
        std::vector<TypedData> data;
        bool isOurs = false;
    };
    struct Passing {   // much data on its way to another program
        std::string data;
        xcb_atom_t property, type;
        size_t done;
    };

    xcb_atom_t selectionOf(Exchange through);
    xcb_timestamp_t timeFor(Exchange through) const;
    bool isOwner(xcb_atom_t selection) const;
    Offer* offerOf(xcb_atom_t selection);
    xcb_atom_t arrivalOf(uint32_t number);   // the property in which the answer comes
    void giveTo(const xcb_selection_request_event_t& request);
    void givePiece(xcb_window_t asker);
    void takePart();

    Connection& connection_;
    const xcb_window_t window_;
    std::array<Offer, 2> offers_;   // by `Exchange`
    std::map<xcb_window_t, Passing> passing_;
    uint32_t asked_ = 0;   // the question whose answer is arriving; 0: none
    bool comesInPieces_ = false, asksForTypes_ = false;
    std::string arriving_;

    std::mutex asking_;   // one thread asks at a time
    std::mutex lock_;     // guards what `fetch` waits for
    std::condition_variable arrived_;
    uint32_t number_ = 0;   // of the last question
    bool isAnswered_ = false;
    std::optional<std::string> answer_;
};

}   // namespace display
