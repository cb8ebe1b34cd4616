// What the calls of all kinds have in common (remote_call.h): what is called. Whoever has only one of the two sides fails where the other one
// has something to do.

#pragma once

#include <string>
#include <utility>
#include <vector>

#include "objmgr/instances/holders.h"
#include "objmgr/values/values.h"
#include "platform/within_memory.h"
#include "sessions/remote_call.h"

template <class Interface>
class CallHalf : public Interface {
public:
    void setSequenceNumber(uint32_t number) override { sequenceNumber_ = number; }
    uint32_t getSequenceNumber() override { return sequenceNumber_; }

    HRESULT setOperation(int32_t operation) override {
        operation_ = operation;
        return S_OK;
    }
    HRESULT setRoutine(ob_vtable_id row, int32_t replyWanted) override {
        row_ = row;
        isReplyWanted_ = replyWanted;
        return S_OK;
    }
    HRESULT setPropertyIndex(uint16_t field) override {
        field_ = field;
        return S_OK;
    }
    HRESULT setTarget(ob_obinst*) override { return E_FAIL; }
    HRESULT setRoutineName(const char*, int32_t) override { return E_FAIL; }
    HRESULT setArguments(uint16_t, OB_DATA_NODE*) override { return E_FAIL; }
    HRESULT prepare() override { return E_FAIL; }
    HRESULT importReply(HRESULT, ob_request*) override { return E_FAIL; }
    HRESULT getResult(OB_DATA_NODE*) override { return E_FAIL; }

    HRESULT reply(OB_DATA_NODE*, int32_t) override { return E_FAIL; }
    HRESULT replyWithError(RT_ERROR_STRUCT*) override { return E_FAIL; }
    HRESULT replyWithException(ob_obinst*) override { return E_NOTIMPL; }
    HRESULT releaseTarget() override { return S_OK; }
    HRESULT getTarget(ob_obinst**) override { return E_FAIL; }
    HRESULT getRoutine(ob_vtable_id* row, int32_t* replyWanted) override {
        *row = row_;
        *replyWanted = isReplyWanted_;
        return ready();
    }
    HRESULT getRoutineName(const char** name, int32_t* replyWanted) override {
        *name = name_.c_str();
        *replyWanted = isReplyWanted_;
        return ready();
    }
    HRESULT getPropertyIndex(uint16_t* field) override {
        *field = field_;
        return ready();
    }
    HRESULT getNameForMessages(const char**) override { return E_FAIL; }
    HRESULT getArgumentCount(uint16_t*) override { return E_FAIL; }
    HRESULT takeArguments(OB_DATA_NODE**) override { return E_FAIL; }

protected:
    ~CallHalf() = default;

    virtual HRESULT ready() { return E_FAIL; }   // S_OK once the called side may ask

    uint32_t sequenceNumber_ = 0;
    int32_t operation_ = 0;
    ob_vtable_id row_ = ob_vtable_id::none;
    std::string name_;   // of the routine
    uint16_t field_ = no_symbol;
    int32_t isReplyWanted_ = 1;
};

// The maker of calls for a session or a link: `make(caller)` gives a call with a reference, or null without memory.
template <class Make>
class CallFactory final : public platform::CountedObject<CallFactory<Make>, ob_remote_call_factory> {
public:
    explicit CallFactory(Make make) : make_(make) {}
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT createCall(ob_session_object* caller, ob_remote_call** out) override {
        *out = make_(caller);
        return *out ? S_OK : E_OUTOFMEMORY;
    }

private:
    Make make_;
};

// The calling side at a distance. `Base` has the session.
template <class Base>
class CallingHalf : public Base {
public:
    using Base::Base;

    HRESULT setArguments(uint16_t count, OB_DATA_NODE* arguments) override {
        return withinMemory([&] {
            arguments_.assign(arguments, arguments + count);
            return S_OK;
        });
    }
    HRESULT getResult(OB_DATA_NODE* out) override {
        *out = null_any;
        if (!std::exchange(hasResult_, false)) return S_OK;   // it gave none
        *out = result_;
        if (result_.holdsObject() && result_.instance) ob_clear_instance_ref_no_del(this->session(), &result_.instance);
        result_ = {};
        return S_OK;
    }

protected:
    void keepResult(const OB_DATA_NODE& value) {   // until somebody asks for it
        result_ = value;
        if (result_.holdsObject() && result_.instance)
            ob_insert_instance_ref(this->session(), result_.instance, &result_.instance);
        hasResult_ = true;
    }
    void dropResult() {
        if (std::exchange(hasResult_, false)) ot_free_out_node(this->session(), &result_);
        result_ = {};
    }

    std::vector<OB_DATA_NODE> arguments_;   // the caller's cells, borrowed

private:
    OB_DATA_NODE result_ = {};   // registered with an object in it, which may end before it is asked for
    bool hasResult_ = false;
};
