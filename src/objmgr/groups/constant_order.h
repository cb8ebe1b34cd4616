// The typed constants of a pool: how each type is aligned, and where its numbers lie when the byte order is turned.
//
// Libraries are written in the order of this machine, so nothing is turned unless somebody has said otherwise
// (`shSetFlipDataNative`).

#pragma once

#include "objmgr/groups/pool_records.h"

inline namespace groups {

uint32_t constantAlignment(uint16_t type);

// Turns every constant that the pool's map names. Counts in the records are read while they are in this machine's order:
// so `toStored` tells the direction.
void convertConstants(OB_CONPOOL* constants, bool toStored);

}   // namespace groups
