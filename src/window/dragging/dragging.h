// Dragging controls within an application.

#pragma once

#include "window/descriptor.h"

inline namespace application {   // within the library

ob_obinst* FN_DragSource(obThis* session);           // what is dragged now; null for nothing
int32_t FN_CtlDragAuto(HWND window);                 // 1 when a click begins a drag, or belongs to one
int32_t FN_DragBegin(HWND window, uint32_t point);   // -1 while one runs
int32_t FN_DragEnd(HWND window);                     // without a drop
int32_t FN_DragFinish(HWND window);
int32_t FN_DragMouseMove(HWND window, intptr_t value);
void FN_DragShowFeedback(HWND window, int32_t mode);
void FN_DragStopIfLost(HWND window);
void FN_DragStop(HWND window);

}   // namespace application
