// The broker makes room for as many parts of a message's header as the message announces, before it reads them. So a few bytes of a stranger
// could take all memory. Only headers and references are read into arrays; what calls carry is not (values.h). So arrays have a limit here,
// for the broker's libraries and this one, which find this operator before that of the C++ run time (exports.map).

#include <cstddef>
#include <new>

#include <omniORB4/CORBA.h>

#ifndef __SANITIZE_ADDRESS__   // it has operators of its own, which must all fit together

void* operator new[](size_t size) {
    constexpr size_t most = 1 << 20;
    if (size > most) throw CORBA::MARSHAL(0, CORBA::COMPLETED_NO);   // as for any other damaged message
    return ::operator new(size);
}
void operator delete[](void* array) noexcept {
    ::operator delete(array);
}
void operator delete[](void* array, size_t) noexcept {
    ::operator delete(array);
}

#endif
