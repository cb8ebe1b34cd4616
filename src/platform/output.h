// What an application has printed may still wait to be written when it has ended.
#pragma once

#include <cerrno>
#include <cstdio>

namespace platform {

// False when it gets lost. This is told, except where the reader has seen enough and closed the pipe, as `head` does.
inline bool flushOutput(const char* program) {
    errno = 0;
    if (std::fflush(stdout) == 0 && !std::ferror(stdout)) return true;
    if (errno != EPIPE) std::fprintf(stderr, "%s: The output cannot be written.\n", program);
    return false;
}

}   // namespace platform
