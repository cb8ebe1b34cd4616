// What the stubs of all interfaces of other servers are made of: one call with its arguments, its result and its exceptions.
//
//     StubCall call("SessionManager::Session", "lookup", session_.get());
//     call->writeString(name);
//     call.send();
//     Reference found;
//     call->readObjectRef(found.out());
//     call.finish();
//     return found;
//
// The constructor and `finish` throw what went wrong (exceptions.h). In between nothing has to look at the status, since after a failure
// nothing is read any more. An exception that leaves the stub ends the call.

#pragma once

#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

#include "appserver/client_library/binding.h"
#include "appserver/client_library/exceptions.h"

namespace corvane {

// Holds a reference to an object behind the broker.
class Reference {
public:
    Reference() = default;
    explicit Reference(CorvObjectRef* object) : object_(object) {}   // takes it over
    Reference(Reference&& other) noexcept : object_(other.detach()) {}
    Reference& operator=(Reference&& other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Reference() {
        if (object_) library().delete_CorvObjectRef(object_);
    }

    explicit operator bool() const { return object_ != nullptr; }
    CorvObjectRef* get() const { return object_; }
    CorvObjectRef* detach() { return std::exchange(object_, nullptr); }
    CorvObjectRef** out() {   // where a stream or a function stores one
        *this = {};
        return &object_;
    }
    Reference copy() const;                             // throws when that fails
    Reference narrow(const char* repositoryId) const;   // null when it has no such interface; throws

private:
    CorvObjectRef* object_ = nullptr;
};

// Holds a text or bytes that a stream gave.
template <class Item>
class Received {
public:
    Received() = default;
    Received& operator=(Received&&) = delete;
    ~Received() {
        if (items_) library().CorvMemory__free(items_, 1);
    }
    Item** out() { return &items_; }   // once
    const Item* get() const { return items_; }
    Item* detach() { return std::exchange(items_, nullptr); }

private:
    Item* items_ = nullptr;
};
using ReceivedText = Received<char>;

// An exception that an operation declares: its members are texts. `raise` throws it.
struct DeclaredException {
    const char* repositoryId;
    uint32_t textCount;
    void (*raise)(const std::vector<std::string>& texts);
};

class StubCall {
public:
    StubCall(const char* interface, const char* operation, CorvObjectRef* target);   // the names stay the caller's
    ~StubCall();
    StubCall& operator=(StubCall&&) = delete;

    CorvStream* operator->() const { return stream_; }
    CorvStream* stream() const { return stream_; }
    void send() { stream_->invoke(stream_); }
    // An exception that isn't declared is written to the log, and is UNKNOWN.
    void finish(std::initializer_list<DeclaredException> declared = {});

private:
    const char *interface_, *operation_;
    CorvStream* stream_ = nullptr;
};

}   // namespace corvane
