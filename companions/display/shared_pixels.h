// Memory for pixels that the server reads too.
//
// Getting it costs more than copying a window's picture into it, so that of the last closed window waits for the next one:
// dialogs and menus come and go.

#pragma once

#include <memory>

#include <xcb/shm.h>

#include "connection.h"

namespace display {

class SharedPixels {
public:
    // With room for so many pixels each way, or some more; null when there is no memory.
    static std::unique_ptr<SharedPixels> make(Connection& connection, int32_t width, int32_t height);
    static void giveBack(std::unique_ptr<SharedPixels> pixels);
    ~SharedPixels();
    SharedPixels& operator=(SharedPixels&&) = delete;

    uint32_t* row(int32_t y) const { return pixels_ + static_cast<ptrdiff_t>(y) * stride; }
    size_t bytes() const { return static_cast<size_t>(stride) * static_cast<size_t>(rows) * sizeof *pixels_; }
    bool holds(int32_t width, int32_t height) const { return width <= stride && height <= rows; }

    const int32_t stride, rows;
    xcb_shm_seg_t segment = 0;   // 0: the server can't read our memory, so pixels are sent

private:
    SharedPixels(Connection& connection, int32_t stride, int32_t rows);

    Connection& connection_;
    uint32_t* pixels_ = nullptr;
};

}   // namespace display
