// Charts in sheets. `corrections.h` tells about the functions.

#pragma once

#include "corrections.h"

namespace office {

bool chooseData(const Use& use);
bool readChartType(const Use& use);
bool writeChartType(const Use& use);

}   // namespace office
