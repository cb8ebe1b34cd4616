// Proxies: objects of another session, or of another process, as this session sees them.
//
// Scripts use a proxy like any object. Each access and each call becomes a request, which goes through a link to where
// the object lives (session_object.h, remote_call.h). Synchronous ones wait for the reply; meanwhile this session
// serves the requests that come back along the same chain of calls.
//
// A proxy takes its class from this session's libraries, by the name of the object's class or else by the name under
// which it was declared here. It keeps the last value of each field that was read. Its link ends it when it is cut.
//
// A proxy is used on its own session's thread and never touches the other session.

#pragma once

#include "objmgr/instances/local_instance.h"
#include "sessions/remote_call.h"
#include "sessions/session_object.h"

// What was read from a field. An expression may use it where it is, also when the field has been read again or the proxy has
// ended. So it then waits until the stack is no higher than when it was read.
struct ReadValue {
    OB_DATA_NODE cell;
    const EXPR_STACK_NODE* place;   // the entry that it was read for
    ReadValue* next;
    bool isNoted = false;   // it may have changed since (objmgr/session/distant_changes.h)
};

inline namespace sessions {

void forgetReadValues(obThis* session);   // at the end of a run: no expression is left

// Whether other sessions may use objects of the class: those that nobody sees, and that are no connection to something else.
bool mayCross(obThis* session, const OB_RUNTIME_CLASS& type);

}   // namespace sessions

struct OB_OBJECT_REMOTE final : OB_OBJECT {
    obThis* session;
    ob_session_object* sessionObject;   // of this session; counted
    ob_session_link* link;              // counted; the proxy is registered with it
    int32_t remoteId;                   // of the object's handle on the other side
    char* className;                    // both names are the proxy's
    char* asClassName;                  // or null
    int32_t flag;
    OB_RUNTIME_CLASS* type;
    int32_t listIndex;    // in its group's instance list; -1 until it is there
    ReadValue** fields;   // what each field had when it was read; null for the others
    uint32_t fieldCapacity;
    bool isEnding = false;

    // 0 and the proxy; E_FAIL and null when this session has no class of either name. The names are copied.
    static HRESULT create(ob_session_object* sessionObject, ob_session_link* link, int32_t remoteId,
                          const char* className, const char* asClassName /* may be null */, int32_t flag,
                          ob_obinst** out);
    HRESULT deinitialize();   // lets go of everything here; the object itself lives on
    HRESULT store(uint32_t index, const OB_DATA_NODE& source);   // which stays the caller's

    HRESULT QueryInterface(const GUID& id, void** out) override;   // IID_ob_remote_instance, not counted
    void deleteThis(int32_t flags) override;
    HRESULT destroy(int32_t asynchronous, int32_t force) override;
    HRESULT getRuntimeClass(OB_RUNTIME_CLASS** out) override {
        *out = type;
        return S_OK;
    }
    HRESULT getClassName(const char** out) override {
        *out = className;
        return S_OK;
    }
    HRESULT getParent(ob_obinst** out) override {
        *out = nullptr;
        return S_OK;
    }
    HRESULT getFieldCount(uint32_t* out) override {
        *out = type->imageCount;
        return S_OK;
    }
    HRESULT getSystemImageSize(uint32_t* out) override;
    HRESULT getField(uint32_t index, OB_DATA_NODE* out) override;
    HRESULT getFirstField(uint32_t, OB_DATA_NODE*) override { return E_FAIL; }
    HRESULT getFieldCell(uint32_t, OB_DATA_NODE**) override { return E_FAIL; }
    HRESULT reserved13() override { return E_FAIL; }
    HRESULT setField(uint32_t index, OB_DATA_NODE* source) override;
    HRESULT reserved15() override { return E_FAIL; }
    // Nothing is sent when an argument is a visual object (error 20577) or a posted call has a reference (20573).
    HRESULT invokeDynamic(OB_RUNTIME_CLASS* type, int32_t isEvent, const char* name, int32_t argumentCount,
                          OB_DATA_NODE* arguments, OB_DATA_NODE* result) override;
    HRESULT invokeStatic(OB_RUNTIME_CLASS* type, ob_vtable_id row, int32_t argumentCount, OB_DATA_NODE* arguments,
                         OB_DATA_NODE* result) override;
    HRESULT invokeDynamicAsync(OB_RUNTIME_CLASS* type, int32_t isEvent, const char* name, int32_t argumentCount,
                               OB_DATA_NODE* arguments) override;
    HRESULT invokeStaticAsync(OB_RUNTIME_CLASS* type, ob_vtable_id row, int32_t argumentCount,
                              OB_DATA_NODE* arguments) override;
    int32_t isRemote() override { return 1; }
    HRESULT clone(ob_obinst** out) override;   // another proxy of the same object
    int32_t fieldLvalue(uint32_t index, OB_DATA_NODE** out) override;
    ob_session_link* getLink() override { return link; }
    int32_t getRemoteId() override { return remoteId; }
    int32_t getRemoteIdAgain() override { return remoteId; }
    int32_t getFlag() override { return flag; }
    HRESULT setClassByName(const char* name) override;
    const char* getAsClassName() override { return asClassName; }

private:
    HRESULT read(uint32_t index, const EXPR_STACK_NODE* place, ReadValue** out);
};
