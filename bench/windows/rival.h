// The same three jobs, done with FLTK.

#pragma once

#include <string>

namespace rival {

void openEditor(const std::string& text);
void scrollEditorTo(int line);
void closeEditor();

void openControls(int count);   // in columns of 20
void repaintControls();
void closeControls();

void finish();   // waits until the display has done everything

}   // namespace rival
