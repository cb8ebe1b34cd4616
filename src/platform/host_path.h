// Paths of this machine for the modules beside the library that hand files to programs of others.

#pragma once

#include "platform/types.h"

#pragma GCC visibility push(default)

// As platform::hostPath. Returns the length; when it does not fit, the size needed (with its NUL) and nothing is written.
uint32_t GetHostPathA(const char* path, uint32_t size, char* buffer);

#pragma GCC visibility pop
