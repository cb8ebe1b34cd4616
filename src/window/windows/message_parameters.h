// What is handed to a window that opens, and what comes back from one that closes: a text, a number or an object.
//
// The session's Message object carries it until the next window takes its place.

#pragma once

#include <string>

#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"

inline namespace application {   // within the library

void FN_MessageResetParms(obThis* session);   // an empty text, 0 and no object
// A null cell makes all three null.
void setMessageParameter(obThis* session, OB_DATA_NODE* parameter);

// What the Message object carries now, to be put there once more when other windows have come and gone.
class KeptMessageParameter {
public:
    explicit KeptMessageParameter(obThis* session);
    void putBack();

private:
    obThis* session_;
    std::string text_;
    double number_ = 0;
    bool isNull_ = true;
    instances::HeldObject object_;
};

// While events run that may open or close other windows and pages. Afterwards Message carries again what it did before, or what a script has put
// there itself: the event Open finds what its window was given, and "yes" to "Close without saving?" isn't the answer of the window that asks.
class OwnParameter {
public:
    explicit OwnParameter(obThis* session);
    ~OwnParameter();
    OwnParameter& operator=(OwnParameter&&) = delete;

private:
    obThis* session_;
    uint32_t given_;   // until then
    KeptMessageParameter parameter_;
};

}   // namespace application
