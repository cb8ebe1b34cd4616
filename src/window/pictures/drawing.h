// What the window layer paints itself: shapes, which have no window, and controls that their parent draws.

#pragma once

#include "toolkit/controls.h"
#include "window/control_data.h"

inline namespace application {   // within the library

void FN_DrawObjPaintAll(HWND window, HDC context);   // all visible shapes of a window
void FN_DrawObjShow(obThis* session, FN_CTLDATA* shape, int32_t setField);
void FN_DrawObjHide(obThis* session, FN_CTLDATA* shape, int32_t setField);
void FN_DrawObjMove(obThis* session, FN_CTLDATA* shape, int32_t x, int32_t y, int32_t setField);
void FN_DrawObjResize(obThis* session, FN_CTLDATA* shape, int32_t width, int32_t height, int32_t setField);
void FN_DrawObjRefill(obThis* session, FN_CTLDATA* shape);   // its colours, lines or corners have changed
void FN_DrawObjScroll(HWND window, int32_t horizontal, int32_t delta);

// ---- for the classes of controls that their parent draws
COLORREF colorOr(uint32_t colorWord, int32_t usual);   // the system's usual one in place of a transparent one
bool isToBePainted(const DRAWITEMSTRUCT& item);        // not while the control is only told that it was selected
void drawFocus(const DRAWITEMSTRUCT& item, bool isShown);
void drawMissing(const DRAWITEMSTRUCT& item);   // a frame in place of a picture

int32_t FN_OwnerDraw(obThis* session, FN_CTLDATA* control, const DRAWITEMSTRUCT* item);   // 1 when it painted
int32_t FN_OwnerDrawFromHwnd(const DRAWITEMSTRUCT* item);
bool isPictureList(HWND window);   // also one that drops down
void FN_OwnerInitIfPicture(obThis* session, FN_CTLDATA* control);

}   // namespace application
