// The global `operator new` and `delete`: all of C++ allocates from the heap.
//
// The heap aligns to 8 bytes. For more, a larger block is taken, and its own address is kept right before
// the aligned bytes, where the matching delete finds it.

#include <new>

#include "foundation/memory/heap/tree.h"

namespace {

void* orThrow(void* memory) {
    if (!memory) throw std::bad_alloc();
    return memory;
}

void* allocate(std::size_t size) {
    return size <= heap::maximum_size ? heap::allocateAlone(static_cast<uint32_t>(size)) : nullptr;
}

void* allocateAligned(std::size_t size, std::align_val_t alignment) {
    auto align = static_cast<std::size_t>(alignment);
    if (size > heap::maximum_size || align > heap::maximum_size) return nullptr;
    void* block = allocate(size + align + sizeof(void*));
    if (!block) return nullptr;
    auto first = reinterpret_cast<std::size_t>(block) + sizeof(void*);
    auto* aligned = reinterpret_cast<void**>((first + align - 1) & ~(align - 1));
    aligned[-1] = block;
    return aligned;
}

void releaseAligned(void* memory) {
    if (memory) heap::releaseUser(static_cast<void**>(memory)[-1]);
}

}   // namespace

using std::align_val_t, std::nothrow_t, std::size_t;

void* operator new(size_t size) {
    return orThrow(allocate(size));
}
void* operator new[](size_t size) {
    return orThrow(allocate(size));
}
void* operator new(size_t size, const nothrow_t&) noexcept {
    return allocate(size);
}
void* operator new[](size_t size, const nothrow_t&) noexcept {
    return allocate(size);
}

void operator delete(void* memory) noexcept {
    heap::releaseUser(memory);
}
void operator delete[](void* memory) noexcept {
    heap::releaseUser(memory);
}
void operator delete(void* memory, size_t) noexcept {
    heap::releaseUser(memory);
}
void operator delete[](void* memory, size_t) noexcept {
    heap::releaseUser(memory);
}
void operator delete(void* memory, const nothrow_t&) noexcept {
    heap::releaseUser(memory);
}
void operator delete[](void* memory, const nothrow_t&) noexcept {
    heap::releaseUser(memory);
}

void* operator new(size_t size, align_val_t align) {
    return orThrow(allocateAligned(size, align));
}
void* operator new[](size_t size, align_val_t align) {
    return orThrow(allocateAligned(size, align));
}
void* operator new(size_t size, align_val_t align, const nothrow_t&) noexcept {
    return allocateAligned(size, align);
}
void* operator new[](size_t size, align_val_t align, const nothrow_t&) noexcept {
    return allocateAligned(size, align);
}

void operator delete(void* memory, align_val_t) noexcept {
    releaseAligned(memory);
}
void operator delete[](void* memory, align_val_t) noexcept {
    releaseAligned(memory);
}
void operator delete(void* memory, size_t, align_val_t) noexcept {
    releaseAligned(memory);
}
void operator delete[](void* memory, size_t, align_val_t) noexcept {
    releaseAligned(memory);
}
void operator delete(void* memory, align_val_t, const nothrow_t&) noexcept {
    releaseAligned(memory);
}
void operator delete[](void* memory, align_val_t, const nothrow_t&) noexcept {
    releaseAligned(memory);
}
