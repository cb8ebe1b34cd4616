// One call between a script and a component: turns cells of a session into values of a stream, and back.
//
// The client's form is made by the factory of a link, for a proxy that is called. `prepare` writes the request, the connection sends it,
// `importReply` reads the reply or the exception. The server's form is made for a call that comes in. `readRequest` reads it, the
// session's request runs the routine, `reply` or `replyWithException` writes what came of it.

#pragma once

#include "appserver/client_library/stream.h"
#include "appserver/session_link.h"
#include "sessions/remote_call.h"

struct CorvMarshaller;

// Those who send a request ask it for `id`.
struct CorvMarshaller : ob_remote_call {
    static constexpr GUID id = {0x2E6B0C14, 0x71D9, 0x4A35, {0x8F, 0x02, 0x63, 0xC4, 0x19, 0xAD, 0x5E, 0x02}};

    // ---- what the connection learns and tells

    int32_t isTwoWay = 1;
    int32_t isHandledLocally = 0;   // answered already; nothing is sent
    int32_t isReplyReady = 0;       // set when a call with a reply has got it

    // ---- found in the routine's declaration, at either end

    uint16_t classGroup = 0xFFFF;   // in which the classes of the arguments count

    // ---- the called end

    int32_t hadRuntimeError = 0;   // the reply is one, and no exception that the script has thrown

    // The kind is an OB_CALL_OPERATION. `setRoutine` and `setArguments`, or `setPropertyIndex`, come before. Of the arguments only
    // their number counts: the cells stay the caller's, since all types are taken from the declaration.
    virtual HRESULT readRequest(int32_t kind, ob_instance_handle* called, const char* operation,
                                ob_obinst* instance) = 0;
    virtual HRESULT getStream(CorvStream** out) = 0;   // E_FAIL when there is none
    // What a session's `error_hook` does meanwhile: a run-time error becomes the reply.
    virtual int32_t writeRuntimeErrorReply(RT_ERROR_STRUCT* error, int32_t* show, int32_t* action) = 0;

protected:
    ~CorvMarshaller() = default;
};

// The maker of calls for a link: with one reference. Neither of its arguments is counted. Null without memory.
ob_remote_call_factory* makeMarshallerFactory(CorvSessionLink* link, ob_session_object* session);

// For a call that came in. Without a reference; null without memory. The handle is counted, the stream stays the server's.
CorvMarshaller* makeServerMarshaller(CorvSessionLink* link, ob_session_object* session, ob_instance_handle* called,
                                     CorvStream* stream);

namespace corvane {

void makePending(obThis* session, ob_obinst* exception);   // the script finds it thrown after its call

}   // namespace corvane
