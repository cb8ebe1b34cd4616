// The pages of a tab control: user objects, each with its tab.

#pragma once

#include "window/control_data.h"

KZ_API void FN_TabRenumber(HWND tabControl);

inline namespace application {   // within the library

void FN_TabPageAdd(obThis* session, FN_CTLDATA* page);
int32_t FN_TabUpdatePage(obThis* session, FN_CTLDATA* page, uint32_t field);
void FN_TabResize(obThis* session, FN_CTLDATA* tabControl);
int32_t FN_TabSetCurSel(obThis* session, FN_CTLDATA* tabControl, int32_t tab);   // from 0. -1 when it was refused
int32_t FN_TabMove(FN_CTLDATA* tabControl, int32_t from, int32_t to);
void FN_TabPageRemoved(obThis* session, HWND tabControl, int32_t tab);   // the others follow
void FN_TabCreateAllPages(obThis* session, FN_CTLDATA* tabControl);
void FN_TabSelChanged(obThis* session, FN_CTLDATA* tabControl);
int32_t FN_TabHitTest(obThis* session, ob_obinst* tabControl);   // from 1; -1 for none

}   // namespace application
