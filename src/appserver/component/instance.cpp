/*
 * Keeps an object of a component's class in a session that threads of the server enter and leave.
 * initialise() makes the session and the object; calls and events then go through visit(), which
 * takes the session for the calling thread, runs the scripts and what they have posted, and ends
 * the instance after the outermost visit if a script has halted it or destroyed the object. A call
 * goes from find(), which looks up the property or method, to run(), which reads the request and
 * executes it. The definition is shared between instances; session, object and the count of visits
 * are not.
 */
#include "appserver/component/instance.h"

#include <utility>

#include "appserver/component/component_connection.h"
#include "appserver/component/component_context.h"
#include "appserver/component/current_call.h"
#include "appserver/component/failures.h"
#include "appserver/component/repository.h"
#include "engine/calls/routine_execution.h"
#include "engine/error_records.h"
#include "engine/loop/frames.h"
#include "foundation/process/tasks.h"
#include "objmgr/errors.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/clients.h"
#include "objmgr/session/session_state.h"
#include "objmgr/values/values.h"
#include "platform/meanwhile.h"
#include "platform/memory.h"
#include "platform/thread.h"
#include "sessions/dispatch.h"
#include "sessions/process_manager.h"
#include "sessions/session_calls.h"

using corvane::Method;
using platform::Counted;
using platform::Meanwhile;

namespace {

// Addresses below 4 GB that no new session gets: the calls of those who are there need stacks and data.
constexpr uint32_t room_for_calls = 512 << 20;

// Between calls no thread has the session, and what others ask of it waits for the next one.
constexpr int32_t no_thread = 0;

// Swaps under the session's lock and returns the thread that was there, so that the caller can put
// it back.
int32_t takeThread(obThis* session, int32_t thread) {
    SessionLocked locked(session);
    return std::exchange(session->thread_id, thread);
}

// The calling thread has the session.
class Taken {
public:
    // Remembers the thread and the current session from before, so visits may nest. If thread 7
    // waits in a call and thread 9 calls back, thread_ is 7, and the session has 7 again when the
    // inner one goes.
    explicit Taken(obThis* session)
        : before_(rt_get_current_this()),
          session_(session),
          thread_(takeThread(session, static_cast<int32_t>(GetCurrentThreadId()))) {
        rt_add_task(session);
    }
    ~Taken() {
        if (session_) takeThread(session_, thread_);
        rt_add_task(before_);
    }
    Taken& operator=(Taken&&) = delete;

    // Needed before the session is terminated: the destructor then leaves it alone and only
    // restores what was current on this thread.
    void sessionEnds() { session_ = nullptr; }

private:
    obThis *before_, *session_;
    int32_t thread_;
};

// Scripts run, and none of their errors ends the session.
struct ScriptsRun {
    explicit ScriptsRun(obThis* session) : returned(session), counted(session) {}
    const session_calls::ErrorsReturned returned;
    const CallInProgress counted;
};

// Writes what no script has caught into the log. False when there is nothing.
bool logError(obThis* session) {
    if (!session->exception) return false;
    const errors::Record error = errors::takePending(session);
    KZCorvLog("Runtime Error in KZ Component: %s", error && error->text ? error->text : "");
    return true;
}

// The error hook while run() executes a call. It finds the call through ComponentCall, where run()
// has put the marshaller; without one it returns 0, and both answers stay 1.
int32_t tellRunningCall(RT_ERROR_STRUCT* error, int32_t* shows, int32_t* action) {
    *shows = *action = 1;
    obThis* session = error->session ? error->session : rt_get_current_this();
    CorvMarshaller* call = partOf<ComponentCall>(session).marshaller;
    return call ? call->writeRuntimeErrorReply(error, shows, action) : 0;
}

}   // namespace

// ---- beginning and end

int32_t CKZ_Object::initialise() {
    if (object_) return corv_ok;
    // A session without an object means that begin() is still running its scripts, or that a
    // script has destroyed the object within a visit. Neither may start a second session.
    if (hasEnded_ || session_) return corv_object_not_exist;   // a script has ended the object
    const int32_t status = begin();
    // Clears away whatever begin() has made before it failed. hasEnded_ isn't set by this, so a
    // later call may try again.
    if (status != corv_ok) end();
    if (corvane::isTracing)
        KZCorvLog("CKZ_Object::Initialize: CreateInstance %s for %s", status == corv_ok ? "succeeded" : "failed",
                  definition_.className());
    return status;
}

int32_t CKZ_Object::begin() {
    ob_process_mgr* manager = nullptr;
    if (ob_get_process_mgr(&manager) < 0) {
        if (corvane::isTracing) KZCorvLog("CKZ_Object::Initialize: Session create failed-returned");
        return corv_object_not_exist;
    }
    if (definition_.isMachineCode()) {
        KZCorvLog("KZ Unable to create machine code session for %s", definition_.className());
        return corv_object_not_exist;
    }
    if (definition_.libraries().empty()) return corv_object_not_exist;   // the log has said why
    // Noted before the session is created: a library replaced in the meantime then shows as a
    // difference at the next call.
    if (definition_.isLiveEdited()) libraries_ = definition_.stateOfLibraries();
    const std::vector<const char*> libraries = pointersTo(definition_.libraries());
    obThis* before = rt_get_current_this();
    HRESULT made = E_OUTOFMEMORY;
    // With 512 MB or less left, nothing is created and made keeps E_OUTOFMEMORY. The caller then
    // gets corv_no_resources instead of corv_object_not_exist.
    const bool hasRoom = platform::nearAddressesLeft() > room_for_calls;
    if (hasRoom) {
        const bool madeShort = frames::makeShortStretches(true);
        made = manager->createSessionFor(definition_.applicationName(), libraries.data(),
                                         static_cast<int32_t>(libraries.size()), runtime_pcode, session_.out());
        frames::makeShortStretches(madeShort);
        rt_add_task(before);
    }
    if (made < 0 || !session_) {
        KZCorvLog("KZ Unable to create session for %s", definition_.className());
        if (hasRoom)
            KZCorvLog("Its libraries may be damaged or closed to the server, or have no application %s: %s",
                      definition_.applicationName(), libraries[0]);
        return hasRoom ? corv_object_not_exist : corv_no_resources;   // a process has room for so many
    }
    obThis* session = session_->getSession();
    // Cleared before Taken reads it. Otherwise Taken would put back the thread that creation has
    // left there, and the session would seem taken between calls.
    takeThread(session, no_thread);
    const Taken taken(session);
    session->component_server = 1;
    dedicateToClients(session);
    connection_ = Counted(makeComponentConnection(session_.get(), definition_.packageName()));
    if (!connection_) return corv_no_memory;
    if (corvane::isTracing) KZCorvLog("CKZ_Object::Initialize: Session created.");
    Counted<context::Provider> context;
    *context.out() = makeComponentContext(definition_);
    ob_set_session_icontext(session, context.get());

    OB_RUNTIME_CLASS* type = nullptr;
    session_->getRuntimeClassByName(definition_.className(), &type);
    if (!type) return corv_object_not_exist;
    {
        const ScriptsRun scripts(session);
        ob_obinst* created = nullptr;
        ob_create_object_for_component(type, session_.get(), &created);
        if (created) {
            object_ = created;
            // Registered with the address of object_, and taken back in end(). The rest of the
            // class reads a null object_ as an object that is gone.
            ob_insert_inst_ref_dbg(session, created, &object_, "obcorvsrv", 1509);
        }
        // An uncaught error or a halt counts as a failure even when there is an object;
        // initialise() then has end() destroy it.
        if (logError(session) || session->halt || !object_) return corv_object_not_exist;
    }
    rt_hit_level_0(session);
    return session_->getInstanceHandle(object_, handle_.out()) < 0 ? corv_no_memory : corv_ok;
}

// Without a session it does nothing, so a second call does no harm. Remotes and object go first,
// while scripts can still run in the session; the connection follows, and the session itself is
// last.
void CKZ_Object::end() {
    if (!session_) return;
    obThis* session = session_->getSession();
    // Read now, because object_ is null by the time the log line is written.
    const bool hadObject = object_;
    {
        Taken taken(session);
        {
            const ScriptsRun scripts(session);
            if (connection_) connection_->releaseRemotes();
            if (object_) object_->destroy(0, 1);
            // Tested again: destroying the object may already have cleared the reference.
            if (object_) ob_clear_instance_ref_no_del(session, &object_);
            handle_ = {};
            logError(session);
        }
        if (definition_.isDebugged())
            if (const auto notify = corvane::repository().callHasEnded) notify(session_.get(), nullptr, 1);
        connection_ = {};
        taken.sessionEnds();
        session_->terminate();   // whoever else has the session's object
        session_ = {};
    }
    if (hadObject && corvane::isTracing) KZCorvLog("CKZ_Object::destroy succeeded for %s", definition_.className());
}

// ---- one visit of the server

// The thread has the session, and runs scripts. Afterwards it does what these have put off, since it may never come back.
template <class Work>
void CKZ_Object::visit(Work work) {
    obThis* session = session_->getSession();
    {
        // Counts up for this block alone. When a script calls out and is called back, visits_ is 2
        // in the inner visit and 1 again after it.
        const Meanwhile visit(visits_, visits_ + 1);
        const Taken taken(session);
        {
            const ScriptsRun scripts(session);
            work(session);
            int32_t more = 0;
            // Only the outermost visit runs what was posted; in an inner one the outer script is
            // still at work. Errors are logged message by message, so one that fails doesn't keep
            // the next from running, but a halt stops them all.
            while (visits_ == 1 && !session->halt && session->request_queue->hasPending(wait_any)) {
                ob_execute_single_message(session, 0, 0, &more);
                logError(session);
            }
        }
        if (session->active_calls == 0 || ob_at_call_depth_mark(session)) rt_hit_level_0(session);
    }
    // An inner visit only notes the end, since the outer ones still use the session. The outermost
    // finds visits_ back at 0 and clears up.
    hasEnded_ |= session->halt || !object_;
    if (visits_ == 0 && hasEnded_) end();
}

bool CKZ_Object::isReady(CorvStream* stream) {
    const int32_t status = initialise();
    if (status != corv_ok) stream->status = status;
    return status == corv_ok;
}

// ---- calls

// Somebody tries out a class: whoever has an object of it gets one of the new class, which begins anew.
void CKZ_Object::followLibraries(CorvStream* stream) {
    // Never during a visit: end() would take the session from under the running script. The new
    // object gets its activate event before the call, and a failure stays in the stream, where
    // invoke() sees it.
    if (!definition_.isLiveEdited() || !session_ || visits_ || definition_.stateOfLibraries() == libraries_) return;
    end();
    activate(stream);
}

void CKZ_Object::invoke(CorvStream* stream, const char* operation, int32_t code) {
    followLibraries(stream);
    if (!stream->isOk() || !isReady(stream)) return;
    visit([&](obThis* session) {
        if (definition_.isDebugged())
            if (const auto notify = corvane::repository().callBegins)
                notify(definition_.packageName(), definition_.componentName(), session_.get(), object_);
        // The table belongs to the definition and may hold rows and field numbers from libraries
        // since replaced, so each call looks them up anew.
        if (definition_.isLiveEdited()) definition_.operations.forget();
        if (object_)
            find(session, stream, operation, code);
        else
            stream->status = corv_object_not_exist;   // a call within another one that has ended it
        const char* how = stream->status == corv_ok || stream->status == corv_user_exception ? "succeeded" : "failed";
        if (corvane::isTracing) KZCorvLog("CKZ_Object::invoke %s for %s", how, definition_.className());
        if (definition_.isDebugged())
            if (const auto notify = corvane::repository().callHasEnded) notify(session_.get(), object_, 0);
    });
}

void CKZ_Object::find(obThis* session, CorvStream* stream, std::string_view operation, int32_t code) {
    constexpr int32_t unknown_in_request = 100;
    const bool isGet = operation.starts_with("_get_"), isSet = operation.starts_with("_set_");
    // "_get_Total" asks for the property "Total", though run() still gets the whole name. A method
    // whose own name begins this way can't be reached.
    if (isGet || isSet) {
        const std::string name(operation.substr(5));
        const auto property = definition_.operations.property(session_.get(), object_, name);
        // A property that exists but doesn't allow this access is answered like an unknown one.
        if (!property || !(isGet ? property->isReadable : property->isWritable)) {
            stream->status = corv_bad_operation;
            return;
        }
        run(session, stream, operation.data(), isGet ? call_get_property : call_set_property, {}, property->field);
        if (corvane::isTracing)
            KZCorvLog("CKZ_Object::invoke: property %s for %s", isGet ? "get" : "set", name.c_str());
        return;
    }
    if (corvane::isTracing) KZCorvLog("CKZ_Object::invoke: method invocation for %s", operation.data());
    // When nothing is found, the status depends on code: corv_bad_operation for component_call,
    // and 100 for the others.
    const auto method = definition_.operations.method(session_.get(), object_, operation);
    if (method)
        run(session, stream, operation.data(), call_invoke, *method, no_symbol);
    else
        stream->status = code == component_call ? int32_t{corv_bad_operation} : unknown_in_request;
}

void CKZ_Object::run(obThis* session, CorvStream* stream, const char* operation, OB_CALL_OPERATION kind,
                     const Method& method, uint16_t field) {
    const Counted call(makeServerMarshaller(connection_.get(), session_.get(), handle_.get(), stream));
    if (!call) {
        stream->status = corv_marshal;
        return;
    }
    ComponentResult result = {stream, no_group, method.returnType};
    // This and the hook last until run() returns and then put back what was there, so a call
    // within a call doesn't lose the outer one's marshaller. Properties have no ComponentResult.
    const Meanwhile running(partOf<ComponentCall>(session), {kind == call_invoke ? &result : nullptr, call.get(), 0});
    const Meanwhile hook(session->error_hook, tellRunningCall);
    // The marshaller has to know the routine or the field before readRequest() reads what the
    // client has sent for it.
    if (kind == call_invoke) {
        call->setRoutine(method.row, 1);
        call->setArguments(method.argumentCount, nullptr);
    } else {
        call->setPropertyIndex(field);
    }
    if (call->readRequest(kind, handle_.get(), operation, object_) < 0) {
        // A status that reading has already set is more exact than corv_marshal, and stays.
        if (stream->isOk()) stream->status = corv_marshal;
        return;
    }
    // Known only now that the request is read. ComponentCall points to result, so it sees the
    // group without being set again.
    result.group = call->classGroup;
    const Counted request(kind == call_invoke ? ob_inproc_call_request_init(call.get(), 1)
                                              : ob_inproc_request_init(call.get(), kind));
    if (!request) {
        stream->status = corv_internal;
        return;
    }
    request->execute(session);
    // A halt is tested first: it gives corv_internal, and handleRuntimeError() isn't called for
    // it.
    if (session->halt) {
        stream->status = corv_internal;
    } else if (call->hadRuntimeError) {
        KZCorvLog("KZ Runtime Error Occurs when try to invoke KZ method %s in %s/%s.", operation,
                  definition_.packageName(), definition_.componentName());
        corvane::handleRuntimeError();
    }
}

// ---- events

// False when the class has no script for it. What goes wrong is the stream's status.
bool CKZ_Object::fire(CorvStream* stream, ComponentEvent event, int32_t* answer) {
    bool isFired = false;
    *answer = 0;
    visit([&](obThis* session) {
        const ob_vtable_id row = definition_.eventOf(session_.get(), object_, event);
        // Leaves only the lambda: visit() still does its work afterwards. The answer stays 0 and
        // the stream keeps its status.
        if (row == ob_vtable_id::none) return;
        isFired = true;
        // The script may destroy its own object, so the object is held until the event is over.
        const HeldObject object(session, object_);
        // Begins as null, so a script that returns null answers 0. A long is cut to 32 bits; a
        // result of another type is read as an integer.
        OB_DATA_NODE result = null_any;
        object->invokeStatic(nullptr, row, 0, nullptr, &result);
        if (logError(session) || session->halt)
            stream->status = corv_internal;
        else if (!result.isNull())
            *answer = result.type == type_long ? static_cast<int32_t>(result.longValue) : result.integer;
        ot_free_out_node(session, &result);
    });
    return isFired;
}

void CKZ_Object::tell(CorvStream* stream, ComponentEvent event, const char* name) {
    int32_t answer = 0;
    // An answer of -1 becomes corv_user_exception, 0 or 1 corv_ok. If the script failed, the
    // status from fire() stays, and without a script nothing is written.
    if (fire(stream, event, &answer) && stream->isOk()) stream->status = answer < 0 ? corv_user_exception : corv_ok;
    if (corvane::isTracing)
        KZCorvLog("CKZ_Object::%s %s for %s", name, stream->isOk() ? "succeeded" : "failed", definition_.className());
}

void CKZ_Object::activate(CorvStream* stream) {
    if (isReady(stream)) tell(stream, event_activate, "activate");
}

void CKZ_Object::deactivate(CorvStream* stream) {
    // Doesn't begin an instance just to deactivate it: without an object the stream keeps its
    // status.
    if (object_) tell(stream, event_deactivate, "deactivate");
}

int32_t CKZ_Object::canReuse(CorvStream* stream) {
    int32_t answer = 0;
    if (!object_ || definition_.isLiveEdited() || !fire(stream, event_can_be_pooled, &answer)) return 0;
    const bool isAnswered = stream->isOk();
    if (corvane::isTracing)
        KZCorvLog("CKZ_Object::canreuse %s for %s", isAnswered ? "succeeded" : "failed", definition_.className());
    // A script that fails here only means 0. Its corv_internal is wiped out, so that the question
    // itself doesn't look like a failed call.
    stream->status = corv_ok;
    return isAnswered ? answer : 0;
}
