// What sessions have still to do before an application can end: calls that were posted to them, destructors, the end of a thread.
//
// Whoever gives a session such work says so, and whoever ends the application waits until all of it is done. One that has been busy with
// the same call for a moment is left behind: nobody waits for it any more, unless it comes to an end of something after all.
//
// Sessions are told apart by their session objects, which are only compared. All this works on any thread.

#pragma once

struct obThis;

inline namespace sessions {

void beginUnfinished(const void* sessionObject);
void endUnfinished(const void* sessionObject);

// For as long as it lives: mostly within a request, which ends when it is done or can't be any more.
class Unfinished {
public:
    explicit Unfinished(const void* sessionObject) : sessionObject_(sessionObject) { beginUnfinished(sessionObject_); }
    ~Unfinished() { endUnfinished(sessionObject_); }
    Unfinished& operator=(Unfinished&&) = delete;

private:
    const void* const sessionObject_;
};

void hasFinishedCall(const void* sessionObject);   // one that was posted to it

// Serves the session's requests meanwhile, since destructors of the others may call its objects. False when some are left behind: nothing
// that their scripts may use can be freed then.
bool waitForUnfinished(obThis* session /* may be null */);
void leaveUnfinished();   // somebody has waited long enough for those that there are

}   // namespace sessions
