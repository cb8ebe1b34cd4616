// The same table as a presentation, made and filled as the run time does it for applications.

#include "grid.h"

#include "engine/presentation_engine.h"
#include "toolkit/window.h"
#include "toolkit/windows/showing.h"

using presentation_engine::entries;

namespace grid {

namespace {

// `window` is the frame, and `shown` the presentation in it, which gets all messages.
HWND window, shown;

intptr_t request(uint32_t number, uintptr_t word = 0, intptr_t value = 0) {
    return entries().rsSendMessage(shown, number, word, value);
}

// Paints at once instead of when the queue is next empty, so that the time of each job includes
// its drawing.
void show() {
    UpdateWindow(shown);
    platform::windows::showPixels();
}

}   // namespace

// Uses the window class "bench", which `open` in main.cpp registers and which must therefore have
// run before. Without the engine, nothing has been created and `close` isn't needed.
bool open() {
    if (!entries().isThere) return false;
    const uint32_t object = entries().rsCompile(
        "rowscape(processing=grid) column(name=customer width=125) column(name=town width=125) column(name=total "
        "width=125)",
        nullptr, nullptr, 0);
    window = CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 408, 427, 0, 0, nullptr, nullptr);
    shown = entries().rsCreateWindowEx(0, "", "", WS_CHILD | WS_VISIBLE | WS_VSCROLL, 0, 0, 400, 400, window, 1,
                                       nullptr, object);
    show();
    return shown != 0;
}

void fill(const std::vector<Row>& rows) {
    constexpr uint32_t add_row = 1312, empty = 1329;
    request(empty);
    for (const Row& row : rows) {
        // The answer is the new row's number, under which its texts are then set. Columns count
        // from 1 here, but from 0 in `Row`.
        const auto number = static_cast<int32_t>(request(add_row));
        for (int32_t column = 0; column < 3; ++column)
            entries().rsSetItemString(shown, number, column + 1, row[static_cast<size_t>(column)].c_str());
    }
    show();
}

void sort() {   // by a click on the first heading: the other way each time
    // A mouse message has y in the high word and x in the low one: the point (50, 10), within the
    // 125 pixels of the first column.
    constexpr intptr_t heading = 10 << 16 | 50;
    SendMessageA(shown, WM_LBUTTONDOWN, 1, heading);
    SendMessageA(shown, WM_LBUTTONUP, 0, heading);
    show();
}

void scrollTo(int row, int count) {
    SCROLLINFO info{SIF_ALL, 0, 0, 0, 0, 0};
    GetScrollInfo(shown, SB_VERT, &info);
    // The position is put into the scroll bar first, as the message below leaves the high word,
    // its usual place, at zero. The product needs 64 bits: at row 99,750, a maximum above 21,528
    // would overflow 32.
    SetScrollPos(shown, SB_VERT, static_cast<int32_t>(int64_t{info.maximum} * row / count), 0);
    SendMessageA(shown, WM_VSCROLL, SB_THUMBPOSITION, 0);
    show();
}

void close() {
    // Destroys the presentation, too, as a child of this window.
    DestroyWindow(window);
}

}   // namespace grid
