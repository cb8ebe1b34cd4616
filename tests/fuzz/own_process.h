// Scripts that may end their process, or never end: they run in one of their own, and what that has printed is compared. All its temporary
// files go with it, also when it was killed.

#pragma once

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstring>
#include <string>

#include "platform/testing.h"

struct Output {
    std::string text;   // also what was meant for the error stream
    int status;         // of the process, as `waitpid` tells it
};

template <class Work>
Output inOwnProcess(unsigned seconds, Work work) {
    const testing_platform::TemporaryFolder folder;
    const int file = memfd_create("output", 0);
    std::fflush(stdout);
    const pid_t child = fork();
    if (!child) {
        setenv("TMPDIR", folder.path().c_str(), 1);
        dup2(file, 1);
        dup2(file, 2);
        setvbuf(stdout, nullptr, _IOLBF, 1 << 16);
        alarm(seconds);
        work();
        std::fflush(stdout);
        _exit(0);
    }
    Output output{"", 0};
    waitpid(child, &output.status, 0);
    output.text.resize(static_cast<size_t>(lseek(file, 0, SEEK_END)));
    if (pread(file, output.text.data(), output.text.size(), 0) < 0) output.text = "?";
    close(file);
    return output;
}

// What has killed the process that did the work, or SIGABRT when a sanitizer has found something. 0 for a good end, and for one that would
// have run for ever.
template <class Work>
int killerOf(unsigned seconds, bool isShown, Work work) {
    const testing_platform::TemporaryFolder folder;
    std::fflush(stdout);
    const pid_t child = fork();
    if (!child) {
        setenv("TMPDIR", folder.path().c_str(), 1);
        const int nowhere = open("/dev/null", O_WRONLY);
        if (!isShown) dup2(nowhere, 1), dup2(nowhere, 2);
        alarm(seconds);
        work();
        std::fflush(stdout);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFSIGNALED(status)) return WTERMSIG(status) == SIGALRM || WTERMSIG(status) == SIGKILL ? 0 : WTERMSIG(status);
    return WEXITSTATUS(status) ? SIGABRT : 0;
}
