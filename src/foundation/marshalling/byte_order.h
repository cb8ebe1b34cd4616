// Turning the byte order of stored and sent records around, in place.

#pragma once

#include "foundation/export.h"

#include <cstdint>

// Each returns the address after what it flipped.
KZ_API void* shFlipShort(void* value);
KZ_API void* shFlipLong(void* value);
KZ_API void* shFlipDouble(void* value);
KZ_API void* shFlipTimeT(void* value, void* unused);
KZ_API void* shFlipSHDEC(void* value);
KZ_API void* shFlipSHTime(void* value, void* unused);
KZ_API void shFlipDataLoop(void* record, void* (*flip)(void* value, void* argument), uint32_t count, void* argument);
KZ_API void shFlipDataLoopNative(void* record, void* (*flip)(void* value, void* argument), uint32_t count,
                                 void* argument);
KZ_API void shSetFlipDataNative(int32_t native);
KZ_API int32_t shGetFlipDataNative();
