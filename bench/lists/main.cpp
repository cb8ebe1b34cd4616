// A list box with 100,000 items beside those of FLTK and GTK, on the same display: filling, finding, scrolling.

#include <cstdio>
#include <string>
#include <vector>

#include "../measure.h"
#include "../on_a_display.h"
#include "rivals.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "toolkit/windows/showing.h"

namespace {

HWND window, list;

// UpdateWindow paints now instead of when messages are next handled, so that the painting belongs
// to the job being timed.
void show() {
    UpdateWindow(list);
    platform::windows::showPixels();
}

void open() {
    const WNDCLASSA plain{.name = "bench", .procedure = DefWindowProcA, .background = COLOR_BTNFACE + 1};
    RegisterClassA(&plain);
    window = CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 308, 427, 0, 0, nullptr, nullptr);
    list = CreateWindowExA(0, "listbox", "", WS_CHILD | WS_VISIBLE | WS_VSCROLL | LBS_NOTIFY | LBS_NOINTEGRALHEIGHT, 0,
                           0, 300, 400, window, 1, nullptr, nullptr);
    show();
}

void fill(const std::vector<std::string>& texts) {
    // From the second round on, the time of a fill includes dropping the items of the round
    // before.
    SendMessageA(list, LB_RESETCONTENT, 0, 0);
    for (const std::string& text : texts) SendMessageA(list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(text.c_str()));
    show();
}

intptr_t find(const std::string& beginning) {
    // A start of -1 makes the search begin with the first item.
    return SendMessageA(list, LB_FINDSTRING, static_cast<uintptr_t>(-1), reinterpret_cast<intptr_t>(beginning.c_str()));
}

void scrollTo(int item) {
    SendMessageA(list, LB_SETTOPINDEX, static_cast<uintptr_t>(item), 0);
    show();
}

// The three take turns in each of nine rounds, so that a slow spell of the machine meets them all,
// and the medians drop the outliers. The ratio is against the faster rival: 20 us beside 25 and 10
// gives 2.00.
template <class Ours, class Fltk, class Gtk>
void compare(const char* job, int operations, Ours ours, Fltk fltk, Gtk gtk) {
    std::vector<double> times[3];
    for (int round = 0; round < 9; ++round) {
        times[0].push_back(nanoseconds(ours) / operations);
        times[1].push_back(nanoseconds(fltk) / operations);
        times[2].push_back(nanoseconds(gtk) / operations);
    }
    const double own = median(times[0]), first = median(times[1]), second = median(times[2]);
    std::printf("%-24s %10.1f us %10.1f us %10.1f us %8.2f\n", job, own / 1000, first / 1000, second / 1000,
                own / std::min(first, second));
}

void measure() {
    constexpr int count = 100'000, scrolls = 200;
    std::vector<std::string> texts;
    // 7919 has no factor in common with 100,000, so each number comes exactly once, but out of
    // order: 0, 7919, 15838 and so on. The largest product, about 792 million, still fits an int.
    for (int i = 0; i < count; ++i) texts.push_back("Customer " + std::to_string(i * 7919 % count) + ", Lüneburg");
    // This is "Customer 92081, Lüneburg". No other item begins so, which makes the rivals' loops
    // go through the whole list.
    const std::string last = texts.back();
    open();
    fltk::open();
    gtk::open();
    std::printf("%-24s %13s %13s %13s %8s\n", "100,000 items", "ours", "FLTK", "GTK", "ratio");
    compare(
        "fill", 1, [&] { fill(texts); }, [&] { fltk::fill(texts); }, [&] { gtk::fill(texts); });
    compare(
        "find the last", 1, [&] { find(last); }, [&] { fltk::find(last); }, [&] { gtk::find(last); });
    const auto many = [](auto scroll) {
        // The scroll function is copied into the closure, as the parameter is gone when it runs. A
        // round goes from item 50,000 to 50,597, and the next one begins with the jump back.
        return [=] {
            for (int i = 0; i < scrolls; ++i) scroll(50'000 + 3 * i);
        };
    };
    compare("scroll by 3", scrolls, many(scrollTo), many(fltk::scrollTo), many(gtk::scrollTo));
    gtk::close();
    fltk::close();
    DestroyWindow(window);
}

}   // namespace

int main() {
    return measureOnDisplay(measure);
}
