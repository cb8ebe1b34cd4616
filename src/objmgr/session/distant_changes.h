// Changes within fields of objects that live elsewhere, such as `far.Words[1] = "new"`.
//
// What a proxy reads is a copy, and compiled code changes items and fields of that where they lie. So the proxy notes the copy
// before. It sends it back once the statement is through, and before the script does anything else that others could notice.

#pragma once

#include "objmgr/session/session_parts.h"

namespace distant_changes {

struct Noted {
    bool any = false;
};

// The field of the proxy has just been read, and something in its value is about to change (sessions/remote_instance.cpp).
void note(obThis* session, ob_obinst* proxy, uint32_t field);
void sendNoted(obThis* session);   // an error is raised like that of any access

inline void send(obThis* session) {
    if (partOf<Noted>(session).any) [[unlikely]]
        sendNoted(session);
}

}   // namespace distant_changes
