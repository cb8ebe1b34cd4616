// Windows beside FLTK's, on the same display: scrolling a long text, repainting many controls, opening and closing a window.
//
// Each round ends when the display has been told; a window is closed when the window manager has shown it.

#include <array>
#include <cstdio>
#include <span>
#include <string>
#include <vector>

#include "../measure.h"
#include "../on_a_display.h"
#include "rival.h"
#include "toolkit/controls.h"
#include "toolkit/dialog.h"
#include "toolkit/window.h"
#include "toolkit/windows/showing.h"

namespace {

// One window is open at a time: each of the opening functions overwrites window, so close() has to
// come before the next.
HWND window, editor;

void open(int32_t width, int32_t height) {
    // A class name can be registered only once, but windows are opened many times; the static runs
    // this at the first call alone.
    static const bool registered = [] {
        const WNDCLASSA plain{.name = "bench", .procedure = DefWindowProcA, .background = COLOR_BTNFACE + 1};
        return RegisterClassA(&plain) != 0;
    }();
    static_cast<void>(registered);
    // Created hidden, so that nothing is painted until show() finds all children in place. The
    // clipping keeps the background from being painted beneath them.
    window = CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 0, 0, width, height, 0, 0, nullptr,
                             nullptr);
}

void show() {
    ShowWindow(window, SW_SHOW);
    // Nothing is invalidated here: this paints at once what showing the window has left to paint,
    // children included.
    RedrawWindow(window, nullptr, 0, RDW_UPDATENOW | RDW_ALLCHILDREN);
    platform::windows::showPixels();
}

void openEditor(const std::string& text) {
    open(640, 480);
    editor = CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE | WS_VSCROLL | ES_MULTILINE | ES_AUTOVSCROLL, 0, 0,
                             632, 450, window, 1, nullptr, nullptr);
    // Zero asks for the highest limit that the control allows; the text that measure() makes has
    // about 4.2 million characters.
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
    // Twenty to a column, as in rival::openControls: number 45 is in column 2, row 5, at 80, 120.
    // All share the identifier 1, since none is looked up.
    for (int i = 0; i < count; ++i)
        CreateWindowExA(0, "button", "Push", WS_CHILD | WS_VISIBLE, i / 20 * 40, i % 20 * 24, 38, 22, window, 1,
                        nullptr, nullptr);
    show();
}

// A template as the build makes them: push buttons, text fields and check boxes in turns.
std::vector<uint16_t> dialogOf(uint16_t count) {
    const auto halvesOf = [](uint32_t value) {
        return std::array{static_cast<uint16_t>(value), static_cast<uint16_t>(value >> 16)};
    };
    const auto [low, high] = halvesOf(WS_POPUP | WS_CAPTION | WS_SYSMENU);
    // Style, extended style, number of controls, place and size in dialog units, then a zero each
    // for no menu, the usual class and no title.
    std::vector<uint16_t> words{low, high, 0, 0, count, 0, 0, 400, 280, 0, 0, 0};
    for (uint16_t i = 0; i < count; ++i) {
        const uint16_t kind = i % 3 == 1 ? 0x81 : 0x80;   // an edit control, else a button
        // A check box is a button too, and differs from a push button in its style alone.
        const uint32_t look = i % 3 == 1 ? WS_BORDER : i % 3 == 2 ? BS_AUTOCHECKBOX : BS_PUSHBUTTON;
        const auto [styleLow, styleHigh] = halvesOf(WS_CHILD | WS_VISIBLE | WS_TABSTOP | look);
        const auto x = static_cast<uint16_t>(i / 10 * 40), y = static_cast<uint16_t>(i % 10 * 28);
        // An item has to begin at a multiple of four bytes. The header has 12 words and an item
        // 17, so the second item would begin at word 29 and gets a zero before it, which moves it
        // to 30.
        words.resize(words.size() + words.size() % 2);
        // 0xFFFF says that a number follows in place of a class name. The title ends with the
        // first of the last two zeros; the second stands for no creation data.
        words.insert(words.end(), {styleLow, styleHigh, 0, 0, x, y, 38, 14, i, 0xFFFF, kind, 'P', 'u', 's', 'h', 0, 0});
    }
    return words;
}

void openDialog() {
    // Built at the first call and kept, so that later openings don't spend time on it.
    static const std::vector<uint16_t> words = dialogOf(100);
    window = platform::createDialog(nullptr, std::as_bytes(std::span(words)), 0, nullptr, 0);
    show();
}

void repaintControls() {
    // Without RDW_UPDATENOW the painting would wait for a message loop, which doesn't run here,
    // and showPixels() would have nothing new.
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
    // The places run from 50,000 to 50,597. The first step of a later round jumps back by 597
    // lines, in both programs alike.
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
                                                      // Has to precede the opening: called after it, this
                                                      // could throw away the very event that awaitWindow()
                                                      // waits for, which would then block. FLTK's side
                                                      // needs no such pair, as its show() waits by itself.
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
    report("open and close a dialog of 100", compareInTurns(
                                                 rounds, openings,
                                                 [] {
                                                     for (int i = 0; i < openings; ++i) {
                                                         rival::startAwaiting();
                                                         openDialog();
                                                         rival::awaitWindow();
                                                         close();
                                                     }
                                                 },
                                                 [] {
                                                     for (int i = 0; i < openings; ++i)
                                                         rival::openDialog(100), rival::closeControls();
                                                 }));
    // Lets the display work off what FLTK has still queued before the measurement ends.
    rival::finish();
}

}   // namespace

int main() {
    return measureOnDisplay(measure);
}
