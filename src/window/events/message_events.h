// Which event a message or a control's notification is.
//
// All answer `no_event` for what is none. Messages from WM_USER on are numbered by the kind of control.

#pragma once

#include "window/events/event_tokens.h"
#include "window/system_classes.h"

inline namespace application {   // within the library

uint32_t FN_WmToToken(uint32_t message);           // below WM_USER
uint32_t tokenOfWindowMessage(uint32_t message);   // of a window or user object: also the application's own messages

// From 0 for WM_USER.
uint32_t FN_BmToToken(uint32_t index);
uint32_t FN_CbToToken(uint32_t index);
uint32_t FN_EmToToken(uint32_t index);
uint32_t FN_LbToToken(uint32_t index);
uint32_t FN_RsMsgToToken(uint32_t index);   // from 0 for the engine's first message, 1301

uint32_t tokenOfCommand(FN_CTLKIND kind, uint32_t code);   // what WM_COMMAND, WM_HSCROLL and WM_VSCROLL tell
uint32_t tokenOfNotify(FN_CTLKIND kind, int32_t code);     // what WM_NOTIFY tells

}   // namespace application
