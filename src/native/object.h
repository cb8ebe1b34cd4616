// The frame of the objects that the native interface hands out (velmorandine/objects.h).
//
//     class Text final : public native::Object<Text, IKZIString> { ... };
//     KZ_API int32_t CreateText(IKZIString** out) { return native::create<Text>(out); }
//
// An object begins with one reference, its maker's. All its interfaces share the count. Constructors may throw, for a factory
// catches that; an operation that needs memory runs within `attempt`.

#pragma once

#include <utility>

#include "platform/counted.h"
#include "velmorandine/objects.h"

namespace native {

using platform::Counted;

// Runs what may throw. Its result, or KZRESULT_FAIL.
template <class Work>
int32_t attempt(Work work) {
    return withinMemory(KZRESULT_FAIL, work);
}

template <class Self, class Main, class... Others>
class Object : public Main, public Others... {
public:
    Object& operator=(Object&&) = delete;

    int32_t QueryInterface(const KZIID& id, void** out) override {
        void* found = nullptr;
        if (id == KZIObject::id || id == Main::id) found = static_cast<Main*>(this);
        ((id == Others::id ? void(found = static_cast<Others*>(this)) : void()), ...);
        return give(found, out);
    }
    int32_t AddRef() final { return Self::is_shared ? __atomic_add_fetch(&count_, 1, __ATOMIC_RELAXED) : ++count_; }
    int32_t Release() override {
        const int32_t left = Self::is_shared ? __atomic_sub_fetch(&count_, 1, __ATOMIC_ACQ_REL) : --count_;
        if (left == 0) {
            count_ = ending;   // whoever is called during the end may take and return references
            delete static_cast<Self*>(this);
        }
        return left;
    }

    static constexpr bool is_shared = false;   // true for kinds whose references several threads may count

protected:
    using Main::Main;
    Object() = default;
    ~Object() = default;

    int32_t give(void* interface, void** out) {
        if (!interface || !out) return KZRESULT_FAIL;
        *out = interface;
        AddRef();
        return 0;
    }

private:
    static constexpr int32_t ending = 1 << 30;
    int32_t count_ = 1;
};

// What every factory does: the new object with its one reference, or null.
template <class Kind, class Interface, class... Arguments>
int32_t create(Interface** out, Arguments&&... arguments) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    return attempt([&] {
        *out = new Kind(std::forward<Arguments>(arguments)...);
        return 0;
    });
}

// Another interface of an object; empty when it has none of that kind.
template <class Interface>
Counted<Interface> query(KZIObject* object) {
    void* found = nullptr;
    Counted<Interface> result;
    if (object && object->QueryInterface(Interface::id, &found) >= 0 && found)
        *result.out() = static_cast<Interface*>(found);
    return result;
}

// Hands an object out with a reference for the receiver. Without one, null and a failure.
template <class Interface>
int32_t handOut(Interface* object, Interface** out) {
    if (!out) return KZRESULT_FAIL;
    *out = Counted(object).detach();
    return object ? 0 : KZRESULT_FAIL;
}
// The same with the reference that is held here.
template <class Interface>
int32_t handOver(Counted<Interface> object, Interface** out) {
    if (!out) return KZRESULT_FAIL;
    *out = object.detach();
    return *out ? 0 : KZRESULT_FAIL;
}

template <class Value, class Result>
int32_t answer(Value value, Result* out) {
    if (!out) return KZRESULT_FAIL;
    *out = static_cast<Result>(value);
    return 0;
}

// The text of a string object; null without one, and for an object that can't tell.
inline const char* textOf(IKZIString* string) {
    const char* text = nullptr;
    return string && string->GetText(&text) >= 0 ? text : nullptr;
}

}   // namespace native
