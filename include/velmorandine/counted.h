// Reference-counted objects, and the pointer that callers hold them by.
//
// An object's class names itself and its interfaces, and writes only what is its own:
//
//     class Stream final : public automation::CountedObject<Stream, IStream> { ... };
//
// All interfaces of an object share one count, which starts at 1 and belongs to whoever makes the object, or at 0 when
// its maker takes the first reference. The last reference deletes it. Nothing but the count is safe between threads.

#pragma once

#include <type_traits>
#include <utility>

#include "velmorandine/com.h"

namespace automation {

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

// Asks an object for another of its interfaces; empty when it has none of that kind.
template <class Interface>
Counted<Interface> query(IUnknown* object) {
    void* found = nullptr;
    Counted<Interface> result;
    if (object && object->QueryInterface(Interface::id, &found) == S_OK) *result.out() = static_cast<Interface*>(found);
    return result;
}

// The three operations that every interface begins with. The first interface is the primary one, which also answers
// for IUnknown; an interface without an id can't be asked for.
template <class Self, class Primary, class... Others>
class CountedObject : public Primary, public Others... {
public:
    CountedObject& operator=(CountedObject&&) = delete;

    HRESULT QueryInterface(const GUID& id, void** out) override {
        if (!out) return E_INVALIDARG;
        *out = id == IID_IUnknown ? static_cast<Primary*>(this) : nullptr;
        answer<Primary>(id, out);
        (answer<Others>(id, out), ...);
        if (!*out) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }

    uint32_t AddRef() final { return static_cast<uint32_t>(__atomic_add_fetch(&count_, 1, __ATOMIC_SEQ_CST)); }

    uint32_t Release() override {
        uint32_t left = dropReference();
        if (left == 0) static_cast<Self*>(this)->withoutReferences();
        return left;
    }

    // Deletes the object. A class whose objects end in another way has a function of this name of its own.
    void withoutReferences() {
        static_assert(std::is_final_v<Self> || std::has_virtual_destructor_v<Self>);
        // Whoever is called during the end may take and return references; they must not end it again.
        __atomic_store_n(&count_, ending, __ATOMIC_RELEASE);
        delete static_cast<Self*>(this);
    }

protected:
    explicit CountedObject(int32_t references = 1) noexcept : count_(references) {}
    ~CountedObject() = default;

    uint32_t dropReference() {
        return static_cast<uint32_t>(__atomic_sub_fetch(&count_, 1, __ATOMIC_SEQ_CST));
    }   // returns how many are left
    // For a list that has no reference of its own: false for an object that is ending, and will leave the list.
    bool addReferenceWhileAlive() {
        int32_t now = __atomic_load_n(&count_, __ATOMIC_ACQUIRE);
        while (now > 0 && now < ending)
            if (__atomic_compare_exchange_n(&count_, &now, now + 1, true, __ATOMIC_SEQ_CST, __ATOMIC_ACQUIRE))
                return true;
        return false;
    }
    bool isReferred() const { return __atomic_load_n(&count_, __ATOMIC_ACQUIRE) != 0; }

private:
    template <class Interface>
    void answer(const GUID& id, void** out) {
        if constexpr (requires { Interface::id; })
            if (id == Interface::id) *out = static_cast<Interface*>(this);
    }

    static constexpr int32_t ending = 1 << 30;
    int32_t count_;
};

}   // namespace automation
