// Parts of a session: what belongs to one subject alone.
//
// The session's record (session.h) is for what many subjects share, and a change of it compiles half of the system anew. All
// else lies behind the record, in the same block. A subject declares a record of its own and gets to it by its type:
//
//     struct Printing {
//         STG_POOL* pages = nullptr;
//     };
//     partOf<Printing>(session).pages = …
//
// Parts are made and ended with their session, in no certain order. A destructor still finds the session's storage, but no
// groups or objects any more. Companions keep what is theirs themselves: only code of this library has parts.

#pragma once

#include <new>

#include "objmgr/session/session.h"

namespace session_parts {

struct Kind {
    uint32_t size;
    void (*make)(void* place);
    void (*end)(void* part);
};
uint32_t add(const Kind& kind);   // where the part begins, in bytes from the record

// Found out for all parts when the library is loaded, and so before the first session.
template <class Part>
inline const uint32_t place = add({sizeof(Part), [](void* place) { new (place) Part(); },
                                   [](void* part) { static_cast<Part*>(part)->~Part(); }});

obThis* makeSession();               // with all parts; null without memory
void endSession(obThis* session);    // ends them all
void freeSession(obThis* session);   // the record

}   // namespace session_parts

template <class Part>
Part& partOf(obThis* session) {
    static_assert(alignof(Part) <= 8);
    return *reinterpret_cast<Part*>(reinterpret_cast<char*>(session) + session_parts::place<Part>);
}
template <class Part>
const Part& partOf(const obThis* session) {
    return partOf<Part>(const_cast<obThis*>(session));
}
