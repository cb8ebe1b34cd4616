// The driver "Local": a connection that talks to itself. What is sent comes back at once, on the sender's thread, so that the services
// of that very connection answer.

#include <new>

#include "distrib/transport/service_manager.h"
#include "platform/counted.h"

namespace {

class LocalConnection final : public platform::CountedObject<LocalConnection, SMI_DRIVER_CONNECTION> {
public:
    explicit LocalConnection(SMI_CONNECTION* owner) : owner_(owner) {}

    int32_t GetMessageText(int32_t, char*, int32_t) override { return 0; }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT Connect(const SMI_CONNECT_INFO*) override { return S_OK; }
    HRESULT SetOwner(SMI_CONNECTION* owner) override {
        owner_ = owner;
        return S_OK;
    }
    HRESULT Send(DataBlob* message) override {
        if (!sink_) return owner_->RaiseError(driver_failure, smi_not_connected, 78);
        return sink_->ProcessMessage(message);
    }
    HRESULT SetMessageSink(SMI_MESSAGE_SINK* sink) override {
        sink_ = sink;
        return S_OK;
    }
    HRESULT Disconnect() override { return S_OK; }
    HRESULT WaitForDisconnect() override { return S_OK; }

private:
    SMI_CONNECTION* owner_;   // which has this one
    SMI_MESSAGE_SINK* sink_ = nullptr;
};

}   // namespace

SMI_DRIVER_CONNECTION* GetConnection_Local(SMI_CONNECTION* owner) {
    return new (std::nothrow) LocalConnection(owner);
}
