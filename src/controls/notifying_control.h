// A control that tells its parent what happens by WM_NOTIFY, with a record that begins with an NMHDR. The parent may then do anything, also end
// the window.

#pragma once

#include "toolkit/controls/recorded.h"

template <class Record>
class NotifyingControl : public platform::controls::Recorded<Record> {
protected:
    explicit NotifyingControl(HWND window) : window_(window) {}

    intptr_t notify(NMHDR& header, int32_t code) const {
        header = {window_, platform::lowHalf(GetDlgCtrlID(window_)), code};
        return SendMessageA(GetParent(window_), WM_NOTIFY, header.id, reinterpret_cast<intptr_t>(&header));
    }
    intptr_t notify(int32_t code) const {
        NMHDR header;
        return notify(header, code);
    }

    const HWND window_;
};
