// Where machine code lies. Each piece belongs to the routine that it was made from.

#pragma once

#include <cstdint>
#include <vector>

namespace machine {

// Copies code to a place where it can run: its address, or 0 when there is no room.
uint32_t keepCode(const std::vector<uint8_t>& code);
void dropCode(uint32_t address, uint32_t size);

}   // namespace machine
