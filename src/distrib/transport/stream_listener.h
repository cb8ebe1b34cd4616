// What listens for streams: it lets callers in, wherever they come from, and offers each to the owner as a connection.
//
// The threads that read also accept. When the process has no descriptor to spare, callers wait in the kernel for a moment.

#pragma once

#include <memory>
#include <vector>

#include "distrib/transport/stream_connection.h"

namespace drivers {

class StreamListener : public SMI_DRIVER_LISTENER {
public:
    explicit StreamListener(SMI_ENDPOINT* owner);
    virtual ~StreamListener();

    HRESULT QueryInterface(const GUID&, void** out) override;
    uint32_t AddRef() override;
    uint32_t Release() override;
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

    HRESULT SetAcceptSink(SMI_ACCEPT_SINK* sink) override;
    HRESULT StopListening() override;

protected:
    bool open(std::vector<platform::Descriptor> doors);   // accepts from now on
    // With one reference; null when it can't be served.
    virtual StreamConnection* makeConnection(const platform::Descriptor& caller) = 0;
    virtual void traceCount(const char*, uint32_t) {}
    enum class Refusal { accepting, by_owner };
    virtual void report(Refusal refusal, uint32_t error /* of sockets.h */) = 0;
    virtual uint32_t patience() const {
        return 4000;
    }   // in ms, with an owner that still thinks about a caller when it stops

    SMI_ENDPOINT* owner() const { return owner_; }
    SMI_TRACE_OPTIONS* traceOf(uint32_t category) const;
    SMI_ACCEPT_SINK* sink() const { return sink_; }

private:
    class Door;
    friend class Door;

    void offer(platform::Descriptor caller);

    int32_t count_ = 1;
    SMI_ENDPOINT* const owner_;   // it lives longer
    const platform::Counted<SMI_TRACE_OPTIONS> trace_;
    SMI_ACCEPT_SINK* sink_ = nullptr;
    std::vector<platform::Counted<Door>> doors_;
};

}   // namespace drivers
