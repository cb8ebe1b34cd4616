// Windows in which a person chooses with the mouse: one of the colours for a toolbar's button, or one of the pictures that the
// library has for toolbars.

#pragma once

#include "foundation/export.h"
#include "toolkit/controls.h"

struct FN_TOOLSET;   // the toolbars of one frame
struct STG_CONTEXT;
struct obThis;

namespace choices {

struct Button {   // of the toolbar, from which a choice drops down
    FN_TOOLSET* toolbar = nullptr;
    HWND owner = 0;   // hears of the choice
    uint16_t id = 0;
    RECT place;              // on the screen
    int32_t direction = 0;   // 1 to the left of it, 2 above, 3 to the right, else below
};

}   // namespace choices

// ---- colours: making a window of the class "Well32_80" with this as its creation value shows them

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

// ---- pictures: a window of the class "SHIMAGEBROWSER80", whose parent hears of a choice by WM_COMMAND, with 1 in the high half of
// its word

// Fills the window, in the look of a toolbar's buttons. -1 when `name` is null or no picture's.
KZ_API int32_t shImageBrowserInit(STG_CONTEXT* context, FN_TOOLSET* toolbar, obThis* session, HWND window,
                                  const char* name);
KZ_API void shImageBrowserGetSelectedText(HWND window, char* buffer, int32_t size);   // "" for none
