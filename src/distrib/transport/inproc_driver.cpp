// The drivers "Inproc" and "Loopback": both ends of a connection in one process.
//
// Each end has a queue of messages and a thread that takes them out. The sender puts a copy into the other end's queue and goes on, so
// that two sides that send at once don't wait for each other.
//
// Ends that belong together hold each other until one disconnects. The other one still gets what was sent before, and then hears that
// the connection has ended.

#include <chrono>
#include <condition_variable>
#include <cstring>
#include <list>
#include <mutex>
#include <new>

#include "distrib/transport/service_manager.h"
#include "platform/counted.h"
#include "platform/thread.h"
#include "platform/wait.h"

using platform::Counted;

namespace {

constexpr std::chrono::seconds patience(5);   // with a side that doesn't disconnect when the other one has
constexpr int32_t send_line = 26302, read_line = 26304;

class End final : public platform::CountedObject<End, SMI_DRIVER_CONNECTION> {
public:
    explicit End(SMI_CONNECTION* owner) : isAccepted_(!owner), owner_(owner) {}

    int32_t GetMessageText(int32_t, char*, int32_t) override { return 0; }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT Connect(const SMI_CONNECT_INFO* info) override;
    HRESULT SetOwner(SMI_CONNECTION* owner) override {
        owner_ = Counted(owner);
        return S_OK;
    }
    HRESULT Send(DataBlob* message) override;
    HRESULT SetMessageSink(SMI_MESSAGE_SINK* sink) override {
        sink_ = sink;
        return S_OK;
    }
    HRESULT Disconnect() override;
    HRESULT WaitForDisconnect() override;
    int32_t GetPeerAddress(char* buffer, int32_t size) override {
        constexpr char address[] = "this process";
        if (size < static_cast<int32_t>(sizeof address)) return 0;
        std::memcpy(buffer, address, sizeof address);
        return 1;
    }

    static void pair(End* client, End* server) {
        client->peer_ = Counted(server);
        server->peer_ = Counted(client);
    }
    bool startReading();

private:
    Counted<End> peer() {
        std::lock_guard locked(lock_);
        return peer_;
    }
    DataBlob* copyFor(End& receiver, DataBlob* message, uint32_t size);
    bool take(DataBlob* message);
    void peerHasEnded();
    void read();
    bool process(DataBlob* message);

    const bool isAccepted_;   // at the listener's side; then its owner comes later
    Counted<SMI_CONNECTION> owner_;
    SMI_MESSAGE_SINK* sink_ = nullptr;
    uint32_t reader_ = 0;   // its thread

    std::mutex lock_;   // guards what follows
    std::condition_variable changed_;
    std::list<Counted<DataBlob>> messages_;
    Counted<End> peer_;
    bool isClosed_ = false;   // by its owner
    bool hasPeerEnded_ = false;
};

// ---- who listens

class Door final : public platform::CountedObject<Door, SMI_DRIVER_LISTENER> {
public:
    ~Door() { StopListening(); }

    int32_t GetMessageText(int32_t, char*, int32_t) override { return 0; }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT SetAcceptSink(SMI_ACCEPT_SINK* sink) override {
        sink_ = sink;
        return S_OK;
    }
    HRESULT Listen(const SMI_CONNECT_INFO*) override;
    HRESULT StopListening() override;

    int32_t open(End* server) { return sink_->OpenConnection(server); }

private:
    SMI_ACCEPT_SINK* sink_ = nullptr;
};

// A process has one door: whoever listened last. The lock is held while somebody comes in, so that nobody does after `StopListening`.
CRITICAL_SECTION doorLock;
Door* openDoor;

HRESULT Door::Listen(const SMI_CONNECT_INFO*) {
    Locked locked(doorLock);
    openDoor = this;
    return S_OK;
}

HRESULT Door::StopListening() {
    Locked locked(doorLock);
    if (openDoor == this) openDoor = nullptr;
    return S_OK;
}

// ---- one end

HRESULT End::Connect(const SMI_CONNECT_INFO*) {
    if (peer()) return owner_->RaiseError(driver_failure, smi_connected_already, 162);
    Locked locked(doorLock);
    if (!openDoor) return owner_->RaiseError(driver_server_not_found, "Inproc", 154);
    const Counted<End> server(new (std::nothrow) End(nullptr));
    if (server) server->Release();   // the maker's reference
    if (!server) return owner_->RaiseError(driver_failure, E_OUTOFMEMORY, 150);
    pair(this, server.get());
    if (openDoor->open(server.get()) && server->startReading() && startReading()) return S_OK;
    Disconnect();
    server->Disconnect();
    return owner_->RaiseError(driver_failure, E_FAIL, 150);
}

bool End::startReading() {
    const auto run = [](void* argument) {
        Counted<End> end;
        *end.out() = static_cast<End*>(argument);
        end->read();
        return uint32_t{0};
    };
    AddRef();   // the thread's
    const HANDLE thread = platform::beginThread(run, this);
    if (thread)
        CloseHandle(thread);
    else
        Release();
    return thread != 0;
}

HRESULT End::Send(DataBlob* message) {
    const Counted<End> receiver = peer();
    if (!receiver) return owner_->RaiseError(driver_failure, smi_not_connected, 365);
    const uint32_t size = message->GetSize();
    owner_->GetTraceOptions()->TraceMessage(trace_send_count, send_line, size, GetCurrentThreadId());
    SMI_STATISTICS* statistics = owner_->GetStatistics();
    statistics->Lock();
    ++statistics->sends;
    ++statistics->messagesSent;
    statistics->bytesSent += size;
    statistics->Unlock();

    Counted<DataBlob> copy;
    *copy.out() = copyFor(*receiver.get(), message, size);
    if (!copy) return owner_->RaiseError(driver_failure, smi_no_memory, 298);
    return receiver->take(copy.get()) ? S_OK : owner_->RaiseError(driver_failure, E_FAIL, 362);
}

// Null when the receiver takes no message of that size.
DataBlob* End::copyFor(End& receiver, DataBlob* message, uint32_t size) {
    if (size > receiver.sink_->GetMessageLimit()) return nullptr;
    DataIter* bytes = message->GetBlobIterator();
    DataBlob* copy = bytes ? receiver.sink_->CreateMessage(size) : nullptr;
    if (copy) {
        copy->DoingBlockWrite();
        if (uint8_t* room = copy->append(size)) {
            std::memcpy(room, bytes->GetBlockPointer(), size);
        } else {
            copy->Release();
            copy = nullptr;
        }
    }
    if (bytes) bytes->Release();
    return copy;
}

bool End::take(DataBlob* message) {
    return withinMemory(false, [&] {
        std::lock_guard locked(lock_);
        if (isClosed_) return false;
        messages_.emplace_back(message);
        changed_.notify_all();
        return true;
    });
}

void End::read() {
    reader_ = GetCurrentThreadId();
    bool isListening = true;
    for (;;) {
        Counted<DataBlob> message;
        {
            std::unique_lock locked(lock_);
            changed_.wait(locked, [&] { return isClosed_ || hasPeerEnded_ || !messages_.empty(); });
            if (isClosed_) return;
            if (messages_.empty()) break;
            message = std::move(messages_.front());
            messages_.pop_front();
        }
        if (isListening) isListening = process(message.get());
    }
    if (!isAccepted_) {
        // A client that hears the last reply and the goodbye at once is about to disconnect itself.
        sink_->ConnectionEnded();
        std::unique_lock locked(lock_);
        if (changed_.wait_for(locked, patience, [&] { return isClosed_; })) return;
    }
    sink_->ConnectionLost();
}

// False when nothing more is to be processed.
bool End::process(DataBlob* message) {
    const uint32_t size = message->GetSize();
    SMI_STATISTICS* statistics = owner_->GetStatistics();
    statistics->Lock();
    ++statistics->receives;
    ++statistics->messagesReceived;
    statistics->bytesReceived += size;
    statistics->Unlock();
    owner_->GetTraceOptions()->TraceMessage(trace_receive_count, read_line, size, GetCurrentThreadId());
    return sink_->ProcessMessage(message) != smi_conversation_ended;
}

HRESULT End::Disconnect() {
    Counted<End> peer;
    decltype(messages_) messages;   // freed after the lock
    {
        std::lock_guard locked(lock_);
        isClosed_ = true;
        std::swap(peer, peer_);
        std::swap(messages, messages_);
        changed_.notify_all();
    }
    if (peer) peer->peerHasEnded();
    return S_OK;
}

void End::peerHasEnded() {
    Counted<End> peer;
    std::lock_guard locked(lock_);
    std::swap(peer, peer_);
    hasPeerEnded_ = true;
    changed_.notify_all();
}

HRESULT End::WaitForDisconnect() {
    if (GetCurrentThreadId() != reader_) {
        std::unique_lock locked(lock_);
        changed_.wait_for(locked, patience, [&] { return isClosed_ || hasPeerEnded_; });
    }
    return Disconnect();
}

}   // namespace

SMI_DRIVER_CONNECTION* GetConnection_Inproc(SMI_CONNECTION* owner) {
    return new (std::nothrow) End(owner);
}

SMI_DRIVER_LISTENER* GetListener_Inproc(SMI_LISTENER*) {
    return new (std::nothrow) Door;
}
