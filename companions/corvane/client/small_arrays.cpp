// The broker makes room for as many parts of a message's header as the message announces, before it reads them. So a few bytes of a stranger
// could take all memory. Only headers and references are read into arrays; what calls carry is not (values.h). So arrays have a limit here,
// for the broker's libraries and this one, which find this operator before that of the C++ run time (exports.map).
//
// Where it replaces an object's key, it deletes the old array and forgets it only when it has the new one. Without a new one it deletes the
// old one again, when the connection ends. So what a thread has deleted is freed with its next array, and lives on when there is none.

#include "small_arrays.h"

#include <malloc.h>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <new>
#include <utility>

#include <omniORB4/CORBA.h>

namespace {
thread_local bool isUnlimited = false;
}   // namespace

small_arrays::Unlimited::Unlimited() : Meanwhile(isUnlimited, true) {}

#ifndef __SANITIZE_ADDRESS__   // it has operators of its own, which must all fit together

namespace {
// Has no destructor, since the process deletes arrays after those of its threads' variables have run.
thread_local void* deleted = nullptr;
struct ThreadEnd {
    ~ThreadEnd() { std::free(std::exchange(deleted, nullptr)); }
};
}   // namespace

void* operator new[](size_t size) {
    static thread_local const ThreadEnd end;
    constexpr size_t least = 4096;
    const size_t most = isUnlimited ? SIZE_MAX : 1 << 20;
    void* const before = std::exchange(deleted, nullptr);
    if (void* made = size <= most ? std::malloc(size ? size : 1) : nullptr) {
        std::free(before);
        return made;
    }
    // Perhaps nobody deletes it again, so a large one shrinks, which leaves it where it is.
    if (before && malloc_usable_size(before) > least) [[maybe_unused]]
        void* const same = std::realloc(before, least);
    throw CORBA::MARSHAL(0, CORBA::COMPLETED_NO);   // as for any other damaged message
}
void operator delete[](void* array) noexcept {
    if (array) std::free(std::exchange(deleted, array));
}
void operator delete[](void* array, size_t) noexcept {
    operator delete[](array);
}

#endif
