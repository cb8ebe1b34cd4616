// An object of a script that a program uses: its members, calls of its functions, and new values for its fields.
//
// A program sees it as `IKZIInstance` (instance.cpp) or as `IDispatch` (ole/script_objects.cpp). Both do their work here, and only their
// values differ. A call never counts as the outermost one: so what the script throws comes back to the program, whoever else is
// running, and what it returns isn't collected before it is copied.

#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/calls/outside_call.h"
#include "engine/calls/routine_execution.h"
#include "native/cells.h"
#include "native/members.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/values/arguments.h"
#include "platform/near_stack.h"

namespace native {

// What no script has caught.
struct ScriptError {
    bool hasHappened = false;
    int32_t number = 0;
    std::string text;
    std::string place;   // "window : object : event : line"
};

// The calls that programs have in progress in a session, one within the other. An error is told to the newest one, which fails then.
struct RunningCall {
    RunningCall(obThis* session, ScriptError& error);
    ~RunningCall();
    RunningCall& operator=(RunningCall&&) = delete;

    void takeException();   // the session's

    obThis* const session;
    RunningCall* const outer;
    ScriptError& error;
};

// The session's error hook: remembers the error, shows nothing, and goes on.
int32_t tellRunningCall(RT_ERROR_STRUCT* error, int32_t* shows, int32_t* action);

// Runs what may lead to scripts, such as constructors and destructors, outside of any function that the program calls. Their errors
// don't end the session either.
template <class Work>
ScriptError withScripts(obThis* session, Work work) {
    const CurrentSession current(session);
    ScriptError error;
    onNearStack([&] {
        const calls::OutsideCall outside(session, 1);
        const bool isThrowing = session->exception;   // a script that is on its way to a handler
        RunningCall call(session, error);
        const CallInProgress counted(session);
        work();
        if (session->exception && !isThrowing) call.takeException();
    });
    return error;
}

// The cells of a call's arguments, beside what `Own` keeps of each. A few need no memory.
template <class Own>
class ArgumentCells {
public:
    const OB_DATA_NODE* cells() const { return cells_; }
    const uint16_t* groups() const { return groups_; }
    int32_t count() const { return count_; }

    bool wasRun = false;   // a function has had them

    ArgumentCells(obThis* session, int64_t wanted) : session_(session) {
        if (wanted <= few) return;
        const auto count = static_cast<size_t>(wanted);
        moreOwn_ = std::make_unique<Own[]>(count);
        moreCells_ = std::make_unique<OB_DATA_NODE[]>(count);
        moreGroups_ = std::make_unique<uint16_t[]>(count);
        own_ = moreOwn_.get();
        cells_ = moreCells_.get();
        groups_ = moreGroups_.get();
    }
    ArgumentCells& operator=(ArgumentCells&&) = delete;

private:
    static constexpr int32_t few = 8;
    Own fewOwn_[few];
    OB_DATA_NODE fewCells_[few];
    uint16_t fewGroups_[few];
    std::unique_ptr<Own[]> moreOwn_;
    std::unique_ptr<OB_DATA_NODE[]> moreCells_;
    std::unique_ptr<uint16_t[]> moreGroups_;

protected:
    obThis* const session_;
    int32_t count_ = 0;
    Own* own_ = fewOwn_;
    OB_DATA_NODE* cells_ = fewCells_;
    uint16_t* groups_ = fewGroups_;   // of the cells' classes
};

class Subject : Follower {
public:
    Subject(obThis* session, ob_obinst* instance);   // throws without memory
    ~Subject();

    obThis* session() const { return session_; }        // null when it has ended
    ob_obinst* instance() const { return instance_; }   // null when it was destroyed
    const Members* members() { return members_ || loadMembers() ? &*members_ : nullptr; }
    const Member* fieldAt(int32_t number);   // null for anything but a field of an object that is there

    // An RT_CALL_STATUS. The session is the current one. `take` gets the result and the group of its type, and is false when it fails.
    // With `repeated` the function is sought only once.
    template <class Take>
    int32_t call(const char* function, const OB_DATA_NODE* arguments, const uint16_t* groups, int32_t count,
                 calls::RepeatedCall* repeated, ScriptError* error, Take take);
    // What a script could assign, converted in the same way. The value stays the caller's. The session is the current one.
    bool setField(int32_t field, const OB_DATA_NODE& value, uint16_t group, ScriptError* error);

    int32_t beginCall();
    int32_t endCall();   // collects what nobody has any more, when no other call is in progress

private:
    bool loadMembers();
    int32_t assign(int32_t field, const OB_DATA_NODE& from, uint16_t group);
    bool takeShape(int32_t field, const OB_DATA_NODE& declared, OB_DATA_NODE& value);
    void sessionEnds() override { session_ = nullptr; }   // and the object is gone

    obThis* session_;
    Near<ob_obinst> instance_;   // registered
    std::optional<Members> members_;
};

template <class Take>
int32_t Subject::call(const char* function, const OB_DATA_NODE* arguments, const uint16_t* groups, int32_t count,
                      calls::RepeatedCall* repeated, ScriptError* error, Take take) {
    int32_t status = call_failed;
    onNearStack([&] {
        obThis* session = session_;
        const WholeCall counted(session);
        RunningCall call(session, *error);
        status = repeated && repeated->isKnown(session, instance_, function, arguments, count)
                     ? repeated->run(session, instance_, arguments)
                     : calls::runFunction(session, instance_, function, arguments, groups, count);
        if (session->exception) {
            call.takeException();
        } else if (status == call_done) {
            OB_DATA_NODE* returned = rtReturnValGet(session);
            if (returned && session->return_set && !take(*returned, session->last_return_cell->group))
                status = call_failed;
            if (returned && returned->value) rtReturnValFree(session);
        }
        if (error->hasHappened && status == call_done) status = call_failed;
    });
    return status;
}

}   // namespace native
