// Under the address sanitizer every block is a block of the C library's own, headers included.
//
// So an overrun or a use after free is reported where it happens. The bytes between the size asked for and the
// size of the class are poisoned; a caller who asks for a block's size may use all of it, so that unpoisons them.
//
// Slots and buddy system are built all the same, but no block comes from them, nor from a pool's chunks.

#pragma once

#include <cstdint>

#include "foundation/memory/heap/block.h"

namespace heap {

#ifdef KZ_SANITIZE
inline constexpr bool separate_blocks = true;
void openBytes(Block* block, uint32_t size);   // these may be used, and none after them
#else
inline constexpr bool separate_blocks = false;
inline void openBytes(Block*, uint32_t) {}
#endif

Block* takeSeparateBlock(uint32_t classIndex, bool debug);
void returnSeparateBlock(Block* block);

}   // namespace heap
