// The items of toolbars, as what drops down from them sees them.

#pragma once

#include <string>

#include "foundation/export.h"
#include "platform/drawing.h"

struct FN_TOOLSET;   // the toolbars of one frame

inline constexpr uint16_t tool_pressed = 0x01, tool_disabled = 0x02, tool_hot = 0x40;

struct FN_TOOLITEM {
    uint16_t id = 0;      // of its command
    uint16_t state = 0;   // bits as above
    RECT place;           // where it is painted
    std::string text;     // for the button; after a comma, for the tip
    HBITMAP picture = 0;
};

KZ_API uint32_t FN_ToolItemGetExtents(FN_TOOLSET* set);   // width and height of a button, in two halves
KZ_API void FN_ToolBarPaintItem(FN_TOOLSET* set, FN_TOOLITEM* item, HDC context, HDC work, HDC otherWork);
KZ_API HWND FN_ToolBarTipsControl(FN_TOOLSET* set);
KZ_API HWND FN_ToolBarSetDropDown(FN_TOOLSET* set, HWND window);   // what is open now; 0: nothing any more
KZ_API HWND FN_ToolBarGetFrame(FN_TOOLSET* set);                   // whose menu says which commands are disabled

// Items of a window, by their id. -1 when there is none.
KZ_API int32_t FN_ToolItemGetState(FN_TOOLSET* set, HWND owner, uint16_t id);
KZ_API int32_t FN_ToolItemSetState(FN_TOOLSET* set, HWND owner, uint16_t id, uint16_t state);   // the old one
KZ_API int32_t FN_ToolItemGetColor(FN_TOOLSET* set, HWND owner, uint16_t id);                   // as in colors.h
KZ_API void FN_ToolItemSetColor(FN_TOOLSET* set, HWND owner, uint16_t id, uint32_t color);
// The item shows another command: one of the toolbar's own, or with a text a new one.
KZ_API void FN_ToolItemSetItem(FN_TOOLSET* set, HWND owner, uint16_t id, uint16_t shown, const char* text);
KZ_API void FN_ToolItemLoad(FN_TOOLSET* set, FN_TOOLITEM* item,
                            uint16_t id);   // its picture, which is the caller's then
