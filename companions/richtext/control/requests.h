// Messages that the window of a rich-text control answers, and the codes by which it tells its parent what happens. Both are known to the run
// time, and to programs that reach the control from outside.

#pragma once

#include <cstdint>

namespace richtext {

// Lines and positions count from 1. What isn't there is answered by -1.
inline constexpr uint32_t request_line_count = 3007;
inline constexpr uint32_t request_line_length = 3008;   // value: the line
inline constexpr uint32_t request_selection = 3012;     // value: a SelectionRecord
inline constexpr uint32_t request_extend = 3022;        // word: positions, value: lines
inline constexpr uint32_t request_current_line =
    3028;                                        // word: size, value: a buffer; answers the length of the whole line
inline constexpr uint32_t request_move = 3056;   // word: position (0: the first), value: line
inline constexpr uint32_t request_header = 3057, request_footer = 3058, request_body = 3059;
inline constexpr uint32_t request_notification = 3097;   // the three words of the event that is being told
inline constexpr uint32_t request_band = 3117;           // 0 body, 1 header, 2 footer
inline constexpr uint32_t request_char_format = 3119;    // value: a CharFormatRecord

struct __attribute__((packed)) SelectionRecord {
    uint32_t variables[4];   // addresses: first line and position, last line and position; 0 and 0 without a selection
    uint32_t count;          // how many are wanted
};
static_assert(sizeof(SelectionRecord) == 20);

struct __attribute__((packed)) CharFormatRecord {
    uint32_t size;
    uint32_t styles;   // as in document/formats.h
    int32_t height;    // in twips
    uint32_t color, back;
    uint8_t charSet, pitchAndFamily;
    char face[32];
};
static_assert(sizeof(CharFormatRecord) == 54);

enum class Notice : uint16_t {
    picture_selected = 1,
    field_selected = 2,   // its name
    double_clicked = 3,
    file_exists = 4,    // its name
    print_header = 5,   // page, pages, row
    print_footer = 6,   // the same
    modified = 7,       // told by the run time when the focus leaves
    right_pressed = 8,
    scrolled_sideways = 9,
    scrolled = 10,
    left_pressed = 11,
    left_released = 12,
    mouse_moved = 13,
    right_released = 14,
    key = 15,   // key, flags
    focus_gained = 16,
    focus_lost = 17,
};

}   // namespace richtext
