// Typing into a masked field beside an entry of GTK, on the same display: 10,000 keys, each of them seen before the next.

#include <cstdio>
#include <cstring>

#include "../measure.h"
#include "controls/masks/edit_mask.h"
#include "platform/near_stack.h"
#include "rival.h"
#include "toolkit/controls.h"
#include "toolkit/presenter.h"
#include "toolkit/window.h"
#include "toolkit/windows/showing.h"

namespace {

// The ten digits of one number, and what both fields have to show once they are typed.
constexpr const char *digits = "5551234567", *shown = "(555) 123-4567";
constexpr int keys = 10'000;

template <class Clear, class Type>
auto typing(Clear clear, Type type) {
    return [=] {
        for (int i = 0; i < keys; ++i) {
            // Starts a new number after ten digits, when the mask is full. As the count of keys is
            // a multiple of ten, the last number is complete when the texts are compared.
            if (i % 10 == 0) clear();
            type(digits[i % 10]);
        }
    };
}

int measure() {
    const WNDCLASSA plain{.name = "bench", .procedure = DefWindowProcA, .background = COLOR_BTNFACE + 1};
    RegisterClassA(&plain);
    const HWND window =
        CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 300, 100, 0, 0, nullptr, nullptr);
    // The field is created with this context, so the context is ended only after the window has
    // been destroyed.
    STG_CONTEXT* context = kzstg_begin(0);
    KZE_CREATEINFO info{.context = context, .mask = "(###) ###-####", .type = mask_string};
    const HWND field = CreateWindowExA(WS_EX_CLIENTEDGE, "KZEDIT80", "", WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL, 10, 10,
                                       200, 24, window, 1, nullptr, &info);
    gtk::open();
    // A key here is the message, the painting and the showing of the pixels, as the rival's type
    // also paints before it returns.
    const auto ours = typing([&] { KZE_FmtSetData(field, nullptr); },
                             [&](char digit) {
                                 SendMessageA(field, WM_CHAR, static_cast<uintptr_t>(digit), 0);
                                 UpdateWindow(field);
                                 platform::windows::showPixels();
                             });
    // Five rounds for each side; dividing by the number of keys gives the time of one key, with a
    // tenth of a clearing in it.
    const Compared time = compareInTurns(5, keys, ours, typing(gtk::clear, gtk::type));
    char text[40];
    GetWindowTextA(field, text, sizeof text);
    // The times can be compared only if both sides did the same work, so a wrong text on either
    // side is reported and makes the program return 1.
    const bool isSame = !std::strcmp(text, shown) && !std::strcmp(gtk::text(), shown);
    std::printf("a key: ours %.1f us, GTK %.1f us, ratio %.2f%s\n", time.ours / 1000, time.rival / 1000, time.ratio(),
                isSame ? "" : " (but they show different texts)");
    gtk::close();
    DestroyWindow(window);
    kzstg_end(context);
    return isSame ? 0 : 1;
}

}   // namespace

int main() {
    // Checked before any window is made, so that a machine without a display gets a message and
    // the exit code 1.
    if (!platform::presenting::presenter()) {
        std::puts("There is no display.");
        return 1;
    }
    int result = 0;
    // The work passed on returns nothing, so the exit code comes out through the captured
    // variable.
    onNearStack([&] { result = measure(); });
    return result;
}
