// What scripts expect of sheets and the values of cells. `corrections.h` tells about the functions.

#pragma once

#include "corrections.h"

namespace office {

// A sheet or a range without its workbook, of which most uses would end the office.
void refuseClosed(Office& office, const Target& object);

bool readCells(const Use& use);
bool writeCells(const Use& use);
bool writeFormula(const Use& use);
bool copyCells(const Use& use);
bool insertCells(const Use& use);
bool fitColumns(const Use& use);
bool findEdge(const Use& use);
bool findSpecialCells(const Use& use);
bool renameSheet(const Use& use);
bool endFilter(const Use& use);
bool freezePanes(const Use& use);

}   // namespace office
