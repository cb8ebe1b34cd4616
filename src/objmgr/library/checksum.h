// XXH64, a checksum of 64 bits: as fast as memory is read, and any change of the data changes it.

#pragma once

#include <cstdint>

namespace library {

uint64_t checksumOf(const void* data, uint64_t size);

}   // namespace library
