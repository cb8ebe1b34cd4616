// Dialog templates, as they are stored.
//
// Numbers have their lowest byte first. A header: style, extended style, the count of controls, place and size; then menu,
// class and title, and with DS_SETFONT a size in points and a face. Each control begins at a multiple of 4 bytes: style,
// extended style, place and size, id; then class, title and the bytes for its creation, after their count. A name is wide
// text with a NUL; in its place 0xFFFF and a number may stand.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "toolkit/dialog.h"

namespace platform::dialogs {

struct Name {
    std::string text;
    uint16_t number = 0;   // in place of the text
};

struct Item {   // the dialog itself, or a control
    uint32_t style = 0, extendedStyle = 0;
    int32_t x = 0, y = 0, width = 0, height = 0;   // in dialog units
    uint16_t id = 0;
    Name windowClass, title;
    std::span<const std::byte> creationData;
};

struct Template {
    Item dialog;
    uint16_t points = 0;   // 0: the system's font
    std::string face;
    std::vector<Item> controls;
};

std::optional<Template> readTemplate(DialogTemplate bytes);   // nothing, with the error set, for one that is cut off

}   // namespace platform::dialogs
