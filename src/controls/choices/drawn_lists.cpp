/*
 * Fills, measures and draws combo boxes for colours, fill patterns and lines. The entries have no
 * texts: the init functions pass the value itself to CB_ADDSTRING, which an owner-drawn combo
 * without CBS_HASSTRINGS keeps as the item's data, and CB_SELECTSTRING finds it by that value. The
 * draw functions read it back from itemData and turn it into a swatch, a hatch or a line. The
 * dialog has to hand them the WM_MEASUREITEM and WM_DRAWITEM of its combos.
 */
#include "controls/choices/drawn_lists.h"

#include "platform/resources.h"
#include "toolkit/contexts.h"
#include "toolkit/look.h"

namespace {

constexpr int32_t frame = 2;   // around each entry

// word is signed so that callers can pass -1, with which CB_SELECTSTRING searches from the first
// entry.
intptr_t tell(HWND combo, uint32_t message, intptr_t word, intptr_t value = 0) {
    return SendMessageA(combo, message, static_cast<uintptr_t>(word), value);
}

void frameBlack(HDC context, const RECT& box) {
    FrameRect(context, &box, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
}

struct Colors {   // of an entry
    // Indices for GetSysColor, not colours.
    int32_t ground, ink;
};
Colors colorsOf(const DRAWITEMSTRUCT& item) {
    if (item.state & ODS_SELECTED) return {COLOR_HIGHLIGHT, COLOR_HIGHLIGHTTEXT};
    return {COLOR_WINDOW, IsWindowEnabled(item.window) ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT};
}

// An itemId of -1 stands for a combo without a selected entry.
bool isEntry(const DRAWITEMSTRUCT& item) {
    return static_cast<int32_t>(item.itemId) >= 0;
}

TEXTMETRICA fontOf(HWND dialog, uint32_t control) {
    const HWND list = GetDlgItem(dialog, static_cast<int32_t>(control));
    // When the dialog does not have the control, its own font is measured instead.
    const auto font = static_cast<HFONT>(SendMessageA(list ? list : dialog, WM_GETFONT, 0, 0));
    return platform::metricsOf(platform::Measuring(dialog, font));
}

void measureWithAir(HWND dialog, MEASUREITEMSTRUCT& item) {
    const TEXTMETRICA metrics = fontOf(dialog, item.controlId);
    // A height of 16 with an internal leading of 3 gives 19.
    item.height = static_cast<uint32_t>(metrics.height + metrics.internalLeading);
}

class Selected {   // an object in a context, for the length of a block
public:
    Selected(HDC context, HGDIOBJ own) : context_(context), own_(own), before_(SelectObject(context, own)) {}
    ~Selected() {
        // The old object goes back first, as GDI does not delete one that is still selected.
        SelectObject(context_, before_);
        DeleteObject(own_);   // the system's stay
    }
    // Declaring this also removes the copies, so no two objects delete the same handle.
    Selected& operator=(Selected&&) = delete;

private:
    HDC context_;
    HGDIOBJ own_, before_;
};

}   // namespace

// ---- colours ----------------------------------------------------------------------------------------------------------

void shInitColorCombo(STG_CONTEXT* context, HWND combo, uint32_t color, int32_t withTransparent) {
    const size_t count = choices::color_count - (withTransparent ? 0 : 1);   // it is the last one
    for (size_t i = 0; i < count; ++i) tell(combo, CB_ADDSTRING, 0, choices::colorAt(i));
    shSelectColorCombo(context, combo, color);
}

int32_t shSelectColorCombo(STG_CONTEXT*, HWND combo, uint32_t color) {
    // These bits say everything about the colour, so the rest of the number is dropped: 0x40001234
    // selects the entry 0x40000000.
    for (const uint32_t whole : {color_window, color_window_text, color_workspace, color_button_face})
        if (color & whole) return static_cast<int32_t>(tell(combo, CB_SELECTSTRING, -1, whole));
    // Whatever its lower bits, a transparent colour is looked for as no_color. That entry exists
    // only when the combo was filled with withTransparent; otherwise the answer is CB_ERR.
    if (color & color_transparent) color = no_color;
    return static_cast<int32_t>(tell(combo, CB_SELECTSTRING, -1, color));
}

void shMeasureColorCombo(HWND dialog, MEASUREITEMSTRUCT* item) {
    item->height = static_cast<uint32_t>(fontOf(dialog, item->controlId).height);
}

void shDrawColorCombo(const DRAWITEMSTRUCT* item) {
    const auto [ground, ink] = colorsOf(*item);
    if (!isEntry(*item)) return platform::fillInSystemColor(item->context, item->place, ground);
    // A change of focus alone needs no drawing, as nothing here shows the focus.
    if (!(item->action & (ODA_DRAWENTIRE | ODA_SELECT))) return;
    const auto color = static_cast<uint32_t>(item->itemData);
    RECT swatch = item->place.grownBy(-frame, -frame);
    // The division comes first: a scroll bar arrow 17 wide gives 17 / 2 * 3 = 24.
    swatch.right = swatch.left + GetSystemMetrics(SM_CXHSCROLL) / 2 * 3;

    uint32_t name = 0;
    // Custom entries share one name, so the first match will do even if two of them have the same
    // colour; 0 means that none was found.
    for (size_t i = 0; i < choices::color_count && !name; ++i)
        if (choices::colorAt(i) == color) name = choices::namedColors()[i].name;
    if (const char* text = platform::findString(name); text && *text) {
        platform::fillInSystemColor(item->context, item->place, ground);
        platform::fill(item->context, swatch, FN_ResGetColor(color));
        const int32_t saved = SaveDC(item->context);
        SetBkMode(item->context, TRANSPARENT);
        SetTextColor(item->context, GetSysColor(ink));
        RECT box{swatch.right + 2, item->place.top + 1, item->place.right, item->place.bottom};
        DrawTextA(item->context, text, -1, &box, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
        RestoreDC(item->context, saved);
    }
    // FrameRect draws one pixel thick, so two of them fill the margin of two around the swatch.
    for (const int32_t inset : {0, 1}) {
        const RECT edge = item->place.grownBy(-inset, -inset);
        FrameRect(item->context, &edge, GetSysColorBrush(ground));
    }
    frameBlack(item->context, swatch);
}

// ---- patterns ---------------------------------------------------------------------------------------------------------

void shInitFillCombo(HWND combo, int32_t value) {
    // Values 0 to 5 are the hatches of shDrawFillCombo, and 6 is the empty pattern.
    constexpr int32_t patterns = 7;
    for (int32_t i = 0; i < patterns; ++i) tell(combo, CB_ADDSTRING, 0, i);
    tell(combo, CB_SELECTSTRING, -1, value);
}

void shMeasureFillCombo(HWND dialog, MEASUREITEMSTRUCT* item) {
    measureWithAir(dialog, *item);
}

void shDrawFillCombo(const DRAWITEMSTRUCT* item) {
    constexpr uint32_t hatches[] = {HS_HORIZONTAL, HS_BDIAGONAL, HS_VERTICAL, HS_CROSS, HS_FDIAGONAL, HS_DIAGCROSS};
    const RECT inside = item->place.grownBy(-frame, -frame);
    if (!isEntry(*item)) return frameBlack(item->context, inside);
    if (!(item->action & (ODA_DRAWENTIRE | ODA_SELECT))) return;
    platform::fillInSystemColor(item->context, item->place, colorsOf(*item).ground);
    // The inside keeps the window's colour even when selected, so the hatch looks the same and
    // only the margin shows the selection.
    platform::fillInSystemColor(item->context, inside, COLOR_WINDOW);
    const COLORREF ink = GetSysColor(COLOR_WINDOWTEXT);
    const int32_t saved = SaveDC(item->context);
    SetBkMode(item->context, TRANSPARENT);
    const Selected pen(item->context, CreatePen(PS_SOLID, 1, ink)),
        brush(item->context, item->itemData < std::size(hatches) ? CreateHatchBrush(hatches[item->itemData], ink)
                                                                 : GetStockObject(HOLLOW_BRUSH));
    Rectangle(item->context, inside.left, inside.top, inside.right, inside.bottom);
    // This runs before pen and brush are destroyed and already puts the old ones back, so both can
    // then be deleted.
    RestoreDC(item->context, saved);
}

// ---- lines ------------------------------------------------------------------------------------------------------------

namespace {

// 0 is no line, 1 to 5 are pen styles of one pixel, and 6 to 14 are solid lines of 2 to 10 pixels.
constexpr int32_t no_line = 0, first_style = 1, first_width = 6, last_width = 14;

}   // namespace

void shInitLineCombo(HWND combo, int32_t value, int32_t withNone, int32_t withWidths) {
    // Without widths the loop ends at 5, with them at 14. A value that was not added finds no
    // entry and leaves the selection as it is.
    for (int32_t i = withNone ? no_line : first_style; i < (withWidths ? last_width + 1 : first_width); ++i)
        tell(combo, CB_ADDSTRING, 0, i);
    tell(combo, CB_SELECTSTRING, -1, value);
}

void shMeasureLineCombo(HWND dialog, MEASUREITEMSTRUCT* item) {
    measureWithAir(dialog, *item);
}

void shDrawLineCombo(const DRAWITEMSTRUCT* item) {
    if (!isEntry(*item)) return frameBlack(item->context, item->place.grownBy(-frame, -frame));
    constexpr int32_t ink = COLOR_WINDOWTEXT;
    // A selected entry gets the shadow colour instead of the highlight, since text and lines keep
    // the same ink in either state.
    platform::fillInSystemColor(item->context, item->place,
                                item->state & ODS_SELECTED ? COLOR_BTNSHADOW : COLOR_WINDOW);
    RECT inside = item->place.grownBy(-platform::metricsOf(item->context).averageWidth, 0);
    const auto value = static_cast<int32_t>(item->itemData);
    const int32_t saved = SaveDC(item->context);
    SetBkMode(item->context, TRANSPARENT);
    if (value == no_line) {
        inside.top += 2;
        SetTextColor(item->context, GetSysColor(ink));
        DrawTextA(item->context, "(None)", -1, &inside, DT_SINGLELINE | DT_NOPREFIX);
    } else if (value < first_width) {
        const int32_t middle = (inside.top + inside.bottom) / 2;
        // Values 1 to 5 become the styles 0 to 4, from PS_SOLID to PS_DASHDOTDOT. The width must
        // stay 1, because CreatePen draws wider pens of these styles solid.
        const Selected pen(item->context, CreatePen(static_cast<uint32_t>(value - first_style), 1, GetSysColor(ink)));
        MoveToEx(item->context, inside.left, middle, nullptr);
        LineTo(item->context, inside.right, middle);
    } else {
        const int32_t thickness = value - first_width + 2;
        // Centres the bar: value 10 is 6 thick, so in a height of 20 it starts 7 below the top.
        inside.top += (inside.height() - thickness) / 2;
        inside.bottom = inside.top + thickness;
        platform::fillInSystemColor(item->context, inside, ink);
    }
    RestoreDC(item->context, saved);
}
