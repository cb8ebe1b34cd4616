// Rowscapes and DataStores, as far as they are the window layer's: their windows, their presentation, and what the engine tells them.
//
// The engine (engine/presentation_engine.h) makes the presentation and its window of class "kzrs80", which also a DataStore has, hidden,
// but for those inside a server. The object of the script knows its presentation as its native object, and has an object for the parts
// in one of its fields. When a script creates another presentation, all three are replaced.
//
//     making.cpp        the presentation and its window; another one in its place
//     functions.cpp     what scripts call of the window layer, and the events that the engine shall tell
//     events/           the engine's notifications become events, as those of controls do

#pragma once

#include "window/descriptor.h"

inline constexpr const char* presentation_class = "kzrs80";

// Another presentation and window, which the caller has made, take the place of the control's. Does nothing for one that isn't open.
KZ_API void FN_RowscapeChange(obThis* session, ob_obinst* instance, HWND window, uint32_t object);
// For `DS_SetNotifyFunc`: as a notification of a control, but without its window for a DataStore that has none.
KZ_API intptr_t fndsNotify(HWND window, uint32_t message, uintptr_t word, HWND control, void* session);

inline namespace application {   // within the library

// Makes the presentation that the descriptor names, and its window. 0 without the engine.
int32_t FN_RSCreate(obThis* session, FN_CTLDATA* control, HWND parent);
// Another presentation and window, as the fields of its object say now. 0 on failure; the old ones stay then.
int32_t FN_RSRecreate(obThis* session, FN_CTLDATA* control);
// The style with which its window goes on, after the engine has been told.
uint32_t FN_RSStyle(const FN_CTLDATA* control, uint32_t style);
// The engine's window of a Rowscape or DataStore, or the number of a child; 0 for none.
uint32_t FN_RSGetHandle(obThis* session, ob_obinst* instance);
uint32_t FN_RSGetObject(obThis* session, ob_obinst* instance);   // the number of its presentation; 0 for none
void FN_RowscapeSetEventFlags(obThis* session, const FN_CTLDATA* control, uint32_t object);
// The part under the pointer, for a drag event; null for none.
int32_t FN_RSDragObjectCreate(obThis* session, ob_obinst* instance, ob_obinst** part, int32_t* row);

}   // namespace application
