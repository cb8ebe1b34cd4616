// What the drivers for TCP and for pipes have in common: messages over a stream of bytes, each after a header of the driver's own.
//
// A connection lives from `read` to the end of its socket, whoever lets go of it meanwhile. Threads of `SocketReaders` read it. They
// never wait for the rest of a message, and its memory grows with the bytes that have come, not with those announced.
//
// Both sides say goodbye. Who is asked to end answers, and closes; who has asked closes when the answer is there, or after five seconds
// without one. Whatever else ends the stream is reported, and the owner told that the connection is lost.

#pragma once

#include <atomic>

#include "distrib/transport/connection.h"
#include "distrib/transport/socket_readers.h"
#include "platform/counted.h"
#include "platform/sockets.h"

namespace drivers {

enum class Frame {
    message,
    ignored,   // it and the bytes after it
    goodbye,
    answer,    // to a goodbye
    unknown,   // whoever sends this speaks something else
};

enum class Fault {   // the places that a driver tells of in its own words
    not_connected,
    sending,
    no_sink,
    ended,        // by the other side, without a goodbye
    receiving,    // a header
    bad_header,   // or a message longer than allowed
    ended_within,
    receiving_message,
    no_memory,
};

inline constexpr size_t longest_header = 24;

// Begins with one reference. The last one deletes it.
template <class... Interfaces>
class DriverObject : public Interfaces... {
public:
    virtual ~DriverObject() = default;

    HRESULT QueryInterface(const GUID&, void** out) override {
        if (out) *out = nullptr;
        return E_NOINTERFACE;
    }
    uint32_t AddRef() override {
        const auto count = static_cast<uint32_t>(InterlockedIncrement(&count_));
        traceCount(traceOf(trace_ref_count), countLine(), "AddRef", count);
        return count;
    }
    uint32_t Release() override {
        const platform::Counted<SMI_TRACE_OPTIONS> trace(traceOf(trace_ref_count));
        const char* const line = countLine();   // others may end the object as soon as it is let go of
        const auto count = static_cast<uint32_t>(InterlockedDecrement(&count_));
        traceCount(trace.get(), line, "Release", count);
        if (count == 0) delete this;
        return count;
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

protected:
    explicit DriverObject(SMI_ENDPOINT* owner) : trace_(owner ? owner->GetTraceOptions() : nullptr) {}
    virtual const char* countLine() const { return nullptr; }   // that traces tell the references by; null for none
    SMI_TRACE_OPTIONS* traceOf(uint32_t category) const {       // null while it isn't traced
        return trace_ && trace_->IsOn(category) ? trace_.get() : nullptr;
    }

    platform::Counted<SMI_TRACE_OPTIONS> trace_;

private:
    static void traceCount(SMI_TRACE_OPTIONS* trace, const char* line, const char* change, uint32_t count) {
        if (trace && line) trace->Printf(trace_ref_count, line, change, long{count});
    }

    int32_t count_ = 1;
};

class StreamConnection : public DriverObject<SMI_DRIVER_CONNECTION, SOCKET_USER> {
public:
    StreamConnection(SMI_ENDPOINT* owner, bool isAccepted);   // by a listener
    virtual ~StreamConnection();

    HRESULT SetOwner(SMI_CONNECTION* owner) override;
    HRESULT Send(DataBlob* message) override;
    HRESULT SetMessageSink(SMI_MESSAGE_SINK* sink) override;
    HRESULT Disconnect() override;
    HRESULT WaitForDisconnect() override;
    int32_t GetPeerAddress(char* buffer, int32_t size) override;
    int32_t BeginReceiving() override;
    HRESULT Receive() override;
    void EndReceiving() override;

    void open(platform::Descriptor socket);   // a connected one
    bool read();                              // from now on; false when it can't be
    void abandon();                           // one that isn't read

protected:
    virtual size_t headerSize() const = 0;
    struct Header {
        Frame frame;
        uint32_t length;
    };
    virtual Header readHeader(const uint8_t* bytes) = 0;
    virtual void writeHeader(uint8_t* out, Frame frame, uint32_t length) = 0;   // of an answer: to the header last read
    virtual void report(Fault fault, uint32_t error /* of sockets.h */) = 0;
    virtual void traceSent(Frame, bool) {}

    bool isOpen() const { return hasBegun_ && !hasEnded_; }
    SMI_ENDPOINT* owner() const { return owner_.get(); }

private:
    Then onReadable() override;
    bool receive();
    void onTime() override;
    int socket() override { return *socket_; }

    bool take(const uint8_t* bytes, size_t size);
    bool takeHeader();
    uint8_t* room(size_t* size);
    bool advance(size_t size);
    bool fail(Fault fault, uint32_t error);
    HRESULT failToSend(Fault fault, uint32_t error);
    bool endByGoodbye(Frame frame);
    void endReading();
    void remindUnless(const std::atomic<bool>& isNeedless);
    bool say(Frame frame, uint32_t milliseconds);
    bool isDeaf() const { return isClosing_ || isOver_; }

    const bool isAccepted_;   // by a listener
    platform::Counted<SMI_ENDPOINT> owner_;
    SMI_MESSAGE_SINK* sink_ = nullptr;
    SocketReaders& readers_;

    CRITICAL_SECTION sending_;      // one message after the other
    platform::Descriptor socket_;   // closed at last, since others may be about to use it
    std::atomic<bool> hasBegun_{false}, hasEnded_{false};
    std::atomic<bool> isClosing_{false};   // this side has said goodbye
    std::atomic<bool> isLeft_{false};      // the owner needs to be told nothing more

    CRITICAL_SECTION ending_;
    HANDLE end_ = 0;   // an event, once somebody waits for the end

    // Who reads. A thread of the driver that comes while another one does leaves it to that one.
    enum class Reader { none, driver, owner, ended };
    std::atomic<Reader> reader_{Reader::none};
    bool claim(Reader reader);
    HANDLE arrival_ = 0;   // for an owner that reads

    // Of the thread that reads:
    bool isOver_ = false;   // the conversation: what still comes is dropped
    uint8_t header_[longest_header];
    size_t headerLength_ = 0;   // the bytes that are there
    DataBlob* message_ = nullptr;
    uint32_t length_ = 0, received_ = 0, reserved_ = 0;   // of the message
    uint32_t ignored_ = 0;                                // bytes to come that nobody wants
};

}   // namespace drivers
