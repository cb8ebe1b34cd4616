/*
 * Draws the two small windows and keeps all their state in the first extra word of each window.
 * The icon box stores the picture's handle there, the result image its number plus one, so that a
 * new window, whose word is 0, shows nothing in either case. Messages change the word through
 * exchange(), which repaints at once, and painting reads the word again. The classes have to be
 * registered before a dialog that contains such windows is created.
 */
#include "ole/dialogs/picture_windows.h"

#include <algorithm>
#include <cstdlib>

#include "ole/dialogs/toolbox_pictures.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/embedding.h"
#include "toolkit/embedding/pictures.h"
#include "toolkit/input.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

constexpr char icon_box[] = "ole2uiIBCls", result_image[] = "ole2uiRICls";
constexpr uint32_t image_count = 7;

// Asks the parent as a dialog is asked for its own background, so that the window blends in with a
// coloured dialog. A parent that answers 0 gets the system's button colour.
HBRUSH groundOf(HWND window, HDC context) {
    const HWND parent = GetParent(window);
    const intptr_t brush = SendMessageA(parent, WM_CTLCOLORDLG, context, parent);
    return brush ? static_cast<HBRUSH>(brush) : GetSysColorBrush(COLOR_BTNFACE);
}

void erase(HWND window, HDC context) {
    const RECT all = platform::clientArea(window);
    FillRect(context, &all, groundOf(window, context));
}

// In the middle, and from the top, in its own size unless that is too wide.
void paintIcon(HWND window, HDC context) {
    const embedding::Picture picture = embedding::pictureInBlock(static_cast<HGLOBAL>(GetWindowLongA(window, 0)));
    if (!picture) return;
    const RECT all = platform::clientArea(window);
    const SIZE size = embedding::pixelsOf(picture.size());
    // In a window 100 wide, an icon of 40 goes from 30 to 70. One of 120 would begin at -10, so it
    // is held at 0 and its right edge at 100: it is squeezed in width while its height stays.
    const int32_t left = std::max(0, (all.width() - size.cx) / 2);
    picture.draw(context, {left, 0, std::min(left + size.cx, all.right), size.cy});
}

// One of the pictures that stand below each other in a strip, which is chosen by the screen's density.
void paintImage(HWND window, HDC context) {
    // Undoes the one that was added when the number was stored. An empty window gives -1 and keeps
    // its bare background.
    const auto number = static_cast<int32_t>(GetWindowLongA(window, 0)) - 1;
    if (number < 0) return;
    const int32_t density = GetDeviceCaps(context, LOGPIXELSY);
    // The usual 96 dots per inch take the middle strip, 120 and more the last one.
    const uint32_t strip = density <= 72 ? 32325 : density <= 119 ? 32326 : 32327;
    const HBITMAP bitmap = KZOLE_LoadBitmapResource(strip, {}, GetSysColor(COLOR_BTNFACE));
    BITMAP shape{};
    if (!GetObjectA(bitmap, sizeof shape, &shape)) return;
    const RECT all = platform::clientArea(window);
    // All pictures of a strip are equally high. In a strip of 420 rows each has 60, and number 2
    // begins at row 120.
    const int32_t height = shape.height / static_cast<int32_t>(image_count);
    // The temporary context ends with this statement. That matters for the next one, as a bitmap
    // can't be deleted while it is selected in a context.
    BitBlt(context, (all.width() - shape.width) / 2, (all.height() - height) / 2, shape.width, height,
           OnBitmap(context, bitmap), 0, number * height, SRCCOPY);
    DeleteObject(bitmap);
}

// EndPaint has to follow each BeginPaint, also when nothing was drawn, so the drawing functions
// return early only inside the guarded call.
intptr_t paint(HWND window, void (*draw)(HWND, HDC)) {
    PAINTSTRUCT state;
    const HDC context = BeginPaint(window, &state);
    withinMemory(0, [&] { return draw(window, context), 0; });
    EndPaint(window, &state);
    return 0;
}

// Answers the old word and leaves it to the caller whether that is a handle to be freed.
// UpdateWindow paints before this returns, so the old picture is no longer needed by then.
intptr_t exchange(HWND window, uintptr_t value) {   // extra words are 0 at first
    const intptr_t before = SetWindowLongA(window, 0, static_cast<intptr_t>(value));
    InvalidateRect(window, nullptr, 1);
    UpdateWindow(window);
    return before;
}

intptr_t iconBox(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_PAINT: return paint(window, paintIcon);
    case WM_ERASEBKGND: return erase(window, static_cast<HDC>(word)), 1;
    case ole::show_picture: {
        const intptr_t before = exchange(window, word);
        // Freed only after the new picture has been stored and painted. With a value set, the new
        // picture must therefore be a different one from the picture kept.
        if (value) OleFreeMetafilePict(static_cast<HGLOBAL>(before));
        return before;
    }
    case ole::shown_picture: return GetWindowLongA(window, 0);
    case ole::free_picture: OleFreeMetafilePict(static_cast<HGLOBAL>(exchange(window, 0))); return 1;
    case WM_USER + 3: return 1;
    default: return DefWindowProcA(window, message, word, value);
    }
}

intptr_t resultImage(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // Turns the stored word back into a number: 3 becomes 2, and 0 becomes no_image.
    const auto shown = [](intptr_t kept) { return kept ? kept - 1 : intptr_t{ole::no_image}; };
    switch (message) {
    case WM_PAINT: return paint(window, paintImage);
    case WM_ERASEBKGND: return erase(window, static_cast<HDC>(word)), 1;
    case ole::show_picture:
        // Numbers from 7 on, apart from no_image, change nothing and are answered with the picture
        // that stays.
        if (word != ole::no_image && word >= image_count) return shown(GetWindowLongA(window, 0));
        return shown(exchange(window, word == ole::no_image ? 0 : word + 1));
    case ole::shown_picture: return shown(GetWindowLongA(window, 0));
    default: return DefWindowProcA(window, message, word, value);
    }
}

// The extra bytes hold the word that exchange() swaps. The two redraw styles are needed because
// the pictures are centred: a new size moves them, so the whole window has to be painted again.
int32_t registerClass(const char* name, WNDPROC procedure) {
    const WNDCLASSA description{.name = name,
                                .procedure = procedure,
                                .extraBytes = 8,
                                .style = CS_HREDRAW | CS_VREDRAW,
                                .cursor = systemCursor(IDC_ARROW)};
    return RegisterClassA(&description);
}

}   // namespace

int32_t KZOLE_RegisterIconBoxClass() {
    // The static runs the registration once, since a second one under the same name would fail. A
    // failure is remembered as well and isn't tried again.
    static const int32_t isThere = registerClass(icon_box, iconBox);
    return isThere;
}

int32_t KZOLE_RegisterResultImageClass() {
    static const int32_t isThere = registerClass(result_image, resultImage);
    return isThere;
}

int32_t KZOLE_RegisterInsertDialogClasses() {
    return KZOLE_RegisterIconBoxClass() && KZOLE_RegisterResultImageClass();
}

uint32_t ole::helpMessage() {
    // Windows gives the same number to all who register this text, so the owner can learn it by
    // registering the text itself.
    static const uint32_t number = RegisterWindowMessageA("OLEUI_MSG_HELP");
    return number;
}
