// A tree of 100,000 items beside that of GTK, on the same display: opened whole, and scrolled from end to end.

#include <cstdio>
#include <string>

#include "../measure.h"
#include "../on_a_display.h"
#include "controls/classes.h"
#include "controls/views/tree_view.h"
#include "rival.h"
#include "toolkit/window.h"
#include "toolkit/windows/showing.h"

namespace {

// This makes 100 * (1 + 90 * 11) = 99,100 items, the 100,000 of the heading in round numbers.
constexpr int outer = 100, inner = 90, leaves = 10, items = outer * (1 + inner * (1 + leaves));

HWND window, tree;

// Item handles travel as plain integers in both directions, which is why collapse() can pass a
// result on as the next value.
intptr_t send(uint32_t message, uintptr_t word = 0, intptr_t value = 0) {
    return SendMessageA(tree, message, word, value);
}

void show() {
    UpdateWindow(tree);
    platform::windows::showPixels();
}

HTREEITEM add(HTREEITEM parent, const char* kind, int number) {
    std::string label = kind + std::to_string(number);
    // The item's text goes by pointer; label outlives the message, since SendMessageA returns only
    // when it has been handled.
    const TVINSERTSTRUCTA inserted{parent, TVI_LAST, {.mask = TVIF_TEXT, .text = label.data()}};
    return static_cast<HTREEITEM>(send(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&inserted)));
}

void open() {
    const WNDCLASSA plain{.name = "bench", .procedure = DefWindowProcA, .background = COLOR_BTNFACE + 1};
    RegisterClassA(&plain);
    window = CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 408, 427, 0, 0, nullptr, nullptr);
    tree = CreateWindowExA(0, control_classes::tree_view, "",
                           WS_CHILD | WS_VISIBLE | TVS_HASLINES | TVS_HASBUTTONS | TVS_LINESATROOT, 0, 0, 400, 400,
                           window, 1, nullptr, nullptr);
    for (int i = 0; i < outer; ++i) {
        const HTREEITEM region = add(0, "Region ", i);
        for (int j = 0; j < inner; ++j) {
            const HTREEITEM customer = add(region, "Customer ", j);
            for (int k = 0; k < leaves; ++k) add(customer, "Order ", k);
        }
    }
    show();
}

void expand() {
    KZTreeView_ExpandAll(tree, 0);
    show();
}

void collapse() {
    // Customers are collapsed before their region. Collapsing the region alone would hide them but
    // leave them marked as expanded, and the next expand() would have less to do. Orders have no
    // children and are not visited.
    for (auto item = send(TVM_GETNEXTITEM, TVGN_ROOT); item; item = send(TVM_GETNEXTITEM, TVGN_NEXT, item)) {
        for (auto each = send(TVM_GETNEXTITEM, TVGN_CHILD, item); each; each = send(TVM_GETNEXTITEM, TVGN_NEXT, each))
            send(TVM_EXPAND, TVE_COLLAPSE, each);
        send(TVM_EXPAND, TVE_COLLAPSE, item);
    }
    show();
}

void scrollTo(int row) {
    // The kind of scrolling is in the low 16 bits and the row above them: row 300 gives
    // 0x012C0004.
    SendMessageA(tree, WM_VSCROLL, static_cast<uintptr_t>(SB_THUMBPOSITION | row << 16), 0);
    show();
}

void tell(const char* job, const Compared& times) {
    std::printf("%-24s %10.1f us %10.1f us %8.2f\n", job, times.ours / 1000, times.rival / 1000, times.ratio());
}

void measure() {
    constexpr int rounds = 7, steps = 200, reached = 60'000;   // a scroll message has 16 bits for the place
    open();
    gtk::open(outer, inner, leaves);
    std::printf("%-24s %13s %13s %8s\n", "100,000 items", "ours", "GTK", "ratio");
    std::vector<double> ours, theirs;
    for (int round = 0; round < rounds; ++round) {
        // Timed one by one here, because the collapsing between two rounds must stay out of the
        // times.
        ours.push_back(nanoseconds(expand));
        theirs.push_back(nanoseconds(gtk::expand));
        // After the last round both trees stay open, as the scrolling below needs their rows.
        if (round + 1 == rounds) break;
        collapse();
        gtk::collapse();
    }
    tell("open whole", {median(ours), median(theirs)});
    const auto fromEndToEnd = [](auto scroll) {
        return [=] {
            // Each step is 60,000 / 200 = 300 rows, so the places run from 0 to 59,700.
            for (int step = 0; step < steps; ++step) scroll(step * (reached / steps));
        };
    };
    // GTK gets the row as a share of all items: 59,700 of 99,100 is about 60 percent of the way
    // down.
    tell("scroll by 300 rows", compareInTurns(rounds, steps, fromEndToEnd(scrollTo),
                                              fromEndToEnd([](int row) { gtk::scrollTo(row, items); })));
    gtk::close();
    DestroyWindow(window);
}

}   // namespace

int main() {
    return measureOnDisplay(measure);
}
