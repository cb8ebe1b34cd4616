#pragma once

#include <cstdint>

// Loads the group of the system classes from a library and writes the image of it (objmgr/groups/group_image.h) to a
// file, for that address. False when it can't.
bool makeImage(const char* library, const char* file, uint32_t address);
