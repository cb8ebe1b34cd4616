// Events, semaphores, mutexes and watched descriptors are small states under the lock of waitable.h.
//
// Events are set and taken far more often than anyone sleeps for them, so that needs no lock. Whoever looks
// at an event under the lock pins it, and a pinned one changes only under the lock. It stays pinned until it
// is set while nobody waits for it.

#include "platform/wait.h"

#include <poll.h>

#include <algorithm>

#include "platform/thread.h"
#include "platform/threads/thread_end.h"
#include "platform/threads/waitable.h"

using namespace platform;

namespace {

class Event final : public Waitable {
public:
    Event(bool manualReset, bool isSignalled) : manualReset_(manualReset), state_(isSignalled ? signalled : 0) {}
    bool isSignalledFor(uint32_t) override { return state_.fetch_or(pinned) & signalled; }
    bool takeFor(uint32_t) override {
        if (!manualReset_) state_ = pinned;
        return false;
    }
    bool takeAtOnce() override {
        uint32_t expected = signalled;
        return state_.compare_exchange_strong(expected, manualReset_ ? signalled : 0);
    }

    void change(bool toSignalled) {
        uint32_t wanted = toSignalled ? signalled : 0, seen = state_;
        while (!(seen & pinned))
            if (state_.compare_exchange_weak(seen, wanted)) return;
        WaitLock lock;
        state_ = wanted | pinned;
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
    bool isSignalledFor(uint32_t) override { return count > 0; }
    bool takeFor(uint32_t) override {
        --count;
        return false;
    }

    int32_t count;
    const int32_t maximum;
};

struct Mutex final : Waitable {
    Mutex();
    ~Mutex() override;
    bool isSignalledFor(uint32_t thread) override { return depth == 0 || owner == thread; }
    bool takeFor(uint32_t thread) override {
        owner = thread;
        ++depth;
        return std::exchange(abandoned, false);
    }

    uint32_t owner = 0;
    uint32_t depth = 0;
    bool abandoned = false;
    Mutex* next;   // in the list of all mutexes, where the end of a thread finds those that it holds
};

Mutex* mutexes;

Mutex::Mutex() {
    WaitLock lock;
    next = std::exchange(mutexes, this);
}

Mutex::~Mutex() {
    WaitLock lock;
    Mutex** place = &mutexes;
    while (*place != this) place = &(*place)->next;
    *place = next;
}

struct DescriptorWatch final : Waitable {
    DescriptorWatch(int descriptor, short events) : descriptor(descriptor), events(events) {}
    bool isSignalledFor(uint32_t) override {
        pollfd state{descriptor, events, 0};
        return poll(&state, 1, 0) > 0;
    }
    bool watches(pollfd* out) override {
        *out = {descriptor, events, 0};
        return true;
    }

    const int descriptor;
    const short events;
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

// A wait for all takes every object at one moment, which two places for one object or a descriptor cannot give.
bool canBeTakenTogether(std::span<Waitable* const> objects) {
    pollfd unused;
    return std::ranges::all_of(objects, [&](Waitable* object) {
        return !object->watches(&unused) && std::ranges::count(objects, object) == 1;
    });
}

int32_t setSignalled(HANDLE handle, bool signalled) {
    auto event = handle_table::findAs<Event>(handle);
    if (event) event->change(signalled);
    return static_cast<bool>(event);
}

}   // namespace

HANDLE CreateEventA(int32_t manualReset, int32_t signalled) {
    return handle_table::insert(new (std::nothrow) Event(manualReset, signalled));
}

int32_t SetEvent(HANDLE event) {
    return setSignalled(event, true);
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

HANDLE CreateMutexA(int32_t ownedByCaller) {
    auto* mutex = new (std::nothrow) Mutex;
    if (mutex && ownedByCaller) {
        WaitLock lock;
        mutex->takeFor(GetCurrentThreadId());
    }
    return handle_table::insert(mutex);
}

int32_t ReleaseMutex(HANDLE handle) {
    auto mutex = handle_table::findAs<Mutex>(handle);
    if (!mutex) return 0;
    WaitLock lock;
    if (mutex->depth == 0 || mutex->owner != GetCurrentThreadId()) return refuse(ERROR_ACCESS_DENIED);
    if (--mutex->depth == 0) lock.changed(*mutex);
    return 1;
}

void platform::abandonMutexes(uint32_t thread) {
    WaitLock lock;
    for (Mutex* mutex = mutexes; mutex; mutex = mutex->next) {
        if (mutex->depth == 0 || mutex->owner != thread) continue;
        mutex->depth = 0;
        mutex->abandoned = true;
        lock.changed(*mutex);
    }
}

HANDLE platform::watchDescriptor(int descriptor, int32_t forOutput) {
    return handle_table::insert(new (std::nothrow) DescriptorWatch(descriptor, forOutput ? POLLOUT : POLLIN));
}

uint32_t platform::waitForHandles(std::span<const HANDLE> handles, bool all, uint32_t milliseconds, Waitable* other) {
    if (handles.size() > maximum_wait_objects) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return WAIT_FAILED;
    }
    HeldObjects objects(handles);
    if (objects.all().size() < handles.size()) return WAIT_FAILED;
    if (all && !canBeTakenTogether(objects.all())) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return WAIT_FAILED;
    }
    return waitFor(objects.all(), all, milliseconds, other);
}

uint32_t WaitForSingleObject(HANDLE object, uint32_t milliseconds) {
    return waitForHandles({&object, 1}, false, milliseconds, nullptr);
}

uint32_t WaitForMultipleObjects(uint32_t count, const HANDLE* objects, int32_t all, uint32_t milliseconds) {
    return waitForHandles({objects, count}, all, milliseconds, nullptr);
}
