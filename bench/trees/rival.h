// The same tree in GTK.

#pragma once

namespace gtk {

// So many items at the root, each with `inner` in it, each with `leaves`.
void open(int outer, int inner, int leaves);
void expand();
void collapse();
void scrollTo(int row, int rows);
void close();

}   // namespace gtk
