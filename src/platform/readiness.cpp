/*
 * Watches sockets and one timer through a single epoll instance. A socket is registered for one
 * event: the kernel disarms it as `wait` hands out its key, and it stays silent until `arm`. The
 * timer has the null key, which is why `wait` returns null when it runs out.
 */
#include "platform/readiness.h"

#include <sys/epoll.h>
#include <sys/timerfd.h>

#include <algorithm>

namespace platform {

namespace {

constexpr uint32_t input_once = EPOLLIN | EPOLLRDHUP | EPOLLONESHOT;

}   // namespace

Readiness::Readiness()
    : sockets_(epoll_create1(EPOLL_CLOEXEC)), timer_(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK)) {
    if (isUsable()) control(EPOLL_CTL_ADD, *timer_, EPOLLIN | EPOLLET, nullptr);   // each time wakes one thread
}

bool Readiness::control(int operation, int socket, uint32_t events, void* key) {
    epoll_event event{};
    event.events = events;
    event.data.ptr = key;
    handedOver_.fetch_add(1, std::memory_order_release);
    return epoll_ctl(*sockets_, operation, socket, &event) == 0;
}

bool Readiness::add(int socket, void* key) {
    return control(EPOLL_CTL_ADD, socket, input_once, key);
}

void Readiness::arm(int socket, void* key) {
    control(EPOLL_CTL_MOD, socket, input_once, key);
}

// Stays registered, but only an error or a full hang-up, which epoll reports unasked, can still
// wake a thread.
void Readiness::rest(int socket, void* key) {
    control(EPOLL_CTL_MOD, socket, EPOLLONESHOT, key);
}

void Readiness::remove(int socket) {
    control(EPOLL_CTL_DEL, socket, 0, nullptr);
}

void* Readiness::wait() {
    epoll_event event{};
    // A signal may interrupt the wait, which then starts again.
    while (epoll_wait(*sockets_, &event, 1, -1) != 1)
        ;
    handedOver_.load(std::memory_order_acquire);
    return event.data.ptr;
}

void Readiness::setTimer(uint32_t milliseconds) {
    // Zero in both parts would stop the timer, so the milliseconds are at least 1: 0 gives 1 ms,
    // 2000 gives 2.001 s. It fires once.
    const itimerspec time{{}, {milliseconds / 1000, std::max(milliseconds % 1000, 1u) * 1000000L}};
    timerfd_settime(*timer_, 0, &time, nullptr);
}

}   // namespace platform
