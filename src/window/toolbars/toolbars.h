// What the rest of the window layer asks of the toolbars of a frame: made from menus, laid out around the sheets.

#pragma once

#include "window/menus/menu_items.h"

struct FN_TOOLSET;

// Bits of the set that others read or write.
inline constexpr uint32_t toolbars_with_own_workspace = 0x02;   // the frame has controls beside its sheets

inline namespace application {   // within the library

// Around the sheets of a frame; `bottom` pixels stay free below.
FN_TOOLSET* FN_ToolBarInit(STG_CONTEXT* context, obThis* session, HWND sheetArea, int32_t bottom);
void FN_ToolBarUninit(FN_TOOLSET* set);
uint32_t FN_ToolBarFlags(const FN_TOOLSET* set);
void FN_ToolBarSetFlags(FN_TOOLSET* set, uint32_t flags, uint32_t mask);   // the bits of `mask`
void FN_ToolBarSize(FN_TOOLSET* set, uint32_t flags);
void FN_ToolBarShowText(FN_TOOLSET* set, int32_t on);
void FN_ToolBarShowTips(FN_TOOLSET* set, int32_t on);
void FN_ToolBarActivate(FN_TOOLSET* set, int32_t active);   // the floating ones follow their frame
FN_TOOLSET* FN_ToolBarFromHwnd(HWND window);
void FN_ToolSetActivate(FN_TOOLSET* set, HWND owner, int32_t ofFrame);   // they take the place of the last sheet's

void FN_ToolBarBuildFromMenu(obThis* session, HWND window, const BuiltMenu* menu);
void FN_ToolItemMenuUpdate(obThis* session, MenuItem* item, uint32_t field);
void FN_ToolBarRemoveAll(obThis* session, HWND window);
void FN_ToolBarDropEmptyGroups(obThis* session, HWND window);
void FN_ToolBarDestroyAll(obThis* session, HWND window);
void FN_ToolBarSetTitles(FN_TOOLSET* set, const char* title, int32_t ofFrame);
void FN_ToolBarWindowNotify(HWND window, uint32_t code, intptr_t value);
int32_t FN_ToolBarGetInfo(obThis* session, HWND window, uint32_t number, int32_t* visible, int32_t* alignment,
                          const char** title);
int32_t FN_ToolBarGetFloatPos(obThis* session, HWND window, uint32_t number, RECT* place);
int32_t FN_ToolBarGetFixedPos(obThis* session, HWND window, uint32_t number, int32_t* row, int32_t* offset);
void FN_ToolBarSetFloatPos(FN_TOOLSET* set, uint32_t group, const RECT* place);
int32_t FN_WorkSpaceHasToolbar(obThis* session, HWND window);
int32_t FN_WorkSpaceRect(obThis* session, HWND window, int32_t edge);

// By the group's number, which the window's record has (`toolbarGroups`).
int32_t FN_ToolGroupShow(FN_TOOLSET* set, uint32_t group, int32_t visible, int32_t notify);
int32_t FN_ToolGroupMove(FN_TOOLSET* set, uint32_t group, uint32_t alignment);
int32_t FN_ToolGroupSetCaption(FN_TOOLSET* set, uint32_t group, const char* title);
int32_t FN_ToolGroupSetRow(FN_TOOLSET* set, uint32_t group, int32_t row, int32_t offset, int32_t insert);

}   // namespace application
