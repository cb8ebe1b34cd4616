// The toolbars of a frame and of its sheets: the set, its toolbars with their items, and where each toolbar lies.
//
// A toolbar ("group") belongs to one window: the frame has its own, and so has each sheet. They are numbered from 0 to 15, and
// where toolbar n lies, and whether it is seen, belongs to the number: when another sheet becomes active, its toolbar 2 takes
// over the place of the last sheet's (`FN_TOOLSLOT`). Only toolbars of the active windows are seen.
//
//     menu_toolbars.cpp   toolbars from the menus of windows, and what menu items and toolbars tell each other
//     tool_set.cpp        the set, who is active, what is shown
//     bar_layout.cpp      a window for each edge of the frame, in rows; the sheets get the rest
//     bar_painting.cpp    bars and items
//     bar_windows.cpp     the procedures of both kinds of bars, their pop-up menu and tips
//     bar_mouse.cpp       pressing, clicking, what lies under the pointer
//     floating.cpp        toolbars in small windows of their own
//     docking.cpp         moving a toolbar with the mouse
//
// Scripts run in the middle of all this: a menu's events before an item is pressed, the event of a toolbar that has moved. They may
// close the window, change its menu or remove toolbars. Sets and toolbars are shared for that: who holds one may go on, and
// asks `isAlive` or `hasEnded` before it shows or tells anything.

#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "foundation/memory/storage.h"
#include "objmgr/session/session.h"
#include "platform/within_memory.h"
#include "toolkit/controls.h"
#include "toolkit/message.h"
#include "toolkit/rectangle.h"
#include "window/toolbars/tool_items.h"
#include "window/toolbars/toolbars.h"

inline constexpr uint32_t toolbar_count = 16;   // numbers of one window
inline constexpr uint16_t first_group_id = 500;
inline constexpr int16_t class_of_frame = 1000, class_of_sheet = 1001;   // of toolbars; hosts have others

enum ToolbarAlignment : uint16_t { at_left = 0, at_top = 1, at_right = 2, at_bottom = 3, floating = 4 };
constexpr bool isUpright(uint16_t alignment) {
    return alignment == at_left || alignment == at_right;
}

// Bits of a set.
inline constexpr uint32_t set_customizable = 0x01, set_own_workspace = toolbars_with_own_workspace, set_texts = 0x04,
                          set_tips = 0x08, set_layout_waits = 0x10,
                          set_shared_slots = 0x20,   // toolbars of sheets take the places of the frame's
    set_fixed_rectangle = 0x40;                      // of a host: no sheets, and a place that it tells

// Bits of a toolbar.
inline constexpr uint16_t group_pops_up = 0x01,   // a button that is released is no longer pressed
    group_exclusive = 0x02,                       // at most one button is pressed
    group_has_controls = 0x04, group_not_erased = 0x08,
                          group_flush = 0x10,   // begins where the one before it ends
    group_layout_waits = 0x20;

// What the window that owns the set hears, as the code of WM_COMMAND. The low half is the toolbar's id.
inline constexpr uint16_t code_shown = 100, code_hidden = 101, code_left = 102, code_right = 103, code_top = 104,
                          code_bottom = 105, code_floats = 106, code_drag_begins = 107, code_drag_ends = 108,
                          code_customize = 109, code_texts = 110, code_menu_help = 111, code_double_click = 112,
                          code_tips = 113, code_new = 114;
constexpr uint16_t codeOf(uint16_t alignment) {
    constexpr uint16_t codes[] = {code_left, code_top, code_right, code_bottom, floating};
    return codes[alignment];
}

// What it hears by WM_NOTIFY. The id is the item's, or with `note_drop_down` the toolbar's.
inline constexpr int32_t note_color = -1001, note_named = -601, note_drop_down = 115;
struct TOOL_COLOR_NOTE {
    NMHDR header;
    uint32_t color;
};
struct TOOL_NAME_NOTE {
    NMHDR header;
    char name[41];
    int32_t value;
};
struct TOOL_DROP_DOWN_NOTE {   // a host opens what drops down itself
    NMHDR header;
    HWND owner;
    uint16_t group, item;
    RECT place;   // of the item, on the screen
    int16_t alignment;
};

struct FloatingPlace {   // in the frame's client area. x and y are 0 until it has been shown
    int32_t x = 0, y = 0, width = 0, height = 0;
};

struct FN_TOOLSLOT {
    int32_t users = 0;
    bool isVisible = false;
    uint16_t alignment = at_top, dockedAlignment = at_left;
    int32_t offset = 0, row = 0;   // from the start of the row; rows from the frame's edge inwards
    std::string title;
    RECT place;   // within the bar
    FloatingPlace floatingPlace;
};

struct FN_TOOLGROUP {
    FN_TOOLSLOT* slot = nullptr;
    uint16_t id = 0, number = 0;
    int16_t groupClass = class_of_frame;
    HWND owner = 0;   // or whatever a host wants
    bool isActive = false;
    bool isAlive = true;   // in its set
    uint16_t flags = 0;
    HWND window = 0;                      // the bar that shows it; 0 while it isn't seen
    std::weak_ptr<FN_TOOLITEM> pressed;   // by the mouse, until the button is released
    bool isArrowPressed = false, isDragged = false;
    std::vector<std::shared_ptr<FN_TOOLITEM>> items;
};
using ToolGroup = std::shared_ptr<FN_TOOLGROUP>;

struct FN_TOOLGROUPDEF {
    int16_t groupClass;
    uint16_t number;
    HWND owner;
    uint32_t isVisible;
    int16_t alignment, dockedAlignment;
    int32_t offset, row;   // -1: a new row after the last one
    FloatingPlace floatingPlace;
    const char* title;
    int16_t flags;
};

struct ToolMeasures {
    int32_t border = 1, buttonWidth = 23, buttonHeight = 22, columnWidth = 27, rowHeight = 26;
    int32_t inset = 1;   // of the first item, across the bar
    int32_t separator = 6;
    int32_t pictureWidth = 16, pictureHeight = 16;
    POINT picture{3, 3};                              // within the button
    int32_t arrowWidth = 12, arrow = 23;              // the last: where it begins
    int32_t widthOf(const FN_TOOLITEM& item) const;   // in a row
};

struct ToolDrag {   // docking.cpp
    enum Zone { top, bottom, left, right, middle, zone_count };
    Zone zone = top;
    RECT outline;             // this and the shapes: in the frame's client area
    RECT zones[zone_count];   // on the screen
    RECT flat, upright, free;
    POINT anchor, start;
};

struct FN_TOOLSET {
    obThis* session = nullptr;   // null for a host's
    STG_CONTEXT* context = nullptr;
    HWND frame = 0, notified = 0, sheetArea = 0;
    int32_t bottom = 0;   // pixels that stay free there
    HWND tips = 0, dropDown = 0;
    const FN_TOOLITEM* dropsFrom = nullptr;   // only compared
    uint32_t flags = 0;
    std::array<FN_TOOLSLOT, toolbar_count> frameSlots, sheetSlots;
    std::vector<ToolGroup> groups;   // in the order in which they were made
    int32_t capturedGroup = -1;      // under the pointer at its last message
    bool isClickHandled = false;     // so a double click does nothing more
    HMENU popup = 0;
    ToolMeasures measures;
    SIZE textSize, pictureSize{16, 16};   // of the samples
    HFONT textFont = 0, controlFont = 0;
    ToolDrag drag;
    RECT fixedRectangle;
    std::vector<uint16_t> hidden;            // toolbars that `FN_ToolBarShowAll` has hidden
    size_t nextGroup = 0, nextControl = 0;   // for those who ask for one after the other
    obThis* ownSession = nullptr;            // of `FN_ToolBarInitForMenuPainter`
    bool hasEnded = false;
    std::shared_ptr<FN_TOOLSET> self;   // until it ends
};
using ToolSet = std::shared_ptr<FN_TOOLSET>;

// ---- what hosts call too. A toolbar is named by its id

KZ_API FN_TOOLSET* FN_ToolBarInitForMenuPainter(HWND window, STG_CONTEXT* context);
KZ_API uint32_t FN_ToolGroupCreate(FN_TOOLSET* set, const FN_TOOLGROUPDEF* definition);   // its id; 0 when refused
KZ_API int32_t FN_ToolGroupDestroy(FN_TOOLSET* set, uint32_t group);
KZ_API int32_t FN_ToolGroupRemove(FN_TOOLSET* set, uint32_t group);   // its items; the toolbar stays
KZ_API void FN_ToolGroupReset(FN_TOOLSET* set, uint32_t group);       // nothing is pressed any more
KZ_API void FN_ToolGroupEnable(FN_TOOLSET* set, uint32_t group, int32_t enable);
KZ_API HWND FN_ToolGroupFind(FN_TOOLSET* set, uint32_t group);   // its bar
KZ_API uint32_t FN_ToolGroupFirst(FN_TOOLSET* set);              // active ones; 0 at the end
KZ_API uint32_t FN_ToolGroupNext(FN_TOOLSET* set);
KZ_API int32_t FN_ToolGroupInfo(FN_TOOLSET* set, uint32_t group, FN_TOOLGROUPDEF* out);   // the title is the set's
KZ_API void FN_ToolGroupSetClass(FN_TOOLSET* set, uint32_t group, int32_t groupClass);
KZ_API void FN_ToolSetDestroy(FN_TOOLSET* set, HWND owner);   // all toolbars of a window
// Below 0, 0 or above it.
KZ_API int32_t FN_ToolGroupComp(const FN_TOOLGROUP* first, const FN_TOOLGROUP* second);
KZ_API int32_t FN_ToolItemComp(const FN_TOOLITEM* first, const FN_TOOLITEM* second);
KZ_API void FN_ToolbarSortItems(FN_TOOLSET* set, FN_TOOLGROUP* group, int32_t removeSpacers);

KZ_API void FN_ToolBarSizeRect(FN_TOOLSET* set, uint32_t flags, const RECT* rectangle);
KZ_API void FN_ToolBarBorderSpace(FN_TOOLSET* set, RECT* out);   // how thick the bars are at each edge
KZ_API void FN_ToolBarPaint(HWND bar, HDC context, int32_t offset);
// Null, 0 and null choose the usual ones. The picture is taken over.
KZ_API void FN_ToolBarSetFont(FN_TOOLSET* set, const char* face, int32_t height, HBITMAP picture, const char* sample);
KZ_API int32_t FN_ToolBarTextMode(FN_TOOLSET* set);
KZ_API int32_t FN_ToolBarTipsMode(FN_TOOLSET* set);
KZ_API void FN_ToolBarSetFrame(FN_TOOLSET* set, HWND frame);
KZ_API void FN_ToolBarRefresh(FN_TOOLSET* set);
KZ_API void FN_ToolBarInitMenu(FN_TOOLSET* set, int32_t clear);   // what is enabled and checked, from the frame's menu
KZ_API void FN_ToolBarSizeFloat(FN_TOOLSET* set, uint32_t group);   // a floating one, after it got its items
KZ_API void FN_ToolBarShowAll(FN_TOOLSET* set, int32_t show);       // 0 hides them, until they are shown again

// How `FN_ToolBarSize` and its kin work.
inline constexpr uint32_t size_invalidates = 2, size_if_waiting = 8, size_updates_others = 0x10,
                          size_in_rectangle = 0x20;

// ---- within the toolbars

namespace toolbars {

// What a host or another room asks for. The set lasts as long, though a script may end it meanwhile; for one that has ended nothing is done.
template <class Work>
void withSet(FN_TOOLSET* set, Work work) {
    withinMemory(0, [&] {
        if (const ToolSet held = set ? set->self : nullptr) work(held);
        return 0;
    });
}

// tool_set.cpp
ToolGroup findGroup(const FN_TOOLSET& set, uint32_t id);            // null when there is none
std::vector<ToolGroup> groupsIn(const FN_TOOLSET& set, HWND bar);   // in the order in which they lie there
void tell(const FN_TOOLSET& set, uint16_t code, uint32_t value, HWND about);
void tellMoved(const FN_TOOLSET& set, const FN_TOOLGROUP& group);   // where it is docked
void endHelp(const FN_TOOLSET& set);                                // the text of help about an item goes
void askForArranging(FN_TOOLSET& set);   // a frame with controls of its own arranges them by script
void toggle(const ToolSet& set, const ToolGroup& group, uint32_t placing);
void dock(const ToolSet& set, const ToolGroup& group, uint16_t alignment, int32_t row, int32_t offset);
void freeItem(FN_TOOLSET& set, FN_TOOLGROUP& group, size_t index);
void appendItem(FN_TOOLSET& set, FN_TOOLGROUP& group, std::shared_ptr<FN_TOOLITEM> item);
void releasePicture(const FN_TOOLSET& set, HBITMAP& picture);
bool mayArrange(const FN_TOOLSET& set);   // the person, by mouse

// bar_layout.cpp
inline constexpr uint32_t place_at_once = 1, place_tells = 8;
void place(const ToolSet& set, const ToolGroup& shown, const ToolGroup& hidden, uint32_t flags);
void layOut(const ToolSet& set, HWND bar, int32_t offset);
void layOutAgain(FN_TOOLSET& set, FN_TOOLGROUP& group);   // soon
HWND barAt(const FN_TOOLSET& set, uint16_t alignment);
int32_t thicknessOf(const FN_TOOLSET& set, uint16_t edge);   // of the bar there, when all is laid out; 0 without one
int32_t rowsOf(const std::vector<ToolGroup>& groups);
void showControls(const FN_TOOLGROUP& group, bool visible);
void measure(FN_TOOLSET& set);

// bar_painting.cpp
void repaintItem(FN_TOOLSET& set, FN_TOOLITEM& item, uint32_t state, HWND bar);
void paintItem(const FN_TOOLSET& set, const FN_TOOLITEM& item, HDC context);

// bar_windows.cpp
inline constexpr const char *docked_class = "FNFIXEDBAR80", *floating_class = "FNFLOATBAR80";
void registerClasses();
ToolSet setOf(HWND bar);   // null for another window, and after the set has ended
intptr_t answerBar(HWND bar, uint32_t message, uintptr_t word, intptr_t value);   // what both kinds answer alike
void addTips(FN_TOOLSET& set, HWND bar);
void removeTips(FN_TOOLSET& set, HWND bar);
HMENU makePopup();
void openPopup(const ToolSet& set, HWND bar, const ToolGroup& group);

// bar_mouse.cpp
// Runs the scripts of the menu that has the item. Whether it is disabled then.
bool refreshMenu(const ToolSet& set, const std::shared_ptr<FN_TOOLITEM>& item);
void mouse(HWND bar, uint32_t message, uintptr_t word, intptr_t value);
void endPress(HWND bar);                       // its capture has gone
void leaveHotItem();                           // nothing lies under the pointer any more
void forgetHotItem(const FN_TOOLITEM* item);   // without painting
HWND hotBar();
void tellHelp(const FN_TOOLSET& set, const FN_TOOLITEM& item);

// drop_downs.cpp
void openDropDown(const ToolSet& set, const FN_TOOLGROUP& group, const FN_TOOLITEM& item);   // or closes it again
void closeDropDown(FN_TOOLSET& set);

// floating.cpp
intptr_t answerFloating(HWND bar, uint32_t message, uintptr_t word, intptr_t value);
HWND makeFloatingWindow(FN_TOOLSET& set, FN_TOOLGROUP& group);
bool isInOneRow(const FN_TOOLSET& set, const FN_TOOLGROUP& group);
void placeFloating(FN_TOOLSET& set, FN_TOOLGROUP& group);   // with room for all its items
void floatGroup(const ToolSet& set, const ToolGroup& group, HWND window);
SIZE floatingSize(const FN_TOOLSET& set, const FN_TOOLGROUP& group, int32_t width);

// docking.cpp
void beginDrag(FN_TOOLSET& set, FN_TOOLGROUP& group, POINT point);   // in the bar
void moveDrag(FN_TOOLSET& set, HWND bar, POINT point);
void endDrag(const ToolSet& set, HWND bar, POINT point);
void cancelDrag(FN_TOOLSET& set);

}   // namespace toolbars
