// Windows beside FLTK's, on the same display: scrolling a long text, repainting many controls, opening and closing a window.
//
// Each round ends when the display has been told; a window is closed when the window manager has shown it.

#include <cstdio>
#include <string>

#include "../measure.h"
#include "platform/controls.h"
#include "platform/near_stack.h"
#include "platform/presenter.h"
#include "platform/window.h"
#include "platform/windows/showing.h"
#include "rival.h"

namespace {

HWND window, editor;

void open(int32_t width, int32_t height) {
    static const bool registered = [] {
        const WNDCLASSA plain{.name = "bench", .procedure = DefWindowProcA, .background = COLOR_BTNFACE + 1};
        return RegisterClassA(&plain) != 0;
    }();
    static_cast<void>(registered);
    window = CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 0, 0, width, height, 0, 0, nullptr,
                             nullptr);
}

void show() {
    ShowWindow(window, SW_SHOW);
    RedrawWindow(window, nullptr, 0, RDW_UPDATENOW | RDW_ALLCHILDREN);
    platform::windows::showPixels();
}

void openEditor(const std::string& text) {
    open(640, 480);
    editor = CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE | WS_VSCROLL | ES_MULTILINE | ES_AUTOVSCROLL, 0, 0,
                             632, 450, window, 1, nullptr, nullptr);
    SendMessageA(editor, EM_LIMITTEXT, 0, 0);
    SetWindowTextA(editor, text.c_str());
    show();
}

void scrollEditorTo(int line) {
    SendMessageA(editor, EM_LINESCROLL, 0, line - SendMessageA(editor, EM_GETFIRSTVISIBLELINE, 0, 0));
    UpdateWindow(editor);
    platform::windows::showPixels();
}

void openControls(int count) {
    open(1000, 500);
    for (int i = 0; i < count; ++i)
        CreateWindowExA(0, "button", "Push", WS_CHILD | WS_VISIBLE, i / 20 * 40, i % 20 * 24, 38, 22, window, 1,
                        nullptr, nullptr);
    show();
}

void repaintControls() {
    RedrawWindow(window, nullptr, 0, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN | RDW_UPDATENOW);
    platform::windows::showPixels();
}

void close() {
    DestroyWindow(window);
}

void report(const char* job, Compared times) {
    std::printf("%-36s %9.1f us %9.1f us %8.2f\n", job, times.ours / 1000, times.rival / 1000, times.ratio());
}

void measure() {
    constexpr int lines = 100'000, rounds = 9, times = 200;
    std::string text;
    for (int i = 0; i < lines; ++i) text += "Line " + std::to_string(i) + " of a text that is long enough\r\n";

    std::printf("%-36s %12s %12s %8s\n", "", "ours", "FLTK", "ratio");
    const auto many = [](auto job) {
        return [=] {
            for (int i = 0; i < times; ++i) job(i);
        };
    };
    openEditor(text);
    rival::openEditor(text);
    report("scroll 100,000 lines by 3",
           compareInTurns(rounds, times, many([](int i) { scrollEditorTo(50'000 + 3 * i); }),
                          many([](int i) { rival::scrollEditorTo(50'000 + 3 * i); })));
    close();
    rival::closeEditor();

    openControls(500);
    rival::openControls(500);
    report("repaint 500 controls", compareInTurns(rounds, times, many([](int) { repaintControls(); }),
                                                  many([](int) { rival::repaintControls(); })));
    close();
    rival::closeControls();

    constexpr int openings = 10;
    report("open and close 100 controls", compareInTurns(
                                              rounds, openings,
                                              [] {
                                                  for (int i = 0; i < openings; ++i) {
                                                      rival::startAwaiting();
                                                      openControls(100);
                                                      rival::awaitWindow();
                                                      close();
                                                  }
                                              },
                                              [] {
                                                  for (int i = 0; i < openings; ++i)
                                                      rival::openControls(100), rival::closeControls();
                                              }));
    rival::finish();
}

}   // namespace

int main() {
    if (!platform::presenting::presenter()) {
        std::puts("There is no display.");
        return 1;
    }
    onNearStack([] { measure(); });
    return 0;
}
