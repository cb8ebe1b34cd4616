// Text that goes to other programs through the clipboard, and comes from them.
//
// The server only tells who has the text; the programs pass it on themselves, a long one in pieces. All functions but
// `fetch` run in the display's thread.

#pragma once

#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "connection.h"

namespace display {

class Clipboard {
public:
    explicit Clipboard(Connection& connection);

    void offer(std::string text);   // ours from now on, until another program offers something
    void ask();                     // the answer ends `fetch`
    std::optional<std::string>
    fetch();   // after `ask` was queued; waits for a second at most. Nothing: ours is current
    bool handleEvent(const xcb_generic_event_t& event);   // false when it is about something else

private:
    void giveTo(const xcb_selection_request_event_t& request);
    void givePiece(xcb_window_t asker);
    void takePart();
    void finish(std::optional<std::string> text);

    struct Passing {   // a long text on its way to another program
        std::string text;
        xcb_atom_t property, type;
        size_t done;
    };

    Connection& connection_;
    const xcb_window_t window_;
    std::string text_;
    bool isOurs_ = false, comesInPieces_ = false;
    std::string arriving_;
    std::map<xcb_window_t, Passing> passing_;

    std::mutex lock_;   // guards what `fetch` waits for
    std::condition_variable arrived_;
    bool isAnswered_ = false;
    std::optional<std::string> answer_;
};

}   // namespace display
