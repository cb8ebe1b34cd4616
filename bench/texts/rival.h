// The same text in GTK.

#pragma once

#include <string>

namespace gtk {

void open();
void load(const std::string& text);
void scrollTo(int step, int steps);
void type(const char* letter);   // where the caret stands
void goToMiddle();
void close();

}   // namespace gtk
