// The words of RTF that count for us. Several of them may mean the same.

#pragma once

#include <cstdint>
#include <string_view>

namespace richtext::rtf {

// clang-format off
enum class Word : uint8_t {
    pard, plain, par, section, line, tab, cell, row, row_start, cell_end, page, page_before, field, instruction, result, picture, fonts, colors,
    nothing, enter, header, footer, first_header, first_footer, other_picture, note, bold, italic, underlined, not_underlined, struck_out, subscript, superscript, no_script, up, down,
    hidden, font, size, color, back, left, center, right, justified, indent_left, indent_right, indent_first, space_before, space_after,
    spacing, spacing_multiple, tab_stop, code_page, default_font, fallbacks, unicode, paper_width, paper_height, margin_left, margin_top,
    margin_right, margin_bottom, binary, red, green, blue, charset, png, jpeg, metafile, dib, picture_width, picture_height, goal_width,
    goal_height, scale_x, scale_y, page_number, character,
};
// clang-format on

struct Meaning {
    Word word;
    uint16_t code = 0;   // of a character
};

const Meaning* meaningOf(std::string_view word);   // null for others

}   // namespace richtext::rtf
