// Tables on 100 pages, beside the same pages made with Cairo alone.

#include <cairo-pdf.h>
#include <dlfcn.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <string>

#include "../measure.h"
#include "toolkit/font.h"
#include "toolkit/printer.h"

namespace {

// Lengths are in units of 1/600 inch, which is what the scale of 0.12 points in `rival` amounts
// to. 50 rows and 6 columns make a table 6000 units high and 4500 wide, or 720 by 540 points,
// which fits on the page of 595 by 842 points beside a margin of 150 units.
constexpr int pages = 100, rows = 50, columns = 6, row_height = 120, column_width = 750, rounds = 7;

// Rows are counted on through the document: page 2, row 3, column 4 gives "Cell 103/4". So all
// 30,000 texts of a document differ.
std::string cellText(int page, int row, int column) {
    return "Cell " + std::to_string(page * rows + row) + "/" + std::to_string(column);
}

void ours(const char* file) {
    const HDC printer = CreateDCA(nullptr, "PDF", nullptr, nullptr);
    const DOCINFOA info{sizeof info, "Tables", file, nullptr, 0};
    StartDocA(printer, &info);
    // A negative height means the height of the characters and not of the whole line, which makes
    // it comparable with `setSize` in `rival`: 83 units are about 10 points.
    const HFONT font = CreateFontA(-83, 0, 0, 0, FW_NORMAL, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
    SelectObject(printer, font);
    SetBkMode(printer, TRANSPARENT);
    for (int page = 0; page < pages; ++page) {
        StartPage(printer);
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                const std::string text = cellText(page, row, column);
                TextOutA(printer, column * column_width, row * row_height, text.data(), static_cast<int>(text.size()));
            }
            MoveToEx(printer, 0, (row + 1) * row_height, nullptr);
            LineTo(printer, columns * column_width, (row + 1) * row_height);
        }
        EndPage(printer);
    }
    if (EndDoc(printer) <= 0) std::puts("It could not be printed.");
    // The printer goes first: it still has the font selected, and a font in use by a device
    // context must not be deleted.
    DeleteDC(printer);
    DeleteObject(font);
}

// What the run time doesn't call itself.
template <class Function>
Function* cairoFunction(const char* name) {
    return reinterpret_cast<Function*>(dlsym(dlopen("libcairo.so.2", RTLD_NOW), name));
}

void rival(const char* file) {
    // `decltype` takes only the signature from Cairo's header, so these functions needn't be
    // linked. As the pointers are static, only the first call pays for looking them up.
    static auto* const create = cairoFunction<decltype(cairo_pdf_surface_create)>("cairo_pdf_surface_create");
    static auto* const select = cairoFunction<decltype(cairo_select_font_face)>("cairo_select_font_face");
    static auto* const setSize = cairoFunction<decltype(cairo_set_font_size)>("cairo_set_font_size");
    static auto* const show = cairoFunction<decltype(cairo_show_text)>("cairo_show_text");
    cairo_surface_t* surface = create(file, 595, 842);
    cairo_t* canvas = cairo_create(surface);
    cairo_scale(canvas, 0.12, 0.12);
    select(canvas, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    setSize(canvas, 83);
    cairo_set_line_width(canvas, 1);
    for (int page = 0; page < pages; ++page) {
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                // Cairo places a text by its baseline, `TextOutA` by its upper edge. Hence 225: 75
                // units below the top of the row, which is at 150.
                cairo_move_to(canvas, 150 + column * column_width, 225 + row * row_height);
                show(canvas, cellText(page, row, column).c_str());
            }
            cairo_move_to(canvas, 150, 150 + (row + 1) * row_height);
            cairo_line_to(canvas, 150 + columns * column_width, 150 + (row + 1) * row_height);
            cairo_stroke(canvas);
        }
        cairo_show_page(canvas);
    }
    cairo_destroy(canvas);
    // Finishing completes the PDF file, so that this work is part of the measured time.
    cairo_surface_finish(surface);
    cairo_surface_destroy(surface);
}

}   // namespace

int main() {
    char folder[] = "/tmp/pages-XXXXXX";
    if (!mkdtemp(folder)) return 1;
    const std::string first = std::string(folder) + "/ours.pdf", second = std::string(folder) + "/cairo.pdf";
    ours(first.c_str());   // opens the fonts
    const Compared pagesOfTables = compareInTurns(
        rounds, pages, [&] { ours(first.c_str()); }, [&] { rival(second.c_str()); });
    std::printf("a page of a table: %.0f us, with Cairo alone %.0f us, ratio %.2f\n", pagesOfTables.ours / 1000,
                pagesOfTables.rival / 1000, pagesOfTables.ratio());
    // Both files have to go first, as `rmdir` removes only an empty folder.
    unlink(first.c_str());
    unlink(second.c_str());
    rmdir(folder);
}
