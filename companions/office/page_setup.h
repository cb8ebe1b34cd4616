// How sheets are printed. `corrections.h` tells about the functions.

#pragma once

#include "corrections.h"

namespace office {

void clearMargins(Office& office, const Any& book);   // of what each page would say

bool writeHeader(const Use& use);
bool readGridlines(const Use& use);
bool writeGridlines(const Use& use);
bool readTitles(const Use& use);
bool writeTitles(const Use& use);
bool readZoom(const Use& use);
bool writeZoom(const Use& use);

}   // namespace office
