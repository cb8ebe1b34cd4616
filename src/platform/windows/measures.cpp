// The measures and colours of the system.
//
// Sizes are fixed, so that programs compute the same layout on every machine; only the screen's own size comes from the
// display. They are small, since the sizes of windows are stored with applications: with a higher caption the last line of
// a window would be cut off. The colours are chosen for flat, quiet frames: what a program draws with them as light and shadow gives soft
// edges.

#include <array>

#include "platform/drawing.h"
#include "platform/presenter.h"
#include "platform/screen.h"
#include "platform/window.h"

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

constexpr std::array<COLORREF, COLOR_INFOBK + 1> colors = [] {
    std::array<COLORREF, COLOR_INFOBK + 1> table{};
    const COLORREF white = RGB(255, 255, 255), black = 0, face = RGB(240, 240, 240), accent = RGB(0, 103, 192);
    table[COLOR_SCROLLBAR] = face;
    table[COLOR_BACKGROUND] = RGB(47, 79, 104);
    table[COLOR_ACTIVECAPTION] = accent;
    table[COLOR_INACTIVECAPTION] = RGB(222, 226, 230);
    table[COLOR_MENU] = RGB(249, 249, 249);
    table[COLOR_WINDOW] = white;
    table[COLOR_WINDOWFRAME] = RGB(112, 112, 112);
    table[COLOR_MENUTEXT] = black;
    table[COLOR_WINDOWTEXT] = black;
    table[COLOR_CAPTIONTEXT] = white;
    table[COLOR_ACTIVEBORDER] = face;
    table[COLOR_INACTIVEBORDER] = face;
    table[COLOR_APPWORKSPACE] = RGB(171, 176, 181);
    table[COLOR_HIGHLIGHT] = accent;
    table[COLOR_HIGHLIGHTTEXT] = white;
    table[COLOR_BTNFACE] = face;
    table[COLOR_BTNSHADOW] = RGB(160, 160, 160);
    table[COLOR_GRAYTEXT] = RGB(109, 109, 109);
    table[COLOR_BTNTEXT] = black;
    table[COLOR_INACTIVECAPTIONTEXT] = RGB(80, 80, 80);
    table[COLOR_BTNHIGHLIGHT] = white;
    table[COLOR_3DDKSHADOW] = RGB(122, 122, 122);
    table[COLOR_3DLIGHT] = RGB(227, 227, 227);
    table[COLOR_INFOTEXT] = black;
    table[COLOR_INFOBK] = RGB(255, 255, 225);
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

HBRUSH GetSysColorBrush(int32_t index) {   // as a brush a number up to 25 is a system colour, plus 1
    return index >= 0 && static_cast<size_t>(index) < colors.size() ? static_cast<HBRUSH>(index) + 1 : 0;
}
