#include "window/controls/set_up.h"

void showRightEnd(const FN_CTLDATA& control) {
    if (control.style & WS_HSCROLL && control.extendedStyle & WS_EX_RTLREADING) tell(control, WM_HSCROLL, SB_RIGHT);
}

void setTabStops(const FN_CTLDATA& control, uint32_t message, const std::vector<int32_t>& stops) {
    constexpr int32_t units_per_character = 4;
    if (stops.empty()) return;
    std::vector<int32_t> scaled = stops;
    for (int32_t& stop : scaled) stop *= units_per_character;
    tell(control, message, scaled.size(), addressOf(scaled.data()));
}
