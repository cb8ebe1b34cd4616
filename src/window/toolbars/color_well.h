// The colours that drop down from a toolbar's colour button ("Well32_80").

#pragma once

#include "toolkit/controls.h"
#include "window/toolbars/drop_down.h"

struct KZ_WELL_CREATE {
    uint32_t color = 0;   // out: what the item has
    choices::Button button;
};

// To the owner, by WM_NOTIFY. Who answers the first doesn't offer "Transparent".
inline constexpr int32_t well_hides_transparent = -1000, well_chosen = -1001;
struct KZ_WELL_NOTIFY {
    NMHDR header;
    uint32_t color;   // that was chosen
};
