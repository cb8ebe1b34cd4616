// Sessions that are based on another one, their parent: they use its lock, its open libraries and the names of its shared
// objects. A child that borrows its parent's groups as well is the subject of sessions/lifetime.h.
//
// A parent may end first. Its record and its lock then stay until the last session that is based on it has ended too; all else
// is gone, and the next one above takes its place, or the child itself.

#pragma once

#include "objmgr/session/session_parts.h"

inline namespace sessions {

struct Parentage {
    int32_t users = 1;        // the session, until it has ended, and those that are based on it
    int32_t hasEnded = 0;     // 1: only the record is there, for those
    bool ownsTrace = false;   // its trace state ends with the record
    bool isTemplate =
        false;   // it has the system classes alone: sessions that are based on it have applications of their own
};

inline bool hasEnded(const obThis* session) {
    return __atomic_load_n(&partOf<Parentage>(session).hasEnded, __ATOMIC_ACQUIRE);
}

void setParent(obThis* session, obThis* parent);
// The session has ended: ends its parts, lets go of its parent, and frees the record when nobody is based on it.
void endRecord(obThis* session);

// The uppermost session of the application that hasn't ended, of this one and those above it.
inline obThis* topOf(obThis* session) {
    obThis* top = session;
    for (obThis* above = session->parent; above && !partOf<Parentage>(above).isTemplate; above = above->parent)
        if (!hasEnded(above)) top = above;
    return top;
}
// Of the record whose lock they all share.
inline CRITICAL_SECTION* lockOf(obThis* session) {
    while (session->parent) session = session->parent;
    return session->lock;
}

}   // namespace sessions
