// A signal may come at any moment, on any thread, and its handler may do next to nothing. So it only writes to a pipe, at whose other
// end a thread waits to do the work.

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>

#include "platform/process.h"
#include "platform/thread.h"
#include "platform/types.h"
#include "platform/wait.h"

namespace {

int channel[2] = {-1, -1};
std::atomic<void (*)()> wanted{nullptr};

void onSignal(int signal) {
    const int error = errno;
    if (signal == SIGINT) std::signal(SIGINT, SIG_DFL);   // whoever is in a hurry presses the keys again
    const char byte = 0;
    [[maybe_unused]] const ssize_t written = write(channel[1], &byte, 1);
    errno = error;
}

uint32_t waitForSignals(void*) {
    char byte;
    for (;;) {
        const ssize_t count = read(channel[0], &byte, 1);
        if (count == 0 || (count < 0 && errno != EINTR)) return 0;
        if (count == 1) wanted.load()();
    }
}

// Who started the program in the background doesn't want it to end with Ctrl+C.
void catchSignal(int number) {
    struct sigaction current, action = {};
    sigaction(number, nullptr, &current);
    if (current.sa_handler != SIG_DFL) return;
    action.sa_handler = onSignal;
#ifndef __SANITIZE_THREAD__   // with it, a thread must wake to handle the signal (threads/waitable.cpp)
    action.sa_flags = SA_RESTART;
#endif
    sigaction(number, &action, nullptr);
}

}   // namespace

void platform::whenAskedToEnd(void (*act)()) {
    if (wanted.exchange(act)) return;
    if (pipe2(channel, O_CLOEXEC) != 0) return;
    const HANDLE thread = beginThread(waitForSignals, nullptr);
    if (!thread) return;
    CloseHandle(thread);
    for (const int number : {SIGTERM, SIGINT}) catchSignal(number);
}

void platform::endWhenAsked() {
    for (const int number : {SIGTERM, SIGINT}) {
        struct sigaction current;
        sigaction(number, nullptr, &current);
        if (current.sa_handler == onSignal) std::signal(number, SIG_DFL);
    }
}
