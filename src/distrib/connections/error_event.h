// The event Error of a script's object that answers for calls of objects elsewhere: it is told what went wrong, and may have that ignored,
// done again, or give a value in place of the call's result.

#pragma once

#include "objmgr/classes/class_records.h"
#include "objmgr/values/cell.h"

enum class ErrorAction : uint16_t { fail = 0, ignore = 1, retry = 2, substitute = 3 };

class ErrorEvent {
public:
    // The class of brokers has an argument more, for the name of the script.
    enum Of { connection, broker };

    explicit ErrorEvent(obThis* session, Of of = connection) : session_(session), of_(of) {}
    ~ErrorEvent();
    ErrorEvent(const ErrorEvent&) = delete;
    ErrorEvent& operator=(const ErrorEvent&) = delete;

    bool run(ob_obinst* instance, int32_t number, const char* text);   // false when no script has run to its end
    ErrorAction action() const { return static_cast<ErrorAction>(variables_[0].unsignedInteger); }
    void giveValue(OB_DATA_NODE* result);   // an object in it is no longer held

private:
    obThis* session_;
    Of of_;
    OB_DATA_NODE variables_[2] = {null_any, null_any};   // the action and the value
};
