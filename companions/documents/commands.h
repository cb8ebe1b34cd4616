// The commands of the pop-up menus, each without a dialog: that would open where nobody sees it.

#pragma once

#include <string>

#include "toolkit/menu.h"

namespace documents {

struct Command {
    const char* text;   // null: a line between
    const char* name;   // as the office knows it. Null for what this module does itself
    enum class Of : uint8_t { both, sheets, letters } of = Of::both;
};
inline constexpr uint32_t first_command = 100;
inline constexpr Command editing[] = {
    {"&Undo\tCtrl+Z", ".uno:Undo"}, {"&Redo\tCtrl+Y", ".uno:Redo"}, {}, {"Cu&t\tCtrl+X", nullptr},
    {"&Copy\tCtrl+C", nullptr},     {"&Paste\tCtrl+V", nullptr},    {}, {"Select &All\tCtrl+A", ".uno:SelectAll"},
};
inline bool onlyCopies(const std::string& name) {   // the document stays as it is
    return name == ".uno:Copy" || name == ".uno:SelectAll";
}
inline constexpr uint32_t cut_command = first_command + 3, copy_command = first_command + 4,
                          paste_command = first_command + 5;
inline constexpr Command formatting[] = {
    {"&Bold\tCtrl+B", ".uno:Bold"},
    {"&Italic\tCtrl+I", ".uno:Italic"},
    {"&Underline\tCtrl+U", ".uno:Underline"},
    {},
    {"Align &Left", ".uno:CommonAlignLeft"},
    {"C&enter", ".uno:CommonAlignHorizontalCenter"},
    {"Align &Right", ".uno:CommonAlignRight"},
    {},
    {"&Sum", ".uno:AutoSum", Command::Of::sheets},
    {"&Currency", ".uno:NumberFormatCurrency", Command::Of::sheets},
    {"&Percent", ".uno:NumberFormatPercent", Command::Of::sheets},
    {"Insert Ro&w", ".uno:InsertRowsBefore", Command::Of::sheets},
    {"&Delete Row", ".uno:DeleteRows", Command::Of::sheets},
    {"B&ullets", ".uno:DefaultBullet", Command::Of::letters},
    {"&Numbering", ".uno:DefaultNumbering", Command::Of::letters},
    {},
    {"&Open in LibreOffice", nullptr},
};
inline constexpr uint32_t first_format = 200, open_command = first_format + 16;

}   // namespace documents
