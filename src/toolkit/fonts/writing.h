// Writing a line of text on a context, in any direction.

#pragma once

#include "toolkit/fonts/selected_font.h"

namespace platform::drawing {

struct Writing {
    std::string_view text;
    const int32_t* distances = nullptr;   // from each byte to the next, in units; null for the font's own
    const RECT* clip = nullptr;           // in pixels of the context
};

// `place` is where the context's alignment puts the text, in pixels. Returns the text's width.
int32_t writeLine(const Selected& selected, POINT place, const Writing& writing);

}   // namespace platform::drawing
