// A message box as a window: icon, text, and a row of buttons.
//
// The box has a loop of its own. Its owner is disabled meanwhile, timers and painting go on. The buttons are controls like
// any other; the window's extra words hold the answer once there is one.

#include "platform/user/box_window.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/font.h"
#include "platform/input.h"
#include "platform/late/late.h"
#include "platform/presenter.h"
#include "platform/testing_screen.h"
#include "platform/user.h"
#include "platform/window.h"
#include "platform/windows/classes.h"
#include "platform/within_memory.h"

namespace platform {

namespace {

constexpr char class_name[] = "#MessageBox";
enum ExtraWord : int32_t { answer_word = 0, closing_word = 4, extra_bytes = 8 };

constexpr int32_t margin = 16, gap = 12, button_gap = 8, button_width = 88, button_height = 26, widest_text = 480;

bool boxes_are_tested = false;

intptr_t boxProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_COMMAND:
        if (highHalf(static_cast<intptr_t>(word)) == BN_CLICKED)
            SetWindowLongA(window, answer_word, lowHalf(static_cast<intptr_t>(word)));
        return 0;
    case WM_CLOSE: SetWindowLongA(window, answer_word, GetWindowLongA(window, closing_word)); return 0;
    case WM_CTLCOLORSTATIC:
        SetTextColor(static_cast<HDC>(word), GetSysColor(COLOR_WINDOWTEXT));
        SetBkColor(static_cast<HDC>(word), GetSysColor(COLOR_BTNFACE));
        return static_cast<intptr_t>(GetSysColorBrush(COLOR_BTNFACE));
    default: return DefWindowProcA(window, message, word, value);
    }
}

const windows::SystemClasses box_class([] {
    const WNDCLASSA box{.name = class_name,
                        .procedure = boxProcedure,
                        .extraBytes = extra_bytes,
                        .style = CS_GLOBALCLASS,
                        .cursor = systemCursor(IDC_ARROW),
                        .background = COLOR_BTNFACE + 1};
    RegisterClassA(&box);
});

struct Layout {
    SIZE inside;
    RECT icon, text;   // empty: none
    POINT firstButton;
};

Layout layOut(const char* text, bool hasIcon, size_t buttons) {
    const HDC screen = GetDC(0);
    const HGDIOBJ before = SelectObject(screen, messageFont());
    RECT words{0, 0, widest_text, 0};
    DrawTextA(screen, text, -1, &words, DT_CALCRECT | DT_WORDBREAK | DT_EXPANDTABS | DT_NOPREFIX);
    SelectObject(screen, before);
    ReleaseDC(0, screen);

    const int32_t iconSize = hasIcon ? GetSystemMetrics(SM_CXICON) : 0, left = margin + (hasIcon ? iconSize + gap : 0);
    const auto count = static_cast<int32_t>(buttons);
    const int32_t row = count * button_width + (count - 1) * button_gap;
    const int32_t width = std::max({left + words.width() + margin, row + 2 * margin, 200});
    const int32_t high = std::max(words.height(), iconSize), below = margin + high + gap + 4;
    const int32_t top = margin + (high - words.height()) / 2;
    return {.inside = {width, below + button_height + margin - 4},
            .icon = {margin, margin, margin + iconSize, margin + iconSize},
            .text = {left, top, left + words.width(), top + words.height()},
            .firstButton = {width - margin - row, below}};
}

uint32_t iconOf(uint32_t style) {   // 0 for none
    switch (style & 0xF0) {
    case MB_ICONHAND: return IDI_HAND;
    case MB_ICONQUESTION: return IDI_QUESTION;
    case MB_ICONEXCLAMATION: return IDI_EXCLAMATION;
    case MB_ICONASTERISK: return IDI_ASTERISK;
    default: return 0;
    }
}

class Box {
public:
    Box(HWND owner, const char* text, const char* caption, uint32_t style, std::span<const BoxButton> buttons,
        int32_t answerOfClosing);
    ~Box();
    Box(const Box&) = delete;
    Box& operator=(const Box&) = delete;

    int32_t wait();   // 0 when the program is to quit, or the window is gone

private:
    HWND add(const char* className, const char* text, uint32_t style, RECT place, int32_t id);
    bool handleKey(const MSG& message);
    void focus(size_t button);

    HWND owner_, window_ = 0;
    bool ownerWasEnabled_ = false;
    std::vector<HWND> buttons_;
    size_t focused_ = 0;
};

Box::Box(HWND owner, const char* text, const char* caption, uint32_t style, std::span<const BoxButton> buttons,
         int32_t answerOfClosing)
    : owner_(IsWindow(owner) ? owner : GetActiveWindow()) {
    const uint32_t icon = iconOf(style);
    const Layout layout = layOut(text, icon != 0, buttons.size());
    const uint32_t frame = WS_POPUP | WS_CAPTION | (answerOfClosing ? WS_SYSMENU : 0);
    RECT place{0, 0, layout.inside.cx, layout.inside.cy};
    AdjustWindowRectEx(&place, frame, 0, WS_EX_DLGMODALFRAME);
    const RECT work = workArea();
    RECT around = work;
    if (IsWindowVisible(owner_)) GetWindowRect(owner_, &around);
    const auto within = [](int32_t at, int32_t size, int32_t from, int32_t to) {
        return std::max(std::min(at, to - size), from);
    };
    const int32_t x = within(around.left + (around.width() - place.width()) / 2, place.width(), work.left, work.right);
    const int32_t y =
        within(around.top + (around.height() - place.height()) / 2, place.height(), work.top, work.bottom);
    window_ = CreateWindowExA(WS_EX_DLGMODALFRAME, class_name, caption ? caption : "", frame, x, y, place.width(),
                              place.height(), owner_, 0, nullptr, nullptr);
    if (!window_) return;
    SetWindowLongA(window_, closing_word, answerOfClosing);

    if (icon) {
        const HWND picture = add("static", "", SS_ICON, layout.icon, -1);
        SendMessageA(picture, STM_SETICON, systemIcon(icon), 0);
    }
    add("static", text, (style & MB_RIGHT ? SS_RIGHT : SS_LEFT) | SS_NOPREFIX, layout.text, -1);
    POINT at = layout.firstButton;
    for (const BoxButton& button : buttons) {
        buttons_.push_back(add("button", button.label, BS_PUSHBUTTON | WS_TABSTOP,
                               {at.x, at.y, at.x + button_width, at.y + button_height}, button.answer));
        at.x += button_width + button_gap;
    }
    if (owner_) ownerWasEnabled_ = !EnableWindow(owner_, 0);
    ShowWindow(window_, SW_SHOW);
    focus(std::min<size_t>(style >> 8 & 0xF, buttons_.size() - 1));   // the default button
}

Box::~Box() {
    if (owner_ && ownerWasEnabled_) EnableWindow(owner_, 1);   // before the box goes, or another program gets the focus
    if (window_) DestroyWindow(window_);
}

HWND Box::add(const char* className, const char* text, uint32_t style, RECT place, int32_t id) {
    const HWND control =
        CreateWindowExA(0, className, text, WS_CHILD | WS_VISIBLE | style, place.left, place.top, place.width(),
                        place.height(), window_, static_cast<uint32_t>(id), nullptr, nullptr);
    SendMessageA(control, WM_SETFONT, messageFont(), 0);
    return control;
}

void Box::focus(size_t button) {
    SendMessageA(buttons_[focused_], BM_SETSTYLE, BS_PUSHBUTTON, 1);
    focused_ = button;
    SendMessageA(buttons_[focused_], BM_SETSTYLE, BS_DEFPUSHBUTTON, 1);
    SetFocus(buttons_[focused_]);
}

bool Box::handleKey(const MSG& message) {
    const size_t count = buttons_.size();
    switch (message.word) {
    case VK_RETURN: SendMessageA(buttons_[focused_], BM_CLICK, 0, 0); return true;
    case VK_ESCAPE: SendMessageA(window_, WM_CLOSE, 0, 0); return true;
    case VK_TAB: focus((focused_ + (GetKeyState(VK_SHIFT) < 0 ? count - 1 : 1)) % count); return true;
    case VK_LEFT:
    case VK_UP: focus((focused_ + count - 1) % count); return true;
    case VK_RIGHT:
    case VK_DOWN: focus((focused_ + 1) % count); return true;
    default: break;
    }
    for (const HWND button : buttons_) {   // the letter after "&"
        char label[32];
        GetWindowTextA(button, label, sizeof label);
        if (label[0] == '&' && static_cast<uint8_t>(label[1]) == message.word) {
            SendMessageA(button, BM_CLICK, 0, 0);
            return true;
        }
    }
    return false;
}

int32_t Box::wait() {
    MSG message;
    while (IsWindow(window_)) {
        if (const intptr_t answer = GetWindowLongA(window_, answer_word)) return static_cast<int32_t>(answer);
        if (!GetMessageA(&message, 0, 0, 0)) {
            PostQuitMessage(static_cast<int32_t>(message.word));   // for the loop that the box interrupted
            return 0;
        }
        const bool isKey = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
        if (isKey && (message.window == window_ || IsChild(window_, message.window)) && handleKey(message)) continue;
        TranslateMessage(&message);
        DispatchMessageA(&message);
    }
    return 0;
}

}   // namespace

bool canShowBoxes() {
    return boxes_are_tested || (presenting::presenter() && drawingIsThere());
}

int32_t showBox(HWND owner, const char* text, const char* caption, uint32_t style, std::span<const BoxButton> buttons,
                int32_t answerOfClosing) {
    return withinMemory(0,
                        [&] { return Box(owner, text ? text : "", caption, style, buttons, answerOfClosing).wait(); });
}

}   // namespace platform

void testing_platform::showBoxes(bool show) {
    platform::boxes_are_tested = show;
}
