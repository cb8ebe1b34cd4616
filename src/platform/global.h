// Global memory: blocks that are handed to the clipboard and to other programs by handle.
//
// A handle is not the address: the address is known only while the block is locked. The size is
// exactly what was asked for.

#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

inline constexpr uint32_t GMEM_MOVEABLE = 0x02, GMEM_NOCOMPACT = 0x10, GMEM_ZEROINIT = 0x40, GMEM_DISCARDABLE = 0x100,
                          GMEM_DDESHARE = 0x2000, GMEM_INVALID_HANDLE = 0x8000;
HGLOBAL GlobalAlloc(uint32_t flags, uint32_t size);   // always zero-filled; 0 when there is no room
void* GlobalLock(HGLOBAL block);                      // null for no such block
int32_t GlobalUnlock(HGLOBAL block);
uint32_t GlobalSize(HGLOBAL block);
uint32_t GlobalFlags(HGLOBAL block);   // GMEM_DISCARDABLE and GMEM_DDESHARE as they were given; or GMEM_INVALID_HANDLE
// The same block in another size, perhaps at another address; what is new is zero. 0, and nothing changes, without room.
HGLOBAL GlobalReAlloc(HGLOBAL block, uint32_t size, uint32_t flags);
int32_t GlobalFree(HGLOBAL block);   // 1, or 0 for no such block

namespace platform {

HGLOBAL blockWith(std::string_view bytes, uint32_t flags = GMEM_MOVEABLE);   // a copy of them; 0 when there is no room

}   // namespace platform

#pragma GCC visibility pop

namespace platform {

std::string bytesOf(HGLOBAL block);   // none for no such block

}   // namespace platform
