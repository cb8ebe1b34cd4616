#include "toolkit/windows/mouse_loop.h"

#include "toolkit/input.h"
#include "toolkit/window.h"

namespace platform::windows {

bool withMouse(HWND window, const std::function<bool(const MSG& message, POINT pointer)>& step) {
    POINT pointer = pointOf(static_cast<intptr_t>(GetMessagePos()));
    const bool isPressed = GetKeyState(VK_LBUTTON) < 0;   // not when keys move a window
    SetCapture(window);
    MSG message;
    while (IsWindow(window) && GetCapture() == window) {
        if (isPressed && GetKeyState(VK_LBUTTON) >= 0) {   // the release came while a script yielded
            ReleaseCapture();
            return true;
        }
        if (!GetMessageA(&message, 0, 0, 0)) {
            PostQuitMessage(static_cast<int32_t>(message.word));
            break;
        }
        const bool mouse = WM_MOUSEFIRST <= message.message && message.message < WM_MOUSEWHEEL,
                   key = WM_KEYFIRST <= message.message && message.message <= WM_KEYLAST,
                   timer = message.message == WM_TIMER && message.window == window;
        if (mouse) pointer = mapped(pointOf(message.value), message.window, 0);
        if (!mouse && !key && !timer) {
            TranslateMessage(&message);
            DispatchMessageA(&message);
        } else if (!step(message, pointer)) {
            if (GetCapture() == window) ReleaseCapture();
            return true;
        }
    }
    if (GetCapture() == window) ReleaseCapture();
    return false;
}

}   // namespace platform::windows
