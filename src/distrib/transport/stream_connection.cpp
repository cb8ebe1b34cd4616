/*
 * Carries whole messages over a stream socket for one connection, with headers whose layout the
 * derived class supplies. After `open` has cleared the state and `read` has given the socket to
 * the shared threads, bytes go from `receive` through `take`, `takeHeader` and `advance` to the
 * sink. `reader_` lets one side read at a time, a shared thread or the owner. `sending_` keeps
 * frames from mixing, and `ending_` guards the event for those who wait for the end. An end found
 * while reading passes `endReading` before the sink hears of it.
 */
#include "distrib/transport/stream_connection.h"

#include <algorithm>
#include <cstring>

#include "platform/wait.h"
#include "platform/within_memory.h"

namespace drivers {

namespace {

constexpr uint32_t patience_at_end = 5000;     // in ms, with a side that doesn't answer a goodbye
constexpr uint32_t patience_sending = 60000;   // with one that takes nothing
constexpr size_t piece_size = 16384;
constexpr uint64_t first_room = 65536;
constexpr int rounds_at_once = 64;   // then others get their turn

}   // namespace

StreamConnection::StreamConnection(SMI_ENDPOINT* owner, bool isAccepted)
    : DriverObject(owner),
      isAccepted_(isAccepted),
      owner_(owner),
      readers_(isAccepted ? SocketReaders::ofListeners() : SocketReaders::ofCallers()) {}

StreamConnection::~StreamConnection() {
    if (message_) message_->Release();
    CloseHandle(end_);
    CloseHandle(arrival_);
}

HRESULT StreamConnection::SetOwner(SMI_CONNECTION* owner) {
    owner_ = platform::Counted<SMI_ENDPOINT>(owner);
    trace_ = platform::Counted<SMI_TRACE_OPTIONS>(owner ? owner->GetTraceOptions() : nullptr);
    return S_OK;
}

HRESULT StreamConnection::SetMessageSink(SMI_MESSAGE_SINK* sink) {
    sink_ = sink;
    return S_OK;
}

// Must come before `read`, while no thread reads yet: it clears what an earlier line left. The old
// events go as well, since `end_` might still be set and would cut short the next wait for an end.
void StreamConnection::open(platform::Descriptor socket) {
    Locked locked(sending_);
    socket_ = std::move(socket);
    isClosing_ = isLeft_ = hasEnded_ = false;
    isOver_ = false;
    headerLength_ = 0;
    ignored_ = 0;
    hasBegun_ = true;
    CloseHandle(std::exchange(end_, 0));
    CloseHandle(std::exchange(arrival_, 0));
    reader_ = Reader::none;
}

bool StreamConnection::read() {
    if (readers_.add(this)) return true;
    const bool isExpected = isLeft_;
    abandon();
    if (isAccepted_ && !isExpected) sink_->ConnectionLost();   // its owner has it already
    return false;
}

void StreamConnection::abandon() {
    hasEnded_ = true;
    sockets::shutDown(*socket_);
    readers_.forget(this);
}

// ---- sending

// The owner hears of the loss before the sender does, however far the thread is that reads.
HRESULT StreamConnection::failToSend(Fault fault, uint32_t error) {
    report(fault, error);
    if (!isLeft_ && sink_) sink_->ConnectionLost();
    return E_FAIL;
}

HRESULT StreamConnection::Send(DataBlob* message) {
    bool hasSent = false;
    uint32_t error = 0;
    if (!isOpen() || isClosing_) return failToSend(Fault::not_connected, 0);
    if (DataIter* bytes = message->GetBlobIterator()) {
        const uint32_t length = message->GetSize();
        uint8_t header[longest_header];
        writeHeader(header, Frame::message, length);
        {
            Locked locked(sending_);
            hasSent =
                sockets::send(*socket_, {header, headerSize()}, {bytes->GetBlockPointer(), length}, patience_sending);
            error = GetLastError();
        }
        bytes->Release();
    }
    traceSent(Frame::message, hasSent);
    if (hasSent) return S_OK;
    sockets::shutDown(*socket_);   // half a message may have gone: nothing can follow it
    return failToSend(Fault::sending, error);
}

bool StreamConnection::say(Frame frame, uint32_t milliseconds) {
    // Doesn't wait for a sender, which may hold the lock for a minute. After this false
    // `Disconnect` shuts the socket down, which wakes that sender, too.
    if (!TryEnterCriticalSection(&sending_)) return false;   // stuck in a message, perhaps
    uint8_t header[longest_header];
    writeHeader(header, frame, 0);
    const bool hasSent = sockets::send(*socket_, {header, headerSize()}, {nullptr, 0}, milliseconds);
    LeaveCriticalSection(&sending_);
    traceSent(frame, hasSent);
    return hasSent;
}

// ---- receiving

SOCKET_USER::Then StreamConnection::onReadable() {
    if (!claim(Reader::driver)) return Then::rest;
    const bool isOpen = receive();
    reader_ = isOpen ? Reader::none : Reader::ended;
    return isOpen ? Then::wait : Then::end;
}

bool StreamConnection::claim(Reader reader) {
    Reader expected = Reader::none;
    return reader_.compare_exchange_strong(expected, reader);
}

int32_t StreamConnection::GetPeerAddress(char* buffer, int32_t size) {
    return withinMemory(0, [&] {
        const std::string peer = hasBegun_ ? sockets::peerOf(*socket_) : "";
        if (size > 0) buffer[peer.copy(buffer, static_cast<size_t>(size) - 1)] = 0;
        return int32_t{!peer.empty()};
    });
}

// Lets the owner read in place of the shared threads. Gives 0 when the line isn't open or somebody
// is reading just now. After another result `EndReceiving` must follow, or the socket isn't armed
// again.
int32_t StreamConnection::BeginReceiving() {
    if (!isOpen() || !claim(Reader::owner)) return 0;
    readers_.rest(this);
    if (!arrival_) arrival_ = platform::watchDescriptor(*socket_);
    if (!arrival_) EndReceiving();
    return arrival_;
}

HRESULT StreamConnection::Receive() {
    if (reader_ != Reader::owner) return E_FAIL;
    // Marks the thread, so that a sink that calls `WaitForDisconnect` from here doesn't wait for
    // itself.
    const SocketReaders::Call call(this);
    if (receive()) return S_OK;
    reader_ = Reader::ended;
    return E_FAIL;
}

void StreamConnection::EndReceiving() {
    // When `Receive` saw the end, the exchange fails. The reference from `add` is then given back
    // here, as no `onReadable` will return `Then::end`.
    Reader expected = Reader::owner;
    if (reader_.compare_exchange_strong(expected, Reader::none))
        readers_.arm(this);
    else
        readers_.done(this);   // none of its threads saw the end
}

// Reads until the socket is empty, but for 64 rounds at most: 1,048,576 bytes when they go through
// `piece`. What is left waits for the next call.
bool StreamConnection::receive() {   // false when it was the end
    uint8_t piece[piece_size];
    for (int round = 0; round < rounds_at_once; ++round) {
        size_t size = sizeof piece;
        uint8_t* to = piece;
        // A long message is received where it belongs.
        const bool isDirect = message_ && length_ - received_ >= sizeof piece;
        if (isDirect && !(to = room(&size))) return fail(Fault::no_memory, 0);
        const ptrdiff_t count = sockets::receive(*socket_, to, size);
        if (count == sockets::nothing_yet) return true;
        if (count == sockets::failed)
            return fail(message_ ? Fault::receiving_message : Fault::receiving, GetLastError());
        if (count == 0) return fail(message_ || headerLength_ ? Fault::ended_within : Fault::ended, 0);
        const auto received = static_cast<size_t>(count);
        if (!(isDirect ? advance(received) : take(piece, received))) return false;
        if (received < size) return true;
    }
    return true;
}

// Splits a piece at the borders of frames, wherever they fall. With headers of 16 bytes, 29 bytes
// that begin with the header of a 10-byte message are taken as 16, 10 and 3; the last 3 stay in
// `header_` until the next piece.
bool StreamConnection::take(const uint8_t* bytes, size_t size) {
    while (size > 0) {
        size_t taken;
        if (ignored_ > 0) {
            taken = std::min<size_t>(size, ignored_);
            ignored_ -= static_cast<uint32_t>(taken);
        } else if (message_) {
            taken = size;
            uint8_t* to = room(&taken);
            if (!to) return fail(Fault::no_memory, 0);
            std::memcpy(to, bytes, taken);
            if (!advance(taken)) return false;
        } else {
            taken = std::min(size, headerSize() - headerLength_);
            std::memcpy(header_ + headerLength_, bytes, taken);
            headerLength_ += taken;
            if (headerLength_ == headerSize() && !takeHeader()) return false;
        }
        bytes += taken;
        size -= taken;
    }
    return true;
}

bool StreamConnection::takeHeader() {
    headerLength_ = 0;
    const Header header = readHeader(header_);
    if (header.frame == Frame::goodbye || header.frame == Frame::answer) return endByGoodbye(header.frame);
    if (header.frame == Frame::unknown) return fail(Fault::bad_header, 0);
    if (!sink_) return fail(Fault::no_sink, 0);
    // Checked before a message is made, so a length beyond the limit reserves nothing.
    if (header.length > sink_->GetMessageLimit()) return fail(Fault::bad_header, sockets::error_too_long);
    if (header.frame == Frame::ignored || isDeaf()) {
        // These bytes must still be counted off, or the next header would be looked for in the
        // middle of them.
        ignored_ = header.length;
        return true;
    }
    message_ = sink_->CreateMessage(0);
    if (!message_) return fail(Fault::no_memory, 0);
    message_->DoingBlockWrite();
    length_ = header.length;
    received_ = reserved_ = 0;
    // No bytes will follow to bring an empty message to `advance`, so it is delivered at once.
    return length_ > 0 || advance(0);
}

// Where the next bytes of the message go, and for how many there is room: at most those asked for. Null without memory.
uint8_t* StreamConnection::room(size_t* size) {
    // The room grows with what has really come, not with what the header promises: for 1,000,000
    // bytes it is 65,536, then 262,144, then the whole length. The product needs 64 bits, as four
    // times 2^30 doesn't fit into 32.
    if (received_ == reserved_)
        reserved_ = static_cast<uint32_t>(std::min<uint64_t>(length_, std::max(first_room, uint64_t{reserved_} * 4)));
    uint8_t* const to = message_->GetBlockPointer(reserved_ - received_);
    *size = std::min<size_t>(*size, reserved_ - received_);
    return to;
}

bool StreamConnection::advance(size_t size) {
    message_->Advance(static_cast<uint32_t>(size));
    received_ += static_cast<uint32_t>(size);
    if (received_ < length_) return true;
    // Taken out before the sink runs, so that `take` goes on with a header and `endReading` can't
    // release it a second time.
    DataBlob* const message = std::exchange(message_, nullptr);
    if (!isDeaf() && sink_->ProcessMessage(message) == smi_conversation_ended) isOver_ = true;
    message->Release();
    return true;
}

// ---- ending

void StreamConnection::endReading() {
    sockets::shutDown(*socket_);   // also wakes a thread that is sending, which may hold the owner's lock
    readers_.remove(*socket_);
    if (message_) std::exchange(message_, nullptr)->Release();
    {
        // `WaitForDisconnect` looks under the same lock: it either finds the flag or has made its
        // event before this sets it.
        Locked locked(ending_);
        hasEnded_ = true;
        SetEvent(end_);
    }
    readers_.forget(this);
}

// The other thread that would make it needless may just have looked for it: so each changes its flag first and looks afterwards.
void StreamConnection::remindUnless(const std::atomic<bool>& isNeedless) {
    readers_.remindIn(patience_at_end, this);
    if (isNeedless) readers_.forget(this);
}

// The false goes up through `receive` and ends the reading. An end that was expected is neither
// reported nor told to the sink.
bool StreamConnection::fail(Fault fault, uint32_t error) {
    const bool isExpected = isDeaf() || isLeft_;
    endReading();
    if (isExpected) return false;
    report(fault, error);
    if (sink_) sink_->ConnectionLost();
    return false;
}

// A server ends its client's session when the goodbye comes without a word of the session's protocol. A caller often hears it before
// it has read the last reply, and is about to end as well. It is told only if it doesn't.
bool StreamConnection::endByGoodbye(Frame frame) {
    const bool isExpected = isDeaf() || isLeft_ || !sink_;
    // Sent before `endReading` shuts the socket, and not by a side that is closing itself, or
    // goodbyes would go on answering each other.
    if (frame == Frame::goodbye && !isClosing_) say(Frame::answer, 0);
    endReading();
    if (isExpected) return false;
    if (isAccepted_) {
        sink_->ConnectionLost();
    } else {
        sink_->ConnectionEnded();
        // Comes after `endReading`, which would forget the reminder. If the owner hasn't left in 5
        // seconds, `onTime` tells it that the connection is lost.
        remindUnless(isLeft_);
    }
    return false;
}

// Serves two waits. While the line is open, no answer to the goodbye has come, and shutting the
// socket lets the reader see the end. Afterwards, it is the owner that hasn't left.
void StreamConnection::onTime() {
    if (!hasEnded_) {
        isClosing_ = true;
        sockets::shutDown(*socket_);
    } else if (!isLeft_ && sink_) {
        sink_->ConnectionLost();
    }
}

HRESULT StreamConnection::Disconnect() {
    isLeft_ = true;
    if (!isOpen()) {
        readers_.forget(this);
        return S_OK;
    }
    // Of several calls just the first says goodbye. If that can't go out within a second, the
    // socket is shut without waiting for an answer.
    if (isClosing_.exchange(true)) return S_OK;
    if (say(Frame::goodbye, 1000))
        remindUnless(hasEnded_);
    else
        sockets::shutDown(*socket_);
    return S_OK;
}

// Says no goodbye itself, so without a `Disconnect` before it the wait lasts 5 seconds unless the
// line ends for another reason. Then `onTime` shuts the socket.
HRESULT StreamConnection::WaitForDisconnect() {
    isLeft_ = true;
    if (!isOpen()) {
        readers_.forget(this);
        return S_OK;
    }
    if (SocketReaders::isCalling(this)) {   // the end can't come before it returns
        remindUnless(hasEnded_);
        return S_OK;
    }
    {
        Locked locked(ending_);
        if (hasEnded_) return S_OK;
        if (!end_) end_ = CreateEventA(1, 0);
    }
    if (WaitForSingleObject(end_, patience_at_end) != WAIT_OBJECT_0) onTime();
    return S_OK;
}

}   // namespace drivers
