// A window that shows the pictures which the library has for toolbars, to choose one by mouse ("SHIMAGEBROWSER80").
//
// The parent hears of a choice by WM_COMMAND, with 1 in the high half of its word.

#pragma once

#include "foundation/memory/storage.h"
#include "toolkit/message.h"
#include "window/toolbars/tool_items.h"

struct obThis;

// Fills the window, in the look of a toolbar's buttons. -1 when `name` is null or no picture's.
KZ_API int32_t shImageBrowserInit(STG_CONTEXT* context, FN_TOOLSET* toolbar, obThis* session, HWND window,
                                  const char* name);
KZ_API void shImageBrowserGetSelectedText(HWND window, char* buffer, int32_t size);   // "" for none
