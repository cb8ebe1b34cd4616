// The selected line of a list of files, folders and drives, as a part of a path.

#include <string>

#include "platform/hand_out.h"
#include "platform/within_memory.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

struct Messages {
    uint32_t selected, length, text;
};

int32_t giveChoice(HWND list, const Messages& ask, char* name, int32_t size) {
    if (!name || size <= 0) return 0;
    name[0] = '\0';
    return withinMemory(0, [&] {
        const intptr_t index = SendMessageA(list, ask.selected, 0, 0);
        const intptr_t length =
            index < 0 || !IsWindow(list) ? -1 : SendMessageA(list, ask.length, static_cast<uintptr_t>(index), 0);
        if (length <= 0) return 0;
        std::string line(static_cast<size_t>(length) + 1, '\0');
        SendMessageA(list, ask.text, static_cast<uintptr_t>(index), reinterpret_cast<intptr_t>(line.data()));
        line.pop_back();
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
    return giveChoice(GetDlgItem(parent, id), {LB_GETCURSEL, LB_GETTEXTLEN, LB_GETTEXT}, name, size);
}

int32_t DlgDirSelectComboBoxExA(HWND parent, char* name, int32_t size, int32_t id) {
    return giveChoice(GetDlgItem(parent, id), {CB_GETCURSEL, CB_GETLBTEXTLEN, CB_GETLBTEXT}, name, size);
}
