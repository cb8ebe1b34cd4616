// The person at the terminal, when there is one, and text in the form that people here read.

#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Whether someone reads what is written and can answer. A program in the background has no one: it would
// be stopped when it asked.
bool isSomeoneThere();

void writeToPerson(const char* text);             // on the standard error stream
bool readFromPerson(char* line, uint32_t size);   // without its line end; false when there is no more

// Turns text of the code page into UTF-8, piece by piece and without allocating; text that is UTF-8 already stays so
// (files/host_text.h). Control characters are left out, except tabs and line feeds: no text can steer a terminal.
class ReadableText {
public:
    explicit ReadableText(const char* text);
    std::string_view next();   // empty at the end

private:
    std::string_view nextOfUtf8();

    static constexpr uint32_t piece_length = 64;
    const char* rest_;
    bool isUtf8_;
    char piece_[piece_length * 3];
};

}   // namespace platform
