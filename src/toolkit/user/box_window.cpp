// A message box as a window: icon, text, and a row of buttons.
//
// It is a dialog like any other, made without a template, since its size depends on the text.

#include "toolkit/user/box_window.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/late/late.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/dialog_window.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/presenter.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "toolkit/windows/activation.h"

namespace platform {

namespace {

constexpr int32_t margin = 16, gap = 12, button_gap = 8, button_width = 88, button_height = 26, widest_text = 480;

bool boxes_are_tested = false;

// Events go on while a box waits, and what is to be said then stands above it. But one that is asked for while another is being made tells
// that memory has run out, and so does a high pile.
constexpr uint32_t highest_pile = 8;
thread_local uint32_t pile_height = 0;
thread_local HWND top_box = 0;
thread_local bool is_making_box = false;

struct Layout {
    SIZE inside;
    RECT icon, text;   // empty: none
    POINT firstButton;
};

RECT measured(const char* text, int32_t width) {
    const Measuring screen(0, messageFont());
    RECT words{0, 0, width, 0};
    DrawTextA(screen, text, -1, &words, DT_CALCRECT | DT_WORDBREAK | DT_EDITCONTROL | DT_EXPANDTABS | DT_NOPREFIX);
    return words;
}

// `room` is what the screen has inside the frame. A text that is too long for it is cut, so that the buttons can be reached.
Layout layOut(const char* text, bool hasIcon, size_t buttons, SIZE room) {
    const int32_t iconSize = hasIcon ? GetSystemMetrics(SM_CXICON) : 0, left = margin + (hasIcon ? iconSize + gap : 0);
    const int32_t highest = room.cy - (2 * margin + gap + button_height);
    RECT words = measured(text, widest_text);
    if (words.height() > highest) words = measured(text, std::max(widest_text, room.cx - left - margin));
    words.bottom = std::min(words.bottom, highest);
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

struct Box {
    const char *text, *caption;
    uint32_t style;
    std::span<const BoxButton> buttons;
    int32_t answerOfClosing;   // 0: it can't be closed without a choice
};

HWND add(HWND box, const char* className, const char* text, uint32_t style, const RECT& place, int32_t id) {
    const HWND control =
        CreateWindowExA(0, className, text, WS_CHILD | WS_VISIBLE | style, place.left, place.top, place.width(),
                        place.height(), box, static_cast<uint32_t>(id), nullptr, nullptr);
    SendMessageA(control, WM_SETFONT, messageFont(), 0);
    return control;
}

intptr_t boxProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_INITDIALOG) {
        const Box& box = *reinterpret_cast<const Box*>(value);
        const size_t chosen = std::min<size_t>(box.style >> 8 & 0xF, box.buttons.size() - 1);
        SetWindowLongA(window, DWL_USER, box.answerOfClosing);
        windows::rememberFocus(GetDlgItem(window, box.buttons[chosen].answer));
    }
    if (message != WM_COMMAND) return 0;
    const int32_t id = lowHalf(static_cast<intptr_t>(word));
    if (id == IDCANCEL && presenting::isDisplayLost()) return EndDialog(window, 0);   // it is asked elsewhere
    const auto answer = id == IDCANCEL ? static_cast<int32_t>(GetWindowLongA(window, DWL_USER)) : id;
    return answer && EndDialog(window, answer);
}

HWND makeBox(HWND owner, const Box& box) {
    const uint32_t icon = iconOf(box.style);
    const uint32_t frame = WS_POPUP | WS_CAPTION | (box.answerOfClosing ? WS_SYSMENU : 0);
    const RECT work = workArea();
    RECT edges{};
    AdjustWindowRectEx(&edges, frame, 0, WS_EX_DLGMODALFRAME);
    const Layout layout =
        layOut(box.text, icon != 0, box.buttons.size(), {work.width() - edges.width(), work.height() - edges.height()});
    const RECT place{0, 0, layout.inside.cx + edges.width(), layout.inside.cy + edges.height()};
    RECT around = work;
    if (IsWindowVisible(owner)) GetWindowRect(owner, &around);
    const auto within = [](int32_t at, int32_t size, int32_t from, int32_t to) {
        return std::max(std::min(at, to - size), from);
    };
    const int32_t x = within(around.left + (around.width() - place.width()) / 2, place.width(), work.left, work.right);
    const int32_t y =
        within(around.top + (around.height() - place.height()) / 2, place.height(), work.top, work.bottom);
    const HWND window = CreateWindowExA(WS_EX_DLGMODALFRAME, dialogs::class_name, box.caption, frame, x, y,
                                        place.width(), place.height(), owner, 0, nullptr, nullptr);
    if (!window) return 0;
    SetWindowLongA(window, DWL_DLGPROC, reinterpret_cast<intptr_t>(boxProcedure));
    if (icon == IDI_HAND || icon == IDI_EXCLAMATION) dialogs::setWord(window, dialogs::warning_word, GetTickCount());
    if (icon) {
        const HWND picture = add(window, "static", "", SS_ICON, layout.icon, -1);
        SendMessageA(picture, STM_SETICON, systemIcon(icon), 0);
    }
    add(window, "static", box.text, (box.style & MB_RIGHT ? SS_RIGHT : SS_LEFT) | SS_NOPREFIX | SS_EDITCONTROL,
        layout.text, -1);
    POINT at = layout.firstButton;
    for (const BoxButton& button : box.buttons) {
        add(window, "button", button.label, BS_PUSHBUTTON | WS_TABSTOP | (&button == box.buttons.data() ? WS_GROUP : 0),
            {at.x, at.y, at.x + button_width, at.y + button_height}, button.answer);
        at.x += button_width + button_gap;
    }
    return window;
}

}   // namespace

bool canShowBoxes() {
    return boxes_are_tested || (presenting::presenter() && drawingIsThere());
}

bool isBoxSeen() {
    return IsWindowVisible(top_box) && !presenting::isDisplayLost();
}

int32_t showBox(HWND owner, const char* text, const char* caption, uint32_t style, std::span<const BoxButton> buttons,
                int32_t answerOfClosing) {
    if (is_making_box || pile_height == highest_pile) return 0;
    struct OnPile {
        HWND below = top_box;
        OnPile() { ++pile_height; }
        ~OnPile() {
            --pile_height;
            top_box = below;
            is_making_box = false;
        }
    } pile;
    return withinMemory(0, [&] {
        HWND parent = dialogs::topOf(IsWindow(owner) ? owner : GetActiveWindow());
        if (IsWindowVisible(pile.below) && !IsWindowEnabled(parent)) parent = pile.below;   // that one waits
        const Box box{text ? text : "", caption ? caption : "", style, buttons, answerOfClosing};
        const auto make = [&] {
            is_making_box = true;
            top_box = makeBox(parent, box);
            is_making_box = false;
            return top_box;
        };
        const intptr_t answer = dialogs::runModal(parent, make, reinterpret_cast<intptr_t>(&box));
        if (answer > 0) return static_cast<int32_t>(answer);
        return top_box && !presenting::isDisplayLost() ? box_has_gone : 0;
    });
}

}   // namespace platform

void testing_platform::showBoxes(bool show) {
    platform::boxes_are_tested = show;
}
