// The driver "NamedPipes": messages between processes of one computer, over local sockets.
//
// Each message follows a record of six numbers of 32 bits, in the order of this machine's bytes:
//
//     offset  0  length             of the message that follows
//             4  1 for a message, else 0
//             8  0, 1 for a goodbye, 2 for the answer to one
//            12  three numbers of whoever says goodbye, which the answer repeats
//
// The names of pipes are those that other programs give them, as in \\.\PIPE\store. They differ from each other without regard to case.
// "BufSize" is accepted and changes nothing.

#include <cstdio>
#include <cstring>

#include "distrib/transport/service_manager.h"
#include "distrib/transport/stream_listener.h"
#include "platform/components.h"
#include "platform/resources.h"
#include "platform/within_memory.h"

using namespace drivers;

namespace {

enum Text : int32_t {   // as `RaiseError` takes them; the number in strings.def is higher
    no_server_made = 1001,
    write_failed = 1002,
    read_failed = 1003,
    no_buffer = 1008,
    no_parameters = 1009,
    name_taken = 1011,
};
constexpr int32_t first_text = 20000;

struct Record {
    uint32_t length, isMessage, control;
    uint32_t ofSender[3];
};
static_assert(sizeof(Record) == 24);
enum Control : uint32_t { control_none, control_goodbye, control_answer };

// Some texts tell the number of the error that came last.
int32_t messageText(int32_t text, uint32_t error, char* buffer, int32_t size) {
    const char* const found = platform::findString(static_cast<uint32_t>(text + first_text));
    if (!found || size <= 0) return 0;
    const char* const place = std::strstr(found, "%i");
    return place ? std::snprintf(buffer, static_cast<size_t>(size), "%.*s%u%s", static_cast<int>(place - found), found,
                                 error, place + 2)
                 : std::snprintf(buffer, static_cast<size_t>(size), "%s", found);
}

// A file's name: whatever a script calls its pipe leads to no other folder.
std::string fileName(const char* application) {
    std::string name;
    for (const char* at = application; *at; ++at) {
        const char letter = *at >= 'A' && *at <= 'Z' ? static_cast<char>(*at + 32) : *at;
        const bool isPlain = (letter >= 'a' && letter <= 'z') || (letter >= '0' && letter <= '9') ||
                             std::strchr("-_", letter) || (letter == '.' && at != application);
        char escaped[4];
        std::snprintf(escaped, sizeof escaped, "%%%02X", static_cast<uint8_t>(letter));
        name += isPlain ? std::string(1, letter) : escaped;
    }
    return name;
}

class Connection final : public StreamConnection {
public:
    using StreamConnection::StreamConnection;

    int32_t GetMessageText(int32_t text, char* buffer, int32_t size) override {
        return messageText(text, lastError_, buffer, size);
    }
    HRESULT Connect(const SMI_CONNECT_INFO* info) override;

private:
    size_t headerSize() const override { return sizeof(Record); }
    Header readHeader(const uint8_t* bytes) override;
    void writeHeader(uint8_t* out, Frame frame, uint32_t length) override;
    void report(Fault fault, uint32_t error) override;

    Record lastRead_{};
    std::atomic<uint32_t> lastError_{0};
};

HRESULT Connection::Connect(const SMI_CONNECT_INFO* info) {
    return withinMemory([&] {
        if (!info || !*info->application) return owner()->RaiseError(no_parameters, 792);
        if (isOpen()) return owner()->RaiseError(driver_failure, smi_connected_already, 792);
        const bool isHere = !*info->location || platform::isThisMachine(info->location);
        const std::string name =
            std::string("\\\\") + (*info->location ? info->location : ".") + "\\PIPE\\" + info->application;
        platform::Descriptor line;
        if (isHere)
            line =
                sockets::connectToLocal(sockets::localFolder(), fileName(info->application),
                                        static_cast<uint32_t>(std::max(owner()->GetLongProperty("TimeOut", 1000), 1)));
        if (line) {
            open(std::move(line));
            return read() ? S_OK : owner()->RaiseError(driver_failure, no_server_made, 872);
        }
        lastError_ = GetLastError();
        if (!isHere || lastError_ == sockets::error_refused)
            return owner()->RaiseError(driver_server_not_found, name.c_str());
        if (lastError_ == sockets::error_timed_out) return owner()->RaiseError(driver_server_busy, name.c_str());
        return owner()->RaiseError(driver_failure, no_server_made, lastError_.load());
    });
}

StreamConnection::Header Connection::readHeader(const uint8_t* bytes) {
    std::memcpy(&lastRead_, bytes, sizeof lastRead_);
    const Record& record = lastRead_;
    if (record.length != 0) return {record.isMessage == 1 ? Frame::message : Frame::ignored, record.length};
    if (record.control == control_goodbye) return {Frame::goodbye, 0};
    return {record.control == control_answer ? Frame::answer : Frame::ignored, 0};
}

void Connection::writeHeader(uint8_t* out, Frame frame, uint32_t length) {
    Record record{length, frame == Frame::message, control_none, {}};
    if (frame == Frame::goodbye) record.control = control_goodbye;
    if (frame == Frame::answer) {
        record = lastRead_;
        record.control = control_answer;
    }
    std::memcpy(out, &record, sizeof record);
}

void Connection::report(Fault fault, uint32_t error) {
    lastError_ = error;
    switch (fault) {
    case Fault::not_connected: owner()->RaiseError(driver_failure, smi_not_connected, 575); break;
    case Fault::sending: owner()->RaiseError(write_failed, 575); break;
    case Fault::no_sink:
    case Fault::no_memory: owner()->RaiseError(no_buffer, "CreateMessageBuffer", 408); break;
    case Fault::ended: break;   // the owner learns that the connection is lost, and there is no more to tell
    case Fault::bad_header:
    case Fault::receiving:
    case Fault::receiving_message: owner()->RaiseError(read_failed, 292); break;
    case Fault::ended_within: owner()->RaiseError(driver_message_incomplete); break;
    }
}

class Listener final : public StreamListener {
public:
    using StreamListener::StreamListener;

    int32_t GetMessageText(int32_t text, char* buffer, int32_t size) override {
        return messageText(text, lastError_, buffer, size);
    }
    HRESULT Listen(const SMI_CONNECT_INFO* info) override {
        return withinMemory([&] {
            if (!info || !*info->application || !sink())
                return owner()->RaiseError(driver_failure, no_parameters, 1208);
            sockets::allowManySockets();
            name_ = std::make_unique<sockets::LocalListener>(sockets::localFolder(), fileName(info->application));
            lastError_ = GetLastError();
            std::vector<platform::Descriptor> doors;
            if (name_->socket()) doors.push_back(std::move(name_->socket()));
            if (!doors.empty() && open(std::move(doors))) return S_OK;
            name_ = nullptr;
            return owner()->RaiseError(lastError_ == sockets::error_in_use ? name_taken : no_server_made, 986);
        });
    }
    HRESULT StopListening() override {
        name_ = nullptr;   // nobody finds it any more
        return StreamListener::StopListening();
    }

private:
    StreamConnection* makeConnection(const platform::Descriptor&) override {
        return withinMemory(static_cast<StreamConnection*>(nullptr), [&] { return new Connection(owner(), true); });
    }
    void report(Refusal, uint32_t error) override {
        lastError_ = error;
        owner()->RaiseError(driver_failure, 1005, error);
    }

    std::unique_ptr<sockets::LocalListener> name_;
    std::atomic<uint32_t> lastError_{0};
};

}   // namespace

SMI_DRIVER_CONNECTION* GetConnection_NPdriv(SMI_CONNECTION* owner) {
    if (owner) return new (std::nothrow) Connection(owner, false);
    std::fprintf(stderr, "NULL Context passed to GetConnection_NPdriv, %X\n", 1455);
    return nullptr;
}

SMI_DRIVER_LISTENER* GetListener_NPdriv(SMI_LISTENER* owner) {
    return new (std::nothrow) Listener(owner);
}
