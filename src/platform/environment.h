// What the process was started with.

#pragma once

#include "platform/types.h"

uint32_t GetEnvironmentVariableA(const char* name, char* buffer, uint32_t size);   // length; 0 when absent
int32_t SetEnvironmentVariableA(const char* name, const char* value);              // null value deletes it
namespace platform {
bool hasVariableLike(const char* beginning);   // any whose name begins so
}
uint32_t GetVersion();   // the operating environment's version; low byte major: 4
