// Addresses in four bytes.
//
// Value cells, the words of windows and the `long` of scripts have 32 bits for an address. So everything that the
// system allocates lies below 4 GB, and this type keeps such an address in a record. It is used like a
// pointer. What does not lie there is refused: the process stops rather than go on with another address.

#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>

// With a C name, since companion modules call it too.
extern "C" [[noreturn]] __attribute__((visibility("default"))) void refuseFarAddress(uint64_t address);

template <class T>
uint32_t nearAddress(T* pointer) {   // also of a function
    auto address = reinterpret_cast<uintptr_t>(pointer);
    if (address >> 32) [[unlikely]]
        refuseFarAddress(address);
    return static_cast<uint32_t>(address);
}

// In a packed record only an address without alignment has its place: `PackedNear`.
template <class T, std::size_t alignment = 4>
class __attribute__((packed, aligned(alignment))) Near {
public:
    Near() = default;   // not set, like a pointer; `Near<T>{}` is null
    constexpr Near(decltype(nullptr)) : address_(0) {}
    Near(T* pointer) : address_(nearAddress(pointer)) {}
    template <class Other, std::size_t other_alignment>
    requires(std::convertible_to<Other*, T*>) Near(Near<Other, other_alignment> other)
        : address_(nearAddress<T>(other.get())) {}

    static Near at(uint32_t address) {
        Near near;
        near.address_ = address;
        return near;
    }
    uint32_t address() const { return address_; }

    T* get() const { return reinterpret_cast<T*>(static_cast<uintptr_t>(address_)); }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }

private:
    uint32_t address_;
};
static_assert(sizeof(Near<int>) == 4 && alignof(Near<int>) == 4 && std::is_trivially_copyable_v<Near<int>>);

template <class T>
using PackedNear = Near<T, 1>;

// The address that a cell or a script's `long` holds. Signed numbers are taken as they are meant: never turn one into
// a pointer by a cast, which would spread its sign and is not warned of.
template <class T>
T* nearPointer(uint32_t address) {
    return Near<T>::at(address).get();
}
