// Texts by number, and binary resources by type and number, of this library.

#pragma once

#include <cstddef>
#include <span>

#include "platform/types.h"

// Copies at most size - 1 characters and a NUL; returns the length copied, 0 when there is no such text.
int32_t LoadStringA(uint32_t number, char* buffer, int32_t size);

// The text itself; null when there is none. It lives for ever.
const char* findString(uint32_t number);

// Empty when there is none.
std::span<const std::byte> findResource(uint32_t type, uint32_t number);
