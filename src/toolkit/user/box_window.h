// Message boxes as windows.

#pragma once

#include <span>

#include "platform/types.h"

namespace platform {

bool canShowBoxes();   // there is a display, or a test wants them
bool isBoxSeen();      // one of this thread

struct BoxButton {
    int32_t answer;
    const char* label;
};
inline constexpr int32_t box_has_gone = -1;   // with its owner or the program
// Waits for the person and returns the answer; 0 when the box can't be shown.
int32_t showBox(HWND owner, const char* text, const char* caption, uint32_t style, std::span<const BoxButton> buttons,
                int32_t answerOfClosing);

}   // namespace platform
