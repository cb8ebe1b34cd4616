// The table behind every HANDLE: files, events, semaphores, mutexes, threads and searches.
//
// An open handle holds one reference to its object. Whoever uses the object holds another for that
// long, so a handle may be closed while a second thread still reads from its file or waits for its
// event: the object goes with its last user. Numbers start at 3 and are used again after a close.

#pragma once

#include <atomic>
#include <utility>

#include "platform/types.h"

namespace platform {

// What a handle stands for. A new object has one reference, which its maker owns; the destructor
// releases what the object holds, for instance a file descriptor.
class Object {
public:
    Object() = default;
    Object& operator=(Object&&) = delete;

    void retain() { references_.fetch_add(1, std::memory_order_relaxed); }
    void release() {
        if (references_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }

protected:
    virtual ~Object() = default;

private:
    std::atomic<int32_t> references_{1};
};

// Holds one reference to an object, or none.
template <class Kind>
class Held {
public:
    Held() = default;
    explicit Held(Kind* object) : object_(object) {}   // takes over the caller's reference
    Held(Held&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Held& operator=(Held&& other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Held() {
        if (object_) object_->release();
    }
    Kind* operator->() const { return object_; }
    Kind& operator*() const { return *object_; }
    Kind* get() const { return object_; }
    Kind* giveUp() { return std::exchange(object_, nullptr); }   // the reference is the caller's now
    explicit operator bool() const { return object_ != nullptr; }

private:
    Kind* object_ = nullptr;
};

namespace handle_table {

// Takes over the maker's reference. 0, with the error set, when all numbers are in use, or for null: an
// object made with `new (std::nothrow)` needs no look of its own.
HANDLE insert(Object* object);
Held<Object> find(HANDLE handle);   // empty for a number that is not open
bool close(HANDLE handle);          // false for a number that is not open

// Empty, with ERROR_INVALID_HANDLE, when the handle is not open or stands for something else.
template <class Kind>
Held<Kind> findAs(HANDLE handle) {
    Held<Object> object = find(handle);
    auto* wanted = dynamic_cast<Kind*>(object.get());
    if (!wanted) {
        SetLastError(ERROR_INVALID_HANDLE);
        return {};
    }
    object.giveUp();
    return Held<Kind>(wanted);
}

}   // namespace handle_table

}   // namespace platform
