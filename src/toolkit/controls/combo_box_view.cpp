// The field of a combo box: edge, selected item, arrow.

#include "toolkit/controls/combo_box.h"
#include "toolkit/font.h"
#include "toolkit/look.h"

namespace platform::controls {

namespace {

constexpr int32_t edge = 2, air = 1;   // around the item

}   // namespace

bool ComboBox::isMirrored() const {
    return GetWindowLongA(window_, GWL_EXSTYLE) & (WS_EX_RIGHT | WS_EX_LEFTSCROLLBAR);
}

RECT ComboBox::arrowPlace() const {
    const RECT client = platform::clientArea(window_);
    const int32_t width = kind() == CBS_SIMPLE ? 0 : std::min(GetSystemMetrics(SM_CXVSCROLL), client.right - 2 * edge);
    const int32_t left = isMirrored() ? edge : client.right - edge - width;
    return {left, edge, left + width, fieldHeight() - edge};
}

RECT ComboBox::itemPlace() const {
    const RECT client = platform::clientArea(window_);
    const RECT arrow = arrowPlace();
    const int32_t left = isMirrored() ? arrow.right : edge, right = isMirrored() ? client.right - edge : arrow.left;
    return {left, edge + air, right, edge + air + itemHeight_};
}

void ComboBox::redrawField() const {
    RECT field = platform::clientArea(window_);
    field.bottom = fieldHeight();
    InvalidateRect(window_, &field, 0);
}

void ComboBox::paint(HDC context) {
    RECT field = platform::clientArea(window_);
    field.bottom = fieldHeight();
    const bool isEnabled = IsWindowEnabled(window_);
    const HBRUSH ground = groundOfList(window_, context);
    if (edit_) {   // it paints itself
        const RECT typed = itemPlace();
        ExcludeClipRect(context, typed.left, typed.top, typed.right, typed.bottom);
    }
    const EdgeLook chosen = edgeLookOf(window_);
    drawFieldEdge(context, field, edge, chosen != EdgeLook::wrong && hasFocus_ ? EdgeLook::focused : chosen, isEnabled);
    const RECT inside = field.grownBy(-edge, -edge), arrow = arrowPlace();
    fillGround(window_, context, inside, ground);
    if (!arrow.isEmpty())
        DrawFrameControl(context, &arrow, DFC_SCROLL,
                         DFCS_SCROLLCOMBOBOX | DFCS_FLAT | (isEnabled ? 0 : DFCS_INACTIVE) |
                             (arrowIsUnderPointer_ && isEnabled ? DFCS_HOT : 0));
    if (!edit_) drawItem(context, itemPlace());
}

void ComboBox::drawItem(HDC context, const RECT& place) {
    const intptr_t selected = shownItem();
    const bool isEnabled = IsWindowEnabled(window_);
    if (ownsDrawing()) {
        const intptr_t data = selected < 0 ? 0 : toList(LB_GETITEMDATA, static_cast<uintptr_t>(selected));
        const int32_t saved = SaveDC(context);
        IntersectClipRect(context, place.left, place.top, place.right, place.bottom);
        drawByParent(window_, context, place, ODT_COMBOBOX, isEnabled ? 0 : ODS_DISABLED, ODA_DRAWENTIRE, selected,
                     static_cast<uintptr_t>(data));
        RestoreDC(context, saved);
        return;
    }
    if (selected < 0) return;
    RECT box = place.grownBy(edge - field_text_inset, 0);
    SetBkMode(context, TRANSPARENT);
    if (!isEnabled) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    DrawTextA(context, textOfItem(list_, selected).c_str(), -1, &box,
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS | (isMirrored() ? DT_RIGHT : DT_LEFT));
}

}   // namespace platform::controls
