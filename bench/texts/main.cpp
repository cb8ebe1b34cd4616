// A text of 1 MB in a control for rich text, beside that of GTK on the same display: loaded, scrolled from end to end, typed into.

#include <cstdio>
#include <string>

#include "../measure.h"
#include "../on_a_display.h"
#include "platform/module.h"
#include "rival.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "toolkit/windows/showing.h"

namespace {

// Set once by open() and used by the functions below; destroying window at the end takes its child
// letter along.
HWND window, letter;

void show() {
    UpdateWindow(letter);
    platform::windows::showPixels();
}

void open() {
    const WNDCLASSA plain{.name = "bench", .procedure = DefWindowProcA, .background = COLOR_BTNFACE + 1};
    RegisterClassA(&plain);
    // Loaded before the class KZRTC80 is asked for below. The handle is not kept, so the library
    // stays until the process ends.
    LoadLibraryA("kzrtc80.dll");
    window = CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 608, 527, 0, 0, nullptr, nullptr);
    letter = CreateWindowExA(0, "KZRTC80", "", WS_CHILD | WS_VISIBLE, 0, 0, 600, 500, window, 1, nullptr, nullptr);
    SetFocus(letter);
    show();
}

void load(const std::string& text) {
    SetWindowTextA(letter, text.c_str());
    show();
}

constexpr uint32_t line_count = 3007, move_caret = 3056;

void scrollTo(int step, int steps) {
    const auto lines = SendMessageA(letter, line_count, 0, 0);
    SendMessageA(letter, move_caret, 0, std::max<intptr_t>(lines * step / steps, 1));
    show();
}

void type(const char* text) {
    // Only the first character is sent. Without the cast a char above 127 could be negative and
    // would widen to a huge word.
    SendMessageA(letter, WM_CHAR, static_cast<uint8_t>(*text), 0);
    show();
}

std::string megabyte() {
    constexpr const char* words[] = {"order",  "arrived", "yesterday", "with", "a",
                                     "letter", "that",    "nobody",    "had",  "expected"};
    std::string text;
    for (unsigned i = 0; text.size() < 1'000'000; ++i) {
        // As 7 and 10 share no factor, ten turns use each word once: 0, 7, 4, 1 and so on. In
        // every other ten the lowest bit is flipped, which gives 1, 6, 5, 0; the index stays
        // within 0 to 9.
        text += words[i * 7 % 10 ^ (i / 10 & 1)];
        text += i % 60 == 59 ? "\n" : " ";
    }
    return text;
}

void tell(const char* job, const Compared& times) {
    std::printf("%-24s %10.1f us %10.1f us %8.2f\n", job, times.ours / 1000, times.rival / 1000, times.ratio());
}

void measure() {
    constexpr int rounds = 7, steps = 100;
    const std::string text = megabyte();
    open();
    gtk::open();
    std::printf("%-24s %13s %13s %8s\n", "1 MB of text", "ours", "GTK", "ratio");
    tell("load", compareInTurns(
                     rounds, 1, [&] { load(text); }, [&] { gtk::load(text); }));
    const auto repeated = [](auto work) {
        return [=] {
            for (int step = 1; step <= steps; ++step) work(step);
        };
    };
    tell("scroll by a hundredth", compareInTurns(rounds, steps, repeated([](int step) { scrollTo(step, steps); }),
                                                 repeated([](int step) { gtk::scrollTo(step, steps); })));
    // Scrolling has left the caret at the end; from the middle, each letter typed has half of the
    // text behind it.
    scrollTo(1, 2);
    gtk::goToMiddle();
    tell("type a letter",
         compareInTurns(rounds, steps, repeated([](int) { type("x"); }), repeated([](int) { gtk::type("x"); })));
    gtk::close();
    DestroyWindow(window);
}

}   // namespace

int main() {
    return measureOnDisplay(measure);
}
