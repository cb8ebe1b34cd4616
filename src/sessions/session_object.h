// How code outside a session talks to it: session objects, links between them, handles of their instances.
//
// A session has at most one session object, made on first request. It can be used from any thread: it posts requests,
// and never touches the session itself. One that made its session also ends it, with its last reference.
//
// A session that uses objects of another one has a link to it. Proxies register with the link, so that all of them go
// when the link is cut. An object that others use has a handle in its own session, which holds it until the last proxy
// goes.
//
// Connections to other processes implement the link too.

#pragma once

#include "objmgr/classes/class_records.h"
#include "objmgr/instances/instance.h"
#include "objmgr/session/request.h"

struct ob_session_object;
struct ob_session_link;

inline constexpr HRESULT ob_no_such_handle = static_cast<HRESULT>(0x80040C49);

struct ob_instance_handle : IUnknown {   // counted
    virtual uint32_t getId() = 0;
    virtual void setId(uint32_t id) = 0;
    virtual ob_obinst* getInstance() = 0;   // null once the object is destroyed
    virtual HRESULT destroyInstance() = 0;

protected:
    ~ob_instance_handle() = default;
};

struct ob_session_object : IUnknown {   // counted; see `interface_ids.h` for what it answers
    virtual void deleteThis(int32_t flags) = 0;
    virtual ob_session_object* self() = 0;
    virtual int32_t isBusy() = 0;
    virtual HRESULT terminate() = 0;                                            // ends a session of its own
    virtual HRESULT createObject(const char* className, ob_obinst** out) = 0;   // on the session's thread
    virtual HRESULT postRequest(ob_request* request) = 0;                       // from any thread
    virtual HRESULT reserved9() = 0;
    virtual HRESULT reserved10() = 0;
    virtual HRESULT reserved11() = 0;
    virtual void disconnectLinks() = 0;   // destroys the proxies of all links
    virtual obThis* getSession() = 0;
    virtual HRESULT activate() = 0;    // gives the session a thread of its own
    virtual void sessionEnded() = 0;   // told by the session
    virtual HRESULT findInstanceHandle(uint32_t id, ob_instance_handle** out) = 0;   // counted
    // Counted; an object has the same handle each time.
    virtual HRESULT getInstanceHandle(ob_obinst* instance, ob_instance_handle** out) = 0;
    virtual HRESULT removeInstanceHandle(ob_instance_handle* handle) = 0;
    virtual HRESULT pushReplyWait(uint32_t sequenceNumber) = 0;
    virtual HRESULT waitForReply(ob_request** out) = 0;
    virtual HRESULT endWaits() = 0;
    virtual void lock() = 0;   // guards handles, links and peers
    virtual void unlock() = 0;
    // Counted; the same for the same session.
    virtual HRESULT connect(ob_session_object* other, ob_session_link** out) = 0;
    virtual HRESULT removeLink(ob_session_link* link) = 0;
    virtual HRESULT addPeer(ob_session_object* other) = 0;   // a session that has a link to this one
    virtual HRESULT removePeer(ob_session_object* other) = 0;
    virtual int32_t getEndingState() = 0;   // not 0: the session's loop ends
    // Left as it was when unknown.
    virtual HRESULT getRuntimeClassByName(const char* name, OB_RUNTIME_CLASS** out) = 0;

protected:
    ~ob_session_object() = default;
};

struct ob_session_link : IUnknown {   // counted. Asked for the maker of remote calls, it answers the other side's
    virtual void deleteThis(int32_t flags) = 0;
    virtual void* self() = 0;   // or the id of the session at the other end of a connection
    virtual int32_t isBusy() = 0;
    virtual HRESULT unlink() = 0;
    virtual HRESULT createObject(const char* className, ob_obinst** out) = 0;
    virtual HRESULT postRequest(ob_request* request) = 0;   // a connection sends it
    virtual HRESULT endCall() = 0;                          // after a call of a connection; else nothing
    virtual HRESULT addRemote(ob_remote_instance* proxy) = 0;
    virtual HRESULT removeRemote(ob_remote_instance* proxy) = 0;
    virtual HRESULT destroyRemotes() = 0;   // within the process; connections answer the next
    virtual HRESULT releaseRemotes() = 0;
    virtual void* getOther() = 0;   // the other session object, or the connection's session
    virtual ob_remote_instance* findRemote(int32_t) {
        return nullptr;
    }   // the proxy of that object, if it has one already

protected:
    ~ob_session_link() = default;
};

// ---- for hosts and components that have the session's object

// The class is one that the session object gave.
KZ_API HRESULT ob_create_object_for_component(OB_RUNTIME_CLASS* type, ob_session_object* host, ob_obinst** out);
// As `classes::findRoutineByName` and `findRoutineBySignature` (objmgr/classes/function_tables.h).
KZ_API HRESULT ob_find_vtable_entry_by_name(ob_session_object* caller, ob_obinst* instance, const char* name,
                                            OB_GROUP** group, ob_proto_entry** out, int32_t publicOnly);
KZ_API int32_t ob_find_vtable_entry_by_signature(ob_session_object* caller, ob_obinst* instance, const char* name,
                                                 const char* signature, OB_GROUP** group, ob_proto_entry** out,
                                                 int32_t publicOnly);

inline namespace sessions {

void closeToOthers(ob_session_object* object);   // before the session's queue goes: no request gets there any more
bool hasThread(ob_session_object* object);       // else it carries out no posted calls

}   // namespace sessions
