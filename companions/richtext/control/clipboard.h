// The clipboard: a text lies there as it is and as RTF, so that other programs take fonts and pictures, too.

#pragma once

#include "editor.h"

namespace richtext {

bool copySelection(const Editor& editor);   // false when nothing is selected
bool paste(Editor& editor);   // in place of the selection, or into the selected field; false when there is no text

// Puts RTF, or plain text, in place of the selection. False for none.
bool pasteText(Editor& editor, std::string_view text);

}   // namespace richtext
