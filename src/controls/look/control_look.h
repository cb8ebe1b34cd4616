// The borders of an application's controls, and dialogs that look like its windows.
//
// The window layer hands each control to `KZC_SubClass3D` with the value of its Border setting, and each window that holds
// controls to `KZC_SubClassMain3D`. From then on procedures of this folder stand before the window's own. They add what the
// platform doesn't draw by itself: raised frames and the shadows of boxes. All else of a border are window styles.
//
// subclassing.cpp has the controls, buttons.cpp what is drawn of buttons with a raised border, shadows.cpp the shadows and the
// windows on which they fall, dialogs.cpp dialogs of others, check_pictures.cpp pictures of check boxes.

#pragma once

#include "foundation/export.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/dialog.h"
#include "toolkit/drawing.h"
#include "toolkit/window.h"

enum BorderType : uint32_t {
    border_none = 0,
    border_shadow = 1,   // a line, and a shadow to the right and below
    border_line = 2,
    border_sizing = 3,
    border_sunken = 5,
    border_raised = 6,
};

// Counted, since each session begins and ends it.
KZ_API int32_t KZC_Initialize(HMODULE module);
KZ_API int32_t KZC_Terminate();   // how often it still has to be called
KZ_API void KZC_SysColorChange();

// Styles for a border; those for an unknown one stay as they are.
KZ_API uint32_t KZC_Style(uint32_t style, uint32_t border);
KZ_API uint32_t KZC_StyleEx(uint32_t extendedStyle, uint32_t border);

// Both return the procedure that the window had at first. Without `force` nothing is subclassed.
KZ_API intptr_t KZC_SubClassMain3D(HWND window);
KZ_API intptr_t KZC_SubClass3D(HWND window, int32_t force, uint32_t border);
KZ_API void KZC_SetBorder(HWND window, uint32_t border);
KZ_API uint32_t KZC_GetBorder(HWND window);

KZ_API HPEN
KZC_Get3DPen(int32_t systemColor);   // of the window's frame, shadow, highlight or face; stays the library's

inline constexpr uint16_t check_box_picture = 2, radio_button_picture = 4;
// A new bitmap of 13 x 13; `state`: 1 is on, 2 neither on nor off. What lies outside of it is dark red. 0 for another type.
KZ_API HBITMAP GetCheckBitmap(HDC context, uint16_t type, uint16_t state, int32_t, int32_t isSunken);

KZ_API int32_t KZC_ShowWindow(HWND window, int32_t command);
// Asked with 0 before a dialog, for the window that is to own it, and told with 1 after it.
using EnableModelessProc = HWND (*)(int32_t phase, HWND owner);
KZ_API EnableModelessProc KZC_SetAppEnableModelessProc(EnableModelessProc procedure);
KZ_API intptr_t KZC_DialogBox(HMODULE module, uint16_t dialog, HWND owner, DLGPROC procedure);
KZ_API intptr_t KZC_DialogBoxParam(HMODULE module, uint16_t dialog, HWND owner, DLGPROC procedure, intptr_t value);
KZ_API int32_t KZC_ChooseColor(CHOOSECOLORA* dialog);
KZ_API int32_t KZC_ChooseFont(CHOOSEFONTA* dialog);
KZ_API uint32_t KZC_DialogPaintBorder(HWND window);   // the frame of a dialog; returns its extended style
KZ_API intptr_t KZC_CallWndProcHook3D(int32_t code, uintptr_t word, intptr_t value);   // nothing has to be hooked
KZ_API intptr_t KZC_CBTHook3D(int32_t code, uintptr_t word, intptr_t value);

KZ_API intptr_t KZC_MainProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZC_NormalProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZC_EditProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZC_ComboBoxProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZC_ComboLBoxProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZC_ListBoxProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZC_ButtonProc3D(HWND window, uint32_t message, uintptr_t word, intptr_t value);
