// Records of run-time errors while they are made and reported.

#pragma once

#include "engine/errors.h"
#include "engine/loop/frames.h"
#include "objmgr/session/session.h"

namespace errors {

inline constexpr size_t longest_text = 1000;   // with the NUL

// Where a routine stands, in the words of the class tables. "<no group>" and the like when none runs.
struct Place {
    const char* window;
    const char* object;
    const char* routine;
    bool isEvent;
    int32_t line;
    bool known;
};
Place placeOf(obThis* session, uint32_t level);   // 0: the newest routine

// A record with copies of the texts. Without `place` nothing is added to the text, and the number is shown as it is.
RT_ERROR_STRUCT* makeRecord(obThis* session, const char* text, int32_t number, const Place& place, bool asGiven);

class Record {   // frees it
public:
    Record(obThis* session, RT_ERROR_STRUCT* record) : session_(session), record_(record) {}
    ~Record() { rt_free_error_struct(session_, record_); }
    Record(const Record&) = delete;
    Record& operator=(const Record&) = delete;

    RT_ERROR_STRUCT* get() const { return record_; }
    RT_ERROR_STRUCT* operator->() const { return record_; }
    explicit operator bool() const { return record_; }

private:
    obThis* session_;
    RT_ERROR_STRUCT* record_;
};

// Whether the SystemError event runs. A session without an interpreter runs none.
inline bool isReporting(const obThis* session) {
    return session->interpreter && session->interpreter->reportingError;
}

// A debugger that stops at errors is attached, and errors are its affair now.
inline bool stopsInDebugger(const obThis* session) {
    return session->debug_notify && !session->linking && !session->halt && !session->error_state &&
           !isReporting(session);
}

// What an exception says; of one that is no run-time error, that nobody has caught it.
RT_ERROR_STRUCT* recordOf(obThis* session, ob_obinst* exception);

// Tells the host and the user, as the host and the session want it.
void show(obThis* session, RT_ERROR_STRUCT* record);

}   // namespace errors
