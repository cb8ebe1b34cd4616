// The window classes of the library's own controls: their names, their procedures, and when they are registered.
//
// What every control owes its caller: it works on its window's thread and answers by the message's result. It knows no scripts, but what it
// tells its parent may run one that ends the window, so it looks afterwards whether it is still there.
// classes.cpp has a table with a row for each. They are there before the first window is made, like the platform's own, and not
// while the library loads: programs without windows never register them. A new control defines its procedure and adds its row.

#pragma once

#include "foundation/export.h"
#include "toolkit/message.h"

namespace control_classes {

inline constexpr const char *masked_edit = "KZEDIT80", *spin = "spin", *tab_control = "KZTabControl32_80",
                            *old_tab_control = "KZTabCtrl80", *color_well = "Well32_80",
                            *color_well_grid = "KZWellChild80", *drop_down_palette = "ButtonDD32_80",
                            *drop_down_palette_grid = "KZButtonDDChild80", *command_palette = "CPalette32_80",
                            *command_palette_grid = "KZCPaletteChild80", *tree_view = "KZTreeView32_80",
                            *list_view = "KZListView32_80", *header = "KZHeader32_80", *tooltip = "KZTooltips16_80",
                            *check_list = "KZCheckList32_80", *image_browser = "SHIMAGEBROWSER80";

}   // namespace control_classes

// The window's first extra word, at 0, has the address of the control's record; those of the masked field: masks/edit_mask.h.
KZ_API intptr_t KZTCProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t kzTabProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZWellProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZWellChildProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZButtonDDProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZButtonDDChildProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZCPaletteProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZCPaletteChildProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZTreeProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZListViewProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZHeaderProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZTooltipProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t shImageBrowserWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);

// Registers all classes, once; windows that are made do it by themselves. 0 when one is missing that nothing works without.
KZ_API int32_t KZSHR_Init(HMODULE library);
KZ_API void KZSHR_Term(int32_t keepsMaskedFields);   // classes with windows stay

// Tells the person that something can't be had here. Returns the answer of the box.
KZ_API int32_t KZSHR_FeatureUnsupported(HWND owner);
