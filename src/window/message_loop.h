// The loops in which a session does its work, and how window messages and timers get their turn there.
//
// The loop itself is the session's (sessions/dispatch.h): it takes one request after the other. Between them it asks the
// handler that is installed for one message of the thread. Without one, timers never fire and messages wait for ever; so
// there is one for as long as scripts of the session can run.

#pragma once

#include "objmgr/session/session.h"
#include "objmgr/upper_layers.h"   // `FN_RunMessageLoop`

struct FN_DISPATCH_HANDLER;

inline namespace application {   // within the library

class MessageHandler;

// What ends a loop, besides the window that says so.
enum class LoopEnd {
    told,          // nothing else
    last_window,   // there is none any more, in whatever order they have closed
    polled,        // a message WM_USER to the thread
};

// For the length of a block the session's loops, and `Yield` in its scripts, dispatch the messages of the thread.
class MessagesDispatched {
public:
    explicit MessagesDispatched(obThis* session, LoopEnd end = LoopEnd::told, const bool* isClosed = nullptr);
    ~MessagesDispatched();
    MessagesDispatched& operator=(MessagesDispatched&&) = delete;
    bool hasQuit() const;

private:
    obThis* session_;
    FN_DISPATCH_HANDLER* outer_;
    MessageHandler* handler_;   // null without memory
};

int32_t FN_MessageLoop(obThis* session);
bool runMessages(obThis* session, LoopEnd end);   // the same; false when the thread was told to quit
// The loop of a response window. The script that closes the window may open the next one before it ends, and a timer may close one that
// lies behind another: so each loop ends with its own window, whatever else closes.
void runMessagesUntil(obThis* session, const bool& isClosed);
// The loop that is right for what is open: until the last window closes, and while the application serves others (serving.h). Else
// until no request waits.
void runLoop(obThis* session);

}   // namespace application
