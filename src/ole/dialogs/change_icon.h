// "Change Icon": another icon, and another label, for an object that is shown as one.

#pragma once

#include <string>

#include "platform/types.h"
#include "velmorandine/com.h"

inline constexpr uint32_t CIF_SHOWHELP = 1, CIF_SELECTCURRENT = 2, CIF_SELECTDEFAULT = 4, CIF_SELECTFROMFILE = 8;

struct KZOLE_CHANGEICON {
    HWND owner = 0;       // gets `ole::helpMessage`
    uint32_t flags = 0;   // also what was chosen at last
    HGLOBAL icon = 0;     // the current one; on OK it is freed and the new one takes its place
    GUID classId = {};    // whose icon is the default,
    std::string file;   // unless this file has one, with one of the flags that select the current one or one of a file
};

namespace ole {

inline constexpr uint16_t change_icon_dialog = 32249, icon_file_dialog = 32259;

int32_t changeIcon(KZOLE_CHANGEICON* change);   // IDOK, IDCANCEL, 0 when no picture could be made, 114 without memory

}   // namespace ole
