// All open objects of a session, and the ways to find one: from its window, from its object, by class.
//
// The list is in the order of entering. A script may open or close anything while the list is walked: take a copy, and ask
// `FN_ActObjCheck` before each use.

#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "sessions/runtime_data.h"
#include "window/descriptor.h"

struct ActiveObjects {   // a part of the session
    std::vector<FN_CTLDATA*> all;
    std::deque<std::unique_ptr<FN_CTLDATA>> ended = {};   // the last ones, emptied
};

KZ_API int32_t FN_RtHandle(obThis* session, HWND window);   // 1 for a window of the session
KZ_API HWND FN_RtActiveWnd(obThis* session);
KZ_API HWND FN_RtScriptWnd(obThis* session);            // for which a script runs, or ran last
KZ_API void* FN_RtWndProp(HWND window, int32_t what);   // as `FN_GetFromHwnd`

inline namespace application {   // within the library

// Enters the object, holds it unless it is a DataStore, writes its window into field 0 and attaches the descriptor. Returns it.
FN_CTLDATA* FN_ActObjAdd(obThis* session, FN_CTLDATA* control, HWND parent);
FN_CTLDATA* FN_ActObjFindHwnd(obThis* session, HWND window);   // null when it isn't the session's
int32_t FN_ActObjHasHwnd(obThis* session, HWND window);
FN_CTLDATA* FN_ActObjCheck(obThis* session, FN_CTLDATA* control);   // null when it has gone
FN_CTLDATA* FN_CtlFromHwnd(HWND window);                            // of any session; null for another window
FN_CTLDATA* controlAround(HWND window);                             // that one, or the nearest one around it
FN_CTLDATA* FN_CtlFromInst(obThis* session, ob_obinst* instance);   // null while it isn't open, and for null
obThis* FN_RtFromHwnd(HWND window);
FN_RUNTIME_DATA* FN_RtDataFromHwnd(HWND window);
void* FN_GetFromHwnd(HWND window, int32_t what);   // 0 or 1 the session, 2 its record, 3 or 4 the descriptor

int32_t FN_ActObjCountWindows(obThis* session);                 // all but DataStores
int32_t FN_ActObjCountOfWindow(obThis* session, HWND window);   // the window and what lies in it
void FN_ActObjBroadcast(obThis* session, uint32_t type, uint32_t message, uintptr_t word, intptr_t value);
FN_CTLDATA* FN_ActObjFindGraphPart(obThis* session, ob_obinst* part, int32_t* slot);
// The window goes, with all that lies in it. 1 when nothing but DataStores is left.
int32_t FN_ActObjRemoveWindow(obThis* session, HWND window);

// Of a control that is off the list. Whoever looks again after a script, by `FN_ActObjCheck`, must not find a newer control at its address. So that
// isn't used again for long.
void endDescriptor(obThis* session, FN_CTLDATA* control);

void FN_ActObjRemoveDataStore(obThis* session, FN_CTLDATA* control);   // with its window, or its presentation

std::vector<HWND> FN_WndList(obThis* session, HWND parent);                 // open windows, or those of one parent
std::vector<HWND> FN_WndListByType(obThis* session, uint32_t windowKind);   // `WindowKind`, windows/window_data.h
void FN_WndCloseAll(obThis* session, int32_t suspend);                      // asks each to close
void FN_WndEnableOthers(obThis* session, HWND window, int32_t enable);      // while a response window is open
void FN_WndResponseDisable(HWND window);
void FN_IdleTouch(HWND window);   // the person has done something
void FN_RichTextFree();           // its engine

}   // namespace application
