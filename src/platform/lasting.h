// An object that the whole process shares, such as a table: made at its first use, in memory of its own, so that
// this cannot fail; never destroyed, since threads may outlive the end of `main`.

#pragma once

#include <new>

namespace platform {

template <class Kind>   // one of each kind: a file gives its own object a type of its own
Kind& lasting() {
    alignas(Kind) static unsigned char place[sizeof(Kind)];
    static Kind& only = *new (place) Kind;
    return only;
}

}   // namespace platform
