// A text entry of GTK. It has no masks: as its programs do it, a handler puts the literals of a telephone number between the
// digits.

#pragma once

namespace gtk {

void open();
void clear();
void type(char digit);   // and paints it
const char* text();
void close();

}   // namespace gtk
