// The same table as a Rowscape.

#pragma once

#include "rival.h"

namespace grid {

bool open();   // false without the engine of presentations
void fill(const std::vector<Row>& rows);
void sort();
void scrollTo(int row, int count);
void close();

}   // namespace grid
