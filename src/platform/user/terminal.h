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

// Text as a terminal can show it, piece by piece and without allocating. Control characters are left out, except tabs and
// line feeds: no text can steer a terminal.
class ReadableText {
public:
    explicit ReadableText(const char* text);
    std::string_view next();   // empty at the end

private:
    const char* rest_;
    char piece_[200];
};

}   // namespace platform
