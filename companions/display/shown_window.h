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

#include <xcb/shm.h>

#include "connection.h"
#include "platform/presenter.h"

namespace display {

using namespace platform::presenting;

// The copied pixels. Its functions are called under `ShownWindow::lock`.
class PictureCopy {
public:
    explicit PictureCopy(Connection& connection) : connection_(connection) {}
    ~PictureCopy() { drop(); }
    PictureCopy(const PictureCopy&) = delete;
    PictureCopy& operator=(const PictureCopy&) = delete;

    void take(const Pixels& pixels, std::span<const Box> boxes, int32_t scale);
    void put(xcb_window_t window, xcb_gcontext_t context, Box box);   // in real pixels
    std::vector<Box> takeChanges() { return std::exchange(changes_, {}); }

private:
    bool makeRoom(int32_t width, int32_t height);   // false when there is no memory
    void drop();

    Connection& connection_;
    uint32_t* pixels_ = nullptr;
    size_t bytes_ = 0;
    int32_t width_ = 0, height_ = 0;   // of the picture
    int32_t stride_ = 0, rows_ = 0;    // of the memory, which grows ahead
    xcb_shm_seg_t segment_ = 0;        // 0: the server can't read our memory, so pixels are sent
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
};

uint64_t now();   // milliseconds

}   // namespace display
