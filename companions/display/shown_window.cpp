#include "shown_window.h"

#include <algorithm>
#include <chrono>
#include <cstring>

#include <sys/mman.h>
#include <unistd.h>

namespace display {

namespace {

bool canShareMemory(Connection& connection) {   // by descriptor, which also works from within containers
    static const bool can = [&] {
        const auto version =
            answer(xcb_shm_query_version_reply(connection.server, xcb_shm_query_version(connection.server), nullptr));
        return version && (version->major_version > 1 || version->minor_version >= 2);
    }();
    return can;
}

// One row of a box, from a picture of one scale to the screen's.
void copyRow(uint32_t* to, const uint32_t* from, int32_t width, int32_t scale, int32_t pictureScale) {
    if (scale == pictureScale) {
        std::memcpy(to, from, static_cast<size_t>(width) * static_cast<size_t>(scale) * sizeof *to);
        return;
    }
    for (int32_t x = 0; x < width * scale; ++x) to[x] = from[x * pictureScale / scale];
}

}   // namespace

uint64_t now() {
    using namespace std::chrono;
    return static_cast<uint64_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void PictureCopy::drop() {
    if (segment_) xcb_shm_detach(connection_.server, segment_);
    if (pixels_) munmap(pixels_, bytes_);
    pixels_ = nullptr;
    segment_ = 0;
    stride_ = rows_ = 0;
}

bool PictureCopy::makeRoom(int32_t width, int32_t height) {
    width_ = width;
    height_ = height;
    if (width <= stride_ && height <= rows_) return true;
    const int32_t stride = (std::max(width, stride_) + 127) & ~127, rows = (std::max(height, rows_) + 127) & ~127;
    drop();
    const int memory = memfd_create("window", MFD_CLOEXEC);
    if (memory < 0) return false;
    bytes_ = static_cast<size_t>(stride) * static_cast<size_t>(rows) * sizeof *pixels_;
    // All of it is copied to at once, so its pages may come together.
    void* place = ftruncate(memory, static_cast<off_t>(bytes_)) == 0
                      ? mmap(nullptr, bytes_, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE, memory, 0)
                      : MAP_FAILED;
    if (place == MAP_FAILED) {
        ::close(memory);
        return false;
    }
    pixels_ = static_cast<uint32_t*>(place);
    stride_ = stride;
    rows_ = rows;
    if (canShareMemory(connection_)) {
        segment_ = xcb_generate_id(connection_.server);
        xcb_shm_attach_fd(connection_.server, segment_, memory, 0);   // closes the descriptor
    } else {
        ::close(memory);
    }
    return true;
}

void PictureCopy::take(const Pixels& pixels, std::span<const Box> boxes, int32_t scale) {
    const int32_t width = pixels.width * scale, height = pixels.height * scale;
    const Box whole{0, 0, pixels.width, pixels.height};
    if (!pixels_ || width != width_ || height != height_) boxes = std::span(&whole, 1);
    if (!makeRoom(width, height)) return;
    for (const Box& box : boxes) {
        const int32_t left = std::max(box.x, 0), right = std::min(box.x + box.width, pixels.width);
        const int32_t top = std::max(box.y, 0), bottom = std::min(box.y + box.height, pixels.height);
        if (left >= right || top >= bottom) continue;
        for (int32_t y = top * scale; y < bottom * scale; ++y)
            copyRow(
                pixels_ + static_cast<ptrdiff_t>(y) * stride_ + left * scale,
                pixels.data + static_cast<ptrdiff_t>(y * pixels.scale / scale) * pixels.stride + left * pixels.scale,
                right - left, scale, pixels.scale);
        changes_.push_back({left * scale, top * scale, (right - left) * scale, (bottom - top) * scale});
    }
}

void PictureCopy::put(xcb_window_t window, xcb_gcontext_t context, Box box) {
    box.width = std::min(box.width, width_ - box.x);
    box.height = std::min(box.height, height_ - box.y);
    if (!pixels_ || box.width <= 0 || box.height <= 0) return;
    constexpr uint8_t depth = 24;
    const auto x = static_cast<int16_t>(box.x);
    if (segment_) {
        xcb_shm_put_image(connection_.server, window, context, static_cast<uint16_t>(stride_),
                          static_cast<uint16_t>(rows_), static_cast<uint16_t>(box.x), static_cast<uint16_t>(box.y),
                          static_cast<uint16_t>(box.width), static_cast<uint16_t>(box.height), x,
                          static_cast<int16_t>(box.y), depth, XCB_IMAGE_FORMAT_Z_PIXMAP, 0, segment_, 0);
        return;
    }
    const size_t rowBytes = static_cast<size_t>(stride_) * sizeof *pixels_;   // whole rows, as many as a request holds
    const size_t largest = static_cast<size_t>(xcb_get_maximum_request_length(connection_.server)) * 4 - 64;
    const int32_t rows = static_cast<int32_t>(std::clamp<size_t>(largest / rowBytes, 1, 64));
    for (int32_t y = box.y; y < box.y + box.height; y += rows) {
        const int32_t count = std::min(rows, box.y + box.height - y);
        xcb_put_image(connection_.server, XCB_IMAGE_FORMAT_Z_PIXMAP, window, context, static_cast<uint16_t>(stride_),
                      static_cast<uint16_t>(count), 0, static_cast<int16_t>(y), 0, depth,
                      static_cast<uint32_t>(rowBytes) * static_cast<uint32_t>(count),
                      reinterpret_cast<const uint8_t*>(pixels_ + static_cast<ptrdiff_t>(y) * stride_));
    }
}

}   // namespace display
