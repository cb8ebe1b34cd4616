// The items of toolbars: buttons, controls, and buttons from which more drops down.
//
// An item that scripts see comes from a menu item, whose object it holds. Hosts add others by number. An item shows a picture, and
// its text below that when the application wants texts. What drops down from an item are items of the same toolbar, which
// lie in no bar themselves; the item shows the one that was chosen last.

#pragma once

#include <string>

#include "foundation/export.h"
#include "objmgr/instances/instance.h"
#include "platform/near.h"
#include "toolkit/drawing.h"

struct FN_TOOLSET;   // the toolbars of one frame

inline constexpr uint16_t tool_pressed = 0x01, tool_disabled = 0x02, tool_checked = 0x04, tool_indeterminate = 0x08,
                          tool_arrow_pressed = 0x10,
                          tool_unavailable = 0x20,   // disabled by what drops down from it, or by a host
    tool_hot = 0x40;                                 // the pointer is over it

inline constexpr uint16_t separator_id = 0xFFFF;

enum class ToolKind : int16_t {
    button = 0,
    control = 1,
    drop_down = 2,
    color = 3,
    named = 4,   // tells a host its name and value
};

struct FN_TOOLITEM {
    uint16_t id = 0;      // of its command
    uint16_t state = 0;   // bits as above
    RECT place;           // where it is painted
    std::string text;     // for the button; after a comma, for the tip
    HBITMAP picture = 0, downPicture = 0;
    uint32_t transparency = 0, downTransparency = 0;   // a colour with `transparent_picture`, or 0

    ToolKind kind = ToolKind::button;
    bool isVisible = true;
    HMENU menu = 0;   // that has its menu item
    Near<ob_obinst> menuItem{};
    uint16_t order = 0, space = 0;   // among the others; separators before it

    FN_TOOLITEM* parent = nullptr;   // from which it drops down
    FN_TOOLITEM* shown = nullptr;    // of those that drop down from it
    uint16_t shownId = 0;            // its id, or what a host has chosen
    bool hasArrow = false;           // with an arrow beside the button; a control: it has its place

    HWND control = 0;
    int32_t halfHeight = 0;        // of the control
    bool hasDefaultSize = false;   // the control is as wide as the bar
    int32_t hostValues[2] = {};

    uint32_t color = 0;   // as in controls/choices/colors.h
    char name[41] = "";
    int32_t value = 0;

    bool isSeparator() const { return kind == ToolKind::button && id == separator_id; }
    bool hasMore() const { return kind >= ToolKind::drop_down; }
    bool isInBar() const { return isVisible && !parent; }
    const FN_TOOLITEM& look() const { return shown ? *shown : *this; }   // whose picture and text are seen
    std::string_view buttonText() const { return std::string_view(text).substr(0, text.find(',')); }
    std::string_view tip() const {
        const size_t comma = text.find(',');
        return std::string_view(text).substr(comma == std::string::npos ? 0 : comma + 1);
    }
};
inline constexpr uint32_t transparent_picture = 0x20000000;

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
// An item becomes another one, in all toolbars of a window; 0: of every window.
KZ_API void FN_ToolItemReplace(FN_TOOLSET* set, HWND owner, uint16_t id, uint16_t newId, const char* text);
KZ_API int32_t FN_ToolItemDisabled(FN_TOOLSET* set, HWND owner, uint16_t id);   // after the menu's scripts have run
KZ_API HWND FN_ToolItemHwndFirst(FN_TOOLSET* set, HWND owner, uint16_t id);     // windows of controls; 0 at the end
KZ_API HWND FN_ToolItemHwndNext(FN_TOOLSET* set, HWND owner, uint16_t id);

// ---- adding to a toolbar, by its number. The item, or null without such a toolbar

struct FN_TOOLCTLDEF {
    int16_t kind;   // `ToolKind`
    int16_t id;
    const char* windowClass;   // this and the size: of a control
    uint32_t style;
    int32_t width, height;   // below 1: the bar's
    int16_t shownId;         // this and the values: of what has more
    int32_t hostValues[2];
};
// The bitmap is taken over; without one the picture of the id is loaded.
KZ_API FN_TOOLITEM* FN_ToolItemAddBitmap(FN_TOOLSET* set, uint32_t group, uint16_t id, const char* text,
                                         HBITMAP bitmap);
KZ_API FN_TOOLITEM* FN_ToolItemAddControl(FN_TOOLSET* set, uint32_t group, const FN_TOOLCTLDEF* definition,
                                          const char* text);

// ---- pictures by number (stock_buttons.cpp)

KZ_API uint32_t FN_ToolItemMap(uint32_t id);   // the bitmap that the id shows; the high half stays
// A whole button, as a new bitmap. An odd id: the even one below it, pressed.
KZ_API HBITMAP FN_ToolItemGetBitmap(FN_TOOLSET* set, uint16_t id, const char* text, HBITMAP bitmap);
KZ_API void FN_ToolItemDrawStock(FN_TOOLSET* set, HDC context, int32_t x, int32_t y, const char* name);
// Sends the message with each name of a stock picture as value. One more than there are.
KZ_API int32_t FN_ToolItemListStock(FN_TOOLSET* set, HWND window, uint32_t message);
