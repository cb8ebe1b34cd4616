// An instance of a component: an object of its class, in a session of its own.
//
// The server calls in on any thread, which has the session for the length of the call. One call runs at a time, but what the component
// calls may call it back, on this thread or, while this one waits, on another.
//
// A call is never the outermost one, so a script's error goes back to the client. What the script has posted runs before the thread leaves.
// After a `halt` the instance is gone, and the server stays.

#pragma once

#include "appserver/component/definition.h"
#include "appserver/marshaller/marshaller.h"
#include "objmgr/session/session.h"
#include "platform/counted.h"

class CKZ_Object {
public:
    explicit CKZ_Object(KZ_Component& definition) : definition_(definition) {}
    CKZ_Object& operator=(CKZ_Object&&) = delete;

    KZ_Component& definition() const { return definition_; }

    int32_t initialise();   // a CorvStatus
    // These four tell the stream how they went. The first begins the instance, if nobody has done so.
    void invoke(CorvStream* stream, const char* operation, int32_t code);
    void activate(CorvStream* stream);
    void deactivate(CorvStream* stream);
    int32_t canReuse(CorvStream* stream);
    void end();   // before the destructor: scripts run

private:
    int32_t begin();
    void followLibraries(CorvStream* stream);
    bool isReady(CorvStream* stream);
    template <class Work>
    void visit(Work work);
    void find(obThis* session, CorvStream* stream, std::string_view operation, int32_t code);
    void run(obThis* session, CorvStream* stream, const char* operation, OB_CALL_OPERATION kind,
             const corvane::Method& method, uint16_t field);
    bool fire(CorvStream* stream, ComponentEvent event, int32_t* answer);
    void tell(CorvStream* stream, ComponentEvent event, const char* name);

    KZ_Component& definition_;
    platform::Counted<ob_session_object> session_;
    platform::Counted<CorvSessionLink> connection_;
    platform::Counted<ob_instance_handle> handle_;
    Near<ob_obinst> object_ = nullptr;   // held from outside
    bool hasEnded_ = false;              // a script has halted the application, or destroyed the object
    int32_t visits_ = 0;                 // within each other
    std::string libraries_;              // their state when a live edited one began
};
