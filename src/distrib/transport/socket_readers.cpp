/*
 * Lets a changing number of threads wait together for many sockets and read from them. `add` lists
 * a user and takes a reference that `done` gives back. A thread in `Run` waits, calls in another
 * if nobody else waits, makes sure through `hold` that the user is still listed, and lets it read;
 * the answer of `onReadable` decides whether the socket is armed again, left alone or given up.
 * Reminders share that wait, with one timer for the earliest. `lock_` guards both tables and is
 * free while a user reads or is reminded.
 */
#include "distrib/transport/socket_readers.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/within_memory.h"

namespace {

constexpr int32_t most_threads = 50;
constexpr uint32_t idle_time = 100;

thread_local const SOCKET_USER* called_now;

}   // namespace

// They are never destroyed: threads wait in them until the process ends.
SocketReaders& SocketReaders::ofCallers() {
    static auto& only = *new SocketReaders(3);
    return only;
}

SocketReaders& SocketReaders::ofListeners() {
    static auto& only = *new SocketReaders(10);
    return only;
}

SocketReaders::SocketReaders(int32_t minimum) : kept_(minimum), pool_(minimum, most_threads, idle_time) {}

bool SocketReaders::isCalling(const SOCKET_USER* user) {
    return called_now == user;
}

SocketReaders::Call::Call(const SOCKET_USER* user) : before_(std::exchange(called_now, user)) {}

SocketReaders::Call::~Call() {
    called_now = before_;
}

void SocketReaders::callReader() {
    ++waiting_;
    if (!pool_.Post(this)) --waiting_;   // all work: the next one that is done waits again
}

bool SocketReaders::add(SOCKET_USER* user) {
    if (!ready_.isUsable()) return false;
    if (waiting_ == 0) callReader();
    {
        Locked locked(lock_);
        // Listed before the kernel knows the socket: a thread may be woken at once, and `hold`
        // must find the user. One that is listed already is refused.
        if (!withinMemory(false, [&] { return users_.insert(user).second; })) return false;
    }
    user->AddRef();
    if (ready_.add(user->socket(), user)) return true;
    done(user);
    return false;
}

void SocketReaders::done(SOCKET_USER* user) {
    {
        Locked locked(lock_);
        users_.erase(user);
    }
    user->Release();
}

bool SocketReaders::hold(SOCKET_USER* user) {
    Locked locked(lock_);
    // Until it is found the pointer is only compared, as its user may be gone.
    if (!users_.contains(user)) return false;
    user->AddRef();
    return true;
}

void SocketReaders::Run() {
    do {
        auto* const user = static_cast<SOCKET_USER*>(ready_.wait());
        if (--waiting_ == 0) callReader();
        if (!user) {
            remind();
        } else if (hold(user)) {
            SOCKET_USER::Then then;
            {
                const Call call(user);
                then = user->onReadable();
            }
            if (then == SOCKET_USER::Then::wait) arm(user);   // another thread may have it from here on
            if (then == SOCKET_USER::Then::end) done(user);
            user->Release();
        }
    } while (waiting_.fetch_add(1) < kept_);
    // Enough others wait. With `kept_` at 3, a thread that finds 2 waiting stays as the third; one
    // that finds 3 takes back its count and leaves.
    --waiting_;
}

void SocketReaders::remindIn(uint32_t milliseconds, SOCKET_USER* user) {
    const auto due = Clock::now() + std::chrono::milliseconds(milliseconds);
    Locked locked(lock_);
    withinMemory(false, [&] {
        // A new time for the same user replaces the old one and takes no second reference.
        if (reminders_.insert_or_assign(user, due).second) user->AddRef();
        if (due < nextReminder_) {
            nextReminder_ = due;
            ready_.setTimer(milliseconds);
        }
        return true;
    });
}

bool SocketReaders::forget(SOCKET_USER* user) {
    {
        Locked locked(lock_);
        if (reminders_.erase(user) == 0) return false;
    }
    user->Release();
    return true;
}

void SocketReaders::remind() {
    std::vector<SOCKET_USER*> due;
    {
        Locked locked(lock_);
        const auto now = Clock::now();
        nextReminder_ = Clock::time_point::max();
        for (auto one = reminders_.begin(); one != reminders_.end();) {
            const bool isDue = one->second <= now && withinMemory(false, [&] {
                                   due.push_back(one->first);
                                   return true;
                               });
            if (isDue) {
                one = reminders_.erase(one);
            } else {
                // Also one that is due but found no memory: its time is past, so the timer brings
                // it back after a millisecond.
                nextReminder_ = std::min(nextReminder_, one->second);
                ++one;
            }
        }
        if (nextReminder_ != Clock::time_point::max()) {
            const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(nextReminder_ - now).count();
            // Cut to whole milliseconds, then one more, so that it isn't early: 4.7 left gives 5.
            ready_.setTimer(static_cast<uint32_t>(std::max<int64_t>(left, 0)) + 1);
        }
    }
    for (SOCKET_USER* user : due) {
        user->onTime();
        user->Release();
    }
}
