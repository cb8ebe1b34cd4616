/*
 * Allocates zeroed pixel memory for pictures, gathers the boxes drawn on since the last take, and
 * settles how many real pixels stand for one unit. Drawing code reports boxes through changed, and
 * takeChanges hands them over as one region and starts the list anew. Both work on the same
 * unlocked list, so calls on one picture must not overlap. The scale lives in two atomics that any
 * thread may set or read.
 */
#include "toolkit/drawing/picture.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <new>

#include "toolkit/testing_screen.h"

namespace platform::drawing {

namespace {

constexpr int32_t largest_side = 32767, largest_scale = 4;
constexpr size_t most_changes = 16;

std::atomic<int32_t> display_scale{1}, chosen_scale{0};   // the second is 0 until a test chooses

int32_t scaleWithin(int32_t scale) {
    return std::clamp(scale, 1, largest_scale);
}

}   // namespace

// The pixels lie outside the system's heap: no script sees their address, and pages that are never drawn on cost nothing.
std::shared_ptr<Picture> Picture::make(int32_t width, int32_t height, int32_t scale, bool twoColors) {
    if (width < 1 || height < 1 || width > largest_side || height > largest_side || scale < 1) return nullptr;
    const size_t count = static_cast<size_t>(width) * static_cast<size_t>(height) * static_cast<size_t>(scale * scale);
    auto* pixels = static_cast<uint32_t*>(std::calloc(count, sizeof(uint32_t)));
    if (!pixels) return nullptr;
    try {
        return std::shared_ptr<Picture>(new Picture(width, height, scale, twoColors, pixels));
    } catch (const std::bad_alloc&) {
        std::free(pixels);
        return nullptr;
    }
}

Picture::Picture(int32_t width, int32_t height, int32_t scale, bool twoColors, uint32_t* pixels)
    : width(width), height(height), scale(scale), stride(width * scale), twoColors(twoColors), pixels(pixels) {}

Picture::~Picture() {
    std::free(pixels);
}

void Picture::changed(const RECT& box) try {
    // Until the first take there is nothing to note, since that take reports the whole picture
    // anyway.
    if (!watched_) return;
    // Boxes count units of 96 dots per inch, not real pixels, so the limits here are width and
    // height without the scale.
    const RECT inside = box.within({0, 0, width, height});
    const auto holds = [&](const RECT& each) { return inside.within(each) == inside; };
    if (inside.isEmpty() || std::ranges::any_of(changes_, holds)) return;
    // The seventeenth box that no other covers melts the sixteen before it into the one around
    // them, so the list goes on with one or two.
    if (changes_.size() == most_changes) {   // copying some pixels too many is cheaper than telling so many boxes apart
        RECT all;
        for (const RECT& each : changes_) all = all.with(each);
        changes_.assign(1, all);
        if (holds(all)) return;
    }
    changes_.push_back(inside);
} catch (const std::exception&) {   // without memory all counts as changed
    watched_ = false;
}

Region Picture::takeChanges() {
    if (!watched_) {
        watched_ = true;
        return Region(RECT{0, 0, width, height});
    }
    const Region taken(changes_);
    changes_.clear();
    return taken;
}

int32_t screenScale() {
    // A test's choice beats the environment, which beats the display.
    const int32_t chosen = chosen_scale.load(std::memory_order_relaxed), setting = scaleSetting();
    if (chosen) return chosen;
    return setting ? setting : scaleWithin(display_scale.load(std::memory_order_relaxed));
}

int32_t scaleSetting() {
    const char* setting = secure_getenv("VELMORANDINE_SCALE");
    // Text that is no number reads as 0 and counts as no setting, as does a negative one; 9
    // becomes 4.
    const int32_t scale = setting ? std::atoi(setting) : 0;
    return scale > 0 ? scaleWithin(scale) : 0;
}

void setDisplayScale(int32_t scale) {
    // Kept as told; screenScale brings it within 1 to 4 when it reads it.
    display_scale.store(scale, std::memory_order_relaxed);
}

}   // namespace platform::drawing

void testing_platform::setScreenScale(int32_t scale) {
    platform::drawing::chosen_scale.store(platform::drawing::scaleWithin(scale), std::memory_order_relaxed);
}
