// A script that calls an object of another one over a stream in memory: both ends are real, only the broker is missing.

#pragma once

#include <functional>
#include <memory>

#include "../compiler/fixture.h"
#include "appserver/client_library/binding.h"
#include "appserver/client_library/memory_stream.h"
#include "appserver/marshaller/marshaller.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "platform/counted.h"
#include "sessions/dispatch.h"
#include "sessions/interface_ids.h"
#include "sessions/process_manager.h"
#include "sessions/remote_instance.h"
#include "sessions/session_calls.h"

// Sends what the calls wrote, as a connection does.
class MemoryLink final : public CorvSessionLink {
public:
    explicit MemoryLink(ob_session_object* session) : session_(session) {
        factory_ = makeMarshallerFactory(this, session);
    }
    ~MemoryLink() { factory_->Release(); }

    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = id == IID_ob_remote_call_factory ? static_cast<void*>(factory_)
               : id == CorvSessionLink::id      ? static_cast<void*>(this)
                                                : nullptr;
        if (id == IID_ob_remote_call_factory) factory_->AddRef();
        return *out ? S_OK : E_NOINTERFACE;
    }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    void deleteThis(int32_t) override {}
    void* self() override { return this; }
    int32_t isBusy() override { return 0; }
    HRESULT unlink() override { return S_OK; }
    HRESULT createObject(const char*, ob_obinst**) override { return E_NOTIMPL; }
    HRESULT postRequest(ob_request* request) override {
        const auto call = platform::query<CorvMarshaller>(request);
        CorvStream* stream = nullptr;
        if (call->getStream(&stream) >= 0) {
            stream->invoke(stream);
            call->isReplyReady = stream->isOk();
        }
        return call->isTwoWay ? session_calls::reply(session_, request->getSequenceNumber()) : S_OK;
    }
    HRESULT endCall() override { return S_OK; }
    HRESULT addRemote(ob_remote_instance*) override { return S_OK; }
    HRESULT removeRemote(ob_remote_instance*) override { return S_OK; }
    HRESULT destroyRemotes() override { return S_OK; }
    HRESULT releaseRemotes() override { return S_OK; }
    void* getOther() override { return this; }
    HRESULT getConnection(CorvConnection** out) override { return *out = nullptr, E_FAIL; }
    HRESULT getTraceOptions(TraceOptions** out) override { return *out = trace, trace ? S_OK : E_FAIL; }
    HRESULT getPackageName(const char** out) override { return *out = "Sales", S_OK; }

    TraceOptions* trace = nullptr;

private:
    ob_session_object* session_;
    ob_remote_call_factory* factory_;
};

// The class n_client has the proxy in its last field, and n_server is called.
class MarshallerTest : public testing::Test {
protected:
    void begin(const Compiled::Sources& sources) {
        application_ = std::make_unique<Compiled>(sources);
        ASSERT_EQ(application_->messages, "");
        session_ = application_->session();
        own_ = ob_get_session_object(session_);
        link_ = std::make_unique<MemoryLink>(own_);
        current_ = this;
        corvane::library().new_CorvStream = [](int32_t* status, CorvObjectRef*, int32_t, const char* operation) {
            *status = 0;
            current_->operations_.push_back(operation);
            current_->streams_.push_back(std::make_unique<MemoryStream>(
                [](CorvStream& request, const char* name) { current_->serve(request, name); }, operation));
            return static_cast<CorvStream*>(current_->streams_.back().get());
        };
        corvane::library().delete_CorvObjectRef = [](CorvObjectRef*) { ++current_->deleted_; };
        ob_obinst* made = nullptr;
        ASSERT_TRUE(rt_create_obinst(session_, "n_server", &made));
        server_ = std::make_unique<HeldObject>(session_, made);
    }
    void TearDown() override {
        server_ = nullptr;
        application_ = nullptr;
        link_ = nullptr;
    }

    void serve(CorvStream& request, const char* operation) {
        if (damage_) damage_(static_cast<MemoryStream&>(request).readable);
        answer(request, operation);
        if (damage_) damage_(static_cast<MemoryStream&>(request).written);
    }
    static void serveCurrent(CorvStream& request, const char* operation) { current_->serve(request, operation); }
    void answer(CorvStream& request, const char* operation) {
        const std::string name = operation;
        const platform::Counted<CorvMarshaller> call(makeServerMarshaller(link_.get(), own_, handle(), &request));
        const bool isGet = name.starts_with("_get_"), isSet = name.starts_with("_set_");
        const OB_CALL_OPERATION kind = isGet ? call_get_property : isSet ? call_set_property : call_invoke;
        if (isGet || isSet) {
            call->setPropertyIndex(static_cast<uint16_t>(ob_get_obinst_runtime_class(*server_)->imageCount - 1));
        } else {
            OB_GROUP* group = nullptr;
            ob_proto_entry* found = nullptr;
            const bool isEvent = name.starts_with("KZEVT_");
            std::string routine = isEvent ? "+" + name.substr(6) : name;
            routine.resize(routine.find("__"));
            ob_find_vtable_entry_by_name(own_, *server_, routine.c_str(), &group, &found, 1);
            ASSERT_TRUE(found) << routine;
            call->setRoutine(found->proto->vtable_id, 1);
            call->setArguments(found->proto->argumentCount(), nullptr);
        }
        if (call->readRequest(kind, handle(), operation, *server_) < 0) {
            request.status = corv_marshal;
            return;
        }
        const platform::Counted<ob_inproc_request> work(kind == call_invoke ? ob_inproc_call_request_init(call.get(), 1)
                                                                            : ob_inproc_request_init(call.get(), kind));
        work->execute(session_);
    }

    // What a function of n_client gives.
    std::string call(const char* function) {
        ob_obinst *made = nullptr, *proxy = nullptr;
        if (!rt_create_obinst(session_, "n_client", &made)) return "not created";
        const HeldObject client(session_, made);
        if (OB_OBJECT_REMOTE::create(own_, link_.get(), reference_(), proxyClass_, nullptr, 1, &proxy) < 0)
            return "no proxy";
        const OB_RUNTIME_CLASS* type = ob_get_obinst_runtime_class(made);
        ob_set_obinst_field(session_, made, type->imageCount - 1, proxy);
        const int32_t status =
            rtRoutineExecByName(session_, function, type->id(), made, class_of_instance, 0, nullptr, 0, 0, 1);
        if (status) return "status " + std::to_string(status);
        OB_DATA_NODE* result = rtReturnValGet(session_);
        const std::string text = result ? application_->show(*result) : "nothing";
        if (result) rtReturnValFree(session_);
        return text;
    }

    std::function<void(std::string& bytes)> damage_;           // of requests and replies
    std::function<int32_t()> reference_ = [] { return 64; };   // for each new proxy
    const char* proxyClass_ = "n_server";                      // of the object in that field
    static inline MarshallerTest* current_ = nullptr;
    std::unique_ptr<Compiled> application_;
    obThis* session_ = nullptr;
    ob_session_object* own_ = nullptr;
    std::unique_ptr<MemoryLink> link_;
    std::unique_ptr<HeldObject> server_;
    std::vector<std::unique_ptr<MemoryStream>> streams_;
    std::vector<std::string> operations_;
    int deleted_ = 0;

private:
    ob_instance_handle* handle() {
        if (!handle_) own_->getInstanceHandle(*server_, handle_.out());
        return handle_.get();
    }
    platform::Counted<ob_instance_handle> handle_;
};
