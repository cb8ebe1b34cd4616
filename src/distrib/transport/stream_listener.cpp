/*
 * Accepts callers on listening sockets and offers each to the owner's sink as a connection. `open`
 * wraps every socket in a door that the listeners' reader threads watch; a caller goes from
 * `onReadable` through `offer`, where the connection is made, shown to the sink and then read. The
 * sink must be set before `open`, since `offer` uses it unchecked. `StopListening` only asks the
 * doors to shut and waits for a while; a reader thread closes the socket.
 */
#include "distrib/transport/stream_listener.h"

#include "platform/wait.h"
#include "platform/within_memory.h"

namespace drivers {

namespace {

constexpr uint32_t rest_without_descriptors = 1000;   // in ms

}   // namespace

// A socket that callers come to. Only the threads that read close it, so that none of them meets a closed one.
class StreamListener::Door final : public platform::CountedObject<Door, SOCKET_USER> {
public:
    Door(StreamListener& listener, platform::Descriptor socket)
        : listener_(&listener), socket_(std::move(socket)), closed_(CreateEventA(1, 0)) {}
    ~Door() { CloseHandle(closed_); }

    bool open() { return readers_.add(this); }

    // The flag is set before the socket is shut down, so that the thread this wakes already finds
    // it.
    void shut(uint32_t patience) {
        {
            Locked locked(closing_);
            isShut_ = true;
            if (socket_) sockets::shutDown(*socket_);   // wakes a thread, if none is here
        }
        if (readers_.forget(this)) readers_.arm(this);   // it was resting
        // A stop from within this door's own callback can't wait: only that callback's thread
        // would set the event.
        if (!SocketReaders::isCalling(this)) WaitForSingleObject(closed_, patience);
    }

private:
    Then onReadable() override {
        if (isShut_) {
            Locked locked(closing_);
            readers_.remove(*socket_);
            socket_ = platform::Descriptor();   // others may listen there now
            SetEvent(closed_);
            return Then::end;
        }
        platform::Descriptor caller = sockets::accept(*socket_);
        if (caller) {
            // The sink is called on this thread, so a slow owner holds up this door.
            listener_->offer(std::move(caller));
        } else if (!isShut_ && sockets::isShortOfDescriptors()) {
            // The caller is still queued and the socket stays readable; waiting on it at once
            // would only fail again and again.
            listener_->report(Refusal::accepting, GetLastError());
            readers_.remindIn(rest_without_descriptors, this);
            return Then::rest;
        }
        return Then::wait;
    }
    void onTime() override { readers_.arm(this); }
    int socket() override { return *socket_; }

    SocketReaders& readers_ = SocketReaders::ofListeners();
    const platform::Counted<StreamListener> listener_;
    CRITICAL_SECTION closing_;
    platform::Descriptor socket_;
    const HANDLE closed_;
    std::atomic<bool> isShut_{false};
};

StreamListener::StreamListener(SMI_ENDPOINT* owner) : DriverObject(owner), owner_(owner) {}

StreamListener::~StreamListener() = default;

HRESULT StreamListener::SetAcceptSink(SMI_ACCEPT_SINK* sink) {
    sink_ = sink;
    return S_OK;
}

bool StreamListener::open(std::vector<platform::Descriptor> sockets) {
    return withinMemory(false, [&] {
        // Reserved first, so that no open door is lost to a failing `push_back`.
        doors_.reserve(sockets.size());
        for (platform::Descriptor& socket : sockets) {
            platform::Counted<Door> door;
            *door.out() = new Door(*this, std::move(socket));
            if (!door->open()) return false;
            doors_.push_back(door);
        }
        return !doors_.empty();
    });
}

HRESULT StreamListener::StopListening() {
    // Patience counts for each door: two stuck ones may take 2 * 4000 ms.
    for (const auto& door : std::exchange(doors_, {})) door->shut(patience());
    return S_OK;
}

void StreamListener::offer(platform::Descriptor caller) {
    withinMemory(false, [&] {
        platform::Counted<StreamConnection> connection;
        *connection.out() = makeConnection(caller);
        if (!connection) return false;
        connection->open(std::move(caller));   // from here on the owner may also end it
        if (sink_->OpenConnection(connection.get())) return connection->read();
        connection->abandon();
        report(Refusal::by_owner, GetLastError());
        return false;
    });
}

}   // namespace drivers
