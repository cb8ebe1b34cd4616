// The same table in GTK.

#pragma once

#include <array>
#include <string>
#include <vector>

using Row = std::array<std::string, 3>;

namespace gtk {

void open();
void fill(const std::vector<Row>& rows);
void sort(int column, bool descending);
void scrollTo(int row);
void close();

}   // namespace gtk
