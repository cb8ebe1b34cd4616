// Numbers that tell apart what the process makes.

#pragma once

#include "foundation/export.h"

#include <cstdint>

KZ_API uint32_t sh_get_next_sequence_number();   // 1, 2, 3 ... over all threads
