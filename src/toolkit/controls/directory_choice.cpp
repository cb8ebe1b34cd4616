// The selected line of a list of files, folders and drives, as a part of a path.

#include <string>

#include "platform/hand_out.h"
#include "platform/within_memory.h"
#include "toolkit/controls/control.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

int32_t giveChoice(HWND list, bool isComboBox, char* name, int32_t size) {
    if (!name || size <= 0) return 0;
    name[0] = '\0';
    return withinMemory(0, [&] {
        const intptr_t chosen = SendMessageA(list, isComboBox ? CB_GETCURSEL : LB_GETCURSEL, 0, 0);
        std::string line = controls::textOfItem(list, chosen, isComboBox);
        if (line.empty()) return 0;
        const bool isFolder = line.size() > 2 && line.front() == '[' && line.back() == ']',
                   isDrive = isFolder && line.size() == 5 && line[1] == '-' && line[3] == '-';
        if (isDrive)
            line = {line[2], ':'};
        else if (isFolder)
            line = line.substr(1, line.size() - 2) + '\\';
        handOutCut(line, name, static_cast<uint32_t>(size));
        return static_cast<int32_t>(isFolder);
    });
}

}   // namespace

int32_t DlgDirSelectExA(HWND parent, char* name, int32_t size, int32_t id) {
    return giveChoice(GetDlgItem(parent, id), false, name, size);
}

int32_t DlgDirSelectComboBoxExA(HWND parent, char* name, int32_t size, int32_t id) {
    return giveChoice(GetDlgItem(parent, id), true, name, size);
}
