/*
 * Copies what a program has drawn into memory shared with the server, and puts boxes of it on the
 * screen. take() clips, scales and copies the changed boxes and notes them in changes_; put()
 * shows a box of the copy, through the shared segment or else as data within requests. Both go by
 * width_ and height_, the picture's size in real pixels, which may be less than the memory's.
 */
#include "shown_window.h"

#include <algorithm>
#include <chrono>
#include <cstring>

namespace display {

namespace {

// Leaves pixels alone that are the same already, which in texts are most: the server has just read the copy on another
// processor, and writing takes it away from there.
void copyChanges(uint32_t* to, const uint32_t* from, int32_t count) {
    constexpr int32_t block = 16;
    for (; count >= block; count -= block, to += block, from += block) {
        uint32_t changed = 0;
        for (int32_t i = 0; i < block; ++i) changed |= to[i] ^ from[i];
        if (changed) std::memcpy(to, from, block * sizeof *to);
    }
    // What is left is less than a block and is copied without comparing.
    std::memcpy(to, from, static_cast<size_t>(count) * sizeof *to);
}

// One row of a box, from a picture of one scale to the screen's.
void copyRow(uint32_t* to, const uint32_t* from, int32_t width, int32_t scale, int32_t pictureScale) {
    if (scale == pictureScale) return copyChanges(to, from, width * scale);
    // Repeats or skips pixels. From scale 1 to 2, x = 0, 1, 2, 3 reads 0, 0, 1, 1; from 2 to 1, x
    // = 0, 1, 2 reads 0, 2, 4.
    for (int32_t x = 0; x < width * scale; ++x) to[x] = from[x * pictureScale / scale];
}

}   // namespace

uint64_t now() {
    using namespace std::chrono;
    // The steady clock doesn't jump when the time of day is set, so these numbers serve for
    // differences, not as a date.
    return static_cast<uint64_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

bool PictureCopy::makeRoom(int32_t width, int32_t height) {
    width_ = width;
    height_ = height;
    if (memory_ && memory_->holds(width, height)) return true;
    if (memory_) {   // what a person sizes grows in both directions
        // With memory of 384 by 256, a picture of 200 by 300 gets 384 by 384, so going back to the
        // earlier width needs no new memory.
        width = std::max(width, memory_->stride);
        height = std::max(height, memory_->rows);
    }
    memory_ = SharedPixels::make(connection_, width, height);
    return memory_ != nullptr;
}

void PictureCopy::take(const Pixels& pixels, std::span<const Box> boxes, int32_t scale) {
    const int32_t width = pixels.width * scale, height = pixels.height * scale;
    const Box whole{0, 0, pixels.width, pixels.height};
    // After a change of size, or without memory, nothing outside the boxes would be right, so the
    // whole picture is copied.
    if (!memory_ || width != width_ || height != height_) boxes = std::span(&whole, 1);
    if (!makeRoom(width, height)) return;
    for (const Box& box : boxes) {
        const int32_t left = std::max(box.x, 0), right = std::min(box.x + box.width, pixels.width);
        const int32_t top = std::max(box.y, 0), bottom = std::min(box.y + box.height, pixels.height);
        if (left >= right || top >= bottom) continue;
        // From scale 1 to 2, rows 6 and 7 both read the picture's row 3.
        for (int32_t y = top * scale; y < bottom * scale; ++y)
            copyRow(
                memory_->row(y) + left * scale,
                pixels.data + static_cast<ptrdiff_t>(y * pixels.scale / scale) * pixels.stride + left * pixels.scale,
                right - left, scale, pixels.scale);
        changes_.push_back({left * scale, top * scale, (right - left) * scale, (bottom - top) * scale});
    }
}

void PictureCopy::put(xcb_window_t window, xcb_gcontext_t context, Box box) {
    // Clips at the right and bottom edges; x and y must not be negative.
    box.width = std::min(box.width, width_ - box.x);
    box.height = std::min(box.height, height_ - box.y);
    if (!memory_ || box.width <= 0 || box.height <= 0) return;
    constexpr uint8_t depth = 24;
    const auto x = static_cast<int16_t>(box.x);
    if (memory_->segment) {
        xcb_shm_put_image(connection_.server, window, context, static_cast<uint16_t>(memory_->stride),
                          static_cast<uint16_t>(memory_->rows), static_cast<uint16_t>(box.x),
                          static_cast<uint16_t>(box.y), static_cast<uint16_t>(box.width),
                          static_cast<uint16_t>(box.height), x, static_cast<int16_t>(box.y), depth,
                          XCB_IMAGE_FORMAT_Z_PIXMAP, 0, memory_->segment, 0);
        return;
    }
    const size_t rowBytes =
        static_cast<size_t>(memory_->stride) * sizeof(uint32_t);   // whole rows, as many as a request holds
    // The server tells its limit in units of four bytes. 64 bytes are left for the request's own
    // fields.
    const size_t largest = static_cast<size_t>(xcb_get_maximum_request_length(connection_.server)) * 4 - 64;
    // With a limit of 65535 units and a stride of 1024 pixels, 262076 / 4096 gives 63 rows.
    const int32_t rows = static_cast<int32_t>(std::clamp<size_t>(largest / rowBytes, 1, 64));
    for (int32_t y = box.y; y < box.y + box.height; y += rows) {
        const int32_t count = std::min(rows, box.y + box.height - y);
        xcb_put_image(connection_.server, XCB_IMAGE_FORMAT_Z_PIXMAP, window, context,
                      static_cast<uint16_t>(memory_->stride), static_cast<uint16_t>(count), 0, static_cast<int16_t>(y),
                      0, depth, static_cast<uint32_t>(rowBytes) * static_cast<uint32_t>(count),
                      reinterpret_cast<const uint8_t*>(memory_->row(y)));
    }
}

}   // namespace display
