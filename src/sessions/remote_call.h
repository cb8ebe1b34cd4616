// One call into another session, another process or a component: what is called, with which values, and what came back.
//
// The proxy on the calling side fills the call and sends it. On the other side, the request that executes it asks for
// the target and the values, and gives the result back. There is one implementation for sessions of this process, one
// for connections and one for components; all other code knows this interface alone.
//
// The values in a call belong to nobody's session: they are copied out on the sending thread and made into cells on the
// receiving one. Neither thread touches the other session's memory or counters.
//
// Answers before the call has got that far are E_FAIL.

#pragma once

#include "objmgr/instances/instance.h"
#include "objmgr/session/request.h"

struct ob_session_object;

enum OB_CALL_OPERATION : int32_t {
    call_invoke = 1,
    call_set_property = 2,
    call_get_property = 3,
    call_destroy = 4,
    call_release = 5,
};

struct ob_remote_call : IUnknown {   // counted
    virtual void deleteThis(int32_t flags) = 0;
    virtual void setSequenceNumber(uint32_t number) = 0;   // of the request that carries it
    virtual uint32_t getSequenceNumber() = 0;

    // The calling side.
    virtual HRESULT setOperation(int32_t operation) = 0;   // an OB_CALL_OPERATION
    virtual HRESULT setTarget(ob_obinst* proxy) = 0;
    virtual HRESULT setRoutine(ob_vtable_id row, int32_t replyWanted) = 0;
    virtual HRESULT setRoutineName(const char* name, int32_t replyWanted) = 0;   // copied; an event's begins with "+"
    virtual HRESULT setPropertyIndex(uint16_t field) = 0;
    virtual HRESULT setArguments(uint16_t count, OB_DATA_NODE* arguments) = 0;   // borrowed until the reply is read
    virtual HRESULT prepare() = 0;   // copies the values out, or writes the message

    // The side that is called.
    virtual HRESULT reply(OB_DATA_NODE* result, int32_t freeResult) = 0;   // null without one
    virtual HRESULT replyWithError(RT_ERROR_STRUCT* error) = 0;            // copied; null: it is never executed
    virtual HRESULT replyWithException(ob_obinst* exception) = 0;          // E_NOTIMPL where only errors can be sent

    // The calling side, once its wait has ended. Also writes back what was passed by reference.
    virtual HRESULT importReply(HRESULT waitResult, ob_request* reply) = 0;

    // The side that is called again.
    virtual HRESULT releaseTarget() = 0;   // and a proxy's hold on it, when that ends
    virtual HRESULT getTarget(ob_obinst** out) = 0;
    virtual HRESULT getRoutine(ob_vtable_id* row, int32_t* replyWanted) = 0;
    virtual HRESULT getRoutineName(const char** name, int32_t* replyWanted) = 0;
    virtual HRESULT getPropertyIndex(uint16_t* field) = 0;
    virtual HRESULT getNameForMessages(const char** name) = 0;
    virtual HRESULT getArgumentCount(uint16_t* count) = 0;
    virtual HRESULT takeArguments(OB_DATA_NODE** arguments) = 0;   // the caller's from now on

    // The calling side. Raises the error that came back instead of a result.
    virtual HRESULT getResult(OB_DATA_NODE* out) = 0;

protected:
    ~ob_remote_call() = default;
};

struct ob_remote_call_factory : IUnknown {   // counted; of the session that is to be called
    virtual void deleteThis(int32_t flags) = 0;
    virtual HRESULT createCall(ob_session_object* caller, ob_remote_call** out) = 0;   // counted

protected:
    ~ob_remote_call_factory() = default;
};
