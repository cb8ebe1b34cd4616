// Threads that look after the sockets of many connections.
//
// Waking a thread costs more than all else that a small message needs. So the thread that learns that something has come reads it
// itself, while another one waits for the next: nothing is handed over. Of those that wait, the kernel wakes the one that was busy
// last. A thread is added when the last one that waits gets something to do.

#pragma once

#include <atomic>
#include <chrono>
#include <unordered_map>
#include <unordered_set>

#include "distrib/transport/worker_pool.h"
#include "platform/com.h"
#include "platform/readiness.h"

struct SOCKET_USER : IUnknown {   // counted
    enum class Then {
        wait,   // for more
        rest,   // until somebody calls `arm`
        end,    // the socket is done with, and `remove` was called
    };
    virtual Then onReadable() = 0;   // something has come, or the other side has ended. By one thread at a time
    virtual void onTime() = 0;       // that it has asked for; also while the socket is read
    virtual int socket() = 0;

protected:
    ~SOCKET_USER() = default;
};

class SocketReaders final : DKZ_WORK_ITEM {
public:
    // A process that calls others needs few threads. Those that listen have their own: a server's call to another server must not wait
    // for its clients.
    static SocketReaders& ofCallers();
    static SocketReaders& ofListeners();

    bool add(SOCKET_USER* user);    // holds the user until its socket is done with
    void done(SOCKET_USER* user);   // by one who has seen the end in place of these threads
    void remove(int socket) { ready_.remove(socket); }
    void arm(SOCKET_USER* user) { ready_.arm(user->socket(), user); }   // for one that rests
    void rest(SOCKET_USER* user) { ready_.rest(user->socket(), user); }

    static bool isCalling(const SOCKET_USER* user);   // on this thread
    class Call {                                      // marks it so
    public:
        explicit Call(const SOCKET_USER* user);
        ~Call();
        Call& operator=(Call&&) = delete;

    private:
        const SOCKET_USER* const before_;
    };

    void remindIn(uint32_t milliseconds, SOCKET_USER* user);   // once; holds it until then
    bool forget(SOCKET_USER* user);                            // false when it wasn't waiting for its time

private:
    using Clock = std::chrono::steady_clock;   // tests stop the other one

    explicit SocketReaders(int32_t minimum);
    void Run() override;
    void callReader();
    bool hold(SOCKET_USER* user);
    void remind();

    const int32_t kept_;
    platform::Readiness ready_;
    DKZ_WORKER_POOL pool_;
    std::atomic<int32_t> waiting_{0};   // threads that wait, or are about to

    CRITICAL_SECTION lock_;   // guards the rest
    // Whose sockets are looked after. A thread that has been told of one may come too late: somebody else has read to the end.
    std::unordered_set<SOCKET_USER*> users_;
    std::unordered_map<SOCKET_USER*, Clock::time_point> reminders_;
    Clock::time_point nextReminder_ = Clock::time_point::max();
};
