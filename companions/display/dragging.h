// Dragging between programs, as they have agreed on it for X11 (XDND, version 5): in both directions.
//
// The program from which something is dragged follows the mouse, tells the window under it where it is, and waits for its answer before
// it tells the next place. The data itself goes the way of the clipboard's, by a selection of its own.
// All functions but `end` and `place` run in the display's thread.

#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "clipboard.h"

namespace display {

using platform::presenting::DragPlace;

class Dragging {
public:
    Dragging(Connection& connection, Clipboard& clipboard) : connection_(connection), clipboard_(clipboard) {}

    // ---- from here to others

    void begin();
    void moveTo(int32_t x, int32_t y, const std::function<bool(xcb_window_t)>& isOurs);   // on the screen
    bool isDragging() const { return isDragging_; }
    DragPlace place();
    // Waits until the other program is done with the data, for some seconds at most. `begin` is called with the job for the display's thread.
    bool end(bool drops, const std::function<void(std::function<void()>)>& begin);
    void noteData();   // some is on its way to another program

    // ---- from others to here

    struct Position {
        int32_t x, y;
        uint32_t effect;   // DROPEFFECT_…, as the other program wishes
    };
    bool enter(const xcb_client_message_event_t& event);
    Position positionOf(const xcb_client_message_event_t& event);
    bool isFrom(xcb_window_t source) const { return source && source == source_; }
    xcb_window_t target() const { return above_; }   // of ours
    Position lastPosition() const { return position_; }
    std::string types();   // a line each
    void answerSource(uint32_t effect, bool isDropped);
    void forgetSource() { source_ = above_ = 0; }

    // What windows of others answer. False when it is about something else.
    bool handleAnswer(const xcb_client_message_event_t& event);

private:
    void send(xcb_window_t to, const char* type, uint32_t own, uint32_t first = 0, uint32_t second = 0,
              uint32_t third = 0, uint32_t fourth = 0);
    void setPlace(DragPlace place);
    void tellPosition();
    void leave();
    void finish(bool isTaken);

    Connection& connection_;
    Clipboard& clipboard_;

    bool isDragging_ = false;
    xcb_window_t target_ = 0;   // another program's, under the mouse
    int32_t x_ = 0, y_ = 0;
    bool isAsked_ = false, isMoved_ = false;   // the target owes an answer; the mouse has moved since
    bool isDropping_ = false;

    xcb_window_t source_ = 0, above_ = 0;
    std::vector<xcb_atom_t> types_;
    Position position_{};

    std::mutex lock_;   // guards the rest
    std::condition_variable ended_;
    DragPlace place_ = DragPlace::ours;
    bool isEnded_ = false, isTaken_ = false;
    std::optional<std::chrono::steady_clock::time_point> dataTaken_;   // the last time since the drop
};

}   // namespace display
