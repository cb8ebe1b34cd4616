// The pictures, icons and pointers that the library has for applications, by names that end in "!".
//
// The order of the bitmaps is fixed: tools show them by row.

#pragma once

#include <span>

#include "window/pictures/resource_cache.h"

namespace stock_pictures {

std::span<const FN_STOCK_PICTURE> bitmaps();   // the first one is for pictures that aren't there
std::span<const FN_STOCK_PICTURE> icons();     // numbers from 32512 on are the system's
std::span<const FN_STOCK_PICTURE> cursors();

}   // namespace stock_pictures
