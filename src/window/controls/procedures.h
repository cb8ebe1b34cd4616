// The procedures through which the window layer has the messages of every window first.
//
// Windows of applications and user objects made of controls have theirs from their window class. Before the own procedure of any
// other control one of ours is put when the control has been created. It keeps the object's fields in step, does what belongs to
// the class, turns the message into an event (events/dispatch.h), and passes on what the script leaves.
//
// Where a message goes then is remembered with each window: controls of a class may have been subclassed before, or not.

#pragma once

#include "foundation/export.h"
#include "toolkit/message.h"
#include "window/system_classes.h"

struct FN_CTLDATA;

// ---- the procedures of window classes

KZ_API intptr_t FN_WindowWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_UserCustomWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
// What a window does with a message that the script leaves, by its kind.
KZ_API intptr_t FN_WndProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);

// ---- those that are put before a control's own

KZ_API intptr_t FN_CheckBoxWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_CommandButtonWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_DataStoreWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_RowscapeWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_DropDownEditWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_DropDownListWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_DropDownMainWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_EditMaskWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_GraphWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_GroupBoxWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_HScrollBarWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_ListBoxWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_ListViewWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_MDIClientWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_MultiLineEditWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_OleControlWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_PictureWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_RadioButtonWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_RichTextEditWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_SingleLineEditWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_StaticTextWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_TabControlWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_TreeViewWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_UserExternalWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_UserVBXWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t FN_VScrollBarWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);

inline namespace application {   // within the library

intptr_t FN_TrackBarWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);
intptr_t FN_ProgressBarWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value);

}   // namespace application

namespace control_procedures {

WNDPROC previous(HWND window);   // that ours stands before; null for none

// Puts ours before that of the control, and of the field and the list in a drop-down list. `FN_CtlSubclass` and
// `FN_CtlUnsubclass` (creation.h) call these.
void putBefore(FN_CTLDATA& control);
void takeAway(FN_CTLDATA& control);

}   // namespace control_procedures
