// Changes of a text's style as scripts write them, in the words of presentations:
//
//     face="Times New Roman" size=14 bold=yes
//
// Also italic, underline, strikeout, subscript, superscript; color and background as numbers or "none".

#pragma once

#include <optional>
#include <string_view>

#include "document/formats.h"

namespace richtext {

struct StyleChange {
    CharFormat format;
    uint16_t styles = 0;   // which of them count
    bool hasFace = false, hasSize = false, hasColor = false, hasBack = false;

    void apply(CharFormat& to) const;
};
std::optional<StyleChange> readStyle(std::string_view text);   // nothing for a text with a mistake

}   // namespace richtext
