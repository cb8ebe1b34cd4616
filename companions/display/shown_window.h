// A window as it is shown on the screen: its picture's copy in memory that the server can read, and what the window manager
// made of the program's wishes.
//
// Threads that draw copy pixels here and never wait for the server; the display's thread shows the copy, also again when
// another window had covered it. Sizes are those of the screen's real pixels, boxes those of the window system.

#pragma once

#include <mutex>
#include <span>
#include <utility>
#include <vector>

#include "connection.h"
#include "shared_pixels.h"
#include "toolkit/presenter.h"

namespace display {

using namespace platform::presenting;

// The copied pixels. Its functions are called under `ShownWindow::lock`.
class PictureCopy {
public:
    explicit PictureCopy(Connection& connection) : connection_(connection) {}
    ~PictureCopy() { end(); }
    PictureCopy& operator=(PictureCopy&&) = delete;

    void take(const Pixels& pixels, std::span<const Box> boxes, int32_t scale);
    void put(xcb_window_t window, xcb_gcontext_t context, Box box);   // in real pixels
    std::vector<Box> takeChanges() { return std::exchange(changes_, {}); }
    void end() { SharedPixels::giveBack(std::move(memory_)); }   // shows nothing from now on

private:
    bool makeRoom(int32_t width, int32_t height);   // false when there is no memory

    Connection& connection_;
    std::unique_ptr<SharedPixels> memory_;   // with room for more than the picture
    int32_t width_ = 0, height_ = 0;         // of the picture
    std::vector<Box> changes_;
};

struct ShownWindow {
    explicit ShownWindow(Connection& connection) : copy(connection) {}

    std::mutex lock;   // guards `copy`
    PictureCopy copy;

    // The display's thread alone works with the rest.
    xcb_window_t window = 0;
    Look look;
    State state = State::hidden;
    bool isMapped = false;
    Box wanted, asked, real;    // by the program; in the last request; as the window manager told
    uint32_t serial = 0;        // of `wanted`
    bool isWaiting = false;     // for the answer to the request
    uint32_t request = 0;       // its number in the connection
    uint64_t requestedAt = 0;   // in milliseconds
    uint64_t showAskedAt = 0;   // in milliseconds; 0 once the window manager has taken the window
};

uint64_t now();   // milliseconds

}   // namespace display
