// Controls that the window layer paints itself: labels, pictures, graphs, buttons and lists with pictures.
//
// They are windows of the system's classes with an "owner-drawn" style, so that the mouse and the keys work as everywhere. The
// window asks by WM_DRAWITEM, and the control's class paints (control_classes/). How states look is the platform's matter
// (toolkit/look.h).

#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"

inline namespace application {

COLORREF colorOr(uint32_t colorWord, int32_t usual) {
    return colorWord & color_transparent ? GetSysColor(usual) : FN_ColorFromWord(colorWord);
}

bool isToBePainted(const DRAWITEMSTRUCT& item) {
    return item.action != ODA_SELECT;
}

void drawFocus(const DRAWITEMSTRUCT& item, bool isShown) {
    if (!isShown || !(item.state & ODS_FOCUS)) return;
    const RECT line = item.place.grownBy(-1, -1);
    DrawFocusRect(item.context, &line);
}

void drawMissing(const DRAWITEMSTRUCT& item) {
    const HPEN pen = CreatePen(PS_DOT, 1, GetSysColor(COLOR_WINDOWFRAME));
    const int32_t level = SaveDC(item.context);
    SelectObject(item.context, pen);
    SelectObject(item.context, GetStockObject(NULL_BRUSH));
    Rectangle(item.context, item.place.left, item.place.top, item.place.right, item.place.bottom);
    RestoreDC(item.context, level);
    DeleteObject(pen);
}

int32_t FN_OwnerDraw(obThis*, FN_CTLDATA* control, const DRAWITEMSTRUCT* item) {
    const auto draw = control ? control->controlClass->draw : nullptr;
    return draw && draw(*control, *item);
}

int32_t FN_OwnerDrawFromHwnd(const DRAWITEMSTRUCT* item) {
    FN_CTLDATA* control = item->controlType == ODT_MENU ? nullptr : FN_CtlFromHwnd(item->window);
    return control ? FN_OwnerDraw(control->session, control, item) : 0;
}

bool isPictureList(HWND window) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    return control && (control->type() == class_picture_drop_down_list || control->type() == class_picture_list);
}

}   // namespace application
