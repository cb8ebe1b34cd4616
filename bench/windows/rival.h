// The same jobs, done with FLTK.

#pragma once

#include <string>

namespace rival {

void openEditor(const std::string& text);
void scrollEditorTo(int line);
void closeEditor();

void openControls(int count);   // in columns of 20
void openDialog(int count);     // push buttons, text fields and check boxes
void repaintControls();
void closeControls();

// For the windows that are not FLTK's: its own wait for the window manager, too. The first is called before one opens.
void startAwaiting();
void awaitWindow();   // until the window manager has shown it

void finish();   // waits until the display has done everything

}   // namespace rival
