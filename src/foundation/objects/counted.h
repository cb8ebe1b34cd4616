// The frame of reference-counted objects, and the pointer that callers hold them by.
//
// An object is one heap block. Its class derives from CountedObject, which gives it the three operations that
// every interface begins with; the class itself writes only what is its own:
//
//     class Greeting final : public CountedObject<Greeting, IString, IPrintable> { ... };
//     KZ_API HRESULT CreateGreeting(IString** out) { return createObject<Greeting>(out); }
//
// All interfaces of an object share one count, which starts at 1 and belongs to the caller of the factory. What
// an object needs besides its block is made before it and moved in, so that constructors cannot fail.
// Nothing but the count is safe between threads.

#pragma once

#include "foundation/objects/owned_memory.h"
#include "platform/com.h"
#include "platform/lock.h"

namespace objects {

// Holds one reference, and gives it back at the end.
template <class Interface>
class Counted {
public:
    Counted() = default;
    explicit Counted(Interface* object) : object_(object) {   // adds a reference of its own
        if (object_) object_->AddRef();
    }
    Counted(const Counted& other) : Counted(other.object_) {}
    Counted(Counted&& other) noexcept : object_(other.detach()) {}
    Counted& operator=(Counted other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Counted() {
        if (object_) object_->Release();
    }

    explicit operator bool() const { return object_ != nullptr; }
    Interface* operator->() const { return object_; }
    Interface* get() const { return object_; }

    // Where a factory stores the object that it hands out. What was held before is let go at once, so it cannot be
    // part of the same call: not `name->ToLower(name.out())`.
    Interface** out() {
        *this = {};
        return &object_;
    }
    // Hands the reference itself to the caller.
    Interface* detach() { return std::exchange(object_, nullptr); }

private:
    Interface* object_ = nullptr;
};

// Answers a question whose result is a plain value.
template <class Value, class Result>
HRESULT give(Value value, Result* out) {
    if (!out) return E_INVALIDARG;
    *out = static_cast<Result>(value);
    return S_OK;
}

// Hands an object out with a reference for the receiver.
template <class Interface>
HRESULT handOut(Interface* object, Interface** out) {
    *out = Counted(object).detach();
    return S_OK;
}

// Asks an object for another of its interfaces; empty when it has none of that kind.
template <class Interface>
Counted<Interface> query(IUnknown* object) {
    void* found = nullptr;
    Counted<Interface> result;
    if (object && object->QueryInterface(Interface::id, &found) == S_OK) *result.out() = static_cast<Interface*>(found);
    return result;
}

// The first interface is the primary one, which also answers for IUnknown.
template <class Self, class Primary, class... Others>
class CountedObject : public Primary, public Others... {
public:
    CountedObject(const CountedObject&) = delete;
    CountedObject& operator=(const CountedObject&) = delete;

    HRESULT QueryInterface(const GUID& id, void** out) final {
        if (!out) return E_INVALIDARG;
        *out = id == IID_IUnknown ? static_cast<Primary*>(this) : nullptr;
        answer<Primary>(id, out);
        (answer<Others>(id, out), ...);
        if (!*out) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }

    uint32_t AddRef() final { return InterlockedIncrement(&count_); }

    uint32_t Release() final {
        static_assert(std::is_final_v<Self>);
        uint32_t left = InterlockedDecrement(&count_);
        if (left == 0) {
            // Whoever is called during the end may take and return references; they must not end it again.
            count_ = ending;
            heapDelete(static_cast<Self*>(this));
        }
        return left;
    }

protected:
    CountedObject() = default;
    ~CountedObject() = default;

private:
    template <class Interface>
    void answer(const GUID& id, void** out) {
        if (id == Interface::id) *out = static_cast<Interface*>(this);
    }

    static constexpr int32_t ending = 1 << 30;
    int32_t count_ = 1;
};

// What every factory does in the end: makes the object and hands its one reference to the caller.
template <class Object, class Interface, class... Arguments>
HRESULT createObject(Interface** out, Arguments&&... arguments) {
    if (!out) return E_INVALIDARG;
    *out = heapNew<Object>(std::forward<Arguments>(arguments)...);
    return *out ? S_OK : E_OUTOFMEMORY;
}

}   // namespace objects
