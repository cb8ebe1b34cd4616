// Whether a window may close, and the end of the person's session.

#pragma once

#include "platform/types.h"

inline namespace application {   // within the library

// 0 when somebody refuses: the script, or data that isn't accepted yet.
int32_t FN_WndQueryClose(HWND window);   // the window itself and what lies in it
// Windows of the application that are its children. The one where the person is comes first, and one that refuses leads him there: when a value keeps
// all of them open, he can mend it, and needn't answer for the others each time.
int32_t FN_WndQueryChildWindows(HWND window);
void FN_WndEndSessionClose(HWND window);   // tells them that they close now

}   // namespace application
