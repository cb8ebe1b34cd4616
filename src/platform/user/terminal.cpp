// A stream that was closed when the program started would give its number to the next file, and what is meant for a
// person would be written into that. So it gets a file with which reading and writing fail. And a reader who goes away must
// not end the process, as the host has it by default: writing fails then. Both are seen to when the library is loaded.

#include "platform/user/terminal.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

#include <csignal>
#include <cstring>

#include "platform/files/host_text.h"
#include "platform/text.h"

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

// For text that the code page cannot read, or has no memory for.
int32_t widenPlainly(char16_t* out, const char* text) {
    int32_t length = 0;
    for (; text[length]; ++length) out[length] = text[length] & 0x80 ? u'?' : static_cast<char16_t>(text[length]);
    return length;
}

}   // namespace

bool platform::isSomeoneThere() {
    return isatty(STDIN_FILENO) && isatty(STDERR_FILENO) && tcgetpgrp(STDIN_FILENO) == getpgrp();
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

ReadableText::ReadableText(const char* text) : rest_(text ? text : ""), isUtf8_(isUtf8(rest_)) {}

std::string_view ReadableText::nextOfUtf8() {
    uint32_t length = 0;
    for (; *rest_ && length < piece_length; ++rest_) {
        const auto byte = static_cast<uint8_t>(*rest_), after = static_cast<uint8_t>(rest_[1]);
        if (byte == 0xC2 && after < 0xA0)   // a control character of two bytes
            ++rest_;
        else if (byte != 0x7F && (byte >= ' ' || byte == '\n' || byte == '\t'))
            piece_[length++] = *rest_;
    }
    return {piece_, length};
}

std::string_view ReadableText::next() {
    if (isUtf8_) return nextOfUtf8();
    char narrow[piece_length + 1];
    char16_t wide[piece_length + 1];
    uint32_t length = 0;
    while (length == 0) {   // a piece of nothing but control characters is no end
        uint32_t taken = wholeCharacters(rest_, strnlen(rest_, piece_length));
        if (taken == 0) return {};
        std::memcpy(narrow, rest_, taken);
        narrow[taken] = 0;
        rest_ += taken;
        int32_t units = widenText(wide, narrow, piece_length + 1);
        if (units < 0) units = widenPlainly(wide, narrow);
        for (int32_t i = 0; i < units; ++i) {
            char16_t unit = wide[i];
            if ((unit < ' ' && unit != '\n' && unit != '\t') || (unit >= 0x7F && unit < 0xA0)) continue;
            length = static_cast<uint32_t>(putUtf8(piece_ + length, unit) - piece_);
        }
    }
    return {piece_, length};
}
