// The driver "Winsock": messages over TCP.
//
//     offset  0  0x6000             four numbers of 32 bits, most significant byte first
//             4  length             of the message that follows
//             8  0, or 255 for a goodbye, which has no message
//            12  0
//
// The options "BufSize" and "ThreadPooling" are accepted and change nothing. The system's buffers grow with the line; small ones made
// long messages a hundred times slower. Threads are always shared (`socket_readers.h`).

#include <algorithm>
#include <cstdio>

#include "distrib/transport/service_manager.h"
#include "distrib/transport/stream_listener.h"
#include "foundation/marshalling/network_order.h"
#include "platform/resources.h"
#include "platform/within_memory.h"

using namespace drivers;

namespace {

constexpr uint32_t protocol = 0x6000, kind_message = 0, kind_goodbye = 255;
constexpr uint32_t patience_connecting = 10000;   // in ms

enum Text : int32_t {   // as `RaiseError` takes them; the number in strings.def is higher
    host_unknown = 9951,
    service_unknown = 9952,
    bind_failed = 9955,
    accept_failed = 9957,
    send_failed = 9958,
    receive_failed = 9959,
    option_failed = 9960,
    connect_failed = 9961,
    no_handler = 9964,
    no_socket = 9967,
    out_of_memory = 9968,
    connected_already = 9969,
    not_connected = 9970,
    no_parameters = 9971,
};
constexpr int32_t first_text = 7100;   // errors of sockets have their names there, too

// Brings a setting that is out of range to the nearest limit instead of refusing it: with limits 1
// and 100, a "MaxRetry" of 0 counts as 1 and one of 500 as 100.
int32_t option(SMI_ENDPOINT* owner, const char* name, int32_t otherwise, int32_t least, int32_t most) {
    return std::clamp(owner->GetLongProperty(name, otherwise), least, most);
}

// A description of the error that fits into a text. It lasts until the thread asks for the next one.
const char* nameOf(uint32_t error) {
    if (const char* name = platform::findString(error + first_text)) return name;
    // The longest number has ten digits, so it fits with its closing zero.
    static thread_local char number[12];
    std::snprintf(number, sizeof number, "%u", error);
    return number;
}

// "NoDelay" counts as set when it is missing; 0 or less leaves the socket as it is. On false the
// error has been raised, so callers just give up the socket.
bool setOptions(SMI_ENDPOINT* owner, int socket) {
    if (owner->GetLongProperty("NoDelay", 1) <= 0 || sockets::sendAtOnce(socket)) return true;
    owner->RaiseError(option_failed, nameOf(GetLastError()), 1917);
    return false;
}

// What `StreamConnection` leaves to the protocol: making the line, the layout of the header, and
// the texts of errors and traces. The base moves the bytes and handles the end.
class Connection final : public StreamConnection {
public:
    using StreamConnection::StreamConnection;

    int32_t GetMessageText(int32_t text, char* buffer, int32_t size) override {
        // Errors are raised with the lower numbers, and their texts stand 7100 higher: 9951 is
        // string 17051.
        return LoadStringA(static_cast<uint32_t>(text + first_text), buffer, size) != 0;
    }
    HRESULT Connect(const SMI_CONNECT_INFO* info) override;

private:
    // The base collects this many bytes before it calls `readHeader`. Its buffers hold
    // `longest_header`, which this must not exceed.
    size_t headerSize() const override { return 16; }
    Header readHeader(const uint8_t* bytes) override;
    void writeHeader(uint8_t* out, Frame frame, uint32_t length) override;
    void report(Fault fault, uint32_t error) override;
    const char* countLine() const override { return "WSD04 %s: RefCount for connection object = %ld\r\n"; }
    void traceSent(Frame frame, bool hasSent) override {
        SMI_TRACE_OPTIONS* const trace = traceOf(trace_smi_calls);
        if (!trace) return;
        const char* const what = frame == Frame::message ? "WSD08 Send" : "WSD09 SendDisconnect";
        trace->Printf(trace_smi_calls, "%s: result = %ld\r\n", what, hasSent ? 0L : -1L);
    }
};

// The new socket stays in `line` until `open` takes it, so a failure before that leaves the
// connection's state as it was, and `Connect` can be tried again.
HRESULT Connection::Connect(const SMI_CONNECT_INFO* info) {
    return withinMemory([&] {
        // Neither string may be a null pointer, since the first character of each is read; empty
        // ones are refused.
        if (!info || !*info->location || !*info->application) return owner()->RaiseError(no_parameters, 481);
        if (isOpen()) return owner()->RaiseError(connected_already, 566);
        const uint16_t port = sockets::portOf(info->application);
        if (port == 0) return owner()->RaiseError(service_unknown, info->application, 1731);
        platform::Descriptor line =
            sockets::connectTo(info->location, port, option(owner(), "MaxRetry", 1, 1, 100), patience_connecting);
        if (!line) {
            const uint32_t error = GetLastError();
            if (error == sockets::error_unknown_host) return owner()->RaiseError(host_unknown, info->location, 1679);
            // With a refusal the host itself was found, so the error names the application that
            // isn't there.
            if (error == sockets::error_refused)
                return owner()->RaiseError(driver_server_not_found, info->application, 535);
            return owner()->RaiseError(connect_failed, nameOf(error), 547);
        }
        if (!setOptions(owner(), *line)) return E_FAIL;
        if (SMI_TRACE_OPTIONS* trace = traceOf(trace_smi_calls))
            trace->Printf(trace_smi_calls, "WSD05 Socket connection successful.\r\n");
        open(std::move(line));
        // From here on the readers' threads may deliver messages, even before `Connect` returns.
        // If the socket can't be added, `read` has shut it down, and a caller learns of it from
        // this result, not through its sink.
        return read() ? S_OK : owner()->RaiseError(no_socket, 500);
    });
}

StreamConnection::Header Connection::readHeader(const uint8_t* bytes) {
    uint32_t spoken, length, kind;
    // Each call returns the place after its number, so the innermost one reads the first. The
    // bytes 00 00 60 00 give 0x6000. The fourth number is left unread.
    marshalling::getNumber(marshalling::getNumber(marshalling::getNumber(bytes, &spoken), &length), &kind);
    // A goodbye must have the length 0. Kind 255 with length 5 is taken for a message of 5 bytes,
    // and other kinds count as messages, too.
    const bool isGoodbye = spoken == protocol && kind == kind_goodbye && length == 0;
    if (SMI_TRACE_OPTIONS* trace = traceOf(trace_smi_calls)) {
        if (isGoodbye)
            trace->Printf(trace_smi_calls, "WSD06 ReadHeader:\t Received disconnect code = %X\r\n", kind);
        else
            trace->Printf(trace_smi_calls, "WSD07 ReadHeader:\t Proto = %d, Len = %d\r\n", spoken, length);
    }
    return {spoken != protocol ? Frame::unknown : isGoodbye ? Frame::goodbye : Frame::message, length};
}

// A message of 300 bytes gets 00 00 60 00, then 00 00 01 2C, then eight zero bytes. The answer to
// a goodbye is written as a goodbye as well; a side that is closing already doesn't answer it
// again.
void Connection::writeHeader(uint8_t* out, Frame frame, uint32_t length) {
    for (uint32_t number : {protocol, length, frame == Frame::message ? kind_message : kind_goodbye, 0u})
        out = marshalling::putNumber(out, number);
}

// Several faults share `receive_failed`, and the text and the last number tell them apart: 1317
// with "EOF" is an end within a header or message, 1317 with another text an error while a message
// was coming in.
void Connection::report(Fault fault, uint32_t error) {
    switch (fault) {
    case Fault::not_connected: owner()->RaiseError(not_connected, 1056); break;
    case Fault::sending: owner()->RaiseError(send_failed, nameOf(error), 1435); break;
    case Fault::no_sink: owner()->RaiseError(no_handler, 730); break;
    case Fault::ended: owner()->RaiseError(receive_failed, "EOF", 931); break;
    case Fault::receiving: owner()->RaiseError(receive_failed, nameOf(error), 948); break;
    case Fault::bad_header: owner()->RaiseError(receive_failed, nameOf(error), 993); break;
    case Fault::ended_within: owner()->RaiseError(receive_failed, "EOF", 1317); break;
    case Fault::receiving_message: owner()->RaiseError(receive_failed, nameOf(error), 1317); break;
    case Fault::no_memory: owner()->RaiseError(out_of_memory, "CreateMessageBuffer", 755); break;
    }
}

class Listener final : public StreamListener {
public:
    using StreamListener::StreamListener;

    int32_t GetMessageText(int32_t text, char* buffer, int32_t size) override {
        return LoadStringA(static_cast<uint32_t>(text + first_text), buffer, size);
    }
    HRESULT SetAcceptSink(SMI_ACCEPT_SINK* sink) override {
        // Refused before the base sees it, so a sink that was set earlier stays.
        if (!sink) return owner()->RaiseError(no_handler, 2905);
        return StreamListener::SetAcceptSink(sink);
    }
    HRESULT Listen(const SMI_CONNECT_INFO* info) override;

private:
    // The connection reports to the listener's owner until `SetOwner` gives it one of its own.
    // Null stands for a failed option or a lack of memory.
    StreamConnection* makeConnection(const platform::Descriptor& caller) override {
        if (!setOptions(owner(), *caller)) return nullptr;
        return withinMemory(static_cast<StreamConnection*>(nullptr), [&] { return new Connection(owner(), true); });
    }
    uint32_t patience() const override {
        // The default of 4 gives 4000; the limits give 1000 and 16000.
        return 1000 * static_cast<uint32_t>(option(owner(), "MaxListeningThreads", 4, 1, 16));
    }
    const char* countLine() const override { return "WSD11 %s: RefCount for listener object = %ld\r\n"; }
    void report(Refusal refusal, uint32_t error) override {
        // Other refusals are reported as a refused connection, whatever `error` holds.
        if (refusal == Refusal::accepting)
            owner()->RaiseError(accept_failed, nameOf(error), 3109);
        else
            owner()->RaiseError(connect_failed, nameOf(sockets::error_refused), 3139);
    }
};

HRESULT Listener::Listen(const SMI_CONNECT_INFO* info) {
    return withinMemory([&] {
        if (!sink()) return owner()->RaiseError(no_handler, 2931);
        if (!info || !*info->application) return owner()->RaiseError(no_parameters, 2940);
        const uint16_t port = sockets::portOf(info->application);
        if (port == 0) return owner()->RaiseError(service_unknown, info->application, 3243);
        sockets::allowManySockets();
        // A location that is given decides alone. "__LocalOnly" is looked up when it is empty, and
        // restricts with no value but 1.
        const sockets::Reach reach = *info->location                                   ? sockets::Reach::host
                                     : owner()->GetLongProperty("__LocalOnly", 0) == 1 ? sockets::Reach::this_computer
                                                                                       : sockets::Reach::everywhere;
        auto doors = sockets::listenAt(reach, info->location, port);
        if (doors.empty()) {
            const uint32_t error = GetLastError();
            if (error == sockets::error_unknown_host) return owner()->RaiseError(host_unknown, info->location, 1679);
            return owner()->RaiseError(bind_failed, nameOf(error), 3279);
        }
        return open(std::move(doors)) ? S_OK : owner()->RaiseError(no_socket, 3223);
    });
}

}   // namespace

SMI_DRIVER_CONNECTION* GetConnection_Winsock(SMI_CONNECTION* owner) {
    // Null also when there is no memory. The `false` marks the side that calls, whose socket is
    // looked after by the readers of callers.
    if (owner) return new (std::nothrow) Connection(owner, false);
    std::fprintf(stderr, "NULL Context passed to GetConecction_Winsock, %X\n", 228);
    return nullptr;
}

SMI_DRIVER_LISTENER* GetListener_Winsock(SMI_LISTENER* owner) {
    return new (std::nothrow) Listener(owner);
}
