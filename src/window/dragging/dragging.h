// Dragging windows and controls within an application.
//
// A script begins it, or a click on a control that drags itself. From then on the mouse belongs to the dragged control, and what lies
// under the pointer hears of it by messages, which become the events DragEnter, DragWithin, DragLeave and DragDrop.

#pragma once

#include "window/descriptor.h"

inline namespace application {   // within the library

ob_obinst* FN_DragSource(obThis* session);           // what is dragged now; null for nothing
int32_t FN_CtlDragAuto(HWND window);                 // 1 when a click begins a drag, or belongs to one
int32_t FN_DragBegin(HWND window, uint32_t point);   // in the client area. -1 while a drag runs
int32_t FN_DragEnd(HWND window);                     // without a drop
int32_t FN_DragFinish(HWND window);
int32_t FN_DragRelease(HWND window, intptr_t value);     // a mouse button was released: drops what was dragged with it
int32_t FN_DragMouseMove(HWND window, intptr_t value);   // 0 when no drag runs
int32_t FN_DragWheel(HWND window, uintptr_t word, intptr_t value);   // as the next
int32_t FN_DragKeyDown(HWND window, uintptr_t key);                  // 1 when the drag has used it up
void FN_DragStopIfLost(HWND window);                                 // when the mouse belongs to somebody else now
void FN_DragStopWithin(obThis* session, HWND window);                // before it is closed
void FN_DragIconChanged(obThis* session, HWND window);               // its object has another one

}   // namespace application
