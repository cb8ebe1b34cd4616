// What the rest of the window layer asks of the toolbars of a frame: made from menus, laid out around the sheets.

#pragma once

#include "window/menus/menu_items.h"

struct FN_TOOLSET;

// Bits of the set that others read or write.
inline constexpr uint32_t toolbars_with_own_workspace = 0x02;   // the frame has controls beside its sheets

// Around the sheets of a frame; `bottom` pixels stay free below. Null without memory.
KZ_API FN_TOOLSET* FN_ToolBarInit(STG_CONTEXT* context, obThis* session, HWND sheetArea, int32_t bottom);
KZ_API void FN_ToolBarUninit(FN_TOOLSET* set);
KZ_API FN_TOOLSET* FN_ToolBarSetFlags(FN_TOOLSET* set, uint32_t flags);   // adds them
KZ_API void FN_ToolBarSize(FN_TOOLSET* set, uint32_t flags);              // tool_set.h has the flags
KZ_API void FN_ToolBarShowText(FN_TOOLSET* set, int32_t on);
KZ_API void FN_ToolBarShowTips(FN_TOOLSET* set, int32_t on);
KZ_API void FN_ToolBarActivate(FN_TOOLSET* set, int32_t active);   // the floating ones follow their frame
// They take the place of the last sheet's.
KZ_API void FN_ToolSetActivate(FN_TOOLSET* set, HWND owner, int32_t ofFrame);

// By the toolbar's id, which the window's record has (`toolbarGroups`). 0 when there is none.
KZ_API int32_t FN_ToolGroupShow(FN_TOOLSET* set, uint32_t group, int32_t visible, int32_t notify);
KZ_API int32_t FN_ToolGroupMove(FN_TOOLSET* set, uint32_t group, uint32_t alignment);
KZ_API int32_t FN_ToolGroupSetCaption(FN_TOOLSET* set, uint32_t group, const char* title);
KZ_API int32_t FN_ToolGroupSetRow(FN_TOOLSET* set, uint32_t group, int32_t row, int32_t offset, int32_t insert);

inline namespace application {   // within the library

void FN_ToolBarSetFlags(FN_TOOLSET* set, uint32_t flags, uint32_t mask);   // the bits of `mask`
FN_TOOLSET* FN_ToolBarFromHwnd(HWND window);                               // of a frame or a sheet

void FN_ToolBarBuildFromMenu(obThis* session, HWND window, HMENU menu);
void FN_ToolItemMenuUpdate(obThis* session, MenuItem* item, uint32_t field);
void FN_ToolBarRemoveAll(obThis* session, HWND window);
void FN_ToolBarDropEmptyGroups(obThis* session, HWND window);
void FN_ToolBarDestroyAll(obThis* session, HWND window);
void FN_ToolBarSetTitles(FN_TOOLSET* set, const char* title, int32_t ofFrame);
void FN_ToolBarNotifyMoved(FN_TOOLSET* set, uint32_t group);   // its place goes back into the windows' fields
// A frame has heard `code` (tool_set.h) about a bar, or about itself.
void FN_ToolBarWindowNotify(HWND window, uint32_t code, uint32_t value);
int32_t FN_ToolBarGetInfo(obThis* session, HWND window, uint32_t number, int32_t* visible, int32_t* alignment,
                          const char** title);
int32_t FN_ToolBarGetFloatPos(obThis* session, HWND window, uint32_t number, RECT* place);   // x, y, width, height
int32_t FN_ToolBarGetFixedPos(obThis* session, HWND window, uint32_t number, int32_t* row, int32_t* offset);
void FN_ToolBarSetFloatPos(FN_TOOLSET* set, uint32_t group, const RECT* place);
int32_t FN_WorkSpaceHasToolbar(obThis* session, HWND window);
int32_t FN_WorkSpaceRect(obThis* session, HWND window, int32_t edge);   // how thick the bar there is

}   // namespace application
