/*
 * Drops down a grid of colours, ten in a row, and gives the chosen one to the toolbar's button.
 * The constructor gets the button's present colour, asks the owner whether "Transparent" should be
 * left out, and measures the letters, on which the size of the cells depends. layOut then makes
 * the cells in the order of the colours, so a cell's number is also the index for colorAt,
 * letters_ and namedColors. A choice changes the button first and is then told to the owner.
 */
#include "window/toolbars/choices.h"

#include <algorithm>

#include "controls/choices/colors.h"
#include "controls/classes.h"
#include "controls/dialog_helpers.h"
#include "controls/drawing_helpers.h"
#include "controls/fonts/fonts.h"
#include "controls/tooltip.h"
#include "foundation/process/attach.h"
#include "platform/resources.h"
#include "toolkit/contexts.h"
#include "window/toolbars/drop_down.h"

using namespace choices;

namespace {

constexpr uint32_t letters_text = 1022;   // a letter for each colour, or a blank
constexpr int32_t columns = 10;

// The brightest of the three parts decides: 0x0000FF has 255 and gets a black letter, 0x808080 has
// just 128 and gets a white one.
bool isLight(COLORREF color) {   // its letter is black
    return std::max({color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF}) > 128;
}

class ColorWell : public DropDown {
public:
    ColorWell(HWND window, KZ_WELL_CREATE& creation)
        : DropDown(window, control_classes::color_well_grid, creation.button),
          letters_(platform::findString(letters_text)) {
        readCustomColors();
        // Must come before tell, which sends color_ along. The creator gets the colour back in its
        // structure too.
        creation.color = color_ =
            static_cast<uint32_t>(FN_ToolItemGetColor(button().toolbar, button().owner, button().id));
        // Any answer but zero leaves the colour out.
        hasTransparent_ = !tell(well_hides_transparent);
        // Six points as pixels: at 96 dots per inch this is -8. A negative height means that of
        // the characters, without the leading.
        LOGFONTA font{.height = -6 * GetDeviceCaps(platform::WindowContext(0), LOGPIXELSY) / 72, .face = "Small Fonts"};
        font_ = shCreateFontIndirect(&font);
        const platform::Measuring screen(0, font_);
        for (const char& letter : letters_) {
            const SIZE size = platform::sizeOfLine(screen, {&letter, 1});
            // One size for both directions, the largest width or height of all letters, keeps the
            // cells square.
            letterSize_ = std::max({letterSize_, size.cx, size.cy});
        }
    }
    ~ColorWell() override { DeleteObject(font_); }

private:
    // With a letter size of 8, cells are 14 wide and start 18 apart, so cell 13 is at 58, 22. The
    // gap of 4 has room for the frames of two neighbours, 2 each.
    SIZE layOut(std::vector<Cell>& cells) override {
        const int32_t size = letterSize_ + 6, step = letterSize_ + 10;
        const size_t count = color_count - (hasTransparent_ ? 0 : 1);   // it is the last one
        for (size_t i = 0; i < count; ++i) {
            const auto index = static_cast<int32_t>(i);
            const int32_t x = 4 + index % columns * step, y = 4 + index / columns * step;
            cells.push_back({{x, y, x + size, y + size}, static_cast<uint32_t>(i)});
        }
        // A colour that isn't in the grid selects the first cell.
        size_t selected = 0;
        while (selected < count && colorAt(selected) != color_) ++selected;
        select(selected < count ? selected : 0);
        // The height is always that of seven rows, 7 steps and a margin of 4, whatever the count.
        return {columns * letterSize_ + 104, 7 * letterSize_ + 74};
    }

    void paint(HDC context, const RECT& part) override {
        const int32_t saved = SaveDC(context);
        SelectObject(context, font_);
        SetBkMode(context, TRANSPARENT);
        for (size_t i = 0; i < cells().size(); ++i) {
            const RECT& cell = cells()[i].place;
            // The frames lie up to 2 outside the cell, so they count when deciding what to
            // repaint.
            if (cell.grownBy(2, 2).within(part).isEmpty()) continue;
            const COLORREF color = FN_ResGetColor(colorAt(i)) & 0xFFFFFF;
            const Look look = lookOf(i);
            // Two rings mark the selected colour, one ring the colour under the pointer.
            if (look.isSelected) {
                const RECT outer = cell.grownBy(2, 2), inner = cell.grownBy(1, 1);
                osDrawEdge2D(context, &outer, COLOR_HIGHLIGHT, in_system_color | BF_RECT);
                osDrawEdge2D(context, &inner, COLOR_HIGHLIGHT, in_system_color | BF_RECT);
            } else if (look.isUnderPointer) {
                const RECT outer = cell.grownBy(2, 2);
                osDrawEdge2D(context, &outer, COLOR_HIGHLIGHT, in_system_color | BF_RECT);
            }
            osDrawEdge2D(context, &cell, COLOR_BTNSHADOW, in_system_color | BF_RECT);
            osDrawMiddle(context, &cell, color, BF_RECT, 2);
            if (letters_[i] == ' ') continue;
            RECT place = cell;
            SetTextColor(context, isLight(color) ? 0x000000 : 0xFFFFFF);
            DrawTextA(context, &letters_[i], 1, &place, DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX);
        }
        // Also takes font_ out of the context, as a font must not be selected anywhere when the
        // destructor deletes it.
        RestoreDC(context, saved);
    }

    std::string tipOf(size_t cell) override { return platform::findString(namedColors()[cell].name); }

    HWND makeTips() override {
        return CreateWindowExA(0, control_classes::tooltip, "", TTS_ALWAYSTIP, 0, 0, 0, 0, window(), 0,
                               process::libraryModule(), nullptr);
    }

    void choose(size_t cell) override {
        // Set before tell, whose message carries color_ to the owner.
        color_ = colorAt(cell);
        FN_ToolItemSetColor(button().toolbar, button().owner, button().id, color_);
        tell(well_chosen);
    }

    intptr_t tell(int32_t code) const {
        const auto id = static_cast<uint32_t>(GetDlgCtrlID(window()));
        const KZ_WELL_NOTIFY told{{window(), id, code}, color_};
        // Sent, not posted: the structure is a local and is gone after the return.
        return SendMessageA(button().owner, WM_NOTIFY, id, reinterpret_cast<intptr_t>(&told));
    }

    uint32_t color_ = 0;
    bool hasTransparent_ = true;
    HFONT font_ = 0;
    const std::string_view letters_;
    int32_t letterSize_ = 0;
};

}   // namespace

intptr_t KZWellProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return DropDown::procedure<ColorWell, KZ_WELL_CREATE>(window, message, word, value);
}

intptr_t KZWellChildProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return DropDown::gridProcedure(window, message, word, value);
}
