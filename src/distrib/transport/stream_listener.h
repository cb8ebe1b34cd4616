// What listens for streams: it lets callers in, wherever they come from, and offers each to the owner as a connection.
//
// The threads that read also accept. When the process has no descriptor to spare, callers wait in the kernel for a moment.

#pragma once

#include <memory>
#include <vector>

#include "distrib/transport/stream_connection.h"

namespace drivers {

class StreamListener : public DriverObject<SMI_DRIVER_LISTENER> {
public:
    explicit StreamListener(SMI_ENDPOINT* owner);
    virtual ~StreamListener();

    HRESULT SetAcceptSink(SMI_ACCEPT_SINK* sink) override;
    HRESULT StopListening() override;

protected:
    bool open(std::vector<platform::Descriptor> doors);   // accepts from now on
    // With one reference; null when it can't be served.
    virtual StreamConnection* makeConnection(const platform::Descriptor& caller) = 0;
    enum class Refusal { accepting, by_owner };
    virtual void report(Refusal refusal, uint32_t error /* of sockets.h */) = 0;
    virtual uint32_t patience() const {
        return 4000;
    }   // in ms, with an owner that still thinks about a caller when it stops

    SMI_ENDPOINT* owner() const { return owner_; }
    SMI_ACCEPT_SINK* sink() const { return sink_; }

private:
    class Door;
    friend class Door;

    void offer(platform::Descriptor caller);

    SMI_ENDPOINT* const owner_;   // it lives longer
    SMI_ACCEPT_SINK* sink_ = nullptr;
    std::vector<platform::Counted<Door>> doors_;
};

}   // namespace drivers
