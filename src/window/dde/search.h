// How a client finds its server: it asks every window, and the one that serves the topic answers while the client still asks.

#pragma once

#include <string>
#include <vector>

#include "objmgr/session/session.h"
#include "platform/types.h"

namespace dde {

struct Found {
    HWND server = 0;   // 0 for none
    // The two talked already, and the server goes on with that conversation: the caller leaves it open.
    bool isOld = false;
};
Found findServer(obThis* session, HWND client, const std::string& application, const std::string& topic);

// The windows of this process that may serve something. Those of this thread come first: they answer at once.
std::vector<HWND> windowsToAsk();

// For the messages of a search, on any thread.
bool hasFound(HWND client);                       // it is searching, and another server has answered
void noteConversation(HWND client, bool isOld);   // by the server, before it answers
bool noteServer(HWND client, HWND server);        // false when the client isn't searching

}   // namespace dde
