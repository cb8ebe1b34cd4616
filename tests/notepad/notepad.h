// A small notepad, written only on the platform's windows: a menu, an edit control, message boxes.

#pragma once

#include "platform/types.h"

namespace notepad {

enum Command : uint16_t {
    command_new = 101,
    command_quit,
    command_undo,
    command_cut,
    command_copy,
    command_paste,
    command_select_all,
    command_wrap,
    command_about
};

HWND open();   // shown at once; the text can be changed
HWND editOf(HWND window);
int32_t run();   // takes messages until the window is closed

}   // namespace notepad
