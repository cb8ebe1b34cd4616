// What cells look like: the formats of their numbers, lines, alignment and angles. `corrections.h` tells about the functions.

#pragma once

#include "corrections.h"

namespace office {

// Cells show dates and times as such only with a format for it. So these get one, unless they have one already.
void formatDates(Office& office, const Target& cells, const VARIANT& value);

bool readLines(const Use& use);
bool drawLines(const Use& use);
bool readWeight(const Use& use);
bool writeWeight(const Use& use);
bool writeLineColor(const Use& use);
bool readHorizontal(const Use& use);
bool readFormat(const Use& use);
bool writeFormat(const Use& use);
bool readAngle(const Use& use);
bool turnText(const Use& use);

}   // namespace office
