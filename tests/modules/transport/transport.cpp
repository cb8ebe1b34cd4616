// A driver that knows its server by name and finds it always busy. It can't listen.

#include "velmorandine/transport.h"
#include "velmorandine/counted.h"

namespace {

// Connect is where this driver fails. Send answers E_NOTIMPL, while the setters and both ways to
// disconnect succeed and do nothing.
class BusyLine final : public automation::CountedObject<BusyLine, SMI_DRIVER_CONNECTION> {
public:
    explicit BusyLine(SMI_CONNECTION* owner) : owner_(endpointOf(owner)) {}

    int32_t GetMessageText(int32_t, char*, int32_t) override { return 0; }
    void deleteThis(int32_t) override { delete this; }
    HRESULT Connect(const SMI_CONNECT_INFO* info) override {
        // The error goes through the owner's endpoint with the application's name in it, and its
        // result is that of Connect.
        return owner_->RaiseError(driver_server_busy, info->application);
    }
    HRESULT SetOwner(SMI_CONNECTION*) override { return S_OK; }
    HRESULT Send(DataBlob*) override { return E_NOTIMPL; }
    HRESULT SetMessageSink(SMI_MESSAGE_SINK*) override { return S_OK; }
    HRESULT Disconnect() override { return S_OK; }
    HRESULT WaitForDisconnect() override { return S_OK; }

private:
    SMI_ENDPOINT* const owner_;
};

}   // namespace

KZ_API SMI_DRIVER_CONNECTION* GetConnection_Busy(SMI_CONNECTION* owner) {
    // Handed over as a bare pointer; deleteThis deletes it.
    return new BusyLine(owner);
}
