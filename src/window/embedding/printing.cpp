// Documents in a window that is printed. The page gets the window's picture first, which has only the pixels of the screen; then each
// document is drawn over its part of it, as sharp as the page is.

#include <optional>

#include "ole/controls/control.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/embedding/ole_controls.h"

namespace {

RECT onScreen(HWND window) {
    return platform::mapped(platform::clientArea(window), window, 0);
}

// Also by the document's own window, while somebody edits it.
bool isCovered(HWND control, const RECT& place) {
    for (HWND above = control; (above = GetWindow(above, GW_HWNDPREV));) {
        const RECT other = platform::windowPlace(above);
        if (IsWindowVisible(above) && !other.within(place).isEmpty()) return true;
    }
    return false;
}

// Where the document is, if all of it can be seen.
std::optional<RECT> placeOf(HWND control, const KZROICONTROL& object, HWND printed) {
    RECT place = onScreen(control);
    if (object.sizeMode == ole::natural_size) {
        const RECT& natural = object.naturalRectangle;
        const RECT own{place.left, place.top, place.left + natural.width(), place.top + natural.height()};
        if (own.within(place) != own) return {};
        place = own;
    }
    if (place.isEmpty() || !IsWindowVisible(control)) return {};
    for (HWND each = control; each && each != printed; each = GetParent(each))
        if (isCovered(each, place) || place.within(onScreen(GetParent(each))) != place) return {};
    return place;
}

}   // namespace

void FN_OlePrint(HWND window, HWND printed, HDC page, const RECT& paper) {
    const FN_CTLDATA* const control = FN_CtlFromHwnd(window);
    KZROICONTROL* const object = control && control->type() == class_ole_document ? FN_OleObjectOf(control) : nullptr;
    if (const auto place = object ? placeOf(window, *object, printed) : std::nullopt) {
        const RECT whole = platform::windowPlace(printed);
        const auto across = [&](int32_t x) {
            return paper.left + MulDiv(x - whole.left, paper.width(), whole.width());
        };
        const auto down = [&](int32_t y) { return paper.top + MulDiv(y - whole.top, paper.height(), whole.height()); };
        const ROIDRAWINFO info{
            page, {across(place->left), down(place->top), across(place->right), down(place->bottom)}, 0, window};
        KZROI_ControlShow(object, &info);
    }
    for (HWND child = IsWindow(window) ? GetWindow(window, GW_CHILD) : 0, next; child; child = next) {
        next = GetWindow(child, GW_HWNDNEXT);
        FN_OlePrint(child, printed, page, paper);
    }
}
