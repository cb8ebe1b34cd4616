// The connections that clients make to a server.
//
// A message has to keep moving, in both directions: each half minute must bring a part of it. So a slow line may take its time, while one
// that stands still is given up, and so is one with a byte now and then.
//
// Whoever waits for the other end holds a thread. Strangers hold only a part of them for each network that they come from, so nobody
// keeps all others out. A further one is let in, since a whole office may share an address, and who has waited longest has to leave.
// A connection is no stranger's once it has called an object whose random id only the server can have given it.

#pragma once

#include <sys/socket.h>
#include <atomic>
#include <cstdint>
#include <list>
#include <type_traits>

#include <omniORB4/CORBA.h>
#include <omniORB4/giopEndpoint.h>

#include <omniORB4/internal/SocketCollection.h>

#include <omniORB4/tcpConnection.h>   // needs all above

OMNI_NAMESPACE_BEGIN(omni)
class IOP_S;
OMNI_NAMESPACE_END(omni)

namespace server_lines {

inline constexpr char plain_transport[] = "giop:clients";   // of endpoints for connections without TLS

void install(uint32_t seconds);   // before the broker starts: how long a line may stand still
void isNoStranger(omni::IOP_S* call);

// The broker gives each message a moment by which it must have come or gone. This moves it on while enough of the message does.
class Limit {
public:
    // `move` is given that moment, and returns a number of bytes, 0 when the time is over, or -1.
    template <class Move>
    int during(const omni_time_t& given, Move move) {
        if (!(given == given_)) {
            given_ = moment_ = given;
            moved_ = 0;
        }
        for (;;) {
            const int bytes = move(moment_);
            if (bytes > 0) moved_ += static_cast<size_t>(bytes);
            if (bytes != 0 || !moveOn()) return bytes;
        }
    }

private:
    bool moveOn();

    omni_time_t given_, moment_;
    size_t moved_ = 0;   // bytes since it was there last
};

class Line {
public:
    void isNoStranger() { isStranger_ = false; }

    // Of a thread that may have to wait for the other end.
    class Wait {
    public:
        explicit Wait(const Line& line);
        ~Wait() {
            if (isStrangers_) leave();
        }
        Wait& operator=(Wait&&) = delete;

    private:
        void enter();
        void leave();

        const Line& line_;
        const bool isStrangers_;
        bool isCounted_ = false;
        std::list<Wait*>::iterator place_;   // when it is
    };

protected:
    explicit Line(int socket);
    ~Line() = default;

private:
    const int socket_;
    const uint64_t network_;
    std::atomic<bool> isStranger_ = true;
};

// One of the broker's connections, of either kind.
template <class Connection>
class LineOf final : public Connection, public Line {
public:
    template <class... More>
    explicit LineOf(int socket, More... more) : Connection(socket, more...), Line(socket) {}

    int Recv(void* bytes, size_t size, const omni_time_t& given) override {
        const Wait wait(*this);
        if (!given) return Connection::Recv(bytes, size, given);   // the next message may come at any time
        return received_.during(given, [&](const omni_time_t& moment) {
            const ssize_t atOnce = isPlain ? recv(this->handle(), bytes, size, MSG_DONTWAIT) : 0;
            return atOnce > 0 ? static_cast<int>(atOnce) : Connection::Recv(bytes, size, moment);
        });
    }
    int Send(void* bytes, size_t size, const omni_time_t& given) override {
        return sent_.during(given, [&](const omni_time_t& moment) {
            const ssize_t atOnce = isPlain ? send(this->handle(), bytes, size, MSG_DONTWAIT | MSG_NOSIGNAL) : 0;
            return atOnce > 0 ? static_cast<int>(atOnce) : Connection::Send(bytes, size, moment);
        });
    }
    CORBA::Boolean gatekeeperCheckSpecific(omni::giopStrand* strand) override {
        const Wait wait(*this);
        return Connection::gatekeeperCheckSpecific(strand);
    }

private:
    // With a limit, the broker asks the system four times before it sends anything. Mostly there is no need to wait.
    static constexpr bool isPlain = std::is_same_v<Connection, omni::tcpConnection>;

    Limit received_, sent_;
};

}   // namespace server_lines
