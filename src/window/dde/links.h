// Programs that link their data and send each other commands (DDE): who talks with whom.
//
// They talk by messages between windows (messages.h). A client asks all windows who serves an application and a topic
// (search.h); the window that answers is its channel. It sends commands, asks for items, sends some, or asks to be told whenever
// an item changes: a hot link. Either side ends the conversation, and the other one confirms that.
//
// A window keeps what it serves and with whom it talks. Scripts talk on behalf of the window in whose event they run. Whatever
// waits for a partner also lets other events run: look again at these records afterwards.

#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "objmgr/session/session.h"
#include "platform/types.h"
#include "window/descriptor.h"

namespace dde {

struct Conversation {
    HWND partner;
    std::string application, topic;
    std::vector<std::string> linkedItems;   // of which the client is told
};

struct Service {
    std::string application, topic;
    std::vector<std::string> items;   // none: all
};

struct WindowLinks : FN_CTLDATA::State {
    std::vector<Conversation> conversations;   // with clients, and with servers that it has hot links to
    std::vector<HWND> channels;                // servers to which a script of this window talks
    std::optional<Service> service;

    Conversation* with(HWND partner);   // null for none
    Conversation* about(const std::string& application, const std::string& topic);
    bool forget(HWND partner);   // true when there was something to be ended
};

WindowLinks* linksOf(HWND window);   // null for what is no open window of an application
HWND ownWindow(obThis* session);     // on whose behalf a script talks; 0 for none
bool isServed(obThis* session, const std::string& application, const std::string& topic);

bool isSameName(const std::string& a, const std::string& b);   // in any case
bool hasName(const std::vector<std::string>& names, const std::string& name);

// The message whose event runs, and what the script decides about it: a part of the session.
struct HandledMessage {
    uint32_t number = 0;   // 0 for none
    HWND own = 0, partner = 0;
    std::optional<std::string> item;
    std::optional<std::string> text;   // of data, or a command
    bool isAccepted = true;
    std::optional<uintptr_t> unanswered = {};   // what the acknowledgement will name
    HandledMessage* outer = nullptr;            // during whose event this one came
};

}   // namespace dde

inline namespace application {   // within the library

void FN_DdeServerStop(HWND window);   // ends all conversations of a window that closes

}   // namespace application
