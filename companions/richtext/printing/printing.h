// Pages on paper. With shared rows, the document is printed once for each row, with its fields filled.

#pragma once

#include "editor.h"

namespace richtext {

Page printedPage(const Editor& editor);   // on the current printer's paper, with the document's margins

struct PrintWish {
    int32_t copies = 1;
    std::string pages;   // "1-3, 5"; empty for all
};
bool print(Editor& editor, const PrintWish& wish);

}   // namespace richtext
