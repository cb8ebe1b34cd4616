/*
 * Makes blocks of pixel memory that the server can map as well, and keeps one closed block for
 * reuse. make() looks at this spare first; otherwise it creates a memory file, maps it, and hands
 * its descriptor to a server that can take it. giveBack() puts a block into the spare place or
 * lets it be unmapped. Windows of several threads share that place, so both functions go through
 * spare_lock.
 */
#include "shared_pixels.h"

#include <mutex>
#include <utility>

#include <sys/mman.h>
#include <unistd.h>

namespace display {

namespace {

constexpr size_t largest_spare = size_t{32} << 20;   // bytes

std::mutex spare_lock;

std::unique_ptr<SharedPixels>& spare() {   // lasts as long as the process, whose end other threads may not notice
    static auto* const kept = new std::unique_ptr<SharedPixels>;
    return *kept;
}

bool canShareMemory(Connection& connection) {   // by descriptor, which also works from within containers
    static const bool can = [&] {
        const auto version =
            answer(xcb_shm_query_version_reply(connection.server, xcb_shm_query_version(connection.server), nullptr));
        return version && (version->major_version > 1 || version->minor_version >= 2);
    }();
    return can;
}

}   // namespace

SharedPixels::SharedPixels(Connection& connection, int32_t stride, int32_t rows)
    : stride(stride), rows(rows), connection_(connection) {
    const int memory = memfd_create("window", MFD_CLOEXEC);
    // pixels_ stays null here, as after a failed mapping, and make() turns that into a null
    // pointer.
    if (memory < 0) return;
    // All of it is copied to at once, so its pages may come together.
    void* place = ftruncate(memory, static_cast<off_t>(bytes())) == 0
                      ? mmap(nullptr, bytes(), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE, memory, 0)
                      : MAP_FAILED;
    if (place != MAP_FAILED) pixels_ = static_cast<uint32_t*>(place);
    if (pixels_ && canShareMemory(connection_)) {
        segment = xcb_generate_id(connection_.server);
        xcb_shm_attach_fd(connection_.server, segment, memory, 0);   // closes the descriptor
    } else {
        ::close(memory);
    }
}

SharedPixels::~SharedPixels() {
    if (segment) xcb_shm_detach(connection_.server, segment);
    if (pixels_) munmap(pixels_, bytes());
}

std::unique_ptr<SharedPixels> SharedPixels::make(Connection& connection, int32_t width, int32_t height) {
    {
        const std::lock_guard guard(spare_lock);
        // The spare can be much larger than asked for, so rows must be found by its own stride.
        if (spare() && spare()->holds(width, height)) return std::exchange(spare(), nullptr);
    }
    // Up to a multiple of 128: 300 becomes 384, and 384 stays. A window that grows a little still
    // fits.
    const auto roundedUp = [](int32_t size) { return (size + 127) & ~127; };
    std::unique_ptr<SharedPixels> made(new SharedPixels(connection, roundedUp(width), roundedUp(height)));
    return made->pixels_ ? std::move(made) : nullptr;
}

void SharedPixels::giveBack(std::unique_ptr<SharedPixels> pixels) {
    if (!pixels || pixels->bytes() > largest_spare) return;
    const std::lock_guard guard(spare_lock);
    // The larger block stays. The other ends up in `pixels` and is unmapped with it, after the
    // guard has gone.
    if (!spare() || spare()->bytes() < pixels->bytes()) std::swap(spare(), pixels);
}

}   // namespace display
