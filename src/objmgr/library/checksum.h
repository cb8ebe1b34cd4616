// XXH64, a checksum of 64 bits: as fast as memory is read, and any change of the data changes it.

#pragma once

#include <cstdint>

uint64_t checksumOf(const void* data, uint64_t size);
