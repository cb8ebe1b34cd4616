// The pictures of picture boxes and buttons, and their animation.

#pragma once

#include "window/control_data.h"
#include "window/controls/control_messages.h"

inline constexpr uint32_t animation_timer = 13;
inline constexpr int32_t button_edge = 3;   // around the content of a picture button

inline namespace application {   // within the library

void drawImage(const FN_CTLDATA& control, HDC context, int32_t x, int32_t y);   // nothing without one

// After a picture was painted: the next image comes when it is due. A pressed button shows a still picture.
void startAnimation(FN_CTLDATA& control, bool isPressed);
bool animate(const control_messages::Message& message);   // true for the timer's message
void updateTip(FN_CTLDATA& control);                      // as its object says now

void setUpPicture(obThis* session, FN_CTLDATA& control);
void freePicture(obThis* session, FN_CTLDATA& control);

// When a script changes a field: the picture anew, only when it has another name, or its tip.
void refillPicture(obThis* session, FN_CTLDATA* control, uint32_t field);
void pictureName(obThis* session, FN_CTLDATA* control, uint32_t field);
void pictureTip(obThis* session, FN_CTLDATA* control, uint32_t field);

}   // namespace application
