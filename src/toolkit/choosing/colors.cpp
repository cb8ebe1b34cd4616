// Choosing a colour: from 48 usual ones, from 16 of the person's own, in a field of all hues, or by its three parts.
//
// In the field the hue changes across and its purity down; the bar below has the shades of what was chosen there.

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/within_memory.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

// Runs the colour dialog and hands back the chosen colour, along with the person's own colours,
// when it ends with OK. Whatever a person does, by a swatch, a number, the field or the bar, ends
// in choose, which stores the colour and has the field, the bar and the preview drawn again.
// Beside the colour stands its shade, which the caller of choose must set first, since the field
// and the bar are drawn from it. A colour given by a test answers the next call without any
// window.
constexpr uint16_t color_dialog = 60010;
constexpr int32_t columns = 8, basic_count = 48, custom_count = 16;
// The three number fields follow each other, so red + i reaches part i of a colour. The swatches
// take 800 to 847 and 900 to 915, and swatchOf relies on each run being unbroken.
enum Control : int32_t {
    red = 706,
    green,
    blue,
    add = 712,
    field = 770,
    bar,
    preview,
    basic_label = 780,
    custom_label,
    first_basic = 800,
    first_custom = 900
};

struct Shade {   // each from 0 to 1
    double hue = 0, purity = 0, light = 0;
};

// Works out each part from the light, moved up or down by at most range. Hue 0, purity 1 and light
// 0.5 give a range of 0.5: part(0) is clamped to -1 and becomes 255, while part(8) and part(4) are
// clamped to 1 and become 0, which is pure red.
COLORREF colorOf(const Shade& shade) {
    const double range = shade.purity * std::min(shade.light, 1 - shade.light);
    const auto part = [&](int32_t shift) {
        const double at = std::fmod(shift + shade.hue * 12, 12);
        return static_cast<uint8_t>(
            std::lround(255 * (shade.light - range * std::clamp(std::min(at - 3, 9 - at), -1.0, 1.0))));
    };
    return RGB(part(0), part(8), part(4));
}

// The way back from colorOf. RGB(0, 128, 0) has most and range 0.502 and light 0.251, so its
// purity is 1 and its hue 2 / 6, a third of the way round.
Shade shadeOf(COLORREF color) {
    const double r = (color & 0xFF) / 255.0, g = (color >> 8 & 0xFF) / 255.0, b = (color >> 16 & 0xFF) / 255.0;
    const double most = std::max({r, g, b}), least = std::min({r, g, b}), range = most - least;
    Shade shade{.light = (most + least) / 2};
    // A grey has no hue, and the divisions below would be by zero; hue and purity stay 0.
    if (range == 0) return shade;
    shade.purity = range / (1 - std::abs(2 * shade.light - 1));
    // Where red is strongest and blue exceeds green, the quotient is negative; adding 6 before
    // fmod brings it back into the circle. RGB(255, 0, 128) gives about 5.5, not -0.5.
    shade.hue = most == r ? std::fmod((g - b) / range + 6, 6) : most == g ? (b - r) / range + 2 : (r - g) / range + 4;
    shade.hue /= 6;
    return shade;
}

// The first column goes from white in row 0 to black in row 5. The other seven take one hue each
// and one light per row, so index 9 is row 1, column 1: hue 0 at light 0.7.
COLORREF basicColor(int32_t index) {   // greys first, then the hues from light to dark
    constexpr double hues[] = {0, 0.08, 0.15, 0.33, 0.5, 0.6, 0.79}, lights[] = {0.86, 0.7, 0.5, 0.4, 0.28, 0.17};
    const int32_t row = index / columns, column = index % columns;
    if (column == 0) return colorOf({.light = 1 - row / 5.0});
    return colorOf({hues[column - 1], 1, lights[row]});
}

// Holds the state of one open dialog. The record is only referred to, so it must outlive the
// window, and it is not written to until handOutCustomColors is called.
class ColorWindow {
public:
    explicit ColorWindow(CHOOSECOLORA& record) : record_(record) {
        for (int32_t i = 0; i < basic_count; ++i) swatches_.push_back(basicColor(i));
        for (int32_t i = 0; i < custom_count; ++i)
            swatches_.push_back(record.customColors ? record.customColors[i] & 0xFFFFFF : RGB(255, 255, 255));
    }

    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);
    COLORREF color() const { return color_; }
    // Called after OK alone, so a cancelled dialog leaves the caller's own colours as they were.
    void handOutCustomColors() const {
        if (record_.customColors) std::copy_n(swatches_.begin() + basic_count, custom_count, record_.customColors);
    }

private:
    void begin(HWND dialog);
    void makeSwatches(int32_t label, int32_t first, int32_t count, int32_t top);
    void choose(COLORREF color, bool withNumbers = true);
    void readNumbers();
    void draw(const DRAWITEMSTRUCT& item);
    void drawShades(const DRAWITEMSTRUCT& item, bool isField) const;
    bool follow(POINT point);              // the pointer in the field or the bar
    // Turns a control into an index in swatches_: 800 gives 0, and 900 gives 48, the first of the
    // person's own.
    int32_t swatchOf(int32_t id) const {   // -1 for another control
        if (id >= first_basic && id < first_basic + basic_count) return id - first_basic;
        return id >= first_custom && id < first_custom + custom_count ? id - first_custom + basic_count : -1;
    }

    CHOOSECOLORA& record_;
    HWND dialog_ = 0;
    std::vector<COLORREF> swatches_;   // the usual ones, then the person's own
    COLORREF color_ = 0;
    // Kept beside the colour because a colour can lose it: at light 1 everything is white, and
    // neither hue nor purity could be read back from that.
    Shade shade_;
    // The place among the person's own colours that is filled next, and the control (field or bar)
    // in which the button went down.
    int32_t nextCustom_ = 0, held_ = 0;
    bool isSetting_ = false;
};

// Lays the swatches out in rows of eight. Swatch 9 is in column 1 of row 1, so it begins at 24
// across and 14 below top, in dialog units, which MapDialogRect turns into pixels.
void ColorWindow::makeSwatches(int32_t label, int32_t first, int32_t count, int32_t top) {
    HWND before = GetDlgItem(dialog_, label);   // the keys come to them from there
    for (int32_t i = 0; i < count; ++i) {
        constexpr int32_t width = 14, height = 11, step_x = 17, step_y = 14;   // in dialog units
        RECT place{7 + i % columns * step_x, top + i / columns * step_y, 0, 0};
        place.right = place.left + width;
        place.bottom = place.top + height;
        MapDialogRect(dialog_, &place);
        // Only the first one starts a group and is a tab stop; Tab thus reaches the row of
        // swatches once, and the arrow keys move within it.
        const uint32_t style = WS_CHILD | WS_VISIBLE | BS_OWNERDRAW | (i == 0 ? WS_GROUP | WS_TABSTOP : 0);
        const HWND swatch =
            CreateWindowExA(0, "button", "", style, place.left, place.top, place.width(), place.height(), dialog_,
                            static_cast<uint32_t>(first + i), nullptr, nullptr);
        SetWindowPos(swatch, before, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        before = swatch;
    }
}

void ColorWindow::begin(HWND dialog) {
    dialog_ = dialog;
    makeSwatches(basic_label, first_basic, basic_count, 18);
    makeSwatches(custom_label, first_custom, custom_count, 115);
    // Without CC_RGBINIT the dialog starts with black, whatever result holds.
    const COLORREF first = record_.flags & CC_RGBINIT ? record_.result & 0xFFFFFF : 0;
    shade_ = shadeOf(first);
    choose(first);
}

// Does not touch shade_. The numbers are left alone when the change came from them, as writing
// them would disturb the person who is typing.
void ColorWindow::choose(COLORREF color, bool withNumbers) {
    color_ = color;
    // Setting the text of a field sends EN_CHANGE at once. Without this flag readNumbers would run
    // after the first part was written and mix it with the old other two.
    isSetting_ = true;
    for (int32_t i = 0; i < 3 && withNumbers; ++i)
        SetDlgItemTextA(dialog_, red + i, std::to_string(color >> 8 * i & 0xFF).c_str());
    isSetting_ = false;
    for (const int32_t each : {field, bar, preview}) InvalidateRect(GetDlgItem(dialog_, each), nullptr, 0);
}

void ColorWindow::readNumbers() {
    if (isSetting_) return;
    COLORREF color = 0;
    for (int32_t i = 0; i < 3; ++i) {
        char text[8] = "";
        GetDlgItemTextA(dialog_, red + i, text, sizeof text);
        // Text that is no number counts as 0, and 300 as 255, so a half-typed field still gives a
        // colour.
        color |= static_cast<COLORREF>(std::clamp(std::atoi(text), 0, 255)) << 8 * i;
    }
    shade_ = shadeOf(color);
    choose(color, false);
}

void ColorWindow::drawShades(const DRAWITEMSTRUCT& item, bool isField) const {
    const int32_t width = item.place.width(), height = item.place.height();
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const double across = static_cast<double>(x) / width, down = static_cast<double>(y) / height;
            const COLORREF color =
                colorOf(isField ? Shade{across, 1 - down, 0.5} : Shade{shade_.hue, shade_.purity, across});
            // A COLORREF has red in its lowest byte, a pixel of the bitmap has blue there, so the
            // two are swapped: 0x0000FF becomes 0xFF0000.
            pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)] =
                (color & 0xFF) << 16 | (color & 0xFF00) | color >> 16;
        }
    // The negative height makes the first row of pixels the top one.
    const BITMAPINFOHEADER header{sizeof header, width, -height, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    SetDIBitsToDevice(item.context, item.place.left, item.place.top, static_cast<uint32_t>(width),
                      static_cast<uint32_t>(height), 0, 0, 0, static_cast<uint32_t>(height), pixels.data(), &header, 0);
    const auto x = static_cast<int32_t>((isField ? shade_.hue : shade_.light) * (width - 1)),
               y = static_cast<int32_t>((1 - shade_.purity) * (height - 1));
    RECT mark = isField ? RECT{x - 3, y - 3, x + 4, y + 4} : RECT{x - 2, 0, x + 3, height};
    FrameRect(item.context, &mark, GetSysColorBrush(COLOR_WINDOW));
    mark = mark.grownBy(-1, -1);
    FrameRect(item.context, &mark, GetSysColorBrush(COLOR_WINDOWTEXT));
}

void ColorWindow::draw(const DRAWITEMSTRUCT& item) {
    const auto id = static_cast<int32_t>(item.controlId);
    if (id == field || id == bar) return drawShades(item, id == field);
    const int32_t swatch = swatchOf(id);
    // What is neither field, bar nor swatch is the preview and shows the current colour.
    const COLORREF color = swatch < 0 ? color_ : swatches_[static_cast<size_t>(swatch)];
    fill(item.context, item.place, color);
    const bool isChosen = item.state & ODS_FOCUS;
    FrameRect(item.context, &item.place, GetSysColorBrush(isChosen ? COLOR_HIGHLIGHT : COLOR_BTNSHADOW));
    if (!isChosen) return;
    RECT line = item.place.grownBy(-1, -1);
    FrameRect(item.context, &line, GetSysColorBrush(COLOR_HIGHLIGHT));
    line = line.grownBy(-1, -1);
    FrameRect(item.context, &line, GetSysColorBrush(COLOR_WINDOW));
}

// Works on the control in held_, which must be set before. Positions are clamped, so dragging
// beyond an edge stays at the end of the range.
bool ColorWindow::follow(POINT point) {
    const RECT place = mapped(windowPlace(GetDlgItem(dialog_, held_)), 0, dialog_);
    const double across = std::clamp((point.x - place.left) / (place.width() - 1.0), 0.0, 1.0);
    const double down = std::clamp((point.y - place.top) / (place.height() - 1.0), 0.0, 1.0);
    if (held_ == bar) {
        shade_.light = across;
    } else {
        shade_.hue = across;
        shade_.purity = 1 - down;
        if (shade_.light < 0.05 || shade_.light > 0.95) shade_.light = 0.5;   // else it would stay black or white
    }
    choose(colorOf(shade_));
    return true;
}

intptr_t ColorWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    const auto id = static_cast<int32_t>(lowHalf(static_cast<intptr_t>(word)));
    switch (message) {
    case WM_INITDIALOG: begin(dialog); return 1;
    case WM_DRAWITEM: draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(value)); return 1;
    case WM_LBUTTONDOWN:
        for (const int32_t each : {field, bar})
            if (ChildWindowFromPoint(dialog, pointOf(value)) == GetDlgItem(dialog, each)) {
                held_ = each;
                // With the capture the dialog hears of moves outside itself too, and WM_MOUSEMOVE
                // takes having it as the sign that a drag is going on.
                SetCapture(dialog);
                return follow(pointOf(value));
            }
        return 0;
    case WM_MOUSEMOVE: return GetCapture() == dialog && follow(pointOf(value));
    case WM_LBUTTONUP: return GetCapture() == dialog && ReleaseCapture();
    case WM_COMMAND: break;
    default: return 0;
    }
    if (id == IDOK || id == IDCANCEL) return EndDialog(dialog, id);
    if (id >= red && id <= blue && highHalf(static_cast<intptr_t>(word)) == EN_CHANGE) readNumbers();
    if (const int32_t swatch = swatchOf(id); swatch >= 0) {
        shade_ = shadeOf(swatches_[static_cast<size_t>(swatch)]);
        choose(swatches_[static_cast<size_t>(swatch)]);
    }
    if (id == add) {
        swatches_[static_cast<size_t>(basic_count + nextCustom_)] = color_;
        InvalidateRect(GetDlgItem(dialog, first_custom + nextCustom_), nullptr, 0);
        // After the sixteenth the first is replaced again.
        nextCustom_ = (nextCustom_ + 1) % custom_count;
    }
    return 1;
}

std::optional<COLORREF> given_color;   // by a test, for the next dialog

}   // namespace

int32_t ChooseColorA(CHOOSECOLORA* dialog) {
    return withinMemory(0, [&] {
        // The exchange empties given_color, so that it answers one call only. A value above
        // 0xFFFFFF stands for a cancelled dialog and gives 0.
        if (const std::optional<COLORREF> given = std::exchange(given_color, std::nullopt)) {
            if (*given > 0xFFFFFF) return 0;
            dialog->result = *given;
            return 1;
        }
        if (!canShowBoxes()) return 0;
        const auto window = std::make_unique<ColorWindow>(*dialog);
        if (dialogs::runDialog(color_dialog, dialog->owner, *window) != IDOK) return 0;
        dialog->result = window->color();
        window->handOutCustomColors();
        return 1;
    });
}

void testing_platform::answerColorDialog(uint32_t color) {
    given_color = color;
}
