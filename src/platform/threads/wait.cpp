// Events, semaphores and watched descriptors are small states under the lock of waitable.h.
//
// Events are set and taken far more often than anyone sleeps for them, so that needs no lock. Whoever looks
// at an event under the lock pins it, and a pinned one changes only under the lock. It stays pinned until it
// is set while nobody waits for it.

#include "platform/wait.h"

#include <poll.h>

#include "platform/threads/waitable.h"

using namespace platform;

namespace {

class Event final : public Waitable {
public:
    Event(bool manualReset, bool isSignalled) : manualReset_(manualReset), state_(isSignalled ? signalled : 0) {}
    bool isSignalled() override { return state_.fetch_or(pinned) & signalled; }
    void take() override {
        if (!manualReset_) state_ = pinned;
    }
    bool takeAtOnce() override {
        uint32_t expected = signalled;
        return state_.compare_exchange_strong(expected, manualReset_ ? signalled : 0);
    }

    void signal() {
        uint32_t seen = state_;
        while (!(seen & pinned))
            if (state_.compare_exchange_weak(seen, signalled)) return;
        WaitLock lock;
        state_ = signalled | pinned;
        lock.changed(*this);
        if (!isWaitedFor()) state_ &= ~pinned;
    }

private:
    static constexpr uint32_t signalled = 1, pinned = 2;

    const bool manualReset_;
    std::atomic<uint32_t> state_;
};

struct Semaphore final : Waitable {
    Semaphore(int32_t count, int32_t maximum) : count(count), maximum(maximum) {}
    bool isSignalled() override { return count > 0; }
    void take() override { --count; }

    int32_t count;
    const int32_t maximum;
};

struct DescriptorWatch final : Waitable {
    explicit DescriptorWatch(int descriptor) : descriptor(descriptor) {}
    bool isSignalled() override {
        pollfd state{descriptor, POLLIN, 0};
        return poll(&state, 1, 0) > 0;
    }
    bool watches(pollfd* out) override {
        *out = {descriptor, POLLIN, 0};
        return true;
    }

    const int descriptor;
};

// The objects of some handles, held for the length of a wait.
class HeldObjects {
public:
    explicit HeldObjects(std::span<const HANDLE> handles) {
        for (HANDLE handle : handles) {
            Waitable* object = handle_table::findAs<Waitable>(handle).giveUp();
            if (!object) return;
            objects_[count_++] = object;
        }
    }
    ~HeldObjects() {
        for (Waitable* object : all()) object->release();
    }
    HeldObjects& operator=(HeldObjects&&) = delete;

    std::span<Waitable* const> all() const { return {objects_, count_}; }

private:
    size_t count_ = 0;
    Waitable* objects_[maximum_wait_objects];
};

}   // namespace

HANDLE CreateEventA(int32_t manualReset, int32_t signalled) {
    return handle_table::insert(new (std::nothrow) Event(manualReset, signalled));
}

int32_t SetEvent(HANDLE event) {
    auto found = handle_table::findAs<Event>(event);
    if (found) found->signal();
    return static_cast<bool>(found);
}

HANDLE CreateSemaphoreA(int32_t initial, int32_t maximum) {
    if (initial < 0 || maximum <= 0 || initial > maximum) return refuse(ERROR_INVALID_PARAMETER);
    return handle_table::insert(new (std::nothrow) Semaphore(initial, maximum));
}

int32_t ReleaseSemaphore(HANDLE handle, int32_t count, int32_t* previous) {
    auto semaphore = handle_table::findAs<Semaphore>(handle);
    if (!semaphore) return 0;
    WaitLock lock;
    if (count <= 0 || count > semaphore->maximum - semaphore->count) return refuse(ERROR_INVALID_PARAMETER);
    if (previous) *previous = semaphore->count;
    semaphore->count += count;
    lock.changed(*semaphore);
    return 1;
}

HANDLE platform::watchDescriptor(int descriptor) {
    return handle_table::insert(new (std::nothrow) DescriptorWatch(descriptor));
}

uint32_t platform::waitForHandles(std::span<const HANDLE> handles, uint32_t milliseconds, Waitable* other) {
    if (handles.size() > maximum_wait_objects) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return WAIT_FAILED;
    }
    HeldObjects objects(handles);
    if (objects.all().size() < handles.size()) return WAIT_FAILED;
    return waitFor(objects.all(), milliseconds, other);
}

uint32_t WaitForSingleObject(HANDLE object, uint32_t milliseconds) {
    return waitForHandles({&object, 1}, milliseconds, nullptr);
}

uint32_t WaitForMultipleObjects(uint32_t count, const HANDLE* objects, uint32_t milliseconds) {
    return waitForHandles({objects, count}, milliseconds, nullptr);
}
