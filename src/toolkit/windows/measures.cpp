// The measures and colours of the system.
//
// Sizes are fixed, so that programs compute the same layout on every machine; only the screen's own size comes from the
// display. They are small, since the sizes of windows are stored with applications: with a higher caption the last line of
// a window would be cut off. The colours are chosen for flat, quiet frames (look.h): texts have a contrast of 4.5 to 1 with
// their ground, the edges of what can be used 3 to 1.

#include <array>

#include "toolkit/drawing.h"
#include "toolkit/look.h"
#include "toolkit/presenter.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"

namespace {

struct Metric {
    int32_t index, value;
};
constexpr Metric metrics[] = {
    {SM_CXVSCROLL, 16},     {SM_CYHSCROLL, 16},        {SM_CYCAPTION, 19},   {SM_CXBORDER, 1},     {SM_CYBORDER, 1},
    {SM_CXDLGFRAME, 3},     {SM_CYDLGFRAME, 3},        {SM_CXICON, 32},      {SM_CYICON, 32},      {SM_CXCURSOR, 32},
    {SM_CYCURSOR, 32},      {SM_CYMENU, 19},           {SM_CYVSCROLL, 16},   {SM_CXHSCROLL, 16},   {SM_CXMIN, 112},
    {SM_CYMIN, 27},         {SM_CXFRAME, 4},           {SM_CYFRAME, 4},      {SM_CXDOUBLECLK, 4},  {SM_CYDOUBLECLK, 4},
    {SM_CXICONSPACING, 75}, {SM_CYICONSPACING, 75},    {SM_CXEDGE, 2},       {SM_CYEDGE, 2},       {SM_CXSMICON, 16},
    {SM_CYSMICON, 16},      {SM_CYSMCAPTION, 16},      {SM_CXMENUCHECK, 13}, {SM_CYMENUCHECK, 13}, {SM_CXDRAG, 4},
    {SM_CYDRAG, 4},         {SM_MOUSEWHEELPRESENT, 1},
};

// Part of one colour in another, in hundredths.
constexpr COLORREF mixed(COLORREF color, COLORREF other, uint32_t share) {
    COLORREF result = 0;
    for (uint32_t shift = 0; shift < 24; shift += 8)
        result |= ((color >> shift & 0xFF) * (100 - share) + (other >> shift & 0xFF) * share + 50) / 100 << shift;
    return result;
}

constexpr std::array<COLORREF, platform::wrong_shade + 1> colors = [] {
    std::array<COLORREF, platform::wrong_shade + 1> table{};
    const COLORREF white = RGB(255, 255, 255), black = 0, face = RGB(240, 240, 240), accent = RGB(0, 103, 192),
                   caption = RGB(47, 79, 104);
    table[COLOR_SCROLLBAR] = face;
    table[COLOR_BACKGROUND] = caption;
    table[COLOR_ACTIVECAPTION] = caption;
    table[COLOR_INACTIVECAPTION] = RGB(200, 208, 216);   // also what is selected without the focus
    table[COLOR_MENU] = RGB(249, 249, 249);
    table[COLOR_WINDOW] = white;
    table[COLOR_WINDOWFRAME] = RGB(96, 96, 96);   // arrows, empty check boxes
    table[COLOR_MENUTEXT] = black;
    table[COLOR_WINDOWTEXT] = black;
    table[COLOR_CAPTIONTEXT] = white;
    table[COLOR_ACTIVEBORDER] = face;
    table[COLOR_INACTIVEBORDER] = face;
    table[COLOR_APPWORKSPACE] = RGB(190, 196, 202);
    table[COLOR_HIGHLIGHT] = accent;
    table[COLOR_HIGHLIGHTTEXT] = white;
    table[COLOR_BTNFACE] = face;
    table[COLOR_BTNSHADOW] = RGB(138, 138, 138);   // edges of what can be used; thumbs
    table[COLOR_GRAYTEXT] = RGB(105, 105, 105);
    table[COLOR_BTNTEXT] = black;
    table[COLOR_INACTIVECAPTIONTEXT] = RGB(64, 64, 64);
    table[COLOR_BTNHIGHLIGHT] = white;
    table[COLOR_3DDKSHADOW] = RGB(122, 122, 122);
    table[COLOR_3DLIGHT] = RGB(208, 208, 208);   // soft lines: they only divide
    table[COLOR_INFOTEXT] = black;
    table[COLOR_INFOBK] = RGB(255, 252, 232);
    table[platform::over_shade] = mixed(white, accent, 10);
    table[platform::pressed_shade] = mixed(white, accent, 25);
    table[platform::dark_shade] = mixed(accent, black, 20);
    table[platform::wrong_shade] = RGB(196, 43, 28);
    return table;
}();
platform::presenting::Screen screen() {
    using namespace platform;
    if (presenting::Presenter* presenter = presenting::presenter()) return presenter->screen();
    return {screen_width, screen_height, {0, 0, screen_width, screen_height}, 1};
}

}   // namespace

int32_t GetSystemMetrics(int32_t index) {
    if (index == SM_CXSCREEN) return screen().width;
    if (index == SM_CYSCREEN) return screen().height;
    for (const Metric& metric : metrics)
        if (metric.index == index) return metric.value;
    return 0;
}

RECT platform::workArea() {
    const presenting::Box work = screen().work;
    return {work.x, work.y, work.x + work.width, work.y + work.height};
}

COLORREF GetSysColor(int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < colors.size() ? colors[static_cast<size_t>(index)] : 0;
}

HBRUSH GetSysColorBrush(int32_t index) {   // as a brush a number up to 29 is a system colour, plus 1
    return index >= 0 && static_cast<size_t>(index) < colors.size() ? static_cast<HBRUSH>(index) + 1 : 0;
}
