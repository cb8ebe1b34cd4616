// A stream that was closed when the program started would give its number to the next file, and what is meant for a
// person would be written into that. So it gets a file with which reading and writing fail. And a reader who goes away must
// not end the process, as the host has it by default: writing fails then. Both are seen to when the library is loaded.

#include "platform/user/terminal.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

#include <csignal>
#include <cstring>

#include "platform/text.h"
#include "platform/user.h"

using namespace platform;

namespace {

struct StandardStreams {
    StandardStreams() {
        for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
            if (fcntl(stream, F_GETFD) < 0)   // the file gets the lowest number
                static_cast<void>(open("/dev/null", stream == STDIN_FILENO ? O_WRONLY : O_RDONLY));
        if (auto before = std::signal(SIGPIPE, SIG_IGN); before != SIG_DFL) std::signal(SIGPIPE, before);
    }
} standard_streams;

}   // namespace

static constinit thread_local bool works_unseen = false;

void platform::workUnseen() {
    works_unseen = true;
}

bool platform::worksUnseen() {
    return works_unseen;
}

void platform::tellPerson(const char* text) {
    writeToPerson(text);
}

bool platform::isSomeoneThere() {
    return !works_unseen && isatty(STDIN_FILENO) && isatty(STDERR_FILENO) && tcgetpgrp(STDIN_FILENO) == getpgrp();
}

void platform::writeToPerson(const char* text) {
    std::fflush(stdout);   // what a program has printed before comes first
    ReadableText readable(text);
    for (std::string_view piece = readable.next(); !piece.empty(); piece = readable.next())
        if (write(STDERR_FILENO, piece.data(), piece.size()) < 0) return;
}

bool platform::readFromPerson(char* line, uint32_t size) {
    uint32_t length = 0;
    char character;
    // One by one: what follows the line is for others who read the stream.
    while (read(STDIN_FILENO, &character, 1) == 1) {
        if (character == '\n') {
            line[length] = 0;
            return true;
        }
        if (length + 1 < size) line[length++] = character;
    }
    return false;
}

ReadableText::ReadableText(const char* text) : rest_(text ? text : "") {}

std::string_view ReadableText::next() {
    constexpr int32_t longest = 4;
    char* out = piece_;
    while (*rest_ && std::end(piece_) - out >= longest) {
        const auto [code, size] = characterAt(rest_);
        rest_ += size;
        const bool isControl = (code < ' ' && code != '\n' && code != '\t') || (code >= 0x7F && code < 0xA0);
        if (!isControl) out = putCharacter(out, code);
    }
    return {piece_, out};
}
