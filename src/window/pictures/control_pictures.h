// The pictures of picture boxes and buttons, and their animation.

#pragma once

#include "window/control_data.h"

inline constexpr uint32_t animation_timer = 13;

inline namespace application {   // within the library

void drawImage(const FN_CTLDATA& control, HDC context, int32_t x, int32_t y);   // nothing without one

// After a picture was painted: the next image comes when it is due. A pressed button shows a still picture.
void startAnimation(FN_CTLDATA& control, bool isPressed);
void updateTip(FN_CTLDATA& control);   // as its object says now

}   // namespace application
