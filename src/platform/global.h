// Global memory: blocks that are handed to the clipboard and to other programs by handle.
//
// A handle is not the address: the address is known only while the block is locked. The size is
// exactly what was asked for.

#pragma once

#include "platform/types.h"

HGLOBAL GlobalAlloc(uint32_t size);   // zero-filled; 0 when there is no room
void* GlobalLock(HGLOBAL block);      // null for no such block
int32_t GlobalUnlock(HGLOBAL block);
uint32_t GlobalSize(HGLOBAL block);
int32_t GlobalFree(HGLOBAL block);   // 1, or 0 for no such block
