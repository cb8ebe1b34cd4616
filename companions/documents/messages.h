// What the application and the office's process say to each other, through a socket. Both have this code.
//
// A message is its head, with numbers as the kind tells, and a text. Pixels go as a piece of shared memory, whose descriptor comes
// with the message. Places and sizes in documents are twips, 1440 an inch.
//
// Neither side believes the other: what isn't a message, or memory that could shrink, ends the connection.

#pragma once

#include <sys/types.h>

#include <cstddef>
#include <cstdint>
#include <string>

namespace documents {

inline constexpr int32_t twips_per_inch = 1440;
inline constexpr int32_t most_pixels = 1 << 28;   // of one picture

// Keys whose use in a sheet depends on what is being typed, which only the office knows in time. The others stand in keys.h.
inline constexpr int32_t key_escape = 1281, key_back = 1283, key_delete = 1286;

inline constexpr int32_t as_it_is = 0, in_open_format = 1,   // "document.ods" or ".odt"
    in_excel_97 = 2;                                         // "document.xls"

enum class Kind : uint32_t {
    // To the office. `open`, `save`, `convert`, `picture` and `copy` get an answer.
    // text: the file, and behind a zero the part that is meant. values: what it is to become in the profile's folder, as below
    open,
    save,      // into that file. values: 1 while somebody types on. Otherwise what is being typed is taken over
    convert,   // what was saved last. text: another file, whose ending tells the format
    picture,   // values: width and height in pixels, then the part of the document: left, top, width, height
    copy,      // the selection, as text
    view,      // what to show from now on. values as above
    seen,      // the last `painted` was used, so that the memory may change again
    key,       // values: LOK_KEYEVENT_…, character, key
    mouse,     // values: LOK_MOUSEEVENT_…, x, y, clicks, buttons, modifiers
    command,   // text: its name
    paste,     // text
    // From the office.
    answer,      // values: 0 for a failure; of `open` then the part that is written on: left, top, width, height
    screen,      // memory for a view. values: width, height
    painted,     // the memory is up to date, and stays so until `seen`
    changed,     // the document is no longer as it was saved
    caret,       // values: left, top, width, height. A width of -1: none
    cellFrame,   // the same of the chosen cell
    selection,   // text: rectangles as numbers, four for each
    leaving,     // Escape was pressed in a sheet where nothing was being typed
};

struct Head {
    Kind kind;
    uint32_t number = 0;   // of a question, for its answer
    int32_t values[6] = {};
    uint32_t textSize = 0;
};
static_assert(sizeof(Head) == 36);

struct Message {
    Head head{};
    std::string text;
    int memory = -1;   // a descriptor that the receiver closes
};

// One thread at a time sends, and one receives. False when the connection has ended.
bool send(int socket, Head head, const std::string& text = {}, int memory = -1);
bool receive(int socket, Message* out);

// Memory for pixels, four bytes each, from the top row. `memory` is a descriptor that both may close once it is mapped.
class Pixels {
public:
    Pixels() = default;
    Pixels(int32_t width, int32_t height);               // makes some; `memory` is to be handed over
    Pixels(int32_t width, int32_t height, int memory);   // maps what came; closes the descriptor
    Pixels(Pixels&& other) noexcept { *this = static_cast<Pixels&&>(other); }
    Pixels& operator=(Pixels&& other) noexcept;
    ~Pixels();

    explicit operator bool() const { return bytes_ != nullptr; }
    uint8_t* row(int32_t y) const { return bytes_ + static_cast<size_t>(y) * static_cast<size_t>(width_) * 4; }
    int32_t width() const { return width_; }
    int32_t height() const { return height_; }
    int takeMemory();

private:
    size_t size() const { return static_cast<size_t>(width_) * static_cast<size_t>(height_) * 4; }

    uint8_t* bytes_ = nullptr;
    int32_t width_ = 0, height_ = 0;
    int memory_ = -1;
};

}   // namespace documents
