// What edit fields and rich text have in common when somebody types or drags a selection.

#pragma once

#include <cstdint>

#include "toolkit/input.h"

namespace platform::editing {

inline constexpr uint32_t drag_timer = 1,
                          drag_interval = 50;   // milliseconds, while the pointer is dragged out of the text

// What keys with Control write.
inline constexpr uint32_t select_all = 1, copy_character = 3, erase_back = 8, line_feed = 10, enter = 13,
                          paste_character = 22, cut_character = 24, redo_character = 25, undo_character = 26,
                          erase_word_back = 127;

}   // namespace platform::editing
