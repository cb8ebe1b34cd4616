// Sessions in which a server works for its clients. What a person chooses for a whole process, such as the printer, each of them has by
// itself.

#pragma once

#include "objmgr/session/session_parts.h"

inline namespace sessions {

struct Service {
    bool isForClients = false;   // of this process as a server, whether web pages, remote objects or components
};

inline void dedicateToClients(obThis* session) {
    partOf<Service>(session).isForClients = true;
}
inline bool isForClients(const obThis* session) {
    return session && partOf<Service>(session).isForClients;
}

}   // namespace sessions
