// How much room texts and windows take: for the compiler, which fills in the sizes that a source leaves out.
//
// All sizes are pixels at 96 dots per inch. They are the same on every machine, as texts are.

#pragma once

#include <cstdint>

#include "foundation/export.h"

struct OB_ROOM {
    int32_t width, height;
};

// A text with several lines and "&" before its key, in a font as controls have it: heights below 0 are points. Without a
// face it is the usual one.
KZ_API OB_ROOM ob_room_of_text(const char* text, const char* face, int32_t height, int32_t weight);

// What the Width and Height of a window must be to have this room inside.
KZ_API OB_ROOM ob_room_of_window(OB_ROOM inside, int32_t hasTitle, int32_t isResizable, int32_t hasMenu);
