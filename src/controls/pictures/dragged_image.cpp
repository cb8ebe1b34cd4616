// The picture that follows the pointer while something is dragged. What it covers is kept, and put back before it moves on; the
// display shows neither step by itself.

#include <algorithm>
#include <utility>

#include "controls/pictures/image_list.h"
#include "toolkit/contexts.h"

namespace {

struct Drag {
    KZ_BITMAPLIST* list = nullptr;    // a copy of the one picture, with what was merged into it
    KZ_BITMAPLIST* plain = nullptr;   // without that
    POINT place, hotSpot, plainHotSpot;
    HWND window = 0;
    HBITMAP below = 0;   // while it is shown
} drag;

SIZE sizeOfDragged() {
    SIZE size{};
    KZImageList_GetIconSize(drag.list, &size.cx, &size.cy);
    return size;
}

template <class Work>
void onWindow(Work work) {
    const HDC context = GetDCEx(drag.window, DCX_WINDOW | DCX_CACHE | DCX_LOCKWINDOWUPDATE);
    work(context, sizeOfDragged());
    ReleaseDC(drag.window, context);
}

void hide() {
    if (!drag.below) return;
    onWindow([](HDC context, SIZE size) {
        BitBlt(context, drag.place.x, drag.place.y, size.cx, size.cy, platform::OnBitmap(drag.below), 0, 0, SRCCOPY);
    });
    DeleteObject(std::exchange(drag.below, 0));
}

void show() {
    if (drag.below || !drag.list) return;
    onWindow([](HDC context, SIZE size) {
        drag.below = CreateCompatibleBitmap(context, size.cx, size.cy);
        if (!drag.below) return;
        BitBlt(platform::OnBitmap(drag.below), 0, 0, size.cx, size.cy, context, drag.place.x, drag.place.y, SRCCOPY);
        KZImageList_Draw(drag.list, 0, context, drag.place.x, drag.place.y, ILD_TRANSPARENT);
    });
}

}   // namespace

int32_t KZImageList_BeginDrag(KZ_BITMAPLIST* list, int32_t index, int32_t hotX, int32_t hotY) {
    KZ_BITMAPLIST* copy = KZImageList_Merge(list, index, list, index, 0, 0);
    if (!copy) return 0;
    KZImageList_EndDrag();
    KZImageList_SetBkColor(copy, CLR_NONE);
    drag.list = copy;
    drag.hotSpot = {hotX, hotY};
    return 1;
}

void KZImageList_EndDrag() {
    hide();
    KZImageList_Destroy(std::exchange(drag.list, nullptr));
    KZImageList_Destroy(std::exchange(drag.plain, nullptr));
    drag.window = 0;
}

int32_t KZImageList_DragEnter(HWND window, int32_t x, int32_t y) {
    hide();
    drag.window = window;
    drag.place = {x - drag.hotSpot.x, y - drag.hotSpot.y};
    show();
    return 1;
}

int32_t KZImageList_DragLeave(HWND) {
    hide();
    drag.window = 0;
    return 1;
}

int32_t KZImageList_DragShowNolock(int32_t isShown) {
    if (isShown)
        show();
    else
        hide();
    return 1;
}

int32_t KZImageList_DragMove(int32_t x, int32_t y) {
    const POINT place{x - drag.hotSpot.x, y - drag.hotSpot.y};
    if (!drag.below || (place.x == drag.place.x && place.y == drag.place.y)) return 0;
    hide();
    drag.place = place;
    show();
    return 0;
}

// Lays another picture over the dragged one; the next one takes its place.
int32_t KZImageList_SetDragCursorImage(KZ_BITMAPLIST* list, int32_t index, int32_t right, int32_t down) {
    if (!drag.list) return 0;
    KZ_BITMAPLIST* merged = KZImageList_Merge(drag.plain ? drag.plain : drag.list, 0, list, index, right, down);
    if (!merged) return 0;
    const bool isShown = drag.below != 0;
    hide();
    const POINT pointer{drag.place.x + drag.hotSpot.x, drag.place.y + drag.hotSpot.y};
    if (!drag.plain) {
        drag.plain = drag.list;
        drag.plainHotSpot = drag.hotSpot;
    } else {
        KZImageList_Destroy(drag.list);
    }
    drag.list = merged;
    drag.hotSpot = {drag.plainHotSpot.x - std::min(right, 0), drag.plainHotSpot.y - std::min(down, 0)};
    drag.place = {pointer.x - drag.hotSpot.x, pointer.y - drag.hotSpot.y};
    if (isShown) show();
    return 0;
}

KZ_BITMAPLIST* KZImageList_GetDragImage(POINT* place, POINT* hotSpot) {
    if (place) *place = drag.place;
    if (hotSpot) *hotSpot = drag.hotSpot;
    return drag.list;
}
