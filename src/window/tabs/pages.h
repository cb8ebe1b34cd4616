// One page of a tab control, for those who open, close and find them.

#pragma once

#include "window/control_data.h"

inline namespace application {   // within the library

FN_CTLDATA* pageAt(FN_CTLDATA& tabControl, int32_t tab);   // from 0; null for none
int32_t tabsOf(const FN_CTLDATA& tabControl);              // how many
bool createPage(obThis* session, FN_CTLDATA* page);        // its controls; false when it has them, or is no page
void constructPage(FN_CTLDATA* page);                      // its event Constructor, once
HWND pageInFront(HWND tabControl);
// Who turns a page means what is on it: from the tabs he goes to the control where he was there, at first to its first one, if there is one.
void goIntoPage(HWND tabControl);

}   // namespace application
