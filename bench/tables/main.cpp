// A list view of 100,000 rows with three columns, and a Rowscape, beside the list of GTK on the same display: filling, sorting, scrolling.

#include <cstdio>

#include "../measure.h"
#include "../on_a_display.h"
#include "controls/classes.h"
#include "controls/views/list_view.h"
#include "grid.h"
#include "platform/text.h"
#include "rival.h"
#include "toolkit/window.h"
#include "toolkit/windows/showing.h"

namespace {

HWND window, list;
// Not a copy: the vector has to live as long as the list may ask for texts.
const std::vector<Row>* shown;

// The parent has the texts, and an item's value is the number of its row.
intptr_t procedure(HWND parent, uint32_t message, uintptr_t word, intptr_t value) {
    // The list asks for a text when it needs one. It gets a pointer into `shown` and no copy; the
    // cast only satisfies the type of the field. The item's value still names the right row after
    // sorting, when its position no longer does.
    if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(value)->code == LVN_GETDISPINFOA) {
        LVITEMA& item = reinterpret_cast<NMLVDISPINFO*>(value)->item;
        item.text =
            const_cast<char*>((*shown)[static_cast<size_t>(item.value)][static_cast<size_t>(item.subItem)].c_str());
        return 0;
    }
    return DefWindowProcA(parent, message, word, value);
}

intptr_t send(uint32_t message, uintptr_t word = 0, const void* record = nullptr) {
    return SendMessageA(list, message, word, reinterpret_cast<intptr_t>(record));
}

void show() {
    UpdateWindow(list);
    platform::windows::showPixels();
}

// Has to run before `grid::open`, which creates its window with the class registered here.
void open() {
    const WNDCLASSA plain{.name = "bench", .procedure = procedure, .background = COLOR_BTNFACE + 1};
    RegisterClassA(&plain);
    window = CreateWindowExA(0, "bench", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 408, 427, 0, 0, nullptr, nullptr);
    list = CreateWindowExA(0, control_classes::list_view, "", WS_CHILD | WS_VISIBLE | LVS_REPORT, 0, 0, 400, 400,
                           window, 1, nullptr, nullptr);
    for (uintptr_t each = 0; each < 3; ++each) {
        char title[] = "Heading";
        const LVCOLUMNA column{LVCF_TEXT | LVCF_WIDTH, 0, 125, title, 0, 0};
        send(LVM_INSERTCOLUMNA, each, &column);
    }
    show();
}

void fill(const std::vector<Row>& rows) {
    // Set before the first item is inserted, as from then on the list may ask for texts.
    shown = &rows;
    send(LVM_DELETEALLITEMS);
    LVITEMA item{};
    item.mask = LVIF_TEXT | LVIF_PARAM;
    item.text = LPSTR_TEXTCALLBACK;
    for (; item.item < static_cast<int32_t>(rows.size()); ++item.item) {
        item.value = item.item;
        send(LVM_INSERTITEMA, 0, &item);
    }
    show();
}

// Copies of all texts, as GTK keeps them.
void fillWithCopies(const std::vector<Row>& rows) {
    // `shown` stays as it is, although `compareRows` reads it. So `fill` has to have run before
    // the list is sorted.
    send(LVM_DELETEALLITEMS);
    LVITEMA item{};
    for (const Row& row : rows) {
        item.mask = LVIF_TEXT | LVIF_PARAM;
        item.value = item.item;
        // The loop over the other columns leaves `subItem` at 3 and `text` at the last column, so
        // both are set anew for each row.
        item.subItem = 0;
        item.text = const_cast<char*>(row[0].c_str());
        send(LVM_INSERTITEMA, 0, &item);
        for (item.subItem = 1; item.subItem < 3; ++item.subItem) {
            item.text = const_cast<char*>(row[static_cast<size_t>(item.subItem)].c_str());
            send(LVM_SETITEMTEXTA, static_cast<uintptr_t>(item.item), &item);
        }
        ++item.item;
    }
    show();
}

// `first` and `second` are the items' values, thus row numbers. The column counts from 1 so that
// its sign can carry the direction, which 0 couldn't: -1 is the first column descending, 3 the
// third ascending.
int32_t compareRows(intptr_t first, intptr_t second, intptr_t column) {
    const auto place = static_cast<size_t>(column < 0 ? -column : column) - 1;
    const int32_t order = lstrcmpA((*shown)[static_cast<size_t>(first)][place].c_str(),
                                   (*shown)[static_cast<size_t>(second)][place].c_str());
    return column < 0 ? -order : order;
}

void sort(int column, bool descending) {
    KZListView_SortItems(list, compareRows, descending ? -column - 1 : column + 1);
    show();
}

void scrollTo(int row) {
    // The message takes the kind of rectangle wanted from the field `left` and then overwrites the
    // record.
    RECT place{LVIR_BOUNDS, 0, 0, 0};
    send(LVM_GETITEMRECT, static_cast<uintptr_t>(row), &place);
    // `top` is relative to what is visible now, and so is the distance to scroll. For a row at
    // 5020 it's 5000, which leaves the row 20 pixels below the upper edge.
    SendMessageA(list, LVM_SCROLL, 0, place.top - 20);
    show();
}

// Runs both sides in turns for seven rounds. `operations` is how many steps one call does, so that
// the line shows the time of a single step; dividing by 1000 makes microseconds of nanoseconds.
template <class Ours, class Gtk>
void compare(const char* job, int operations, Ours ours, Gtk gtk) {
    const Compared times = compareInTurns(7, operations, ours, gtk);
    std::printf("%-24s %10.1f us %10.1f us %8.2f\n", job, times.ours / 1000, times.rival / 1000, times.ratio());
}

void measure() {
    constexpr int count = 100'000, steps = 400;
    std::vector<Row> rows;
    // 7919 and 100,000 have no common factor, so each customer number occurs once, in a scattered
    // order: 0, 7919, 15838 and so on. Sorting thus has real work. The largest product,
    // 791,892,081, fits an `int`.
    for (int i = 0; i < count; ++i)
        rows.push_back({"Customer " + std::to_string(i * 7919 % count), "Lüneburg " + std::to_string(i % 97),
                        std::to_string(i * 31 % 10007) + ",50"});
    open();
    gtk::open();
    std::printf("%-24s %13s %13s %8s\n", "100,000 rows", "ours", "GTK", "ratio");
    compare(
        "fill with copies", 1, [&] { fillWithCopies(rows); }, [&] { gtk::fill(rows); });
    compare(
        "fill, texts on demand", 1, [&] { fill(rows); }, [&] { gtk::fill(rows); });
    // Each side has its own flag, flipped at each call, so that no round sorts a list already in
    // the wanted order.
    bool down = false, gtkDown = false;
    compare(
        "sort", 1, [&] { sort(0, down = !down); }, [&] { gtk::sort(0, gtkDown = !gtkDown); });
    // Makes a job of 400 scrolls from any function that takes a row: 0, 250, 500 and on to 99,750.
    const auto fromEndToEnd = [](auto scroll) {
        return [=] {
            for (int step = 0; step < steps; ++step) scroll(step * (count / steps));
        };
    };
    compare("scroll by 250 rows", steps, fromEndToEnd(scrollTo), fromEndToEnd(gtk::scrollTo));
    if (grid::open()) {
        compare(
            "Rowscape: fill", 1, [&] { grid::fill(rows); }, [&] { gtk::fill(rows); });
        // `grid::sort` needs no flag, since each click on the heading reverses the order by
        // itself.
        compare("Rowscape: sort", 1, grid::sort, [&] { gtk::sort(0, gtkDown = !gtkDown); });
        compare("Rowscape: scroll", steps, fromEndToEnd([](int row) { grid::scrollTo(row, count); }),
                fromEndToEnd(gtk::scrollTo));
        grid::close();
    }
    gtk::close();
    DestroyWindow(window);
}

}   // namespace

int main() {
    return measureOnDisplay(measure);
}
