// An application that serves others: its listeners work from the end of its event Open until its run ends.
//
// It ends when nobody listens any more, since an administrator has stopped it, and when the machine or the person at the terminal asks
// the program to end. Either way no new clients are let in, and the sessions of those that are there come to their end. Those that are
// busy for too long are left behind.

#pragma once

#include "distrib/connections/hosting.h"

inline namespace application {

class Serving {
public:
    explicit Serving(obThis* session);
    ~Serving();   // lets the clients go
    Serving& operator=(Serving&&) = delete;

    bool hasFailed() const { return hasFailed_; }   // the user has been told
    bool mustEnd() const;                           // somebody has asked for it
    bool serve();                                   // while there is no window; false when there is nothing to do

private:
    obThis* session_;
    hosting::Listeners listeners_;
    bool hasFailed_;
};

}   // namespace application
